/*
 * Turns calibration tables into Profiles: one axis and a column for each energy or angle.
 * textProfiles parses a text; readTable and readTables read FITS, for which countHdus can tell
 * beforehand how many tables there are. ProfileFormat supplies names, units and messages, so the
 * readers are tied to no particular kind of file. The FITS functions share the file's current HDU
 * and its status: they must move to a table before they read it, and a status that one call leaves
 * set is found by a later check.
 */
#include "profiles.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <map>

#include "debugfile.h"
#include "imagefile.h"
#include "simulation/failure.h"
#include "simulation/textlines.h"
#include "text/text.h"

using namespace simulation;

namespace tarnelc {
namespace {

/// Keywords and their values, without blanks and quotes. Leaves the place of the first data line.
std::map<std::string, std::string> parsedHeader(const std::vector<std::string>& lines,
                                                std::size_t& at) {
    std::map<std::string, std::string> header;
    while (at < lines.size()) {
        const std::string line = withoutBlanks(text::trimmed(lines[at++]));
        // A line without an equals sign becomes a key with an empty value, as the min cuts npos to
        // the line's length. A value ends at its first slash, so it can't hold one. A key that
        // comes twice keeps its last value.
        const std::size_t equals = std::min(line.find('='), line.size());
        std::string value = line.substr(std::min(equals + 1, line.size()));
        value = value.substr(0, value.find('/'));
        std::erase_if(value, [](char letter) { return letter == '\'' || letter == '"'; });
        if (line == "END" || value == "END") return header;
        header[text::upperCase(line.substr(0, equals))] = value;
    }
    throw Failure(-1, "ERROR: the header has no END\n");
}

/// The values of keys such as ENG1 or ENG001.
std::vector<double> numbered(const std::map<std::string, std::string>& header,
                             std::string_view prefix, int count) {
    // Columns without a keyword keep 0. The number is read as an integer, so ENG1 and ENG001 fill
    // the same place; numbers outside 1 to count are ignored.
    std::vector<double> values(count);
    for (const auto& [key, value] : header) {
        if (!key.starts_with(prefix) || !isNumber(key.substr(prefix.size()))) continue;
        const int number = leadingInteger(key.substr(prefix.size()));
        if (number >= 1 && number <= count) values[number - 1] = leadingNumber(value);
    }
    return values;
}

// Refuses an empty axis as well as one that falls. Equal neighbours pass, since is_sorted only
// objects to a smaller value after a larger one.
void requireRising(const std::vector<double>& axis, const ProfileFormat& format) {
    if (axis.empty() || !std::ranges::is_sorted(axis))
        throw Failure(-1, formatted("ERROR: the values of %s must ascend\n", format.axis));
}

std::vector<double> readColumn(zwutils::InputFile& file, const std::string& name) {
    std::vector<double> values = fitscalls::readColumn<double>(file.handle, name, 0, &file.status);
    if (file.status == END_OF_FILE) throw Failure(file.status, "ERROR: the file is cut short\n");
    if (file.status)
        throw Failure(file.status, "Could not get column number for column name " + name + "\n");
    return values;
}

/// Keywords that are missing are 0. Returns how many there are.
int readNumbered(zwutils::InputFile& file, const char* prefix, std::vector<double>& values) {
    int count = 0;
    for (std::size_t i = 0; i < values.size(); ++i) {
        const auto value = fitscalls::readKey<double>(file.handle, prefix + std::to_string(i + 1));
        values[i] = value.value_or(0);
        count += value.has_value();
    }
    return count;
}

void moveToTable(zwutils::InputFile& file, const ProfileFormat& format) {
    if (fitscalls::moveToTable(file.handle, format.extension, &file.status))
        throw Failure(-1, format.extensionError);
}

std::vector<double> readAxis(zwutils::InputFile& file, const ProfileFormat& format) {
    // The conversion must be set before the column is read, so that the axis arrives in the
    // format's unit.
    fitscalls::convertColumns(file.handle, {format.axis}, format.unit);
    return readColumn(file, format.axis);
}

/// All tables count with the first one's axis, which the others needn't repeat.
void requireAxis(zwutils::InputFile& file, const ProfileFormat& format,
                 const std::vector<double>& axis) {
    if (fitscalls::findColumn(file.handle, format.axis) == 0) return;
    constexpr double rounding = 1e-6;  // in single precision
    const auto isSame = [](double own, double first) {
        return std::abs(own - first) <= rounding * std::abs(first);
    };
    // readAxis converts units first, so tables in different units can agree. A different number of
    // rows fails too. Where the first axis has 0 the tolerance is 0, so only an exact 0 matches.
    if (!std::ranges::equal(readAxis(file, format), axis, isSame))
        throw Failure(-1,
                      formatted("ERROR: the tables have different values of %s\n", format.axis));
}

/// Adds the column of a table that has one.
void appendSingle(zwutils::InputFile& file, const ProfileFormat& format, Profiles& profiles) {
    // Energies, angles and columns grow together, so that one index means the same column in all
    // three. One check of the status serves both keywords.
    profiles.energies.push_back(readNumber(file, "ENERGY"));
    profiles.angles.push_back(format.hasAngles ? readNumber(file, "OFFAXIS") : 0);
    if (file.status) throw Failure(-1, format.keywordError);
    // The other name counts only where the usual one is absent. If neither is there, the usual one
    // is tried and named in the error.
    const bool isOther = fitscalls::findColumn(file.handle, format.value) == 0 &&
                         fitscalls::findColumn(file.handle, format.otherValue) > 0;
    profiles.columns.push_back(readColumn(file, isOther ? format.otherValue : format.value));
    if (profiles.columns.back().size() != profiles.axis.size())
        throw Failure(-1, "ERROR: the tables have different numbers of rows\n");
}

}  // namespace

Profiles textProfiles(const std::vector<std::string>& lines, const ProfileFormat& format) {
    std::size_t at = 0;
    const auto header = parsedHeader(lines, at);
    const auto value = [&](const char* key) {
        const auto found = header.find(key);
        return found == header.end() ? "" : found->second;
    };
    const int rows = leadingInteger(value("NAXIS2"));
    const int fields = leadingInteger(value(header.contains("TFIELDS") ? "TFIELDS" : "NAXIS1"));
    const bool isNamed = format.hasAngles ? text::isEqualNoCase(value("EXTNAME"), format.extension)
                                          : header.contains("EXTNAME");
    if (!isNamed || !header.contains("NAXIS1") || rows < 1 || fields < 2)
        throw Failure(-1, format.textError);
    // The axis is one of the fields: NAXIS1 = 3 gives two columns, described by ENG1 and ENG2. The
    // check above keeps this at 1 or more.
    const std::size_t columns = fields - 1;
    const double unit = fitscalls::requireFactor("TUNIT1", value("TUNIT1"), format.unit);
    Profiles profiles{
        {}, numbered(header, "ENG", fields - 1), numbered(header, "OFF", fields - 1), {}};
    // Goes on behind END and stops after NAXIS2 rows, so later lines are ignored. Blank lines are
    // no rows, but they count in the line number of the message. Values beyond the last column are
    // ignored.
    for (; at < lines.size() && profiles.rowCount() < rows; ++at) {
        const auto numbers = split(lines[at], " \t");
        if (numbers.empty()) continue;
        if (numbers.size() <= columns)
            throw Failure(-1, formatted("ERROR: line %zu has %zu values, not %zu\n", at + 1,
                                        numbers.size(), columns + 1));
        profiles.axis.push_back(unit * leadingNumber(numbers[0]));
        profiles.columns.resize(columns);
        for (std::size_t i = 0; i < columns; ++i)
            profiles.columns[i].push_back(leadingNumber(numbers[i + 1]));
    }
    if (profiles.rowCount() < rows)
        throw Failure(
            -1, formatted("ERROR: there are %ld data lines, not %d\n", profiles.rowCount(), rows));
    requireRising(profiles.axis, format);
    return profiles;
}

Profiles readTable(zwutils::InputFile& file, const ProfileFormat& format) {
    moveToTable(file, format);
    int fields = 0;
    fits_get_num_cols(file.handle, &fields, &file.status);
    // One field is the axis. The max keeps a table without fields from giving -1, which would turn
    // into a huge size.
    const std::size_t columns = std::max(fields - 1, 0);
    Profiles profiles{
        readAxis(file, format), std::vector<double>(columns), std::vector<double>(columns), {}};
    requireRising(profiles.axis, format);
    const int energies = readNumbered(file, "ENG", profiles.energies);
    const int angles = readNumbered(file, "OFF", profiles.angles);
    // Where the format has angles, their keywords decide, and numbered energies alone don't count.
    // The zeros that fill both vectors must go before appendSingle, which pushes its own energy
    // and angle to index 0.
    if ((format.hasAngles ? angles : energies) == 0) {
        std::puts(format.singleNote);
        profiles.energies.clear();
        profiles.angles.clear();
        appendSingle(file, format, profiles);
        return profiles;
    }
    for (std::size_t i = 1; i <= columns; ++i)
        profiles.columns.push_back(readColumn(file, formatted("%s%03zu", format.value, i)));
    return profiles;
}

Profiles readTables(zwutils::InputFile& file, const ProfileFormat& format, int count) {
    moveToTable(file, format);
    Profiles profiles{readAxis(file, format), {}, {}, {}};
    requireRising(profiles.axis, format);
    for (int i = 0; i < count; ++i) {
        // Only the first table is looked up by name; each later one must follow directly, since
        // the move is by one HDU.
        if (i > 0) moveToNext(file, format.extension);
        requireAxis(file, format, profiles.axis);
        appendSingle(file, format, profiles);
    }
    return profiles;
}

HduCounts countHdus(zwutils::InputFile& file, const std::vector<std::string>& names) {
    HduCounts counts;
    // moveTo returns false both behind the last HDU and on a failure, so the status after the loop
    // tells them apart. The walk changes the current HDU, so readers must move to theirs again.
    for (int number = 1; fitscalls::moveTo(file.handle, number, &file.status); ++number) {
        ++counts.inFile;
        const std::string name = extensionName(file);
        if (std::ranges::none_of(
                names, [&](const std::string& known) { return text::isEqualNoCase(known, name); }))
            continue;
        if (readNumber(file, "NAXIS") == 0) continue;  // a header alone
        int type = ANY_HDU;
        fits_get_hdu_type(file.handle, &type, &file.status);
        ++counts.all;
        counts.tables += type == BINARY_TBL;
        if (type == IMAGE_HDU && ++counts.images == 1) counts.firstImage = number;
    }
    if (file.status)
        throw Failure(file.status, formatted("ERROR: can't read HDU %d\n", counts.inFile + 1));
    return counts;
}

void moveToNext(zwutils::InputFile& file, const std::string& name) {
    fits_movrel_hdu(file.handle, 1, nullptr, &file.status);
    if (file.status || !text::isEqualNoCase(extensionName(file), name))
        throw Failure(
            -1, "ERROR: " + name + " extensions must appear consecutively in FITS input file.\n");
}

void writeDebugFile(const Profiles& profiles, const ProfileFormat& format, const std::string& name,
                    bool isSingleTable) {
    std::printf("  Outputting debug file output/%s.\n", name.c_str());
    DebugFile file(name);
    const std::size_t count = profiles.columns.size();
    // One table is written as a grid with a row for each axis value. Several tables follow each
    // other as blocks of two columns, each under its own energy.
    if (isSingleTable) {
        file.print("%-15s", format.axis);
        for (std::size_t i = 1; i <= count; ++i)
            file.print("%-15s", count == 1 ? formatted("%s (HDU 1)", format.value).c_str()
                                           : formatted("%s%03zu", format.value, i).c_str());
        file.print("\n");
        for (std::size_t row = 0; row < profiles.axis.size(); ++row) {
            file.print("%-15f", profiles.axis[row]);
            for (const auto& column : profiles.columns) file.print("%-15f", column[row]);
            file.print("\n");
        }
        return;
    }
    for (std::size_t i = 0; i < count; ++i) {
        file.print("%-15s %-15s Energy: %-15f", format.axis,
                   formatted("%s (HDU %zu)", format.value, i + 1).c_str(), profiles.energies[i]);
        if (format.hasAngles) file.print(" Offaxis: %-15f", profiles.angles[i]);
        file.print("\n");
        for (std::size_t row = 0; row < profiles.axis.size(); ++row)
            file.print("%-15f%-15f\n", profiles.axis[row], profiles.columns[i][row]);
        file.print("\n\n");
    }
}

}  // namespace tarnelc
