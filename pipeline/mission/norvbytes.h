/// Floating-point numbers between this machine's order of bytes and the network's, where the most
/// significant comes first.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

double norv_hostdouble(double network);
double norv_netdouble(double host);
float norv_hostfloat(float network);
float norv_netfloat(float host);

// In place; without elements nothing happens.
void norv_hostdouble_array(double* values, int n);
void norv_netdouble_array(double* values, int n);
void norv_hostfloat_array(float* values, int n);
void norv_netfloat_array(float* values, int n);
}
#pragma GCC visibility pop
