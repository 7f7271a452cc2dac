/// Times the row loop that most tools consist of: copy an event file, read 19 columns of each row,
/// change 3. Its yardstick is cp of the same file.
///
///     rowspeed                    compares all of them, side by side
///     rowspeed make FILE          writes the event file: a million rows of 300 bytes
///     rowspeed loop FILE OUT      the row loop
///     rowspeed extend FILE OUT    the same with three inserted columns and 200 history records
///     rowspeed append OUT         a new table of a million rows, timed in tenths
///     rowspeed append-lists OUT   the same with a variable-length column and a table behind it
#include <array>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <iostream>
#include <map>
#include <string>
#include <vector>

#include "libqorfits_1.0/readtable.h"
#include "qorfits.h"

namespace {

constexpr long long rowCount = 1000000;

// Holds one row at a time; the routers are connected to its members, so it must exist for as long
// as rows are read or written through them.
struct Event {
    double time = 0, roughTime = 0;
    std::array<short, 25> heights{};
    // Takes one char for each bit of the 48X column, which fills 6 bytes of the row in the file;
    // processing does the same for 32X.
    std::array<char, 48> status{};
    std::array<char, 32> processing{};
    std::array<int, 14> values{};
    int pha = 0, pi = 0;
};

std::string valueName(size_t index) { return "VALUE" + std::to_string(index + 1); }

// The columns add up to 300 bytes: 8 + 8 for the times, 50 for PHAS, 6 + 4 for the bits, 14 * 4
// for the values, 4 + 4 for PHA and PI, and 160 for OTHER. Only TIME, PHAS and VALUE1 are
// connected, so the loop below sets just these.
void makeEvents(const std::string& path) {
    qorfits::FilePtr file = nullptr;
    qorfits::create(path, "", &file);
    qorfits::addEmptyTbl(file, "EVENTS");
    const auto add = [&](const std::string& name, const std::string& format) {
        qorfits::insertColAfter(file, name, format, "");
    };
    Event event;
    add("TIME", "1D");
    add("S_TIME", "1D");
    add("PHAS", "25I");
    add("STATUS", "48X");
    add("PROC_STATUS", "32X");
    for (size_t i = 0; i < event.values.size(); ++i) add(valueName(i), "1J");
    add("PHA", "1J");
    add("PI", "1J");
    add("OTHER", "160B");
    qorfits::Router row(file);
    row.connectScalar(qorfits::writeOnly, "TIME", event.time);
    row.connectFixedLengthArray(qorfits::writeOnly, "PHAS", event.heights.data());
    row.connectScalar(qorfits::writeOnly, "VALUE1", event.values[0]);
    for (long long i = 0; i < rowCount; ++i, qorfits::nextRow(file)) {
        event.time = 0.001 * static_cast<double>(i);
        // The remainder keeps the number within a short: row 5000 gets 904 in all 25 places. The
        // values also decide the flag and the sums that processRows derives.
        event.heights.fill(static_cast<short>(i % 4096));
        event.values[0] = static_cast<int>(i);
        qorfits::writeRow(file);
    }
    qorfits::close(file);
}

// Each row grows by three 4-byte columns, from 300 to 312 bytes. The null value is -1.
void extendTable(qorfits::FilePtr file) {
    for (const std::string name : {"X", "Y", "GRADE"}) {
        qorfits::insertColAfter(file, name, "1J", "PHA");
        qorfits::setTNull(file, name, -1);
        qorfits::setColumnDescription(file, name, "added to the table");
    }
}

// Reads TIME, PHAS, the 14 values, PROC_STATUS, STATUS and PHA, which makes 19 columns, and writes
// STATUS, PHA and PI. A column's mode must fit its use in the loop: STATUS is read and written
// because only one of its 48 bits changes and the others have to go back as they were.
void processRows(qorfits::FilePtr file) {
    Event event;
    qorfits::Router row(file);
    row.connectScalar(qorfits::readOnly, "TIME", event.time);
    row.connectFixedLengthArray(qorfits::readOnly, "PHAS", event.heights.data());
    for (size_t i = 0; i < event.values.size(); ++i)
        row.connectScalar(qorfits::readOnly, valueName(i), event.values[i]);
    row.connectBits(qorfits::readOnly, "PROC_STATUS", event.processing);
    row.connectBits(qorfits::readWrite, "STATUS", event.status);
    row.connectScalar(qorfits::readWrite, "PHA", event.pha);
    row.connectScalar(qorfits::writeOnly, "PI", event.pi);
    qorfits::forEachRow(file, [&] {
        // In the row from makeEvents with heights of 150, the flag becomes 1, pha 300 and pi 150.
        // With heights of 100 the flag is still 0.
        event.status[7] = event.heights[0] > 100;
        event.pha = event.heights[0] + event.heights[1];
        event.pi = event.pha / 2;
        qorfits::writeRow(file);
    });
}

void loop(const std::string& input, const std::string& output, bool extended) {
    qorfits::FilePtr file = nullptr;
    qorfits::clone(input, output, &file, true);
    qorfits::move(file, "EVENTS");
    // The columns are inserted before processRows connects its router, so the rows already have
    // their final layout when the loop starts.
    if (extended) extendTable(file);
    processRows(file);
    int status = 0;
    // The records come after the rows. At 80 bytes each they take 16000 bytes, more than five
    // header blocks of 2880, so the header may have to grow with the table's data already behind
    // it. The status carries over from call to call, and CFITSIO does nothing more once it is set.
    for (int i = 0; extended && i < 200; ++i)
        fits_write_history(qorfits::cfitsio(file), "one of many parameters", &status);
    qorfits::close(file);
}

// Uses the steady clock, which a change of the system time does not move.
double seconds(const std::function<void()>& task) {
    const auto start = std::chrono::steady_clock::now();
    task();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void append(const std::string& output, bool lists) {
    qorfits::FilePtr file = nullptr;
    qorfits::create(output, "", &file);
    qorfits::addEmptyTbl(file, "EVENTS");
    // The second table lies behind EVENTS before any row is written, so the growing table has
    // something after it in the file. The move back is needed because the columns and rows belong
    // to EVENTS.
    if (lists) {
        qorfits::addEmptyTbl(file, "BEHIND");
        qorfits::move(file, "EVENTS");
    }
    double time = 0;
    std::array<int, 8> hits{};
    long long hitCount = 0;
    qorfits::insertColAfter(file, "TIME", "1D", "");
    qorfits::insertColAfter(file, "HITS", lists ? "1PJ(8)" : "8J", "");
    qorfits::Router row(file);
    row.connectScalar(qorfits::writeOnly, "TIME", time);
    row.connectVariableLengthArray(qorfits::writeOnly, "HITS", hits.data(), hitCount);
    // Each figure is the time of that tenth alone, not the sum so far, so a slowdown with growing
    // length shows. The time column runs on over all tenths, from 1 to 1000000.
    for (int tenth = 1; tenth <= 10; ++tenth)
        std::cout << "rows to " << tenth * rowCount / 10 << ": " << seconds([&] {
            for (long long i = 0; i < rowCount / 10; ++i, qorfits::nextRow(file)) {
                time += 1;
                // Runs from 0 to 8, so empty and full lists both occur and the count stays within
                // the 8 places of hits.
                hitCount = i % 9;
                qorfits::writeRow(file);
            }
        }) << " s\n";
    // Timed apart from the rows, since closing may still have buffered data to write out.
    std::cout << "closing: " << seconds([&] { qorfits::close(file); }) << " s\n";
}

void compare() {
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "rowspeed";
    std::filesystem::create_directories(folder);
    const std::string input = folder / "in.fits", output = folder / "out.fits";
    makeEvents(input);
    // Every round times its own cp, and the ratios refer to that one, so a change in the machine's
    // load between rounds distorts them less.
    for (int round = 1; round <= 5; ++round) {
        const double copy = seconds([&] {
            if (std::system(("cp '" + input + "' '" + output + "'").c_str())) std::exit(1);
        });
        const double plain = seconds([&] { loop(input, output, false); });
        const double extended = seconds([&] { loop(input, output, true); });
        std::cout << "cp " << copy << " s, row loop " << plain / copy << " times that, extended "
                  << extended / copy << " times\n";
    }
    append(output, false);
    append(output, true);
    std::filesystem::remove_all(folder);
}

}  // namespace

// Each task stands with the number of words it needs, its own name included: loop takes 3. The
// number is checked before the task runs, so words[1] and words[2] exist when a lambda uses them.
// The comparison has 0 and thus runs when no word is given.
int main(int argc, char** argv) {
    qorfits::setClobber(true);
    const std::vector<std::string> words(argv + 1, argv + argc);
    const std::string task = words.empty() ? "compare" : words[0];
    const std::map<std::string, std::pair<size_t, std::function<void()>>> tasks = {
        {"compare", {0, compare}},
        {"make", {2, [&] { makeEvents(words[1]); }}},
        {"loop", {3, [&] { loop(words[1], words[2], false); }}},
        {"extend", {3, [&] { loop(words[1], words[2], true); }}},
        {"append", {2, [&] { append(words[1], false); }}},
        {"append-lists", {2, [&] { append(words[1], true); }}},
    };
    const auto found = tasks.find(task);
    if (found == tasks.end() || found->second.first != words.size()) {
        std::cerr << "usage: rowspeed [make FILE | loop FILE OUT | extend FILE OUT | append OUT | "
                     "append-lists OUT]\n";
        return 2;
    }
    found->second.second();
}
