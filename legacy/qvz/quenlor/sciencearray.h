/// An input: a table with a row of counts for each time.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "libzwutils_2.7/inputfile.h"
#include "matching.h"

namespace quenlor {

class ScienceArray {
public:
    /// Throws a Failure, as do the others.
    explicit ScienceArray(const std::string& name);

    const std::string name;
    std::string dataMode, descriptor;
    double startTime = 0, stopTime = 0;
    float timeStep = 0;  ///< seconds of a row
    long rowCount = 0, elementCount = 0;

    fitsfile* file() const { return input_->handle; }
    void findRows(const Window& window);
    const std::vector<TimedRow>& rows() const { return rows_; }

    struct Row {
        std::vector<int> counts;
        unsigned char spillage, modeSpecific;
    };
    void read(long row, Row& values) const;

private:
    void readHeader();
    void require(int status, const std::string& what) const;

    std::unique_ptr<zwutils::InputFile> input_;
    std::vector<TimedRow> rows_;
};

}  // namespace quenlor
