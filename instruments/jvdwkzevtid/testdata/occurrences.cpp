/*
 * Builds the tables of occurrences that tests write to FITS files. columns() lays out what the
 * families share, pairing each column with a default cell and taking widths from a Family. The two
 * public table functions supply that Family, let eventTable combine the columns with the cells a
 * test sets, and add the header keywords. The widths repeat those in the constructor of
 * SFFRowData, so a change to one has to be made in both.
 */
#include "occurrences.h"

namespace {

using Numbers = std::vector<double>;

/// What differs between the families: the width of each flag column, the room of the lists and the
/// type of ASIC numbers.
struct Family {
    // layers is the width of FLAG_SEU and FLAG_LCHK, shield that of FLAG_HITPAT and FLAG_FASTBGO.
    // asics serves both as a width of bit columns and as the room of lists.
    int flags, layers, trigpat, shield, asics, readouts;
    const char* asicType;
    // A whole column, because both its format and its default differ between the families.
    EventColumn trigger;
};

std::string bits(int count) { return std::to_string(count) + "X"; }

std::vector<EventColumn> columns(const Family& family) {
    // Makes a variable-length column with its longest length in parentheses, such as "1PB(208)"
    // for type B and room 208. The default cell is an empty list.
    const auto list = [](const char* name, const char* type, int room) {
        return EventColumn{{name, std::string("1P") + type + "(" + std::to_string(room) + ")"},
                           Numbers{}};
    };
    const auto flags = [](const char* name, int count) {
        // Parentheses matter: Numbers(8) is eight zeros, while Numbers{8} would be a single 8.
        return EventColumn{{name, bits(count)}, Numbers(count)};
    };
    const int asics = family.asics, readouts = family.readouts;
    // The defaults describe an ordinary occurrence: TIME lies between the TSTART and TSTOP set
    // below, and one FLAG_TRIGPAT flag is set, without which getOccurrenceMode would return
    // pseudo. The numbers in the 1V columns exceed 2147483647, so reading them as signed 32-bit
    // integers would fail.
    return {
        {{"TIME", "1D", "s"}, 1500.0},
        {{"S_TIME", "1D", "s"}, 1500.0},
        {{"ADU_CNT", "1J"}, 1},
        {{"L32TI", "1V"}, 4000000000LL},
        {{"OCCURRENCE_ID", "1K"}, 1},
        {{"LOCAL_TIME", "1V"}, 3000000000LL},
        {{"CATEGORY", "1B"}, 200},
        flags("FLAGS", family.flags),
        flags("FLAG_SEU", family.layers),
        flags("FLAG_LCHK", family.layers),
        family.trigger,
        {{"FLAG_TRIGPAT", bits(family.trigpat)}, bitCell(family.trigpat, {1})},
        flags("FLAG_HITPAT", family.shield),
        flags("FLAG_FASTBGO", family.shield),
        {{"LIVETIME", "1V"}, 3500000000LL},
        {{"NUM_ASIC", "1B"}, 0},
        list("RAW_ASIC_DATA", "B", 19552),
        flags("PROC_STATUS", 32),
        flags("STATUS", 8),
        list("ASIC_ID", family.asicType, asics),
        list("ASIC_ID_RMAP", "B", asics),
        flags("ASIC_CHIP", asics),
        flags("ASIC_TRIG", asics),
        flags("ASIC_SEU", asics),
        list("READOUT_FLAG", "K", asics),
        list("NUM_READOUT", "I", asics),
        list("ASIC_REF", "I", asics),
        list("ASIC_CMN", "I", asics),
        list("READOUT_ASIC_ID", family.asicType, readouts),
        list("READOUT_ID", "B", readouts),
        list("READOUT_ID_RMAP", "I", readouts),
        list("PHA", "I", readouts),
        list("EPI", "E", readouts),
    };
}

void addObservationKeys(FitsTable& table, const char* instrument, const char* detector) {
    table.key("TELESCOP", "QORVAN").key("INSTRUME", instrument).key("DETNAM", detector);
    table.key("DATAMODE", "CAMERA_NORMAL1").key("DATE-OBS", "2016-03-01T00:00:00");
    table.key("TSTART", 1000.0).key("TSTOP", 2000.0);
}

}  // namespace

FitsTable comptonOccurrences(const std::vector<EventValues>& occurrences) {
    std::vector<EventColumn> all = columns({.flags = 64,
                                            .layers = 1,
                                            .trigpat = 31,
                                            .shield = 4,
                                            .asics = 208,
                                            .readouts = 13312,
                                            .asicType = "I",
                                            .trigger = {{"FLAG_TRIG", "1B"}, 5}});
    // Columns of WKZ only, placed after the shared ones. Their zeros include FLAG_CALMODE, so a
    // default row is not in calibration mode.
    for (const auto& [name, count] : {std::pair{"FLAG_LCHKQXO", 1},
                                      {"FLAG_CCBUSY", 3},
                                      {"FLAG_HITPAT_CC", 3},
                                      {"FLAG_CALMODE", 1}})
        all.push_back({{name, bits(count)}, Numbers(count)});
    FitsTable table = eventTable(all, occurrences);
    addObservationKeys(table, "WKZ1", "QK1");
    return table;
}

FitsTable imagerOccurrences(const std::vector<EventValues>& occurrences) {
    // The ASIC numbers are bytes here and 16-bit integers for WKZ; SFFRowData reads both into
    // shorts.
    FitsTable table = eventTable(columns({.flags = 32,
                                          .layers = 5,
                                          .trigpat = 8,
                                          .shield = 2,
                                          .asics = 40,
                                          .readouts = 1280,
                                          .asicType = "B",
                                          .trigger = {{"FLAG_TRIG", "8X"}, bitCell(8, {1})}}),
                                 occurrences);
    addObservationKeys(table, "JVD1", "CAMERA");
    return table;
}

// Splits the signals into two parallel lists, so that element n of both columns belongs to signal
// n. others is taken by value, which leaves the caller's cells unchanged.
EventValues withSignals(const std::vector<Signal>& signals, EventValues others) {
    Numbers readouts, energies;
    for (const auto& [readout, energy] : signals) {
        readouts.push_back(readout);
        energies.push_back(energy);
    }
    others.insert({{"READOUT_ID_RMAP", readouts}, {"EPI", energies}});
    return others;
}
