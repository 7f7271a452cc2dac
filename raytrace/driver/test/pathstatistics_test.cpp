/*
 * Feeds hand-made photon paths to the statistics and to the text form of path codes. A path is a
 * list of events, each with three numbers, and its last event tells how the photon ended. For each
 * case the test compares the complete set of nonzero counters and the verdict whether the photon
 * is focused, so a counter that rises by mistake fails the test just like one that stays at 0.
 */
#include "pathstatistics.h"

#include <gmock/gmock.h>

#include <map>

using engine::PathCode, engine::PhotonPath;

namespace {

// Events are stored from index 1, as the counter rises before each use; numInteractions is then
// also the index of the last event. The list must not be empty, because its last element is read
// below.
PhotonPath pathWith(const std::vector<PathCode>& codes, int error = 0) {
    PhotonPath path;
    for (const PathCode& code : codes) path.pathCode[++path.numInteractions] = code;
    path.pathErrorFlag[1] = error;
    // Only a path that ends with 1, 1, 1 reaches the results plane; those of absorbed or abandoned
    // photons end with other codes.
    path.resultsPlaneImpact = codes.back() == PathCode{1, 1, 1};
    return path;
}

/// The counters that aren't 0.
std::map<std::string, long> counted(const StatResults& s) {
    std::map<std::string, long> all{
        {"nrespln", s.m_nrespln},   {"nnzrspln", s.m_nnzrspln}, {"nperror", s.m_nperror},
        {"nzfmrefl", s.m_nzfmrefl}, {"ndblrefl", s.m_ndblrefl}, {"n1p1sfrl", s.m_n1p1sfrl},
        {"n1pfonly", s.m_n1pfonly}, {"n1sfonly", s.m_n1sfonly}, {"nmfgt2", s.m_nmfgt2},
        {"n1mbrefl", s.m_n1mbrefl}, {"nmgt2brf", s.m_nmgt2brf}, {"ncreflzm", s.m_ncreflzm},
        {"ncrefl1m", s.m_ncrefl1m}, {"ncrefl2m", s.m_ncrefl2m}, {"ncrfgt2m", s.m_ncrfgt2m},
        {"nscatter", s.m_nscatter}, {"nfrntsct", s.m_nfrntsct}, {"nrpge1tr", s.m_nrpge1tr},
        {"nmrptran", s.m_nmrptran}, {"ncrptran", s.m_ncrptran}, {"nmedge", s.m_nmedge},
        {"ncedge", s.m_ncedge},     {"nge1tran", s.m_nge1tran}, {"nmirtran", s.m_nmirtran},
        {"ncoltran", s.m_ncoltran}, {"ntotabsd", s.m_ntotabsd}, {"nabobstr", s.m_nabobstr},
        {"nabsdwll", s.m_nabsdwll}, {"ninrhsng", s.m_ninrhsng}, {"nouthsng", s.m_nouthsng},
        {"nabfrntm", s.m_nabfrntm}, {"nabbackm", s.m_nabbackm}, {"nabedgem", s.m_nabedgem},
        {"nabpcoll", s.m_nabpcoll}, {"nabedgec", s.m_nabedgec}};
    // Without the zeros a case need only name the counters it expects, while an unexpected one
    // still shows up as an extra entry in the map.
    std::erase_if(all, [](const auto& counter) { return counter.second == 0; });
    return all;
}

}  // namespace

TEST(PathStatistics, CountWhatPhotonsDid) {
    using Counters = std::map<std::string, long>;
    // In these cases the first number of an event is 2 for a reflection, 3 for one with
    // scattering, 4 for a transmission and 1 for an absorption or the arrival at the plane. The
    // second is 5 for a blade, 6 for a primary and 7 for a secondary mirror.
    const struct {
        const char* path;
        PhotonPath photon;
        Counters counters;
        // True only for photons that reach the plane without an error after a front reflection on
        // both mirrors; a blade on the way doesn't matter.
        bool isFocused;
    } cases[] = {
        {"through the centre",
         pathWith({{1, 1, 1}}),
         {{"nrespln", 1}, {"nnzrspln", 1}, {"nzfmrefl", 1}},
         false},
        {"both mirrors",
         pathWith({{2, 6, 2}, {2, 7, 2}, {1, 1, 1}}),
         {{"nrespln", 1}, {"nnzrspln", 1}, {"ndblrefl", 1}, {"n1p1sfrl", 1}},
         true},
        {"a blade, then both mirrors, scattered",
         pathWith({{2, 5, 1}, {3, 6, 2}, {2, 7, 2}, {1, 1, 1}}),
         {{"nrespln", 1},
          {"nnzrspln", 1},
          {"ndblrefl", 1},
          {"ncrefl2m", 1},
          {"nscatter", 1},
          {"nfrntsct", 1}},
         true},
        {"the primary only",
         pathWith({{2, 6, 2}, {1, 1, 1}}),
         {{"nrespln", 1}, {"nnzrspln", 1}, {"n1pfonly", 1}},
         false},
        {"with an error",
         pathWith({{2, 6, 2}, {2, 7, 2}, {1, 1, 1}}, 1),
         {{"nrespln", 1}, {"nperror", 1}},
         false},
        {"through a mirror and a blade",
         pathWith({{4, 5, 1}, {4, 7, 1}, {1, 1, 1}}),
         {{"nrespln", 1},
          {"nnzrspln", 1},
          {"nzfmrefl", 1},
          {"nge1tran", 1},
          {"nmirtran", 1},
          {"ncoltran", 1},
          {"nrpge1tr", 1},
          {"nmrptran", 1},
          {"ncrptran", 1}},
         false},
        {"absorbed by the second front",
         pathWith({{2, 6, 2}, {1, 7, 2}}),
         {{"ntotabsd", 1}, {"nabfrntm", 1}},
         false},
        {"absorbed by a mirror's edge",
         pathWith({{1, 6, 3}}),
         {{"ntotabsd", 1}, {"nabedgem", 1}},
         false},
        {"absorbed by a mirror's back",
         pathWith({{1, 6, 1}}),
         {{"ntotabsd", 1}, {"nabbackm", 1}},
         false},
        {"reflected, then absorbed by a blade's edge",
         pathWith({{2, 5, 4}, {1, 5, 3}}),
         {{"ncedge", 1}, {"ntotabsd", 1}, {"nabedgec", 1}},
         false},
        {"stopped by a side wall",
         pathWith({{1, 4, 6}}),
         {{"ntotabsd", 1}, {"nabsdwll", 1}},
         false},
        {"given up", pathWith({{9, 98, 9}}), {}, false},
    };
    for (const auto& [path, photon, counters, isFocused] : cases) {
        // Counters add up over calls, so each case needs a fresh object.
        StatResults statistics;
        EXPECT_EQ(accumulatePathStatistics(photon, statistics), isFocused) << path;
        EXPECT_EQ(counted(statistics), counters) << path;
    }
}

TEST(PathStatistics, CodeTextHoldsTheFirstSevenEvents) {
    std::string text;
    buildPathCodeText(pathWith({{2, 6, 2}, {3, 10, 1}, {9, 98, 9}}), text);
    // Each event takes four characters, with the middle number padded to two digits: 2, 6, 2
    // becomes 2062 and 3, 10, 1 becomes 3101.
    EXPECT_EQ(text, "206231019989");
    buildPathCodeText(pathWith(std::vector<PathCode>(9, {4, 5, 1})), text);
    // Seven of the nine events fit, 7 * 4 = 28 characters. The text of the call before is
    // replaced, or there would be 40.
    EXPECT_EQ(text.size(), 28);
}
