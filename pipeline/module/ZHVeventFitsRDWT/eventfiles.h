#pragma once

#include <optional>
#include <string>
#include <vector>

#include "eventcolumns.h"
#include "libqorfits_1.0/qorfits.h"

namespace zhvevents {

/// The event table that a run reads and the one that it writes, which may be the same. The output
/// starts as a copy of the input, so that a row needs only what has changed.
class EventFiles {
public:
    explicit EventFiles(std::vector<EventColumn>& columns) : columns_(columns) {}
    ~EventFiles();

    void openInput(const std::string& name);
    void createOutput(const std::string& name);
    /// The input becomes the output, too.
    void editInput();

    long long rows() const { return rows_; }
    void readRow(long long row);
    /// Stores the modules' values in an output row; what they left alone comes from the row that
    /// was read last.
    void writeRow(long long row);

    bool hasOutput() const { return output_ != nullptr; }
    bool isEdited() const { return output_ && output_ == input_; }
    // For others, who see all rows in the files then. Null where there is none.
    fitsfile* inputHandle() const;
    fitsfile* outputHandle() const;

    /// Whether the output has an HDU behind the events. These are current then.
    bool hasIntervals();
    /// Drops the output's later rows.
    void keepRows(long long count);
    void closeInput();
    /// Renews the checksums, too.
    void closeOutput();

private:
    void bindInput();
    void bindOutput();
    /// Finds out which columns go into the row. True when there is any.
    bool chooseWritten();
    void copyRow(long long from, long long to);

    /// A column that is written once is written in all later rows, which is cheaper than to change
    /// the bindings; but not one whose stored values the modules see only roughly.
    struct Written {
        bool isBound = false, isExact = false;
    };

    std::vector<EventColumn>& columns_;
    std::string name_;
    qorfits::FilePtr input_ = nullptr, output_ = nullptr;
    std::optional<qorfits::Router> reader_, writer_;
    std::vector<Written> written_;
    long long rows_ = 0;
};

}  // namespace zhvevents
