#include "calibrationindex.h"

#include <stdexcept>

#include "celltexts/celltexts.h"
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

    long rows() const { return rows_; }

    std::vector<std::string> texts(const std::string& name) {
        const int column = number(name);
        auto texts = celltexts::read(file_.handle, column, 1, 1, rows_, "", &file_.status);
        check("column " + name);
        return texts;
    }

    std::vector<long> numbers(const std::string& name) {
        const int column = number(name);
        std::vector<long> values(rows_);
        fits_read_col(file_.handle, TLONG, column, 1, 1, rows_, nullptr, values.data(), nullptr,
                      &file_.status);
        check("column " + name);
        return values;
    }

private:
    int number(std::string name) {
        int column = 0;
        fits_get_colnum(file_.handle, CASEINSEN, name.data(), &column, &file_.status);
        check("column " + name);
        return column;
    }

    void check(const std::string& step) {
        if (file_.status == 0) return;
        char reason[FLEN_STATUS];
        fits_get_errstatus(file_.status, reason);
        throw std::runtime_error("calibration index " + path_ + ": " + step + ": " + reason);
    }

    std::string path_;
    zwutils::InputFile file_;
    long rows_ = 0;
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
    for (long i = 0; i < table.rows(); ++i) try {
            rows.push_back({telescopes[i], instruments[i], detectors[i], filters[i], codeNames[i],
                            files[i], boundary::parseBoundaries(boundaries[i]), extensions[i],
                            qualities[i], parse(dates[i])});
        } catch (const std::runtime_error& fault) {
            throw std::runtime_error("calibration index " + path + " row " + std::to_string(i + 1) +
                                     ": " + fault.what());
        }
    return rows;
}
