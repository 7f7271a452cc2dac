/// The engine's random numbers.
#pragma once

#pragma GCC visibility push(default)
namespace zirvo {

void seedRandom(unsigned seed);
double uniformDeviate();  ///< from 0 up to, but not including, 1
double normalDeviate();   ///< around 0, with a standard deviation of 1

}  // namespace zirvo
#pragma GCC visibility pop
