#pragma once

/// Calls check(mjd) for dates from 1971 to 2028 in all seasons.
template <class Check>
void forDates(Check check) {
    for (double mjd = 40952; mjd < 62137; mjd += 40.7) check(mjd);
}
