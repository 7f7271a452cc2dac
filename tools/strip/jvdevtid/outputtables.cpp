#include "outputtables.h"

#include "libqorlog_1.0/report.h"
#include "occurrencefiles/eventcolumns.h"

using outputcolumns::OutputColumn;
using qorlog::logInfo;

namespace jvdevtidlib {
namespace {

using occurrencefiles::coordinateColumn;
const OutputColumn categoryColumn{"EVTCAT", "1B", "Event category"},
    energyColumn{"ENE_TOTAL", "D", "Sum of EPI for occurrence"},
    recoStatusColumn{"RECO_STATUS", "16X", "Reconstruction Status"};

template <typename T, std::size_t count>
void connect(qorfits::Router& router, const char* column, std::array<T, count>& values,
             char* nulls = nullptr) {
    router.connectFixedLengthArray(qorfits::writeOnly, column, values.data(), nulls, count);
}

void connectRecoStatus(qorfits::Router& router, OccurrenceResult& result) {
    router.connectBits(qorfits::writeOnly, "RECO_STATUS", result.recoStatus);
}

}  // namespace

void createOutputFile(qorfits::FilePtr input, const std::string& name, qorfits::FilePtr& output) {
    logInfo(2) << "Creating output file: " << name << std::endl;
    occurrencefiles::createOutput(input, name, "JVD",
                                  {
                                      categoryColumn,
                                      {"SIGNAL", "10I", "Number of Signals per side"},
                                      {"SIGPOS", "10I", "Signal position per side (X or Y)"},
                                      {"SIGEPI", "10E", "Sum of EPI per side"},
                                      {"GOODBAD", "10I", "0=good 1=bad per side"},
                                      {"VALIDHITS", "5I", "Hit validity per layer"},
                                      occurrencefiles::layerColumn,
                                      energyColumn,
                                      occurrencefiles::piColumn,
                                      recoStatusColumn,
                                      occurrencefiles::rawxColumn,
                                      occurrencefiles::rawyColumn,
                                      {"EPITOP", "5E", "EPI total top layers"},
                                      {"EPIBOT", "5E", "EPI total bottom layers"},
                                      {"EPICUT", "5I", "Energy cut test code for layer", "", -999},
                                      coordinateColumn("ACTX", "X", "ACT", 256),
                                      coordinateColumn("ACTY", "Y", "ACT", 256),
                                      coordinateColumn("DETX", "X", "DET", 256),
                                      coordinateColumn("DETY", "Y", "DET", 256),
                                      coordinateColumn("FOCX", "X", "FOC", 1810),
                                      coordinateColumn("FOCY", "Y", "FOC", 1810),
                                      coordinateColumn("X", "X", "SKY", 1810),
                                      coordinateColumn("Y", "Y", "SKY", 1810),
                                  },
                                  output);
}

void createCalibrationFile(qorfits::FilePtr input, const std::string& name,
                           qorfits::FilePtr& output) {
    occurrencefiles::createOutput(input, name, "JVD",
                                  {occurrencefiles::layerColumn,
                                   {"SIDE", "1B", "Side number"},
                                   energyColumn,
                                   occurrencefiles::piColumn,
                                   categoryColumn,
                                   occurrencefiles::rawxColumn,
                                   occurrencefiles::rawyColumn,
                                   recoStatusColumn},
                                  output);
}

EventTable::EventTable(qorfits::FilePtr file, jvdwkzevtid::SFFRowData& row,
                       OccurrenceResult& result)
    : file_(file), router_(file) {
    using qorfits::writeOnly;
    row.connectOccurrence(router_, writeOnly);
    router_.connectScalar(writeOnly, "EVTCAT", result.evtcat);
    router_.connectScalar(writeOnly, "LAYER", result.layer, &result.isNull);
    router_.connectScalar(writeOnly, "RAWX", result.rawx, &result.isNull);
    router_.connectScalar(writeOnly, "RAWY", result.rawy, &result.isNull);
    router_.connectScalar(writeOnly, "ENE_TOTAL", result.eneTotal, &result.isNull);
    router_.connectScalar(writeOnly, "PI", result.pi, &result.piNull);
    for (const char* column : {"ACTX", "ACTY", "DETX", "DETY", "FOCX", "FOCY", "X", "Y"})
        router_.connectScalar(writeOnly, column, result.laterCoordinate, &result.isNull);
    connectRecoStatus(router_, result);
    connect(router_, "SIGNAL", result.signal);
    connect(router_, "SIGPOS", result.sigpos);
    connect(router_, "SIGEPI", result.sigepi);
    connect(router_, "GOODBAD", result.goodbad);
    connect(router_, "EPITOP", result.epitop);
    connect(router_, "EPIBOT", result.epibot);
    connect(router_, "EPICUT", result.epicut, result.epicutNull.data());
    connect(router_, "VALIDHITS", result.validhits);
    qorfits::firstRow(file_);
}

void EventTable::write() {
    qorfits::writeRow(file_);
    qorfits::nextRow(file_);
}

CalibrationTable::CalibrationTable(qorfits::FilePtr file, jvdwkzevtid::SFFRowData& row,
                                   OccurrenceResult& result)
    : file_(file), router_(file), result_(result) {
    using qorfits::writeOnly;
    row.connectOccurrence(router_, writeOnly);
    router_.connectScalar(writeOnly, "LAYER", layer_);
    router_.connectScalar(writeOnly, "SIDE", side_);
    router_.connectScalar(writeOnly, "ENE_TOTAL", energy_);
    router_.connectScalar(writeOnly, "PI", pi_, &piNull_);
    router_.connectScalar(writeOnly, "EVTCAT", result.evtcat);
    router_.connectScalar(writeOnly, "RAWX", rawx_);
    router_.connectScalar(writeOnly, "RAWY", rawy_);
    connectRecoStatus(router_, result);
    qorfits::firstRow(file_);
}

void CalibrationTable::write(const Layers& layers) {
    for (layer_ = 0; layer_ < layerCount; ++layer_) {
        const LayerHits& hits = layers[layer_];
        if (hits.count() == 0 || !hits.valid) continue;
        rawx_ = 0;
        rawy_ = hits.top.hitPosition;
        writeSide(topSide(layer_));
        rawx_ = hits.bottom.hitPosition;
        rawy_ = 0;
        writeSide(bottomSide(layer_));
    }
}

void CalibrationTable::writeSide(int side) {
    side_ = side;
    energy_ = result_.sigepi[side];
    jvdwkzevtid::convertEPIToPI("JVD", energy_, pi_, piNull_);
    qorfits::writeRow(file_);
    qorfits::nextRow(file_);
}

}  // namespace jvdevtidlib
