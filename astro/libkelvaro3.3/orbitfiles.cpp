/*
 * Reads orbital elements from a FITS table or a text file and prepares them for computing
 * positions. A reader hands its sets to choose, which picks the one for the wanted time and the
 * one after it. store then converts the chosen set to radians, and derive corrects the axis and
 * adds the mean motion and the turning of the orbit. The result goes to the atElement that the
 * process shares or to the caller's record, and only when choosing has succeeded.
 */
#include <fitsio.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <memory>
#include <vector>

#include "arithmetic/angles.h"
#include "arithmetic/day.h"
#include "atorbit.h"
#include "earthradius.h"
#include "fitscalls/fitscalls.h"
#include "text/plainlocale.h"

// The set that atSetElement and atSetElement2 fill. atSatPos reads it, so one of them has to
// succeed first.
AtOrbElem atElement;

namespace {

using angles::radiansPerDegree;
using kelvaro::earthRadius;

constexpr int cannotOpen = -10, noElements = -11;

/// A set as files have it: km, degrees and days.
struct ElementSet {
    AtTimeD epoch;
    double epochMjd;
    double semiMajorAxis, eccentricity, inclination, ascNode, perigee, meanAnomaly;
    double semiMajorAxisRate, eccentricityRate, inclinationRate, ascNodeRate, perigeeRate;
    double unused[2];
    // Whether all numbers behind the epoch could be read. A set that isn't whole still has a good
    // epoch and can mark where the set before it ends.
    bool isWhole;
};

// Both readers give an epoch after the other, and then the set behind it. They return false at the
// end and after a fault, which status then tells.

class TextReader {
public:
    explicit TextReader(std::FILE* source) : file(source) {}

    // The leading number is read only to get past it. Fewer than seven numbers count as the end of
    // the file and leave status at 0. The seconds are whole, so the fraction is 0.
    bool readEpoch(AtTimeD& epoch) {
        int number = 0;
        epoch.fraction = 0;
        return std::fscanf(file, "%d%d%d%d%d%d%d", &number, &epoch.year, &epoch.month, &epoch.day,
                           &epoch.hour, &epoch.minute, &epoch.second) == 7;
    }
    bool readSet(ElementSet& set) {
        set.eccentricityRate = set.inclinationRate = 0;
        const text::PlainLocale plain;
        for (double* const value :
             {&set.semiMajorAxis, &set.eccentricity, &set.inclination, &set.ascNode, &set.perigee,
              &set.meanAnomaly, &set.semiMajorAxisRate, &set.ascNodeRate, &set.perigeeRate,
              &set.unused[0], &set.unused[1]})
            if (std::fscanf(file, "%lf", value) != 1) status = noElements;
        return status == 0;
    }

    int status = 0;

private:
    std::FILE* const file;
};

class FitsReader {
public:
    // The table is expected in the HDU behind the one the file was opened at. If the move fails,
    // status stays set, choose reads nothing and returns it.
    explicit FitsReader(fitsfile* source) : file(source) {
        fits_movrel_hdu(file, 1, nullptr, &status);
        rows = fitscalls::countRows(file, &status);
    }

    bool readEpoch(AtTimeD& epoch) {
        while (status == 0 && row < rows) {
            // Column 1 holds the whole epoch as six integers. row stays on this line afterwards,
            // and readSet takes the other columns from there, so it must follow its readEpoch.
            const auto fields = fitscalls::readCell<int>(file, 1, ++row, 6, 0, &status);
            if (status != 0 || fields[0] == 0) continue;  // a row without an epoch
            epoch = {fields[0], fields[1], fields[2], fields[3], fields[4], fields[5], 0};
            return true;
        }
        return false;
    }
    bool readSet(ElementSet& set) {
        // Incremented before each read, so the values come from columns 2 to 14, in the order of
        // the list.
        int column = 1, anyNull = 0;
        for (double* const value :
             {&set.semiMajorAxis, &set.eccentricity, &set.inclination, &set.ascNode, &set.perigee,
              &set.meanAnomaly, &set.semiMajorAxisRate, &set.eccentricityRate, &set.inclinationRate,
              &set.ascNodeRate, &set.perigeeRate, &set.unused[0], &set.unused[1]})
            fits_read_col_dbl(file, ++column, row, 1, 1, 0, value, &anyNull, &status);
        return status == 0;
    }

