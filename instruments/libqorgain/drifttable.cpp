#include "qorgain.h"

using outputcolumns::addColumns;
using outputcolumns::OutputColumn;

namespace {

void describeRun(qorfits::FilePtr file, const std::string& telescope, const std::string& instrument,
                 const std::string& detector, const std::string& line, double low, double high,
                 double binWidth, const std::string& energyColumn) {
    const struct {
        const char *key, *comment;
        const std::string& value;
    } texts[] = {{"TELESCOP", "Telescope mission name", telescope},
                 {"INSTRUME", "Instrument name", instrument},
                 {"DETNAM", "Detector subsystem", detector},
                 {"ENERGREF", "Calibration line used in fit", line},
                 {"PICOLUMN", "Energy column used in fitting", energyColumn}};
    for (const auto& [key, comment, value] : texts)
        if (!value.empty()) qorfits::writeKeyValStr(file, key, value, comment);
    qorfits::writeKeyValDbl(file, "CH_START", low, "First energy channel");
    qorfits::writeKeyValDbl(file, "CH_STOP", high, "Last energy channel");
    qorfits::writeKeyValDbl(file, "CH_WIDTH", binWidth, "Energy channel width");
}

void append(std::vector<OutputColumn>& columns, const std::vector<OutputColumn>& more) {
    columns.insert(columns.end(), more.begin(), more.end());
}

}  // namespace

std::vector<OutputColumn> qorgain::groupColumns(const std::string& splitColumn,
                                                const std::string& splitFormat,
                                                const std::string& splitDescription) {
    std::vector<OutputColumn> columns = {
        {"TIME", "1D", "Seconds from 01 Jan 2014 00:00:00", "sec"}};
    if (!splitColumn.empty()) columns.push_back({splitColumn, splitFormat, splitDescription});
    append(columns, {{"COR_FIT", "1D", "Ratio of fitted energy to profile"},
                     {"COR_AVE", "1D", "Ratio of bin average energy to profile"},
                     {"CHISQ", "1D", "Reduced Chi^2 of fit"},
                     {"AVGUNBIN", "1D", "Unbinned average energy"},
                     {"AVGBIN", "1D", "Binned average energy"},
                     {"AVGFIT", "1D", "Energy from fit"},
                     {"SHIFT", "1D", "Fitted energy shift"},
                     {"SCALE", "1D", "Fitted count scale factor"},
                     {"BGRND", "1D", "Fitted background counts"},
                     {"SLOPE", "1D", "Fitted background slope"},
                     {"WIDTH", "1D", "Fitted Gaussian convolution width"},
                     {"TELAPSE", "1D", "Seconds between first and last events"},
                     {"EXPOSURE", "1D", "Exposure seconds between first and last events"}});
    return columns;
}

std::vector<OutputColumn> qorgain::spectrumColumns(int pointCount) {
    const std::string format = std::to_string(pointCount) + "D";
    return {{"SPECTRUM", format, "Counts spectrum"}, {"FITPROF", format, "Fitted profile"}};
}

std::vector<OutputColumn> qorgain::uncertaintyColumns(bool functions, int shiftTrials,
                                                      int widthTrials) {
    std::vector<OutputColumn> columns = {
        {"SIGSHLIKE", "1D", "Standard deviation of shift likelihood"},
        {"SIGWDLIKE", "1D", "Standard deviation of width likelihood"},
        {"SIGSHCHI2", "1D", "Standard deviation from shift Chi^2"},
        {"SIGWDCHI2", "1D", "Standard deviation from width Chi^2"}};
    if (!functions) return columns;
    const std::string shifts = std::to_string(shiftTrials) + "D";
    const std::string widths = std::to_string(widthTrials) + "D";
    append(columns, {{"SHIFTS", shifts, "Shift values for error functions"},
                     {"SHLIKE", shifts, "Shift likelihood values"},
                     {"SHCHI2", shifts, "Shift reduced Chi^2 values"},
                     {"WIDTHS", widths, "Width values for error functions"},
                     {"WDLIKE", widths, "Width likelihood values"},
                     {"WDCHI2", widths, "Width reduced Chi^2 values"}});
    return columns;
}

void qorgain::connectResults(qorfits::Router& row, const std::string& splitColumn,
                             bool uncertainties, bool functions, FitResults& results) {
    const auto connect = [&](const std::string& column, auto& value) {
        row.connectScalar(qorfits::writeOnly, column, value);
    };
    const auto connectArray = [&](const std::string& column, std::vector<double>& values) {
        row.connectFixedLengthArray(qorfits::writeOnly, column, values.data(), nullptr,
                                    static_cast<long long>(values.size()));
    };
    connect("TIME", results.groupTime);
    if (!splitColumn.empty()) connect(splitColumn, results.splitValue);
    connect("COR_FIT", results.fittedRatio);
    connect("COR_AVE", results.averageRatio);
    connect("CHISQ", results.chiSquare);
    connect("AVGUNBIN", results.averageUnbinned);
    connect("AVGBIN", results.averageBinned);
    connect("AVGFIT", results.averageFitted);
    connect("SHIFT", results.shift);
    connect("SCALE", results.scale);
    connect("BGRND", results.background);
    connect("SLOPE", results.slope);
    connect("WIDTH", results.width);
    connect("TELAPSE", results.elapsedTime);
    connect("EXPOSURE", results.exposure);
    connect("NEVENT", results.eventCount);
    connectArray("SPECTRUM", results.spectrum);
    connectArray("FITPROF", results.fittedProfile);
    if (!uncertainties) return;
    connect("SIGSHLIKE", results.shiftSigmaLikelihood);
    connect("SIGWDLIKE", results.widthSigmaLikelihood);
    connect("SIGSHCHI2", results.shiftSigmaChiSquare);
    connect("SIGWDCHI2", results.widthSigmaChiSquare);
    if (!functions) return;
    connectArray("SHIFTS", results.shifts);
    connectArray("SHLIKE", results.shiftLikelihood);
    connectArray("SHCHI2", results.shiftChiSquare);
    connectArray("WIDTHS", results.widths);
    connectArray("WDLIKE", results.widthLikelihood);
    connectArray("WDCHI2", results.widthChiSquare);
}

void qorgain::createGainOutput(const std::string& outfile, const std::string& splitColumn,
                               const std::string& telescope, const std::string& instrument,
                               const std::string& detector, bool gridProfile,
                               const std::string& line, double low, double high, double binWidth,
                               const std::string& energyColumn, int pointCount, bool uncertainties,
                               bool functions, int shiftTrials, int widthTrials,
                               qorfits::FilePtr& file) {
    const auto describe = [&] {
        describeRun(file, telescope, instrument, detector, line, low, high, binWidth, energyColumn);
    };
    qorfits::create(outfile, "", &file);
    qorfits::addEmptyTbl(file, "Grid_profile");
    describe();
    addColumns(
        file, {{"ENERGY", "1D", "Pulse height", "chan"}, {"AMPLITUDE", "1D", "Profile amplitude"}});
    if (gridProfile) return;

    qorfits::addEmptyTbl(file, "Drift_energy");
    describe();
    std::vector<OutputColumn> columns = groupColumns(splitColumn, "1J", "Value that groups share");
    append(columns, {{"NEVENT", "1J", "Number of events in fitting group"}});
    append(columns, spectrumColumns(pointCount));
    if (uncertainties) append(columns, uncertaintyColumns(functions, shiftTrials, widthTrials));
    addColumns(file, columns);
}
