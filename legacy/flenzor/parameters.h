#pragma once

#include <array>
#include <string>

namespace flenzor {

/// Which of the grades from 0 on are searched.
using GradeSelection = std::array<bool, 26>;

struct FlickParams {
    std::string infile, outfile;
    int cellsize, impfac;
    double logprob1, logprob2;
    int bthresh;
    std::string timecol, chipcol, xcol, ycol, chancol, gradecol;
    std::string firstchip, lastchip, xmin, xmax, ymin, ymax, chanmin, chanmax, grade;
    bool iterate, flagedge;
    int n_division;
    bool duration;
    double sigma;
    bool cleanimg;
};

/// Throws when a parameter can't be read, after a message for each.
FlickParams getPar();

/// Throws for values that the search can't work with.
void checkSearchParameters(const FlickParams& par);

/// From "ALL" or a list such as "0,2-4,6-"; throws when it can't be read.
GradeSelection parseGrades(const std::string& text);

}  // namespace flenzor
