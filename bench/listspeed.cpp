/// Times tools that read and write a dozen list columns a row, on a million occurrences of a
/// detector with five chips and fifteen readouts. The yardstick is cp of each tool's input.
///
///     listspeed        writes the files into a folder of its own and removes them again
#include <algorithm>
#include <array>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <iostream>
#include <string>
#include <vector>

#include "qorfits.h"

namespace {

constexpr long long rowCount = 1000000;
constexpr int chips = 5, readouts = 15;

/// A list column and the variable that it is bound to.
template <typename T>
struct List {
    std::string name, format;
    // Allocated once: connect() hands out the address of this storage, so the vector must not grow
    // or be replaced while a router uses it.
    std::vector<T> values = std::vector<T>(2000);
    long long count = 0;

    void add(qorfits::FilePtr file) const { qorfits::insertColAfter(file, name, format, ""); }
    void connect(qorfits::Router& row, int mode) {
        row.connectVariableLengthArray(mode, name, values.data(), count, nullptr,
                                       static_cast<long long>(values.size()));
    }
    // elements must not exceed the 2000 that values holds. The remainder stays below 100 and so
    // fits a byte column too; row 1234567 gives 67.
    void set(int elements, long long row) {
        count = elements;
        std::fill_n(values.begin(), elements, static_cast<T>(row % 100));
    }
};

// The variables of one row. A tool binds those it works on, and the object has to stay in place
// while rows are read or written.
struct Occurrence {
    double time = 0;
    List<unsigned char> raw{"RAW_DATA", "1PB"};
    // A variable's type needn't be that of its column: CHIP_NUMBER, like CHANNEL below, is a byte
    // column bound to shorts.
    std::array<List<short>, 5> ofChips{{{"CHIP", "1PI"},
                                        {"CHIP_NUMBER", "1PB"},
                                        {"LEVEL", "1PI"},
                                        {"NOISE", "1PI"},
                                        {"COUNT", "1PI"}}};
    List<long long> pattern{"PATTERN", "1PK"};
    std::array<List<short>, 4> ofReadouts{
        {{"READOUT_CHIP", "1PI"}, {"CHANNEL", "1PB"}, {"READOUT", "1PI"}, {"PHA", "1PI"}}};
    List<float> energies{"ENERGY", "1PE"};
};

// Writes a time and 68 raw bytes a row. The other eleven lists get a column but no variable here,
// so they stay empty for decode() and convert() to fill.
void makeInput(const std::string& path) {
    Occurrence occurrence;
    qorfits::FilePtr file = nullptr;
    qorfits::create(path, "", &file);
    qorfits::addEmptyTbl(file, "EVENTS");
    qorfits::insertColAfter(file, "TIME", "1D", "");
    qorfits::insertColAfter(file, "OTHER", "64B", "");
    occurrence.raw.add(file);
    for (const auto& list : occurrence.ofChips) list.add(file);
    occurrence.pattern.add(file);
    for (const auto& list : occurrence.ofReadouts) list.add(file);
    occurrence.energies.add(file);
    qorfits::addEmptyTbl(file, "GTI");
    // The router and the rows below need EVENTS as the current table, not the GTI just added.
    qorfits::move(file, "EVENTS");
    qorfits::Router row(file);
    row.connectScalar(qorfits::writeOnly, "TIME", occurrence.time);
    occurrence.raw.connect(row, qorfits::writeOnly);
    for (long long i = 0; i < rowCount; ++i, qorfits::nextRow(file)) {
        occurrence.time = static_cast<double>(i);
        occurrence.raw.set(68, i);
        qorfits::writeRow(file);
    }
    qorfits::close(file);
}

// Takes each row through reading, process and writing. process has to set the write-only variables
// every time, since they still hold what the row before left in them.
void forEachRow(qorfits::FilePtr file, const std::function<void(long long)>& process) {
    for (qorfits::firstRow(file); qorfits::readOK(file); qorfits::nextRow(file)) {
        qorfits::readRow(file);
        process(qorfits::currentRow(file));
        qorfits::writeRow(file);
    }
}

/// Fills the empty lists of a copy.
void decode(const std::string& input, const std::string& output) {
    Occurrence occurrence;
    qorfits::FilePtr file = nullptr;
    qorfits::clone(input + "[EVENTS]", output, &file, true);
    qorfits::Router row(file);
    occurrence.raw.connect(row, qorfits::readOnly);
    for (auto& list : occurrence.ofChips) list.connect(row, qorfits::writeOnly);
    occurrence.pattern.connect(row, qorfits::writeOnly);
    for (auto& list : occurrence.ofReadouts) list.connect(row, qorfits::writeOnly);
    // A row gets 5 * 5 + 5 + 4 * 15 = 90 elements. The raw list is read but not looked at, so its
    // reading still counts in the time.
    forEachRow(file, [&](long long number) {
        for (auto& list : occurrence.ofChips) list.set(chips, number);
        occurrence.pattern.set(chips, number);
        for (auto& list : occurrence.ofReadouts) list.set(readouts, number);
    });
    qorfits::close(file);
}

/// Reads most lists of a copy and writes one.
void convert(const std::string& input, const std::string& output) {
    Occurrence occurrence;
    qorfits::FilePtr file = nullptr;
    qorfits::clone(input + "[EVENTS]", output, &file, true);
    qorfits::Router row(file);
    for (auto& list : occurrence.ofChips) list.connect(row, qorfits::readOnly);
    for (auto& list : occurrence.ofReadouts) list.connect(row, qorfits::readOnly);
    occurrence.energies.connect(row, qorfits::writeOnly);
    forEachRow(file, [&](long long) {
        // Index 3 is PHA. Its count is that of the row just read, 15 after decode(), and has to go
        // over with the values: left at 0, it would keep ENERGY empty.
        const List<short>& heights = occurrence.ofReadouts[3];
        occurrence.energies.count = heights.count;
        std::copy_n(heights.values.begin(), heights.count, occurrence.energies.values.begin());
    });
    qorfits::close(file);
}

/// Appends the rows of one file to a copy of another.
void merge(const std::string& first, const std::string& second, const std::string& output) {
    Occurrence occurrence;
    qorfits::FilePtr source = nullptr, target = nullptr;
    qorfits::open(second, "EVENTS", &source);
    qorfits::clone(first + "[EVENTS]", output, &target, true);
    qorfits::Router in(source), out(target);
    // Both routers bind the same variables, so what readRow takes from the source is what writeRow
    // puts into the target.
    for (const auto& [row, mode] :
         {std::pair(&in, qorfits::readOnly), {&out, qorfits::writeOnly}}) {
        row->connectScalar(mode, "TIME", occurrence.time);
        occurrence.raw.connect(*row, mode);
        for (auto& list : occurrence.ofChips) list.connect(*row, mode);
        occurrence.pattern.connect(*row, mode);
        for (auto& list : occurrence.ofReadouts) list.connect(*row, mode);
        occurrence.energies.connect(*row, mode);
    }
    // Each write comes after a step to the next row, so the first one lands behind the last row of
    // the copy instead of replacing it.
    qorfits::lastRow(target);
    for (qorfits::firstRow(source); qorfits::readOK(source); qorfits::nextRow(source)) {
        qorfits::readRow(source);
        qorfits::nextRow(target);
        qorfits::writeRow(target);
    }
    qorfits::close(source);
    qorfits::close(target);
}

// Elapsed time, not processor time, so waiting for the disk counts.
double seconds(const std::function<void()>& task) {
    const auto start = std::chrono::steady_clock::now();
    task();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Times cp, then run, and prints their ratio: 10 s against 4 s for cp gives 2.5. As cp goes first,
// the tool starts on an input that has just been read. Without a successful cp there is no
// yardstick, and the program ends.
void report(const std::string& task, const std::string& input, const std::function<void()>& run) {
    const std::string copy = input + ".copy";
    std::filesystem::remove(copy);
    const double yardstick = seconds([&] {
        if (std::system(("cp '" + input + "' '" + copy + "'").c_str())) std::exit(1);
    });
    std::filesystem::remove(copy);
    const double time = seconds(run);
    std::cout << task << ": " << time << " s, " << time / yardstick << " times cp of "
              << std::filesystem::file_size(input) / 1000000 << " MB\n";
}

}  // namespace

int main() {
    // Later rounds write to the same paths again, as does merge after the second conversion.
    qorfits::setClobber(true);
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "listspeed";
    std::filesystem::create_directories(folder);
    const std::string raw = folder / "raw.fits", decoded = folder / "decoded.fits";
    const std::string converted = folder / "converted.fits", merged = folder / "merged.fits";
    std::cout << "making the input: " << seconds([&] { makeInput(raw); }) << " s\n";
    // The order matters, as decoded and converted are inputs of the steps after them. The second
    // conversion finds ENERGY already filled, unlike the first; merge then replaces its output.
    for (int round = 1; round <= 3; ++round) {
        report("decode", raw, [&] { decode(raw, decoded); });
        report("convert", decoded, [&] { convert(decoded, converted); });
        report("convert again", converted, [&] { convert(converted, merged); });
        report("merge", converted, [&] { merge(converted, converted, merged); });
    }
    std::filesystem::remove_all(folder);
}
