/*
 * Builds response tables in which each row has a single group of one channel with the value 1, so
 * no energy is spread over channels. Both public functions fill matrices from emptyMatrix, pass
 * them through withHeader and end the list with the channel bounds. Edges must hold at least two
 * values, as n + 1 of them make n bins.
 */
#include "responsematrix.h"

namespace {

// Takes the table by value and returns the filled copy, so callers can go on chaining keywords.
// The name is the kind of table, written to HDUCLAS2 and CCNM0001; the extension keeps its own.
FitsTable withHeader(FitsTable table, const std::string& name, std::size_t channels) {
    const std::pair<const char*, std::string> texts[] = {
        {"TELESCOP", "QORVAN"},   {"INSTRUME", "ZRP"},        {"DETNAM", ""},
        {"FILTER", "NONE"},       {"CHANTYPE", "PI"},         {"HDUCLASS", "OGIP"},
        {"HDUCLAS1", "RESPONSE"}, {"HDUCLAS2", name},         {"HDUCLAS3", "REDIST"},
        {"HDUVERS", "1.3.0"},     {"HDUVERS1", "1.1.0"},      {"HDUVERS2", "1.2.0"},
        {"RMFVERSN", "1992a"},    {"CCLS0001", "CPF"},        {"CCNM0001", name},
        {"CDTP0001", "DATA"},     {"CVSD0001", "2016-01-01"}, {"CVST0001", "00:00:00"},
        {"CDES0001", "Test"}};
    for (const auto& [key, value] : texts) table.key(key, value);
    return table.key("LO_THRES", 0.0).key("DETCHANS", channels);
}

FitsTable emptyMatrix(const std::string& name, const std::string& unit) {
    return {name,
            {{"ENERG_LO", "1E", unit},
             {"ENERG_HI", "1E", unit},
             {"N_GRP", "1I"},
             {"F_CHAN", "1PJ"},
             {"N_CHAN", "1PJ"},
             {"MATRIX", "1PE"}}};
}

FitsTable channelBounds(const std::vector<double>& edges, const std::string& unit,
                        std::size_t firstChannel) {
    FitsTable channels("EBOUNDS",
                       {{"CHANNEL", "1I"}, {"E_MIN", "1E", unit}, {"E_MAX", "1E", unit}});
    // Edges 1, 2 and 4 with first channel 1 give channel 1 from 1 to 2 and channel 2 from 2 to 4,
    // hence TLMIN1 1 and TLMAX1 2.
    const std::size_t count = edges.size() - 1;
    for (std::size_t bin = 0; bin < count; ++bin)
        channels.row({bin + firstChannel, edges[bin], edges[bin + 1]});
    return withHeader(channels, "EBOUNDS", count)
        .key("TLMIN1", firstChannel)
        .key("TLMAX1", firstChannel + count - 1);
}

}  // namespace

std::vector<FitsTable> responseMatrix(const std::vector<double>& edges, const std::string& unit) {
    FitsTable matrix = emptyMatrix("MATRIX", unit);
    const std::size_t count = edges.size() - 1;
    // F_CHAN is the bin itself, because channels count from 0 here, as the bounds below do too.
    for (std::size_t bin = 0; bin < count; ++bin)
        matrix.row({edges[bin], edges[bin + 1], 1, bin, 1, 1});
    return {withHeader(matrix, "MATRIX", count), channelBounds(edges, unit, 0)};
}

std::vector<FitsTable> layerMatrices(const std::vector<double>& edges, int layers,
                                     const std::string& unit) {
    std::vector<FitsTable> tables;
    const std::size_t count = edges.size() - 1;
    for (int layer = 0; layer < layers; ++layer) {
        FitsTable matrix = emptyMatrix("RMF_LAYER" + std::to_string(layer), unit);
        // In layer 0, bin 2 leads to channel 3; in any other layer it leads to channel 1.
        for (std::size_t bin = 0; bin < count; ++bin)
            matrix.row({edges[bin], edges[bin + 1], 1, layer == 0 ? bin + 1 : 1, 1, 1});
        // TLMIN4 and TLMAX4 belong to the fourth column, F_CHAN, and say that its channels count
        // from 1.
        tables.push_back(withHeader(matrix, "MATRIX", count).key("TLMIN4", 1).key("TLMAX4", count));
    }
    // One table of bounds serves all layers. Its first channel must agree with TLMIN4 above.
    tables.push_back(channelBounds(edges, unit, 1));
    return tables;
}
