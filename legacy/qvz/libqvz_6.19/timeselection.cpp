/*
 * Works out which time ranges apply to each input file and which apply to all of them. gtiminfo_
 * turns separate time limits into a range text and calls gtiminfo_root_, which gathers the
 * arguments in a Selection, fills it further while files are read, and writes it back at the end.
 * selectForFiles has to run before selectForAll, because it fills in missing limits that the
 * common ranges fall back on. Both results go into the same two arrays, first the ranges of the
 * single files, then the common ones. The column names and the names of the inputs travel through
 * shared global blocks.
 */
#include "timeselection.h"

#include <algorithm>
#include <cctype>
#include <optional>

#include "blocks.h"
#include "cfaces/cfaces.h"
#include "editdescriptors/editdescriptors.h"
#include "goodtimes.h"
#include "inputs.h"
#include "keywords.h"
#include "libjyv/messages.h"
#include "libjyv/words.h"
#include "ranges/ranges.h"
#include "reports.h"

namespace qvz {
namespace {

// Counts as no ranges, just as an empty text does. It is also what the caller gets back when its
// ranges had to be given up.
constexpr char noRanges[] = "0.0-0.0";
constexpr std::size_t mostFiles = 999;

// What the caller asked for, changed along the way. An empty timeMin or timeMax means that no
// limit is known yet; a file may supply it later. The flags are kept apart from that, because
// wholeFiles sets the limits without clearing the flags.
struct Selection {
    std::optional<double> timeMin, timeMax;
    bool isMinUnset, isMaxUnset;  ///< by the user and by files with good times
    std::string timeRanges, orFiles, andFiles;
    std::vector<Interval> files;  ///< the span of each input
    GoodTimeNames names;

