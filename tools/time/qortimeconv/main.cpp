/// Converts a time between mission time, TT and UTC, and between six forms of text.

#include "libqorlog_1.0/report.h"
#include "libvuq_2.9/parameters.h"
#include "parametervalues/calibrationparameter.h"
#include "qorapp.h"
#include "timesystems.h"
#include "timetexts.h"
#include "toolrun/toolrun.h"

using qorlog::fail;
using qorlog::logInfo;
using qorlog::logOut;
using namespace qortimeconv;
using qortime::QorDateTime;

namespace {

// Once normalized, a system is M, T or U and a format is s, d, c1, c2, j or m. An empty one stands
// for text that wasn't recognized.
struct Par {
    std::string intime, insys, inform;
    std::string outsys, outform;
    std::string epochtime, epochsys, epochform;
    std::string leapsecfile;
    int numdigits = 0;
};

// The epoch can't be given as s or d, because these count from an epoch themselves. The limit on
// digits comes from powers of ten: 10^18 fits into a long long, whose maximum is about 9.2 *
// 10^18, but 10^19 doesn't.
void check(const Par& par) {
    const struct {
        bool failed;
        const char* message;
    } checks[] = {
        {par.insys.empty(), "insys parameter has invalid value; must be M, T, or U"},
        {par.inform.empty(), "inform parameter has invalid value; must be s, d, c1, c2, j, or m"},
        {par.outsys.empty(), "outsys parameter has invalid value; must be M, T, or U"},
        {par.outform.empty(), "outform parameter has invalid value; must be s, d, c1, c2, j, or m"},
        {par.epochsys.empty(), "epochsys parameter has invalid value; must be M, T, or U"},
        {par.epochform.empty() || par.epochform == "s" || par.epochform == "d",
         "epochform parameter has invalid value; must be c1, c2, j, or m"},
        {par.numdigits > 18,
         "numdigits cannot be more than 18 due to the range limit of the 'long long' data type"},
    };
    bool failed = false;
    // All checks are gone through before failing, so that one run names every wrong value.
    for (const auto& one : checks) {
        if (one.failed) logOut() << one.message << std::endl;
        failed |= one.failed;
    }
    if (failed) fail("invalid value for parameter");
    // Mission time is a number counted from the epoch and has no date to be read from a calendar
    // form or a JD.
    if (par.insys == "M" && par.inform != "s" && par.inform != "d")
        fail("input MET times must be in (s)econds or (d)ays");
}

Par getPar() {
    using qorapp::getParString;
    // The braces make the parameters be asked for in this order.
    const Par par{getParString("intime"),
                  normalizeSystem(getParString("insys")),
                  normalizeFormat(getParString("inform")),
                  normalizeSystem(getParString("outsys")),
                  normalizeFormat(getParString("outform")),
                  getParString("epochtime"),
                  normalizeSystem(getParString("epochsys")),
                  normalizeFormat(getParString("epochform")),
                  getParString("leapsecfile"),
                  qorapp::getParInt("numdigits")};
    check(par);
    return par;
}

// Has to run before doWork, whose conversions all use this table.
void initialize(const Par& par, qortime::leapsec::LeapSecTable& leapSeconds) {
    qortime::leapsec::load(parametervalues::resolveParameter("leapsecfile", par.leapsecfile,
                                                             parametervalues::leapSecondQuery),
                           leapSeconds);
    qorapp::writeParametersToLog();
}

/// One time in all forms.
struct Texts {
    std::string seconds, days, cal1, cal2, jd, mjd;

