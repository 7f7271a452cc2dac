/*
 * Lays out the output of the gain fit and ties its columns to FitResults. The lists of
 * ResultColumn pair a column with the member that fills it, and both sides draw on them:
 * createGainOutput() drops the members to define the columns, while connectResults() uses names
 * and members to route a row. A column added to a list is thus both created and filled. The two
 * functions need the same splitColumn, uncertainties and functions, or members would be connected
 * to columns that the table lacks.
 */
#include <type_traits>
#include <variant>

#include "qorgain.h"

using outputcolumns::addColumns;
using outputcolumns::OutputColumn;
using qorgain::FitResults;

namespace {

// Writes the settings of the run into the current table's header. An empty text is left out, while
// the channel limits and the width are written in any case.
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

/// A column, and which result fills it.
struct ResultColumn : OutputColumn {
    // A pointer to a member needs no object, so the lists can be built before there are results;
    // the member's type decides later between a scalar and an array.
    std::variant<int FitResults::*, double FitResults::*, std::vector<double> FitResults::*> value;
};
using ResultColumns = std::vector<ResultColumn>;

// The scalar columns of a group, but for NEVENT, which createGainOutput() and connectResults()
// each add themselves.
ResultColumns groupResults(const std::string& splitColumn, const std::string& splitFormat,
                           const std::string& splitDescription) {
    ResultColumns columns = {
        {{"TIME", "1D", "Seconds from 01 Jan 2014 00:00:00", "sec"}, &FitResults::groupTime},
        {{splitColumn, splitFormat, splitDescription}, &FitResults::splitValue},
        {{"COR_FIT", "1D", "Ratio of fitted energy to profile"}, &FitResults::fittedRatio},
        {{"COR_AVE", "1D", "Ratio of bin average energy to profile"}, &FitResults::averageRatio},
        {{"CHISQ", "1D", "Reduced Chi^2 of fit"}, &FitResults::chiSquare},
        {{"AVGUNBIN", "1D", "Unbinned average energy"}, &FitResults::averageUnbinned},
        {{"AVGBIN", "1D", "Binned average energy"}, &FitResults::averageBinned},
        {{"AVGFIT", "1D", "Energy from fit"}, &FitResults::averageFitted},
        {{"SHIFT", "1D", "Fitted energy shift"}, &FitResults::shift},
        {{"SCALE", "1D", "Fitted count scale factor"}, &FitResults::scale},
        {{"BGRND", "1D", "Fitted background counts"}, &FitResults::background},
        {{"SLOPE", "1D", "Fitted background slope"}, &FitResults::slope},
        {{"WIDTH", "1D", "Fitted Gaussian convolution width"}, &FitResults::width},
        {{"TELAPSE", "1D", "Seconds between first and last events"}, &FitResults::elapsedTime},
        {{"EXPOSURE", "1D", "Exposure seconds between first and last events"},
         &FitResults::exposure}};
    // The split column goes when groups do not share a value. It is found by its place, so it has
    // to stay second in the list.
    if (splitColumn.empty()) columns.erase(columns.begin() + 1);
    return columns;
}

// One cell holds the whole spectrum: 200 points give the format 200D.
ResultColumns spectrumResults(std::size_t pointCount) {
    const std::string format = std::to_string(pointCount) + "D";
    return {{{"SPECTRUM", format, "Counts spectrum"}, &FitResults::spectrum},
            {{"FITPROF", format, "Fitted profile"}, &FitResults::fittedProfile}};
}

ResultColumns uncertaintyResults(bool functions, std::size_t shiftTrials, std::size_t widthTrials) {
    const std::string shifts = std::to_string(shiftTrials) + "D";
    const std::string widths = std::to_string(widthTrials) + "D";
    ResultColumns columns = {
        {{"SIGSHLIKE", "1D", "Standard deviation of shift likelihood"},
         &FitResults::shiftSigmaLikelihood},
        {{"SIGWDLIKE", "1D", "Standard deviation of width likelihood"},
         &FitResults::widthSigmaLikelihood},
        {{"SIGSHCHI2", "1D", "Standard deviation from shift Chi^2"},
         &FitResults::shiftSigmaChiSquare},
        {{"SIGWDCHI2", "1D", "Standard deviation from width Chi^2"},
         &FitResults::widthSigmaChiSquare},
        {{"SHIFTS", shifts, "Shift values for error functions"}, &FitResults::shifts},
        {{"SHLIKE", shifts, "Shift likelihood values"}, &FitResults::shiftLikelihood},
        {{"SHCHI2", shifts, "Shift reduced Chi^2 values"}, &FitResults::shiftChiSquare},
        {{"WIDTHS", widths, "Width values for error functions"}, &FitResults::widths},
        {{"WDLIKE", widths, "Width likelihood values"}, &FitResults::widthLikelihood},
        {{"WDCHI2", widths, "Width reduced Chi^2 values"}, &FitResults::widthChiSquare}};
    // Cuts the list behind the four scalars, so they have to stay ahead of the arrays.
    if (!functions) columns.resize(4);  // the standard deviations
    return columns;
}

// Copying each element into its base class drops the member pointer and keeps the description of
// the column.
std::vector<OutputColumn> withoutResults(const ResultColumns& columns) {
    return {columns.begin(), columns.end()};
}

template <typename Column>
void append(std::vector<Column>& columns, const std::vector<Column>& more) {
    columns.insert(columns.end(), more.begin(), more.end());
}

}  // namespace

