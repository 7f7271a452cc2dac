/// Raw telemetry: a table with one packet a row. The conventions are in pranzel.h.
#pragma once

#include <fitsio.h>

/// An open file. Its selections are pairs of a virtual channel and an application process.
struct packet_file {
    fitsfile* fits;
    long row;  ///< the last one read, from 1
    long rows;
    char* filename;
    int selections;  ///< 0 takes every row
    int *vcid_mask, *vcid_value, *apid_mask, *apid_value;
    int s_time_column, r_time_column, ti_column, vcid_column, apid_column, packet_column;
};

#pragma GCC visibility push(default)
extern "C" {

/// Opens the file for packets whose masked VCID and APID have the values of one of n selections;
/// all packets for n = 0. After a failure file is null, and the status CFITSIO's or -1.
int norv_rpt_open(packet_file** file, const char* filename, int n, const int* vcid_mask,
                  const int* vcid_value, const int* apid_mask, const int* apid_value);
/// The next packet, of which at most maximum bytes go to the buffer; length is always its whole
/// one. vcid, apid, packet and length may be null. -2 at the end of the file.
int norv_rpt_read(packet_file* file, int maximum, double* s_time, double* r_time, unsigned* ti,
                  int* vcid, int* apid, unsigned char* packet, int* length);
int norv_rpt_close(packet_file* file);
}
#pragma GCC visibility pop
