#include "calibrationindex.h"

#include <stdexcept>

#include "inputfile.h"

using calibration::IndexRow, calibration::Moment;

namespace {
/// One table, with failures as exceptions.
class IndexTable {
public:
    explicit IndexTable(const std::string& path) : path_(path), file_(path) {
        int type = 0;
        if (file_.status == 0 && fits_movabs_hdu(file_.handle, 2, &type, &file_.status) == 0 &&
            type == IMAGE_HDU)
            file_.status = NOT_TABLE;
        rows_ = zwutils::countRows(file_);
        check("can't read it");
    }

    std::size_t rows() const { return rows_; }

    std::vector<std::string> texts(const std::string& name) {
        return column<std::string>(name, "");
    }
    /// No number is -1, which stands for no extension and no good set.
    std::vector<int> numbers(const std::string& name) { return column(name, -1); }

private:
    template <typename T>
    std::vector<T> column(const std::string& name, T ifNull) {
        std::vector<T> values = fitscalls::readColumn<T>(file_.handle, name, ifNull, &file_.status);
        check("column " + name);
        return values;
    }

    void check(const std::string& step) {
        if (file_.status == 0) return;
        char reason[FLEN_STATUS];
        fits_get_errstatus(file_.status, reason);
        throw std::runtime_error("calibration index " + path_ + ": " + step + ": " + reason);
    }

    std::string path_;
    zwutils::InputFile file_;
    std::size_t rows_ = 0;
};

Moment parse(const std::string& date) {
    int status = 0, year = 0, month = 0, day = 0, hour = 0, minute = 0;
    double second = 0;
    std::string text = date;
    if (fits_str2time(text.data(), &year, &month, &day, &hour, &minute, &second, &status))
        throw std::runtime_error("'" + date + "' isn't a date such as 2016-02-17T12:30:00");
    return Moment{double(year), double(month), double(day), double(hour), double(minute), second};
}
}  // namespace

Moment calibration::toMoment(const std::string& date) {
    if (!date.empty() && date != "-" && date != "now") return parse(date);
    char now[FLEN_VALUE];
    int isLocal = 0, status = 0;
    fits_get_system_time(now, &isLocal, &status);
    return parse(now);
}

std::vector<IndexRow> calibration::readIndex(const std::string& path) {
    IndexTable table(path);
    const auto telescopes = table.texts("TELESCOP"), instruments = table.texts("INSTRUME"),
               detectors = table.texts("DETNAM"), filters = table.texts("FILTER"),
               codeNames = table.texts("CODENAME"), files = table.texts("FILE"),
               dates = table.texts("VALIDFROM"), boundaries = table.texts("BOUNDARY");
    const auto extensions = table.numbers("EXTENSION"), qualities = table.numbers("QUALITY");

    std::vector<IndexRow> rows;
    for (std::size_t i = 0; i < table.rows(); ++i) try {
            rows.push_back({telescopes[i], instruments[i], detectors[i], filters[i], codeNames[i],
                            files[i], boundary::parseBoundaries(boundaries[i]), extensions[i],
                            qualities[i], parse(dates[i])});
        } catch (const std::runtime_error& fault) {
            throw std::runtime_error("calibration index " + path + " row " + std::to_string(i + 1) +
                                     ": " + fault.what());
        }
    return rows;
}
