/*
 * Builds the two tables of a response from one list of bin edges, where n + 1 edges give n bins.
 * One loop fills a row of each table per bin, then withHeader adds the same set of keys to both,
 * which differ only in the table's name.
 */
#include "responsematrix.h"

namespace {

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

}  // namespace

std::vector<FitsTable> responseMatrix(const std::vector<double>& edges, const std::string& unit) {
    FitsTable matrix("MATRIX", {{"ENERG_LO", "1E", unit},
                                {"ENERG_HI", "1E", unit},
                                {"N_GRP", "1I"},
                                {"F_CHAN", "1PJ"},
                                {"N_CHAN", "1PJ"},
                                {"MATRIX", "1PE"}});
    FitsTable channels("EBOUNDS",
                       {{"CHANNEL", "1I"}, {"E_MIN", "1E", unit}, {"E_MAX", "1E", unit}});
    const std::size_t count = edges.size() - 1;
    for (std::size_t bin = 0; bin < count; ++bin) {
        // The bin is also the channel's number, counted from 0: each energy has one group, which
        // begins at channel bin, is one channel wide and holds 1. Edges {1, 2, 4} give {1, 2, 1,
        // 0, 1, 1} and {2, 4, 1, 1, 1, 1}, and DETCHANS 2.
        matrix.row({edges[bin], edges[bin + 1], 1, bin, 1, 1});
        channels.row({bin, edges[bin], edges[bin + 1]});
    }
    return {withHeader(matrix, "MATRIX", count), withHeader(channels, "EBOUNDS", count)};
}
