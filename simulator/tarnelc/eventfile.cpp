/*
 * Writes the event list as a FITS file: an empty primary HDU, the table EVENTS and the table GTI.
 * The constructor finds a name, creates the file and describes the first two, so that append can
 * add rows as the simulation delivers them; finish adds the GTI and the checksums. Rows go to the
 * HDU that is current, so no append may follow finish. Errors stay in status_: once it isn't 0,
 * further CFITSIO calls do nothing, and check turns it into a Failure.
 */
#include "eventfile.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <vector>

#include "fitscalls/fitscalls.h"
#include "simulation/failure.h"

using simulation::Failure;
using simulation::formatted;

namespace tarnelc {

// Takes ".fits" out of the file name and puts it at the end: "run" and "run.fits" both give
// "run.fits", and "run.fits.gz" gives "run.gz.fits". Three or more leading blanks count as no
// name.
std::string eventFileName(const std::string& outfile) {
    constexpr std::size_t blankStart = 3;  // stands for no name
    if (outfile.find_first_not_of(' ') >= std::min(outfile.size(), blankStart)) return "";
    const std::string extension = ".fits";
    std::filesystem::path path(outfile);
    std::string name = path.filename();
    for (std::size_t at = 0; (at = name.find(extension, at)) != name.npos;)
        name.erase(at, extension.size());
    return path.replace_filename(name + extension);
}

EventFile::EventFile(const std::string& outfile, bool clobber, const EventKeywords& keywords,
                     const s_mdb& mdb, const ChannelLimits& channels, bool debug)
    : keywords_(keywords) {
    std::puts("\nInitializing output FITS file...");
    create(outfile, clobber);
    if (debug) {
        std::printf("Check output filenames:\n  base = %s\n  outfile = %s\n", outfile.c_str(),
                    name().c_str());
        keywords_.printDates();
    }
    // A failed attempt in create may have left its status here, and CFITSIO would then skip all
    // that follows.
    status_ = 0;
    fits_create_img(*file_, BYTE_IMG, 0, nullptr, &status_);
    keywords_.describePrimary(*file_, &status_);
    check("Create fits output file");
    const char* noUnit = " ";  // its keyword is there, too
    // The order is fixed: appendBlock and the keywords address these columns by their numbers, 1
    // to 5.
    fitscalls::appendTable(*file_, "EVENTS", 0,
                           {{"TIME", "1D", "s"},
                            {"X", "1J", noUnit},
                            {"Y", "1J", noUnit},
                            {"PI", "1J", noUnit},
                            {"PILEUP", "1I", noUnit}},
                           &status_);
    keywords_.describeEvents(*file_, mdb, channels, &status_);
    check("Create binary table");
    std::puts("...done.\n");
}

void EventFile::create(const std::string& outfile, bool clobber) {
    const bool mayReplace = clobber || outfile.starts_with('!');
    // The "!" is cut off, as starts_with gives 1 or 0 for the position where the name begins.
    const std::string name = eventFileName(outfile.substr(outfile.starts_with('!')));
    if (!name.empty() && (mayReplace || !std::filesystem::exists(name)) &&
        createAt(name, mayReplace))
        return;
    constexpr int mostNumbered = 98;
    // Tries sim_output.fits, then sim_output01.fits to sim_output98.fits, in the current folder,
    // and passes over those that exist.
    for (int number = 0; number <= mostNumbered; ++number) {
        const std::string other =
            number == 0 ? "sim_output.fits" : formatted("sim_output%02d.fits", number);
        if (std::filesystem::exists(other) || !createAt(other, false)) continue;
        if (!name.empty())
            std::printf("WARNING: %s %s: the events go to %s\n", name.c_str(),
                        std::filesystem::exists(name) ? "isn't replaced" : "can't be created",
                        other.c_str());
        return;
    }
    throw Failure(status_, formatted("Failure on photon event file open statement\nCFITSIO status: "
                                     "%d\n",
                                     status_));
}

/// Throws std::runtime_error for a file that the run has read.
bool EventFile::createAt(const std::string& name, bool mayReplace) {
    try {
        file_.emplace(name, mayReplace);
        return true;
    } catch (const zwutils::WriteFailure& failure) {
        status_ = failure.status;
        return false;
    }
}

void EventFile::check(const char* step) {
    if (status_ == 0) return;
    fits_report_error(stderr, status_);
    throw Failure(status_, std::string(step) + ": \n");
}

void EventFile::append(std::span<const Event> events) {
    if (events.empty()) return;
    // As many rows as CFITSIO keeps in memory, so that all their columns go out together.
    long most = 0;
    fits_get_rowsize(*file_, &most, &status_);
    // If the row size can't be read, most stays 0. The test of status_ then prevents an endless
    // loop over empty blocks.
    while (!events.empty() && status_ == 0) {
        const std::size_t count = std::min(events.size(), static_cast<std::size_t>(most));
        appendBlock(events.first(count));
        events = events.subspan(count);
    }
    check("Write events");
}

void EventFile::appendBlock(std::span<const Event> events) {
    const long count = static_cast<long>(events.size());
    std::vector<double> times;
    std::vector<int> numbers[4];
    for (const Event& event : events) {
        times.push_back(event.time);
        const int values[] = {event.sky.x, event.sky.y, event.channel, event.isPiledUp};
        for (int i = 0; i < 4; ++i) numbers[i].push_back(values[i]);
    }
    // FITS counts rows from 1, so rows_ + 1 is the first free one.
    fits_write_col_dbl(*file_, 1, rows_ + 1, 1, count, times.data(), &status_);
    for (int i = 0; i < 4; ++i)
        fits_write_col_int(*file_, i + 2, rows_ + 1, 1, count, numbers[i].data(), &status_);
    rows_ += count;
}

void EventFile::write_gti() {
    fitscalls::appendTable(*file_, "GTI", 0, {{"START", "1D", "s"}, {"STOP", "1D", "s"}}, &status_);
    keywords_.describeGti(*file_, &status_);
    double start = 0, stop = keywords_.exposure();
    fits_write_col_dbl(*file_, 1, 1, 1, 1, &start, &status_);
    fits_write_col_dbl(*file_, 2, 1, 1, 1, &stop, &status_);
}

void EventFile::write_checksums() {
    for (int number = 1; fitscalls::moveTo(*file_, number, &status_); ++number)
        fits_write_chksum(*file_, &status_);
}

void EventFile::finish() {
    // The GTI comes first, since each checksum has to cover a finished HDU. Errors of both steps
    // go to the OutputFile with status_.
    write_gti();
    write_checksums();
    file_->finish(status_);
}

}  // namespace tarnelc
