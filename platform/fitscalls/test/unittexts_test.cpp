/*
 * Checks unitFactor against a table of spellings found in unit texts: the number by which a value
 * in the given unit is multiplied to be in the wanted one. The cases cover prefixes, powers,
 * quotients, numbers in front, reference dates, time systems and text that is no unit.
 */
#include "fitscalls/unittexts.h"

#include <gmock/gmock.h>

#include <cmath>

// Three outcomes are told apart. Units that fit give their factor, and units of different kinds,
// such as s and keV, give none. An empty or unreadable text gives 1, so the numbers are taken as
// they are.
TEST(UnitFactor, KnowsUsualUnitsHoweverTheyAreWritten) {
    // Case matters only where it decides between prefixes: Ms is 1e6 s, and so 1e9 ms, while MS is
    // taken for milliseconds. Numbers in front count too: 0.5/ms is 0.5 * 1000 = 500 Hz. A date
    // such as MJD alone means days, but in s(MJD-50000) the s before it wins.
    const struct {
        const char *given, *wanted;
        std::optional<double> factor;
    } cases[] = {
        {"eV", "keV", 0.001},
        {"MeV", "keV", 1000},
        {"KEV", "keV", 1},
        {"", "keV", 1},
        {"arcmin", "deg", 1. / 60},
        {"Degrees", "deg", 1},
        {"rad", "deg", 180 / M_PI},
        {"ms", "s", 0.001},
        {"sec", "s", 1},
        {"cm**2", "cm2", 1},
        {"cm+2", "cm2", 1},
        {"sq cm", "m2", 1e-4},
        {"m^2", "cm**2", 1e4},
        {"meter", "km", 0.001},
        {"km/s", "m/s", 1000},
        {"Crab", "keV", 1},  // can't be read
        {"s", "keV", {}},
        {"counts / s", "counts/s", 1},
        {"deg, deg,deg", "deg", 1},
        {"rad rad", "deg", 180 / M_PI},
        {"deg rad", "deg", {}},
        {"m", "mm", 1000},
        {"s (TT)", "s", 1},
        {"sec.", "s", 1},
        {"km.s^{-1}", "m/s", 1000},
        {"cm**2 count/photon", "cm2", 1},
        {"m^2 ct / ph", "cm**2", 1e4},
        {"cm**2 count photon**-1", "cm2", 1},
        {"M**2/photon", "cm**2", 1e4},
        {"km/second", "m/s", 1000},
        {"KM/HOUR", "m/s", 1 / 3.6},
        {"eV/chan", "keV", 0.001},
        {"ks", "s", 1000},
        {"Angstrom", "um", 1e-4},
        {"arcsec/s", "keV", {}},
        {"(deg,deg,deg)", "deg", 1},
        {"arcmin; arcmin", "deg", 1. / 60},
        {"deg, rad", "deg", {}},
        {"ms since 2014.0", "s", 0.001},
        {"s [TT]", "s", 1},
        {"[h]", "s", 3600},
        {"none", "s", 1},
        {"-", "s", 1},
        {"\"", "deg", 1. / 3600},
        {"S", "s", 1},
        {"counts", "s", {}},
        {"keV", "eV (centre)", 1000},
        {"KEV/Channel", "eV", 1000},
        {"ADU", "keV", {}},
        {"A", "um", 1e-4},
        {"KSEC", "s", 1000},
        {"nsec", "us", 1e-3},
        {"GEV", "keV", 1e6},
        {"ergs", "GeV", 1 / 1.602176634e-3},
        {"1000 s", "ks", 1},
        {"0.01 keV", "eV", 10},
        {"1E3 s", "ms", 1e6},
        {"10**3 s", "s", 1000},
        {"ms-1", "km/s", 0.001},
        {"km s-1", "m/s", 1000},
        {"1/s", "s", {}},
        {"0.5/ms", "Hz", 500},
        {"1E18/cm**2", "(cm**2)**-1", 1e18},
        {"10**18 atoms/cm2", "(cm**2)**-1", 1e18},
        {"cm**-2", "(1E-18 cm**2)**-1", 1e-18},
        {"BJD - 2457000, days", "s", 86400},
        {"N/A", "s", 1},
        {"ms TT", "s", 0.001},
        {"ms(TT)", "s", 0.001},
        {"ms, utc", "s", 0.001},
        {"sTDB", "ms", 1000},
        {"rad J2000", "deg", 180 / M_PI},
        {"watt", "s", 1},  // can't be read
        {"DET", "mm", 1},
        {"Ms", "ms", 1e9},
        {"Msec", "s", 1e6},
        {"MS", "s", 0.001},
        {"meV", "eV", 0.001},
        {"mHz", "MHz", 1e-9},
        {"MJD-40000", "s", 86400},
        {"MJD days", "s", 86400},
        {"days(MJD)", "s", 86400},
        {"d[BJD_TDB]", "s", 86400},
        {"s(MJD-50000)", "s", 1},
        {"(JD)", "s", 86400},
        {"10**400 s", "s", 1},
        {"0 ms", "s", 1},
        {"\xb5s", "s", 1},  // in Latin-1
        {"\x80", "s", 1},
        {"m m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m.m", "s", 1},
    };
    for (const auto& [given, wanted, factor] : cases) {
        // The given unit comes first and the wanted one second. Swapped, eV in keV would give 1000
        // in place of 0.001.
        const auto found = fitscalls::unitFactor(given, wanted);
        // Stops at the first case where one side has a factor and the other has none, as comparing
        // the numbers would then mean little.
        ASSERT_EQ(found.has_value(), factor.has_value()) << given << " in " << wanted;
        // Where both are empty this compares 0 with 0. Otherwise a few units in the last place are
        // allowed, since factors such as 1 / 3.6 are computed in different ways.
        EXPECT_DOUBLE_EQ(found.value_or(0), factor.value_or(0)) << given << " in " << wanted;
    }
}
