#include "calibrationsearch.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <stdexcept>
#include <tuple>

#include "calibrationindex.h"
#include "configurationfile.h"
#include "text/text.h"

using calibration::File, calibration::IndexRow, calibration::Query;

namespace {
struct Database {
    std::string index, folder;
};

std::string instrumentName(const Query& query) {
    const char* path = std::getenv("QUIRNALIAS");
    if (!path || !*path) return query.instrument;
    const auto line = calibration::findLine(path, 3, query.telescope, query.instrument);
    return line ? line->words[2] : query.instrument;
}

/// With a "/" at its end.
std::string folderPath(const std::string& device, const std::string& folder) {
    const std::string top = calibration::devicePath(device);
    if (!std::filesystem::exists(top))
        throw std::runtime_error("no calibration folder " + top + "; is $" + device + " right?");
    return std::filesystem::path(top + "/" + folder).lexically_normal() / "";
}

Database locate(const std::string& telescope, const std::string& instrument) {
    const char* path = std::getenv("QUIRNCONFIG");
    if (!path || !*path) throw std::runtime_error("$QUIRNCONFIG isn't set");
    const auto line = calibration::findLine(path, 7, telescope, instrument);
    if (!line)
        throw std::runtime_error(std::string(path) + " has no entry for " + telescope + " " +
                                 instrument);
    const std::vector<std::string>& words = line->words;
    return {folderPath(words[2], words[3]) + words[4], folderPath(words[5], words[6])};
}

/// "-" on either side stands for any value.
bool fits(const std::string& asked, const std::string& offered) {
    return asked == "-" || offered == "-" || offered.empty() || text::isEqualNoCase(asked, offered);
}

bool isReplacedBy(const IndexRow& older, const IndexRow& newer) {
    return older.detector == newer.detector && older.filter == newer.filter &&
           older.boundaries == newer.boundaries && older.validFrom < newer.validFrom;
}

/// Whether two sets that are valid from the same moment on have nothing else to tell them apart.
bool serveTheSame(const IndexRow& one, const IndexRow& other) {
    const auto conditionsOf = [](const IndexRow& row) {
        return std::tie(row.validFrom, row.telescope, row.instrument, row.codeName, row.detector,
                        row.filter, row.boundaries);
    };
    return conditionsOf(one) == conditionsOf(other);
}

/// Corrections are entered below the sets that they correct, and take their places.
std::vector<IndexRow> corrected(const std::vector<IndexRow>& rows) {
    std::vector<IndexRow> result;
    for (const IndexRow& row : rows) {
        const auto wrong = std::ranges::find_if(
            result, [&](const IndexRow& other) { return serveTheSame(other, row); });
        if (wrong == result.end())
            result.push_back(row);
        else
            *wrong = row;
    }
    return result;
}

std::string describe(const Query& query) {
    return "telescope " + query.telescope + ", instrument " + query.instrument + ", detector " +
           query.detector + ", filter " + query.filter + ", code name " + query.codeName +
           ", date " + query.date + ", expression " + query.expression;
}
}  // namespace

std::vector<File> calibration::find(const Query& query) {
    const std::string instrument = instrumentName(query);
    const Database database = locate(query.telescope, instrument);
    const Moment moment = toMoment(query.date);
    const auto conditions = boundary::parseConditions(query.expression);
    const auto matches = [&](const IndexRow& row) {
        return row.quality == 0 && row.validFrom <= moment &&
               fits(query.telescope, row.telescope) && fits(instrument, row.instrument) &&
               fits(query.detector, row.detector) && fits(query.filter, row.filter) &&
               fits(query.codeName, row.codeName) && boundary::areMet(conditions, row.boundaries);
    };
    std::vector<IndexRow> rows = readIndex(database.index);
    std::erase_if(rows, std::not_fn(matches));
    rows = corrected(rows);
    std::ranges::stable_sort(rows, std::greater(), &IndexRow::validFrom);

    std::vector<File> files;
    for (const IndexRow& row : rows) {
        const auto replaces = [&](const IndexRow& other) { return isReplacedBy(row, other); };
        if (std::ranges::none_of(rows, replaces))
            files.push_back({database.folder + row.file, row.extension});
    }
    return files;
}

std::string File::name() const { return path + "[" + std::to_string(extension) + "]"; }

File calibration::findBest(const Query& query) {
    const std::string request = "the " + query.fileType + " file for " + describe(query);
    std::vector<File> files;
    try {
        files = find(query);
    } catch (const std::runtime_error& failure) {
        throw std::runtime_error("can't look up " + request + ": " + failure.what());
    }
    if (files.empty())
        throw std::runtime_error("the calibration database has nothing as " + request);
    return files.front();
}

std::string calibration::resolve(const std::string& value, const Query& query) {
    return value == "QUIRN" ? findBest(query).name() : value;
}