    bool hasTimeRanges() const { return !timeRanges.empty() && timeRanges != noRanges; }
};

// Ranges of all files in one list. places has a first and last number for each file, counted from
// 1; a last below the first means that the file has none.
struct FileRanges {
    Intervals all;
    std::vector<std::pair<int, int>> places;
};

// Callers count on not getting control back: readAndFiles dereferences its result right behind the
// call, even if no file was read.
void stopForNoTimes(std::string_view merged) {
    stop({" ", merged, "zero GTIs left. There are NO GOOD TIMES!", "Cannot continue aborting!!!"});
}

std::vector<std::string> expandFiles(const std::string& list) {
    std::vector<std::string> files = quvels::parseNames(list).names;
    // 999 names still pass; the 1000th stops the run before any of the files is opened.
    if (files.size() > mostFiles) stop({" ", "More than 999 GTI files:", list, "Aborting..."});
    return files;
}

// --- Each file's own ranges ---

/// The range of a whole file, but for limits that the user has set.
FileRanges wholeFiles(Selection& selection) {
    FileRanges ranges{selection.files, {}};
    const int count = static_cast<int>(selection.files.size());
    // Each file has exactly one range, so file 3 has the place 3 to 3.
    for (int i = 1; i <= count; ++i) ranges.places.emplace_back(i, i);
    // front() and back() below need at least one file. Without any, the limits stay as the user
    // gave them.
    if (count == 0) return ranges;
    // Only the outer ends move: the start of the first file and the stop of the last one in the
    // list. Ranges between them keep their own bounds.
    ranges.all.front().start = selection.timeMin.value_or(ranges.all.front().start);
    ranges.all.back().stop = selection.timeMax.value_or(ranges.all.back().stop);
    // The file that starts last needn't be the last to end.
    const auto latest = std::ranges::max_element(selection.files, {}, &Interval::stop);
    // isMinUnset and isMaxUnset stay as they are, so readAndFiles may still replace these limits
    // by those of its first table. With files of 100 to 200 and 150 to 180 and no limit by the
    // user, timeMax becomes 200, not 180.
    selection.timeMin = ranges.all.front().start;
    selection.timeMax = selection.timeMax.value_or(latest->stop);
    return ranges;
}

/// How many of the bounds agree.
int likeness(const GoodTimes& table, const Interval& file) {
    // The times are compared exactly, without a tolerance. The result is 0, 1 or 2.
    return (table.start == file.start) + (table.stop == file.stop);
}

using Owners = std::vector<std::vector<std::size_t>>;

std::vector<std::string> inputNames() {
    // The count comes from a shared block and is brought into 0 to 999 before it serves as a
    // length.
    return fromPaddedArray(gtiorfiles_.names[0], std::clamp(gtiorfiles_.count, 0, int{mostFiles}),
                           sizeof gtiorfiles_.names[0]);
}

/// By the names of the inputs.
std::vector<Interval> readInputSpans(const GoodTimeNames& names) {
    std::vector<Interval> spans;
    for (const std::string& name : inputNames()) {
        const InputExtension file(splitName(name, ""));
        // A file that can't be opened still gets an entry, so that the position here stays the
        // position in inputNames. warnOfUnmatched relies on that.
        spans.push_back(file.isOpen() ? readSpan(file.handle, names) : Interval());
    }
    return spans;
}

/// Each input's own table. The names of the inputs, and so the tables, may stand in another order
/// than their times; of those with the same times the last one comes first there.
Owners matchOwn(const std::vector<Interval>& inputs, const std::vector<Interval>& files) {
    // assign looks up owners by the number of the table, so the tables must come in the order of
    // the inputs, one for each.
    Owners owners(inputs.size());
    for (std::size_t file = 0; file < files.size(); ++file)
        for (std::size_t table = inputs.size(); table-- > 0;)
            if (owners[table].empty() && inputs[table] == files[file]) {
                // A table is given away once. If inputs 0 and 1 have the same times, file 0 takes
                // table 1 and file 1 then takes table 0. A file whose span equals no input stays
                // without a table, and assign warns of it.
                owners[table].push_back(file);
                break;
            }
    return owners;
}

/// One table may serve several files that share its start or stop.
Owners matchByTime(const std::vector<GoodTimes>& tables, const std::vector<Interval>& files) {
    // A table from 100 to 500 goes both to a file from 100 to 200 and to one from 400 to 500. One
    // equal bound is enough, but it has to be equal to the last bit.
    Owners owners(tables.size());
    for (std::size_t table = 0; table < tables.size(); ++table) {
        for (std::size_t file = 0; file < files.size(); ++file)
            if (likeness(tables[table], files[file]) > 0) owners[table].push_back(file);
        // A table that fits no file ends the run. The opposite case, a file without a table, only
        // brings a warning in assign.
        if (owners[table].empty())
            stop({" ", "**************WARNING****************",
                  "GTIORFILES have been input which do not",
                  "correspond to ONE specific input file!", " ",
                  "GTI files that apply to ALL files should",
                  "be input as a GTIANDFILE!. Aborting...",
                  "*************************************"});
    }
    return owners;
}

void warnOfUnmatched(const std::vector<Interval>& inputs, const Interval& file) {
    // Of several inputs with the same span the first is named. If none has it, the start time has
    // to identify the file.
    const auto found = std::ranges::find(inputs, file);
    echo({" ", "WARNING: no GTIORFILE belongs to this input file. It gives no data:",
          found != inputs.end() ? inputNames()[found - inputs.begin()]
                                : "that which starts at " + std::to_string(file.start)});
}

/// inputs are as readInputSpans gives them.
FileRanges assign(const std::vector<GoodTimes>& tables, const Owners& owners,
                  const std::vector<Interval>& files, const std::vector<Interval>& inputs) {
    // Each file begins with the place 1 to 0, which is empty, and keeps it when no table belongs
    // to it.
    FileRanges ranges{{}, std::vector<std::pair<int, int>>(files.size(), {1, 0})};
    std::vector<bool> isMatched(files.size());
    for (std::size_t table = 0; table < tables.size(); ++table) {
        const Intervals& own = tables[table].intervals;
        for (const std::size_t file : owners[table]) {
            const int before = static_cast<int>(ranges.all.size());
            // The ranges are copied for each owner. A table with three ranges and two owners fills
            // the places 1 to 3 and 4 to 6, so every file has a connected stretch of its own. An
            // empty table gives a last number one below the first.
            ranges.all.insert(ranges.all.end(), own.begin(), own.end());
            ranges.places[file] = {before + 1, static_cast<int>(ranges.all.size())};
            isMatched[file] = true;
        }
    }
    for (std::size_t file = 0; file < files.size(); ++file)
        if (!isMatched[file]) warnOfUnmatched(inputs, files[file]);
    return ranges;
}

// Reads the tables and gives their ranges to the files. areOwn tells that each table came from the
// input with the same number; otherwise the times decide which files a table serves.
FileRanges readOrFiles(Selection& selection, const std::vector<std::string>& names, bool areOwn) {
    std::vector<GoodTimes> tables;
    Interval span{};
    bool hasSpan = false;
    for (const std::string& name : names) {
        echo({" ", "Processing GTIORFILE", name});
        tables.push_back(readGoodTimes(name, selection.names));
        const Intervals& own = tables.back().intervals;
        // front() and back() need a range. An empty table stays in the list all the same, since
        // owners go by its number.
        if (own.empty()) continue;
        // The first table with ranges sets the span alone, because the zero start of an unset span
        // would win every comparison with positive times. Tables of 10 to 50 and 30 to 90 give 10
        // to 90. Using only the first start and last stop takes for granted that the ranges of a
        // table are in order.
        span = hasSpan ? Interval{std::min(span.start, own.front().start),
                                  std::max(span.stop, own.back().stop)}
                       : Interval{own.front().start, own.back().stop};
        hasSpan = true;
    }
    // Limits by the user win over the span. If no table has a range, a missing limit becomes that
    // of the empty span.
    selection.timeMin = selection.timeMin.value_or(span.start);
    selection.timeMax = selection.timeMax.value_or(span.stop);
    // From here on the limits count as set, which keeps readAndFiles from replacing them.
    selection.isMinUnset = selection.isMaxUnset = false;
    const std::vector<Interval> inputs = readInputSpans(selection.names);
    const Owners owners =
        areOwn ? matchOwn(inputs, selection.files) : matchByTime(tables, selection.files);
    return assign(tables, owners, selection.files, inputs);
}

/// The extension that "APPLY" tells, 0 without a number; nothing for another value.
std::optional<int> appliedExtension(const std::string& value) {
    constexpr std::string_view word = "APPLY";
    constexpr int mostDigits = 3;
    if (!value.starts_with(word)) return std::nullopt;
    const std::string digits = value.substr(word.size());
    if (digits.empty()) return 0;
    const auto isDigit = [](unsigned char letter) { return std::isdigit(letter) != 0; };
    // APPLY2 gives 2, while APPLY1234 and APPLYX give nothing and are then taken as names of
    // files. Three digits at most also keep stoi within its range.
    if (digits.size() > mostDigits || !std::ranges::all_of(digits, isDigit)) return std::nullopt;
    return std::stoi(digits);
}

/// Nothing when not all inputs have one.
std::optional<std::vector<std::string>> findOwnTables(int extension) {
    std::vector<std::string> names = inputNames();
    // What a name selects are the data.
    for (std::string& name : names) name = splitName(name, "").file;
    const auto tables = findGoodTimeTables(names, extension);
    if (tables) {
        echo({" ", "Found GTI extensions in all input files.",
              "Proceeding to extract and apply GTIs to input."});
        return tables;
    }
    const std::string stars(46, '*');
    echo({" ", stars, "Could not find a VALID GTI extension in one or",
          "more input files. Proceeding without using",
          "GTI information provided in each input file.", " ", "If you enter GTIORFILE extensions",
          "at the GTIORFILE prompt. This check is not", "performed so your input MUST be correct.",
          stars});
    // If the run goes on, the empty result makes selectForFiles use the whole files.
    stopIfWanted();
    return std::nullopt;
}

// Chooses between three sources: whole files when nothing is given, the inputs' own tables for
// APPLY, and otherwise the listed files.
FileRanges selectForFiles(Selection& selection) {
    if (!isGiven(selection.orFiles)) return wholeFiles(selection);
    const auto extension = appliedExtension(selection.orFiles);
    if (!extension) return readOrFiles(selection, expandFiles(selection.orFiles), false);
    if (const auto tables = findOwnTables(*extension)) return readOrFiles(selection, *tables, true);
    // The cleared name goes back to the caller through gtiminfo_root_, so it can tell that no
    // tables were used.
    selection.orFiles.clear();
    return wholeFiles(selection);
}

// --- Common ranges ---

/// What all files have in common. One that is empty or missing leaves none.
Intervals readAndFiles(Selection& selection) {
    // Empty until the first file is read. That differs from a list without ranges, which means
    // that the files have nothing in common.
    std::optional<Intervals> shared;
    for (const std::string& name : expandFiles(selection.andFiles)) {
        echo({" ", "Processing GTIANDFILE", name});
        const Intervals times = readGoodTimes(name, selection.names).intervals;
        shared = shared ? intervals::common(*shared, times) : intervals::merged(times);
        // Must stay ahead of front() and back(): an empty table leaves nothing in common, so the
        // loop ends here before they are called.
        if (shared->empty()) break;
        // Only the first table can set the limits, since the flags are cleared right after. They
        // are its own outer bounds, not those of the ranges that remain in common at the end.
        if (selection.isMinUnset) selection.timeMin = times.front().start;
        if (selection.isMaxUnset) selection.timeMax = times.back().stop;
        selection.isMinUnset = selection.isMaxUnset = false;
    }
    if (!shared || shared->empty()) stopForNoTimes("Merging GTIANDFILES resulted in ");
    return *shared;
}

Intervals readRangeFile(const std::string& name) {
    echo({" ", "Attempting to read TIMEINT file:", name});
    NumberFile file(name);
    if (!file.isOpen()) {
        echo({" ", "Could not open TIMEINT input time file."});
        jyv::error("Cannot continue....");
        stopIfWanted();
    }
    // Each record gives a start and a stop. Reading ends at the first one that yields no pair.
    Intervals ranges;
    while (const auto range = file.nextRecord(2)) ranges.push_back({(*range)[0], (*range)[1]});
    return ranges;
}

Intervals readTimeRanges(const Selection& selection) {
    // These limits may come from the files that selectForFiles read, not just from the user. One
    // that is still unknown counts as 0.
    const double first = selection.timeMin.value_or(0), last = selection.timeMax.value_or(0);
    const std::size_t mark = selection.timeRanges.find('@');
    // An @ at any place makes what follows it the name of a file; text before it is ignored.
    Intervals ranges = mark == std::string::npos
                           ? parseRanges(selection.timeRanges, last)
                           : readRangeFile(selection.timeRanges.substr(mark + 1));
    // A single range without length, such as 5 to 5, stands for the whole time between the limits.
    // In a list of several such a range stays as it is.
    if (ranges.size() == 1 && ranges[0].start == ranges[0].stop) ranges[0] = {first, last};
    return ranges;
}

/// Nothing when the two share only moments.
std::optional<Intervals> shareWithTimeRanges(const Intervals& goodTimes, const Intervals& ranges) {
    // Kept apart from the test for an empty result below: no contact at all ends the run, while
    // ranges that merely touch lead to a warning and leave the choice to the user.
    const bool isAnyMet = std::ranges::any_of(goodTimes, [&](const Interval& good) {
        return std::ranges::any_of(ranges,
                                   [&](const Interval& range) { return meet(good, range); });
    });
    if (!isAnyMet) stopForNoTimes("Merging GTIANDFILES and TIMEINT resulted in ");
    Intervals shared = intervals::common(goodTimes, ranges);
    if (!shared.empty()) return shared;
    echo({" ", "Your TIMEINT contains NO valid time-ranges!",
          "Please check you input! Aborting parsing.",
          "We must start the entire process or sorting",
          "time-intervals and time-ranges over again."});
    stopIfWanted();
    return std::nullopt;
}

// Good times and given ranges are cut with each other when both exist. With one of them that one
// counts, and with neither a single range between the limits is the result.
Intervals selectForAll(Selection& selection) {
    if (isGiven(selection.andFiles)) {
        const Intervals goodTimes = readAndFiles(selection);
        if (!selection.hasTimeRanges()) return goodTimes;
        if (const auto shared = shareWithTimeRanges(goodTimes, readTimeRanges(selection)))
            return *shared;
        // The given ranges are dropped in favour of the good times alone, and the caller sees this
        // in the text it gets back.
        selection.timeRanges = noRanges;
        return goodTimes;
    }
    if (selection.hasTimeRanges()) return readTimeRanges(selection);
    return {{selection.timeMin.value_or(0), selection.timeMax.value_or(0)}};
}

void requireCapacity(std::size_t count, int capacity) {
    // A total equal to the capacity still fits. A negative capacity is raised to 0 first, since
    // the cast would turn it into a huge number.
    if (count <= static_cast<std::size_t>(std::max(capacity, 0))) return;
    // substr throws if the text has fewer than nine characters, so integerText must keep its fixed
    // width.
    const std::string total = integerText(static_cast<long long>(count)).substr(9);
    stop({" ", "A dimensioning problem has occured!", "Redimension the parameter gtiarray to",
          "a value larger than 30000 (the default).", " ",
          "Your GTI filtering presently results in",
          total + " time-ranges. You will have to either pre-filter",
          "your data using KESTORVIN or QUARLEM", "and re-run this code, or resize GTIARRAY.",
          "Cannot continue... Aborting..."});
}

void warnOfIgnored(const char* first, const char* second) {
    const std::string marks(39, '&');
    echo({" ", marks, "WARNING!!!! You have entered both a ", first, second, marks});
    stopIfWanted();
}

// Has to run before any file is read. Later the limits may have been filled in from files, and the
// user would be warned of something he never entered.
void warnOfIgnoredLimits(const Selection& selection) {
    if (!selection.hasTimeRanges()) return;
    if (selection.timeMin)
        warnOfIgnored("TIMEMIN and a TIMEINT file or value!",
                      "TIMEINT will be used. Ignoring TIMEMIN.");
    if (selection.timeMax)
        warnOfIgnored("TIMEMAX and a TIMEINT file or value!",
                      "TIMEINT will be used. Ignoring TIMEMAX.");
}

// Writes the own ranges first, so the numbers in places are also places in starts and stops, and
// the common ranges begin right behind them. With 6 own ranges the first common one is number 7.
// The arrays need room for both lists, and filePlaces for two numbers for each file.
void deliver(const FileRanges& own, const Intervals& common, double* starts, double* stops,
             int* filePlaces) {
    for (const Intervals* ranges : {&own.all, &common})
        for (const auto& [start, stop] : *ranges) {
            *starts++ = start;
            *stops++ = stop;
        }
    for (const auto& [first, last] : own.places) {
        *filePlaces++ = first;
        *filePlaces++ = last;
    }
}

void setColumnNames(std::string_view names) {
    // nextWord moves this on, so the first word becomes the start column and the second the stop
    // column.
    std::size_t place = 0;
    for (char* column : {gtistuff_.gtistartcol, gtistuff_.gtistopcol})
        if (!cfaces::toPadded(jyv::nextWord(names, place), column, sizeof gtistuff_.gtistartcol))
            stop({" ", "A column name has more than 80 characters:", names, "Aborting..."});
}

/// As a range of the list that readTimeRanges takes apart.
void writeTimeRange(double first, double last, char* timeRanges, int length) {
    // Point, 16 digits and an exponent of four characters fill a field of 21, which leaves no room
    // for a minus sign. A number that doesn't fit comes as asterisks, hence the search for them.
    // The text has 43 characters in all.
    const auto text = editdescriptors::write("(D21.16,A1,D21.16)", {first, "-", last});
    const bool isWritten = text && text->find('*') == text->npos;
    if (!isWritten || !cfaces::toPadded(*text, timeRanges, length))
        stop({" ", "The TIMEINT parameter has no room for a time range.", "Aborting..."});
}

}  // namespace
}  // namespace qvz

