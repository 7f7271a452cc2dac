/*
 * Remembers two events a pixel, so that an event is graded once the next one on its pixel comes
 * in.
 */
#include "regrader.h"

std::optional<qmvsecid::Regrader::Change> qmvsecid::Regrader::add(long long row, double time,
                                                                  int pixel, int grade) {
    auto& [previous, middle] = pixels_[pixel];
    std::optional<Change> change;
    // previous is filled from middle, so where it is set middle is too.
    if (previous)
        change = {middle->row, middle->grade,
                  qorqmv::calcGrade(previous->time, middle->time, time, intervals_.primary,
                                    intervals_.lowMid, intervals_.midHigh)};
    previous = middle;
    middle = {row, time, grade};
    return change;
}
