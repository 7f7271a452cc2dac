#pragma once

#include <string>

#include "headmerge.h"
#include "highfits/fitsheader.h"
#include "highfits/reportedfile.h"

namespace zqsplitsc {

constexpr const char *timeColumn = "TIME", *quaternionColumn = "CHUQ";

/// A head's other columns, in their order.
struct StatusColumn {
    const char *name, *format, *unit;
};
constexpr StatusColumn statusColumns[statusCount] = {
    {"SEQUENCE", "B", "NA"}, {"CORR", "B", "NA"},          {"CHUID", "B", "NA"},
    {"HIRATE", "B", "NA"},   {"BBO", "B", "NA"},           {"TIMEREF", "B", "NA"},
    {"VALID", "B", "NA"},    {"RESIDUAL", "B", "arscsec"}, {"LOCKS", "B", "ct"},
    {"OBJECTS", "B", "ct"},  {"STARSFAIL", "B", "ct"},     {"AGCFLOOR", "I", "NA"},
    {"AGCCEIL", "I", "NA"}};

/// The table CHU123, in a new file. Each head's columns have its number behind their names.
class MergedTable {
public:
    /// Comments and keywords come from the heads' housekeeping file.
    MergedTable(const std::string& name, const std::string& housekeeping);
    ~MergedTable() { ReleaseBintable(&header_, &table_); }
    MergedTable(const MergedTable&) = delete;
    MergedTable& operator=(const MergedTable&) = delete;

    void write(double time, const HeadRows& rows);
    /// Writes the last rows and the checksums, and closes the file.
    void finish();

private:
    void addColumns(const FitsHeader& housekeeping);

    std::string name_;
    highfits::ReportedFile file_;
    BintableInfo table_{};
    FitsHeader header_{};
    long buffered_ = 0;
};

}  // namespace zqsplitsc