using cfaces::fromPadded;

void gtiminfo_(int* isMinUnset, int* isMaxUnset, double* timeMin, double* timeMax, char* timeRanges,
               double* starts, double* stops, int* filePlaces, int* fileRangeCount,
               const char* unused1, const int* fileCount, char* orFiles, char* andFiles,
               const char* columns, const char* unused2, const char* unused3, const char* startKey,
               const char* stopKey, const char* unused4, int* commonCount, int timeRangesLength,
               int unused1Length, int orFilesLength, int andFilesLength, int columnsLength,
               int unused2Length, int unused3Length, int startKeyLength, int stopKeyLength,
               int unused4Length) {
    constexpr double latest = 999999999;
    // A single limit is enough to get here, and the other end is filled in: only a maximum of 500
    // gives 0 to 500, only a minimum of 100 gives 100 to 999999999. Afterwards both count as
    // unset, so gtiminfo_root_ takes the range from the text and doesn't warn a second time.
    if (!*isMinUnset || !*isMaxUnset) {
        const std::string given = fromPadded(timeRanges, timeRangesLength);
        if (given.empty() || given == qvz::noRanges)
            qvz::writeTimeRange(*isMinUnset ? 0 : *timeMin, *isMaxUnset ? latest : *timeMax,
                                timeRanges, timeRangesLength);
        else
            qvz::echo({" ", "WARNING: You have supplied both a TIMEINT",
                       "value or file and a TIMEMIN and/or TIMEMAX.",
                       "*TIMEINT will be used; TIMEMIN/MAX ignored*"});
        *isMinUnset = *isMaxUnset = 1;
        *timeMin = *timeMax = -1;
    }
    // Stands in for the ten work arrays, which gtiminfo_root_ leaves unnamed and doesn't touch.
    double* none = nullptr;
    gtiminfo_root_(isMinUnset, isMaxUnset, timeMin, timeMax, timeRanges, starts, stops, filePlaces,
                   fileRangeCount, unused1, fileCount, orFiles, andFiles, columns, unused2, unused3,
                   startKey, stopKey, unused4, commonCount, &gtiinfo_.maxgti, none, none, none,
                   none, none, none, none, none, none, none, timeRangesLength, unused1Length,
                   orFilesLength, andFilesLength, columnsLength, unused2Length, unused3Length,
                   startKeyLength, stopKeyLength, unused4Length);
}

