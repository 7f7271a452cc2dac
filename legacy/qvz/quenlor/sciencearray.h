/// An input: a table with a row of counts for each time.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "matching.h"
#include "qorfits.h"

namespace quenlor {

/// Everything here throws a std::runtime_error that names the file.
class ScienceArray {
public:
    explicit ScienceArray(const std::string& file);

    const std::string name;
    std::string dataMode, descriptor;
    double startTime = 0, stopTime = 0;
    double timeStep = 0;  ///< seconds of a row
    long rowCount = 0, elementCount = 0;

    /// At the table; who moves it brings it back.
    fitsfile* file() const { return qorfits::cfitsio(file_.get()); }
    const std::vector<double>& times() const { return times_; }
    /// The rows in the time that all inputs cover, in the order of time.
    std::vector<long> rows;

    struct Row {
        std::vector<short> counts;
        unsigned char spillage = 0, modeSpecific = 0;
    };
    /// Valid until the next one is read.
    const Row& read(long row) const;

private:
    void readHeader();
    std::string nameOf(int column) const;
    void connectColumns();

    struct Closer {
        void operator()(qorfits::QorFitsFile* file) const { qorfits::close(file); }
    };
    std::unique_ptr<qorfits::QorFitsFile, Closer> file_;
    std::unique_ptr<qorfits::Router> columns_;
    std::vector<double> times_;
    Row row_;
};

}  // namespace quenlor
