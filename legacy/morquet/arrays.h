/// Arrays whose indices run from a caller's lowest to his highest one.
///
/// Without memory the process ends. An array is released with the lowest indices that it was made
/// with; the highest ones don't matter. A matrix is a pointer for each row to neighbouring
/// elements. dmatrix sets them to 0, the others leave them as they are.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Writes the message to the error stream and ends the process.
[[noreturn]] void nrerror(const char* message);

float* vector(long lo, long hi);
int* ivector(long lo, long hi);
unsigned char* cvector(long lo, long hi);
unsigned long* lvector(long lo, long hi);
double* dvector(long lo, long hi);
void free_vector(float* v, long lo, long hi);
void free_ivector(int* v, long lo, long hi);
void free_cvector(unsigned char* v, long lo, long hi);
void free_lvector(unsigned long* v, long lo, long hi);
void free_dvector(double* v, long lo, long hi);

float** matrix(long rlo, long rhi, long clo, long chi);
int** imatrix(long rlo, long rhi, long clo, long chi);
double** dmatrix(long rlo, long rhi, long clo, long chi);
void free_matrix(float** m, long rlo, long rhi, long clo, long chi);
void free_imatrix(int** m, long rlo, long rhi, long clo, long chi);
void free_dmatrix(double** m, long rlo, long rhi, long clo, long chi);

/// A part of a matrix, under other indices.
float** submatrix(float** a, long oldrlo, long oldrhi, long oldclo, long oldchi, long newrlo,
                  long newclo);
double** dsubmatrix(double** a, long oldrlo, long oldrhi, long oldclo, long oldchi, long newrlo,
                    long newclo);
void free_submatrix(float** b, long rlo, long rhi, long clo, long chi);
void free_dsubmatrix(double** b, long rlo, long rhi, long clo, long chi);

/// Rows that lie one after the other in the caller's array.
float** convert_matrix(float* a, long rlo, long rhi, long clo, long chi);
double** convert_dmatrix(double* a, long rlo, long rhi, long clo, long chi);
void free_convert_matrix(float** b, long rlo, long rhi, long clo, long chi);
void free_convert_dmatrix(double** b, long rlo, long rhi, long clo, long chi);

float*** f3tensor(long rlo, long rhi, long clo, long chi, long dlo, long dhi);
double*** d3tensor(long rlo, long rhi, long clo, long chi, long dlo, long dhi);
void free_f3tensor(float*** t, long rlo, long rhi, long clo, long chi, long dlo, long dhi);
void free_d3tensor(double*** t, long rlo, long rhi, long clo, long chi, long dlo, long dhi);
}
#pragma GCC visibility pop