void gtiminfo_root_(int* isMinUnset, int* isMaxUnset, double* timeMin, double* timeMax,
                    char* timeRanges, double* starts, double* stops, int* filePlaces,
                    int* fileRangeCount, const char*, const int* fileCount, char* orFiles,
                    char* andFiles, const char* columns, const char*, const char*,
                    const char* startKey, const char* stopKey, const char*, int* commonCount,
                    const int* capacity, double*, double*, double*, double*, double*, double*,
                    double*, double*, double*, double*, int timeRangesLength, int,
                    int orFilesLength, int andFilesLength, int columnsLength, int, int,
                    int startKeyLength, int stopKeyLength, int) {
    qvz::Selection selection{};
    selection.isMinUnset = *isMinUnset;
    selection.isMaxUnset = *isMaxUnset;
    selection.timeRanges = fromPadded(timeRanges, timeRangesLength);
    selection.orFiles = fromPadded(orFiles, orFilesLength);
    selection.andFiles = fromPadded(andFiles, andFilesLength);
    // A limit is taken over only if the user set it. Otherwise the number in the argument means
    // nothing and the optional stays empty.
    if (!*isMinUnset) selection.timeMin = *timeMin;
    if (!*isMaxUnset) selection.timeMax = *timeMax;
    warnOfIgnoredLimits(selection);
    qvz::setColumnNames(fromPadded(columns, columnsLength));
    // Read back from the shared block that setColumnNames has just filled, so that call must come
    // first.
    selection.names = {fromPadded(startKey, startKeyLength), fromPadded(stopKey, stopKeyLength),
                       fromPadded(gtistuff_.gtistartcol, sizeof gtistuff_.gtistartcol),
                       fromPadded(gtistuff_.gtistopcol, sizeof gtistuff_.gtistopcol)};
    // starts and stops bring in the spans of the files and later take the result. They are copied
    // here before deliver overwrites them.
    for (int i = 0; i < *fileCount; ++i) selection.files.push_back({starts[i], stops[i]});

    const qvz::FileRanges own = selectForFiles(selection);
    const qvz::Intervals common = selectForAll(selection);

    // Checked before deliver, which writes without looking at the size of the arrays.
    qvz::requireCapacity(own.all.size() + common.size(), *capacity);
    deliver(own, common, starts, stops, filePlaces);
    *fileRangeCount = static_cast<int>(own.all.size());
    *commonCount = static_cast<int>(common.size());
    *isMinUnset = selection.isMinUnset;
    *isMaxUnset = selection.isMaxUnset;
    *timeMin = selection.timeMin.value_or(*timeMin);
    *timeMax = selection.timeMax.value_or(*timeMax);
    // The texts go back too, because the steps above may have emptied orFiles or reset timeRanges.
    cfaces::toPadded(selection.timeRanges, timeRanges, timeRangesLength);
    cfaces::toPadded(selection.orFiles, orFiles, orFilesLength);
    cfaces::toPadded(selection.andFiles, andFiles, andFilesLength);
}