    // Expects a format that check has let through, as anything unknown would end up as MJD.
    const std::string& in(const std::string& format) const {
        if (format == "s") return seconds;
        if (format == "d") return days;
        if (format == "c1") return cal1;
        if (format == "c2") return cal2;
        return format == "j" ? jd : mjd;
    }
};

/// Mission time, the TT since the epoch, has no date: its forms are differences.
Texts describeMissionTime(const QorDateTime& time, const QorDateTime& epoch, int digits) {
    // For a difference, JD and MJD have no zero point that could tell them apart, so both are the
    // days with a plus sign: 63072001 s give +730.000011574074.
    const std::string days = reformatFromDateTime(time, &epoch, "d", digits);
    return {reformatFromDateTime(time, &epoch, "s", digits),
            days,
            formatDifference(epoch, time, "c1", digits),
            formatDifference(epoch, time, "c2", digits),
            "+" + days,
            "+" + days};
}

Texts describe(const QorDateTime& time, const QorDateTime& epoch, int digits, long leapSeconds) {
    // The difference of the dates takes every day as 86400 s, so the leap seconds are added here,
    // and to the seconds only. From 2014-01-01 to 2016-01-01T00:00:00.5 there are 730 days, or
    // 63072000.5 s; the leap second of June 2015 makes it 63072001.5, while the days remain
    // 730.0000057.
    double seconds = 0;
    qortime::reformatDateTimeAsSeconds(time, epoch, seconds);
    return {formatDecimal(digits, seconds + static_cast<double>(leapSeconds)),
            reformatFromDateTime(time, &epoch, "d", digits),
            reformatFromDateTime(time, nullptr, "c1", digits),
            reformatFromDateTime(time, nullptr, "c2", digits),
            reformatFromDateTime(time, nullptr, "j", digits),
            reformatFromDateTime(time, nullptr, "m", digits)};
}

// All six forms appear only at a chatter of 3 or more; the chosen one goes to the normal output.
// The systems are those that doWork left in par, so a mission time is shown as T.
void report(const Par& par, const Texts& texts, double gpsTime) {
    logInfo(3) << "SECONDS: " << texts.seconds << std::endl;
    logInfo(3) << "DAYS:    " << texts.days << std::endl;
    logInfo(3) << "CAL1:    " << texts.cal1 << std::endl;
    logInfo(3) << "CAL2:    " << texts.cal2 << std::endl;
    logInfo(3) << "JD:      " << texts.jd << std::endl;
    logInfo(3) << "MJD:     " << texts.mjd << std::endl;
    logInfo(3) << "GPS:     " << formatDecimal(par.numdigits, gpsTime) << " s" << std::endl;
    logOut() << "input time:  " << par.intime << "  input time system:  " << par.insys
             << "  input format:  " << par.inform << std::endl;
    logOut() << "output time: " << texts.in(par.outform) << "  output time system: " << par.outsys
             << "  output format: " << par.outform << std::endl;
}

// Mission time is handled as TT counted from the epoch. M is therefore replaced by T in par, and
// toMissionTime remembers that the result must be written as a difference.
void doWork(Par& par, qortime::leapsec::LeapSecTable& leapSeconds) {
    const bool toMissionTime = par.outsys == "M";
    if (toMissionTime) par.outsys = "T";
    if (par.insys == "M") par.insys = "T";

    const QorDateTime epoch = reformatToDateTime(par.epochtime, par.epochform, nullptr);
    // The epoch is needed in the system of the input and in that of the output, since each
    // difference must stay within one system. At the start of 2014, TT was 67.184 s ahead of UTC,
    // and mixing the two would shift the result by that much.
    const QorDateTime inEpoch = convertDateTime(epoch, par.epochsys, par.insys, leapSeconds);
    const QorDateTime outEpoch = convertDateTime(epoch, par.epochsys, par.outsys, leapSeconds);
    const QorDateTime input = reformatToDateTime(par.intime, par.inform, &inEpoch);
    const QorDateTime output = convertDateTime(input, par.insys, par.outsys, leapSeconds);

    // TT has no leap seconds, so only an output in UTC needs the count.
    const long leaps =
        par.outsys == "U" ? qortime::numLeapSecInInterval(outEpoch, output, leapSeconds) : 0;
    const Texts texts = toMissionTime ? describeMissionTime(output, outEpoch, par.numdigits)
                                      : describe(output, outEpoch, par.numdigits, leaps);
    // Taken from the input, so it doesn't depend on the chosen output system.
    const double gpsTime = calcGPSTime(input, par.insys, leapSeconds);
    // Scripts can fetch the results from the parameter file. There the GPS time is the plain
    // number, whereas the log shows it with numdigits digits.
    vuq::set("outtime", texts.in(par.outform));
    vuq::set("gpstime", gpsTime);
    report(par, texts, gpsTime);
}

}  // namespace

int main(int argc, char** argv) {
    // Both are shared by the steps below, which fill and use them in turn: the parameters name the
    // leap second file, and the conversions need its table.
    Par par;
    qortime::leapsec::LeapSecTable leapSeconds;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, leapSeconds); },
        [&] { doWork(par, leapSeconds); }, [] {},
        {.parameterList = toolrun::RunDifferences::ParameterList::never});
}