std::vector<OutputColumn> qorgain::groupColumns(const std::string& splitColumn,
                                                const std::string& splitFormat,
                                                const std::string& splitDescription) {
    return withoutResults(groupResults(splitColumn, splitFormat, splitDescription));
}

// pointCount has to be the one given to initializeFitResults(), so that a cell is as long as the
// vector that connectResults() hands over.
std::vector<OutputColumn> qorgain::spectrumColumns(int pointCount) {
    return withoutResults(spectrumResults(pointCount));
}

std::vector<OutputColumn> qorgain::uncertaintyColumns(bool functions, int shiftTrials,
                                                      int widthTrials) {
    return withoutResults(uncertaintyResults(functions, shiftTrials, widthTrials));
}

// The router gets the addresses and lengths of the members, so initializeFitResults() has to size
// the vectors before, and results may be neither moved nor resized while rows are written.
void qorgain::connectResults(qorfits::Router& row, const std::string& splitColumn,
                             bool uncertainties, bool functions, FitResults& results) {
    // Only names and members count here; the formats were settled when the table was created.
    ResultColumns columns = groupResults(splitColumn, "", "");
    columns.push_back({{"NEVENT", "", ""}, &FitResults::eventCount});
    append(columns, spectrumResults(results.spectrum.size()));
    if (uncertainties)
        append(columns,
               uncertaintyResults(functions, results.shifts.size(), results.widths.size()));
    for (const ResultColumn& column : columns) {
        // The template parameter is the member's own type, so one lambda serves the int, the
        // double and the vector, whose data go out as an array of fixed length.
        const auto connect = [&]<typename T>(T FitResults::* member) {
            T& value = results.*member;
            if constexpr (std::is_arithmetic_v<T>)
                row.connectScalar(qorfits::writeOnly, column.name, value);
            else
                row.connectFixedLengthArray(qorfits::writeOnly, column.name, value.data(), nullptr,
                                            static_cast<long long>(value.size()));
        };
        std::visit(connect, column.value);
    }
}

void qorgain::createGainOutput(const std::string& outfile, const std::string& splitColumn,
                               const std::string& telescope, const std::string& instrument,
                               const std::string& detector, bool gridProfile,
                               const std::string& line, double low, double high, double binWidth,
                               const std::string& energyColumn, int pointCount, bool uncertainties,
                               bool functions, int shiftTrials, int widthTrials,
                               qorfits::FilePtr& file) {
    // Takes file by reference, since create() sets it only afterwards, and writes into the table
    // that was added last; hence a call after each addEmptyTbl().
    const auto describe = [&] {
        describeRun(file, telescope, instrument, detector, line, low, high, binWidth, energyColumn);
    };
    qorfits::create(outfile, "", &file);
    qorfits::addEmptyTbl(file, "Grid_profile");
    describe();
    addColumns(
        file, {{"ENERGY", "1D", "Pulse height", "chan"}, {"AMPLITUDE", "1D", "Profile amplitude"}});
    // A run that wants only the profile ends with the first table.
    if (gridProfile) return;

    qorfits::addEmptyTbl(file, "Drift_energy");
    describe();
    std::vector<OutputColumn> columns = groupColumns(splitColumn, "1J", "Value that groups share");
    // The name has to match the one in connectResults(), as this column is in none of the shared
    // lists.
    columns.push_back({"NEVENT", "1J", "Number of events in fitting group"});
    append(columns, spectrumColumns(pointCount));
    if (uncertainties) append(columns, uncertaintyColumns(functions, shiftTrials, widthTrials));
    addColumns(file, columns);
}
