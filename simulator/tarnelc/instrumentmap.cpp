/*
 * Loads the instrument map into the mission database and warns of sources that miss the detector.
 * read_instmap expands the path, checks that the file exists, and turns its pixels into the flags
 * that in_instrument_map looks up. It has to run before check_sources_on_detector wherever
 * instmap_flag is set, since that function then consults the map.
 */
#include "instrumentmap.h"

#include <cmath>
#include <cstdio>

#include "imagefile.h"
#include "simulation/failure.h"
#include "simulation/startup.h"

namespace tarnelc {
namespace {

void requireOnDisk(const std::string& path, bool debug) {
    constexpr int isElsewhere = -1, isMissing = 0, isPacked = 2;
    int place = isMissing, status = 0;
    // The status isn't looked at: place starts as missing, so a call that fails without setting it
    // ends in the Failure below.
    fits_file_exists(fitscalls::PlainName(path).text().c_str(), &place, &status);
    if (place == isMissing)
        throw simulation::Failure(
            -1, "  ERROR: instrument map file does not exist on disk:\n   " + path + "\n\n");
    if (place == isElsewhere)
        std::puts("  WARNING: instrument map file is not a disk file, could be on remote server.");
    else if (debug)
        std::printf("  Confirmed: %sinstrument map file exists on disk.\n",
                    place == isPacked ? "compressed version of " : "");
}

}  // namespace

void read_instmap(s_mdb& mdb, bool debug) {
    std::puts("\nReading instrument map file...");
    if (debug) std::printf("    Relative instmap path:\n      %s\n", mdb.instmap_name.c_str());
    mdb.instmap_name = simulation::expand_env_path(mdb.instmap_name);
    if (debug) std::printf("    Absolute instmap path:\n      %s\n", mdb.instmap_name.c_str());
    const HduName name(mdb.instmap_name);
    requireOnDisk(name.path, debug);
    ImageFile file(name, "imap file", debug);
    const Pixels pixels = readPixels(file);
    // Checked before the size and pixels in the database are replaced, so a failed read leaves
    // these as they were.
    if (file.status)
        throw simulation::Failure(file.status,
                                  "  ERROR! Can't read the instrument map's pixels.\n");
    mdb.nx_imap = pixels.nx;
    mdb.ny_imap = pixels.ny;
    mdb.instmap.clear();
    // Live pixels are those of at least 1 in size, so -1 counts and 0.5 doesn't. The order must
    // stay the one in which in_instrument_map computes its index.
    for (const double value : pixels.values) mdb.instmap.push_back(std::abs(value) >= 1);
    std::puts("...done.\n");
}

void check_sources_on_detector(const s_mdb& mdb, const Frames& frames,
                               const std::vector<Source>& sources, bool debug) {
    int number = 0;
    for (const Source& source : sources) {
        // Counts sources that aren't printed too, so the number is the place in the list, from 1.
        ++number;
        const plane::Vector focal = frames.focalPosition(frames.skyOffset(source.direction()));
        const char* verdict = "OK!";
        // Tested even where a map exists, so that a source outside the field is told apart from
        // one in a gap. Its centre alone decides, whatever its extent.
        if (!in_field_of_view(mdb, focal))
            verdict = "WARNING - SOURCE MAY BE OFF DETECTOR!";
        else if (mdb.instmap_flag && !in_instrument_map(mdb, focal))
            verdict = "WARNING - SOURCE MAY BE IN DETECTOR GAP!";
        else if (!debug)
            continue;
        std::printf("Source %d:  RA = %f   Dec = %f   %s\n", number, source.ra, source.dec,
                    verdict);
    }
}

}  // namespace tarnelc
