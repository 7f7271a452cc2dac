/// Arrays in ascending order. Equal elements needn't keep theirs; NaN comes last.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// These leave the array as it is; index tells, from 1 on, which element comes where.
void fcidxd_(const int* count, const double* values, int* index);
void fcidxe_(const int* count, const float* values, int* index);
/// False comes before true.
void fcidxl_(const int* count, const int* values, int* index);
void fcidxs_(const int* count, const char* texts, int* index, int length);

// These sort the array itself.
void fcsrtd_(const int* count, double* values);
void fcsrte_(const int* count, float* values);
void fcsrtl_(const int* count, int* values);
void fcsrts_(const int* count, char* texts, int length);

/// 1 for true, 0 for false.
int fzext_(const int* value);
}
#pragma GCC visibility pop
