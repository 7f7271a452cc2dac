/// Random values that are distributed like a histogram or, for photons, like the channels of a
/// response matrix. u is an even deviate from 0 up to but not including 1, as norv_drndts gives it.
///
/// Tables are made once and drawn from many times. An init function returns null when nothing can
/// be drawn: without bins, or without a weight above 0.
#pragma once

struct sampling_table;
struct sampling_table_2d;
struct rmf_sampler;

#pragma GCC visibility push(default)
extern "C" {

// --- One dimension ---

/// Bin i reaches from edges[i] to edges[i + 1], and weights are counts for each unit of length;
/// without edges it reaches from i to i + 1. There may be up to 65535 bins. quickSize is the length
/// of an index that shortens the search, or 0.
sampling_table* Hrndm1_init(int n, const float* edges, const float* weights, int quickSize);
sampling_table* Hrndm1D_init(int n, const double* edges, const double* weights, int quickSize);
double Hrndm1(sampling_table* table, double u);
double Hrndm1D(sampling_table* table, double u);
void Hrndm1_free(sampling_table* table);
void Hrndm1D_free(sampling_table* table);

// --- Two dimensions ---

/// weights[j * nx + i] is for column i and row j of a grid over both ranges.
sampling_table_2d* Hrndm2_init(const float* weights, int nx, int ny, double xmin, double xmax,
                               double ymin, double ymax);
sampling_table_2d* Hrndm2D_init(const double* weights, int nx, int ny, double xmin, double xmax,
                                double ymin, double ymax);
/// Takes two deviates in xy and puts the place there.
void Hrndm2(double xy[2], sampling_table_2d* table);
void Hrndm2D(double xy[2], sampling_table_2d* table);
void Hrndm2_free(sampling_table_2d* table);
void Hrndm2D_free(sampling_table_2d* table);

// --- Histograms of the histogram package, by their number ---

/// A value from a histogram of one dimension; one of two has its place in x and y, and 0 here.
/// -9999 after a failure. The histogram is read with the first call.
double HrndmB(int id, double* x = nullptr, double* y = nullptr);
/// Lets the next call read it anew.
int HrndmB_free(int id);

// --- Response matrices ---

/// Reads a redistribution matrix file.
rmf_sampler* HrndmRMF_init(const char* filename);
/// Draws a channel for a photon's energy: channel c, counted from 0, reaches from c to c + 1.
/// response is the matrix's sum at that energy. Both are 0 for an energy beyond the matrix. -1
/// without a sampler.
int HrndmRMF(rmf_sampler* sampler, double* channel, double* response, double energy, double u);
void HrndmRMF_free(rmf_sampler* sampler);
}
#pragma GCC visibility pop
