#pragma once

#pragma GCC visibility push(default)
extern "C" {
/// Stands in for the driver of the plot package's own widget in programs built without it: names no
/// device and carries out nothing.
void tkdriv_(const int* opcode, float* values, int* valueCount, char* text, int* textLength,
             int textRoom);
}
#pragma GCC visibility pop