    int status = 0;

private:
    fitsfile* const file;
    // row is the last one read; FITS counts rows from 1, so 0 stands before the first.
    long long rows = 0, row = 0;
};

struct Choice {
    ElementSet set, next;
};

/// The latest set at or before the time, in whatever order they stand, or else the earliest.
/// Reading ends at a fault, which doesn't matter to times before it.
template <typename Reader>
int choose(Reader reader, double mjd, Choice& choice) {
    std::vector<ElementSet> sets;
    for (ElementSet set{}; reader.status == 0 && reader.readEpoch(set.epoch);) {
        atMJulianD(&set.epoch, &set.epochMjd);
        // A set that breaks off is kept too, for its epoch. In a FITS file and in a text file
        // alike the fault sets status, which ends the loop.
        set.isWhole = reader.readSet(set);
        sets.push_back(set);
    }
    if (sets.empty()) return reader.status != 0 ? reader.status : noElements;
    // Among equal epochs the file's order survives, and the search below then takes the last of
    // them.
    std::ranges::stable_sort(sets, {}, &ElementSet::epochMjd);
    // The search leaves out the first set, so next[-1] exists even for a time before all epochs.
    // With epochs 10, 20 and 30, time 25 gives the sets 20 and 30, time 5 gives 10 and 20, and
    // time 30 gives 30 with nothing after it.
    const auto next =
        std::ranges::upper_bound(sets.begin() + 1, sets.end(), mjd, {}, &ElementSet::epochMjd);
    const bool isLast = next == sets.end();
    // Without a later set the chosen one is its own successor.
    choice = {next[-1], isLast ? next[-1] : *next};
    // A fault counts if the chosen set is the last, since a later one may have been lost, or if it
    // is itself broken. Otherwise a whole set with a later epoch behind it is enough.
    return isLast || !choice.set.isWhole ? reader.status : 0;
}

int chooseFromText(const char* filename, double mjd, Choice& choice) {
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(filename, "r"),
                                                               std::fclose);
    return file ? choose(TextReader(file.get()), mjd, choice) : cannotOpen;
}

// Takes over the file and closes it in every case. Closing has its own status so that an earlier
// fault is the one reported.
int chooseFromFits(fitsfile* file, double mjd, Choice& choice) {
    const int status = choose(FitsReader(file), mjd, choice);
    int closing = 0;
    fits_close_file(file, &closing);
    return status != 0 ? status : closing;
}

/// The file as a FITS file, or null. What CFITSIO says of text files is no fault.
fitsfile* openFits(const char* filename) {
    fitsfile* file = nullptr;
    int status = 0;
    const fitscalls::Quiet quiet;
    fitscalls::openNamed(filename, READONLY, &file, &status);
    return status == 0 ? file : nullptr;
}

/// The mean motion and the turning of the orbit that the Earth's flattening causes, by its second
/// and fourth zonal harmonics.
template <typename Elements>
void derive(Elements& elements) {
    // The angles must be in radians by now, and the axis still as the file gave it, because it is
    // corrected here in place. A second call on the same elements would correct it twice.
    constexpr double gravity = 398600;  // km^3/s^2
    constexpr double j2 = 0.001082626, j4 = -1.616e-6;
    const double sine2 = std::pow(std::sin(elements.inclination), 2);
    const double cosine = std::cos(elements.inclination), cosine2 = cosine * cosine;
    const double e = elements.eccentricity, e2 = e * e, b = std::sqrt(1 - e2);

    const double shift = 0.001623939 * (1 - 1.5 * sine2) / (b * b * b) /
                         std::pow(elements.semiMajorAxis / earthRadius, 2);
    // The axis and its rate are scaled alike, and everything below uses the corrected axis.
    elements.semiMajorAxis /= 1 - shift;
    elements.semiMajorAxisRate /= 1 - shift;
    const double axis = elements.semiMajorAxis;
    const double keplerMotion = std::sqrt(gravity / (axis * axis * axis));

    const double parameter = axis * (1 - e2) / earthRadius;
    const double g2 = j2 / (parameter * parameter), g4 = j4 / std::pow(parameter, 4);
    const double motion =
        keplerMotion *
        (1 + 1.5 * g2 * b * (1 - 1.5 * sine2) +
         0.0234375 * g2 * g2 * b *
             (((105 + (144 + 25 * b) * b) * cosine2 - (96 + 90 * b) * b + 30) * cosine2 +
              (25 * b + 16) * b - 15) -
         0.3515625 * g4 * e2 * b * ((35 * cosine2 - 30) * cosine2 + 3));
    // From radians per second to radians per minute, the unit in which findPosition multiplies by
    // 1440.
    elements.meanMotion = 60 * motion;

    // A rate of exactly 0 means that the file gives none. The bracket is in radians per second,
    // and day::seconds makes it radians per day.
    if (elements.perigeeRate == 0)
        elements.perigeeRate =
            day::seconds *
            (1.5 * g2 * motion * (2 - 2.5 * sine2) *
                 (1 + 1.5 * g2 * ((2 + e2 / 2 - 2 * b) - (1.7916667 - e2 / 48 - 3 * b) * sine2)) -
             1.25 * g2 * g2 * e2 * keplerMotion * cosine2 * cosine2 -
             4.375 * g4 * keplerMotion *
                 ((1.7142857 + (5.25 * sine2 - 6.642857) * sine2) +
                  (1.928571 + (5.0625 * sine2 - 6.75) * sine2) * e2));
    // As for the perigee. The minus sign turns the node backwards in an orbit inclined by less
    // than 90 degrees, where the cosine is positive.
    if (elements.ascNodeRate == 0)
        elements.ascNodeRate =
            -day::seconds * cosine *
            (1.5 * g2 * motion *
                 (1 + 1.5 * g2 *
                          ((e2 / 6 + 1.5 - 2 * b) - (1.666667 - 0.2083333 * e2 - 3 * b) * sine2)) +
             4.375 * g4 * keplerMotion * (1 + 1.5 * e2) * (0.8571428 - 1.5 * sine2));

    elements.perigeeHeight = axis * (1 - e) - earthRadius;
    elements.apogeeHeight = axis * (1 + e) - earthRadius;
}

