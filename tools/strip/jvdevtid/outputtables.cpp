/*
 * Describes the columns of the event and calibration tables as lists, and writes the rows. Each
 * entry joins the description of a column to a function that binds it to a member of an
 * OccurrenceResult. create uses the descriptions to make the file, and connect later binds the
 * same columns by name. From then on a row is written by changing the bound objects and calling
 * writeNext, so these must not move while the table is in use.
 */
#include "outputtables.h"

#include <functional>

#include "libqorlog_1.0/report.h"
#include "occurrencefiles/eventcolumns.h"

using outputcolumns::OutputColumn;
using qorlog::logInfo;

namespace jvdevtidlib {
namespace {

using Result = OccurrenceResult;

/// A column, and how it is bound to what fills it.
struct ResultColumn : OutputColumn {
    // Receives the result only when a table is opened, so one column definition can serve both
    // tables, each with its own result.
    std::function<void(qorfits::Router&, const std::string& column, Result&)> connect;
};
using ResultColumns = std::vector<ResultColumn>;

// Makes the connect function for a single value. Without isNull the column is bound with no null
// flag. The lambda captures the member pointers by copy, because it outlives this call.
template <typename T>
auto value(T Result::* member, char Result::* isNull = nullptr) {
    return [=](qorfits::Router& router, const std::string& column, Result& result) {
        router.connectScalar(qorfits::writeOnly, column, result.*member,
                             isNull ? &(result.*isNull) : nullptr);
    };
}

// Chosen for array members, with the length taken from their type: sigpos binds 10 values, which
// must agree with the 10 in its column's "10I".
template <typename T, std::size_t count>
auto value(std::array<T, count> Result::* member) {
    return [=](qorfits::Router& router, const std::string& column, Result& result) {
        router.connectFixedLengthArray(qorfits::writeOnly, column, (result.*member).data(), nullptr,
                                       count);
    };
}

void connectRecoStatus(qorfits::Router& router, const std::string& column, Result& result) {
    router.connectBits(qorfits::writeOnly, column, result.recoStatus);
}

// Separate from value because EPICUT has a null flag for each layer, and the array form of value
// binds none.
void connectEpicut(qorfits::Router& router, const std::string& column, Result& result) {
    router.connectFixedLengthArray(qorfits::writeOnly, column, result.epicut.data(),
                                   result.epicutNull.data(), layerCount);
}

// What both tables have.
const ResultColumn categoryColumn{{"EVTCAT", "1B", "Event category"}, value(&Result::evtcat)},
    layerColumn{occurrencefiles::layerColumn, value(&Result::layer, &Result::isNull)},
    energyColumn{{"ENE_TOTAL", "D", "Sum of EPI for occurrence"},
                 value(&Result::eneTotal, &Result::isNull)},
    piColumn{occurrencefiles::piColumn, value(&Result::pi, &Result::piNull)},
    recoStatusColumn{{"RECO_STATUS", "16X", "Reconstruction Status"}, connectRecoStatus},
    rawxColumn{occurrencefiles::rawxColumn, value(&Result::rawx, &Result::isNull)},
    rawyColumn{occurrencefiles::rawyColumn, value(&Result::rawy, &Result::isNull)};

// Both create and connect read this list, so a column added here is made in the file and also
// filled.
const ResultColumns& eventColumns() {
    using occurrencefiles::coordinateColumn;
    // The eight coordinate columns share one member and so have the same content in a row: null
    // without an event, and otherwise the member's value.
    const auto later = value(&Result::laterCoordinate, &Result::isNull);
    static const ResultColumns columns{
        categoryColumn,
        {{"SIGNAL", "10I", "Number of Signals per side"}, value(&Result::signal)},
        {{"SIGPOS", "10I", "Signal position per side (X or Y)"}, value(&Result::sigpos)},
        {{"SIGEPI", "10E", "Sum of EPI per side"}, value(&Result::sigepi)},
        {{"GOODBAD", "10I", "0=good 1=bad per side"}, value(&Result::goodbad)},
        {{"VALIDHITS", "5I", "Hit validity per layer"}, value(&Result::validhits)},
        layerColumn,
        energyColumn,
        piColumn,
        recoStatusColumn,
        rawxColumn,
        rawyColumn,
        {{"EPITOP", "5E", "EPI total top layers"}, value(&Result::epitop)},
        {{"EPIBOT", "5E", "EPI total bottom layers"}, value(&Result::epibot)},
        {{"EPICUT", "5I", "Energy cut test code for layer", "", -999}, connectEpicut},
        {coordinateColumn("ACTX", "X", "ACT", 256), later},
        {coordinateColumn("ACTY", "Y", "ACT", 256), later},
        {coordinateColumn("DETX", "X", "DET", 256), later},
        {coordinateColumn("DETY", "Y", "DET", 256), later},
        {coordinateColumn("FOCX", "X", "FOC", 1810), later},
        {coordinateColumn("FOCY", "Y", "FOC", 1810), later},
        {coordinateColumn("X", "X", "SKY", 1810), later},
        {coordinateColumn("Y", "Y", "SKY", 1810), later},
    };
    return columns;
}

const ResultColumns& calibrationColumns() {
    static const ResultColumns columns{
        layerColumn,    {{"SIDE", "1B", "Side number"}, value(&Result::side)},
        energyColumn,   piColumn,
        categoryColumn, rawxColumn,
        rawyColumn,     recoStatusColumn};
    return columns;
}

void create(qorfits::FilePtr input, const std::string& name, const ResultColumns& columns,
            qorfits::FilePtr& output) {
    // Only the OutputColumn part of each entry is passed on; the connect functions play no part in
    // making the file.
    occurrencefiles::createOutput(input, name, "JVD", {columns.begin(), columns.end()}, output);
}

/// Also goes to the first row.
void connect(qorfits::FilePtr file, const ResultColumns& columns, jvdwkzevtid::SFFRowData& row,
             Result& result, qorfits::Router& router) {
    // doWork binds the same row to the input for reading, so the occurrence columns of the row
    // just read are carried over to the output.
    row.connectOccurrence(router, qorfits::writeOnly);
    for (const ResultColumn& column : columns) column.connect(router, column.name, result);
    qorfits::firstRow(file);
}

// connect leaves the file at row 1 and each call moves it on by one, so call this exactly once for
// each finished row.
void writeNext(qorfits::FilePtr file) {
    qorfits::writeRow(file);
    qorfits::nextRow(file);
}

}  // namespace

void createOutputFile(qorfits::FilePtr input, const std::string& name, qorfits::FilePtr& output) {
    logInfo(2) << "Creating output file: " << name << std::endl;
    create(input, name, eventColumns(), output);
}

void createCalibrationFile(qorfits::FilePtr input, const std::string& name,
                           qorfits::FilePtr& output) {
    create(input, name, calibrationColumns(), output);
}

EventTable::EventTable(qorfits::FilePtr file, jvdwkzevtid::SFFRowData& row,
                       OccurrenceResult& result)
    : file_(file), router_(file) {
    connect(file, eventColumns(), row, result, router_);
}

void EventTable::write() { writeNext(file_); }

CalibrationTable::CalibrationTable(qorfits::FilePtr file, jvdwkzevtid::SFFRowData& row)
    : file_(file), router_(file) {
    // Binds the table's own side_ and not the result of the event table, so that write can change
    // it freely. The router keeps the address of side_, which is why doWork constructs the table
    // in place with emplace.
    connect(file, calibrationColumns(), row, side_, router_);
}

void CalibrationTable::write(const OccurrenceResult& result, const Layers& layers) {
    // Brings along what is the same for all rows of the occurrence, such as EVTCAT and
    // RECO_STATUS, and the sigepi that writeSide reads.
    side_ = result;
    // These rows have a layer and position even when the occurrence gave no event. With the flag
    // still set, LAYER, RAWX, RAWY and ENE_TOTAL would be written as null.
    side_.isNull = 0;
    for (int layer = 0; layer < layerCount; ++layer) {
        const LayerHits& hits = layers[layer];
        // count() is needed as well, because valid is true for a layer without signals.
        if (hits.count() == 0 || !hits.valid) continue;
        side_.layer = layer;
        // Each side measures one coordinate, and the other is written as 0. Layer 2 gives a row
        // for side 2 with RAWY and one for side 7 with RAWX.
        writeSide(topSide(layer), 0, hits.top.hitPosition);
        writeSide(bottomSide(layer), hits.bottom.hitPosition, 0);
    }
}

void CalibrationTable::writeSide(int side, int rawx, int rawy) {
    side_.side = side;
    side_.rawx = rawx;
    side_.rawy = rawy;
    // Replaces the copied total of the occurrence with the energy of this side. PI has to be
    // derived again from it, or it would still belong to the occurrence.
    side_.eneTotal = side_.sigepi[side];
    jvdwkzevtid::convertEPIToPI("JVD", side_.eneTotal, side_.pi, side_.piNull);
    writeNext(file_);
}

}  // namespace jvdevtidlib
