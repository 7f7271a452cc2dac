/// The routines of the histogram package that the suite's own code calls. All take their arguments
/// by address, with the lengths of texts at the end.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// The limits of a histogram; there is none where nx stays 0.
void hgive_(const int* id, char* title, int* nx, float* xmin, float* xmax, int* ny, float* ymin,
            float* ymax, int* words, int* address, int titleLength);
/// The lower edge of a channel, from 1.
void hix_(const int* id, const int* channel, float* edge);
void hunpak_(const int* id, float* contents, const char* choice, const int* number,
             int choiceLength);
}
#pragma GCC visibility pop