template <typename Elements>
void store(const Choice& choice, int rateFlag, Elements& elements) {
    const ElementSet& set = choice.set;
    elements.epochMjd = set.epochMjd;
    elements.semiMajorAxis = set.semiMajorAxis;
    elements.eccentricity = set.eccentricity;
    elements.inclination = set.inclination * radiansPerDegree;
    elements.ascNode = set.ascNode * radiansPerDegree;
    elements.perigee = set.perigee * radiansPerDegree;
    elements.meanAnomaly = set.meanAnomaly * radiansPerDegree;
    elements.semiMajorAxisRate = set.semiMajorAxisRate;
    elements.eccentricityRate = set.eccentricityRate;
    elements.inclinationRate = set.inclinationRate * radiansPerDegree;
    elements.ascNodeRate = set.ascNodeRate * radiansPerDegree;
    elements.perigeeRate = set.perigeeRate * radiansPerDegree;
    // Needs all fields above, in radians, and a rate taken from the file keeps derive from
    // computing its own.
    derive(elements);
    // The motion goes with the axis to the power -1.5 and is 0.0743668 radians per minute at one
    // Earth radius; this is its derivative by time. With any other rateFlag the field keeps the
    // value it had.
    if (rateFlag == 0)
        elements.meanMotionRate = -1.5 * 0.0743668 *
                                  std::pow(elements.semiMajorAxis / earthRadius, -2.5) *
                                  elements.semiMajorAxisRate / earthRadius;
}

int storeForProcess(int status, const Choice& choice, int rateFlag) {
    // After a failure atElement keeps its former set.
    if (status != 0) return status;
    store(choice, rateFlag, atElement);
    return atMJDate(choice.set.epochMjd, &atElement.epoch);
}

}  // namespace

int atSetElement(const char* filename, double mjd, int rateFlag) {
    Choice choice;
    // choice is passed by reference, so it is filled before storeForProcess begins, whatever the
    // order of the arguments.
    return storeForProcess(chooseFromText(filename, mjd, choice), choice, rateFlag);
}

int atSetElement2(const char* filename, double mjd, int rateFlag) {
    fitsfile* const file = openFits(filename);
    if (!file) {
        std::fputs("Specified file is not a FITS orbital file; trying old style\n", stderr);
        return atSetElement(filename, mjd, rateFlag);
    }
    Choice choice;
    // Callers get the one code for any fault in a FITS file; atSetElement3 passes on the status
    // itself.
    const int status = chooseFromFits(file, mjd, choice) == 0 ? 0 : noElements;
    return storeForProcess(status, choice, rateFlag);
}

int atSetElement3(AtOrbElem3* elements, const char* filename, double mjd, int rateFlag) {
    Choice choice;
    // A file that doesn't open as FITS is tried as text, here without a message.
    fitsfile* const file = openFits(filename);
    const int status =
        file ? chooseFromFits(file, mjd, choice) : chooseFromText(filename, mjd, choice);
    // Nothing has been written to the caller's record up to here.
    if (status != 0) return status;
    store(choice, rateFlag, *elements);
    elements->epoch = choice.set.epoch;
    elements->nextEpoch = choice.next.epoch;
    elements->nextEpochMjd = choice.next.epochMjd;
    return 0;
}
