/*
 * Drives a file through random sequences of operations and keeps a plain model of its two tables
 * beside it. Each step changes the file and the model alike or compares the two at the current
 * row. In the end the file is closed and its columns are compared with the model as a whole. The
 * model's current table and the table the file stands on have to change together, or the
 * comparisons mean nothing.
 */
#include <gtest/gtest.h>

#include <array>
#include <deque>
#include <map>
#include <memory>
#include <random>

#include "qorfits.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

namespace {

using Values = std::vector<double>;

// The router keeps pointers into values and count, so a bound column lives behind a unique_ptr and
// stays where it is. Being the last member, the router is destroyed before the buffers it refers
// to.
struct BoundColumn {
    std::string name;
    bool isList;
    std::array<double, 8> values{};
    long long count = 0;
    std::unique_ptr<qorfits::Router> router;
};

/// What a table should hold. A cell that was never written is missing in its row.
struct Model {
    std::string name;
    std::vector<std::unique_ptr<BoundColumn>> columns;
    std::vector<std::map<std::string, Values>> rows;

    // A cell without an entry reads as an empty list or, in a plain column, as a single zero.
    // Inserted rows and columns rely on this.
    Values cell(size_t row, const BoundColumn& column) const {
        const auto found = rows[row].find(column.name);
        if (found != rows[row].end()) return found->second;
        return column.isList ? Values{} : Values{0};
    }
};

/// Does to a file what tools do, in any order, and to plain copies of its tables.
class RandomUse {
public:
    RandomUse(const std::string& path, unsigned seed) : random_(seed) {
        // Two seeds in three, on average, get a small setting from 1 to 9. It outlasts the file,
        // so the destructor puts -1 back.
        qorfits::setBuffer(below(3) ? 1 + below(9) : -1);
        qorfits::create(path, "", &file_);
        for (const char* name : {"ONE", "TWO"}) {
            qorfits::addEmptyTbl(file_, name);
            models_.push_back({name, {}, {}});
            // insertColumn works on table_, so this has to point to the new model first.
            table_ = &models_.back();
            insertColumn();
        }
    }
    ~RandomUse() {
        qorfits::close(file_);
        qorfits::setBuffer(-1);
    }

    void step() {
        switch (below(16)) {
            case 0:
                return changeTable();
            case 1:
                return insertColumn();
            case 2:
                // With five names, notes are often rewritten at another length; up to 149
                // characters do not fit into one header card of 80.
                return qorfits::writeKeyValStr(file_, "NOTE" + std::to_string(below(5)),
                                               std::string(below(150), 'x'), "");
            case 3:
                ASSERT_EQ(qorfits::getKeyValLLong(file_, "NAXIS2"), rows());
                return;
            case 4:
                return insertRows();
            case 5:
            case 6:
                // Goes up to one past the last row, where the next write appends.
                return qorfits::gotoRow(file_, 1 + below(rows() + 1));
            case 7:
            case 8:
            case 9:
                return checkRow();
            default:
                writeRow();
                qorfits::nextRow(file_);
        }
    }

    void compare(const std::string& path) {
        // Closing comes first, since the file is then read afresh by its path.
        qorfits::close(file_);
        for (const Model& model : models_)
            for (const auto& column : model.columns) {
                Values expected;
                for (size_t row = 0; row < model.rows.size(); ++row)
                    for (const double value : model.cell(row, *column)) expected.push_back(value);
                EXPECT_EQ(readColumn(path, model.name, column->name), expected) << column->name;
            }
    }

private:
    int below(int limit) { return static_cast<int>(random_() % limit); }
    int rows() const { return static_cast<int>(table_->rows.size()); }

    void changeTable() {
        table_ = &models_[below(2)];
        qorfits::move(file_, table_->name);
    }

    void insertColumn() {
        auto column = std::make_unique<BoundColumn>();
        // Columns are not removed here, so their number gives an unused name.
        column->name = "COLUMN" + std::to_string(table_->columns.size());
        column->isList = below(2);
        const std::string neighbour = below(2) && !table_->columns.empty() ? "COLUMN0" : "";
        qorfits::insertColAfter(file_, column->name, column->isList ? "1PD" : "1J", neighbour);
        column->router = std::make_unique<qorfits::Router>(file_);
        // Plain columns are bound as lists too, which is why writeRow gives them a count of 1.
        column->router->connectVariableLengthArray(qorfits::readWrite, column->name,
                                                   column->values.data(), column->count, nullptr,
                                                   column->values.size());
        table_->columns.push_back(std::move(column));
    }

    void insertRows() {
        const int before = below(rows() + 1), count = 1 + below(3);
        int status = 0;
        // CFITSIO inserts behind row before, with 0 meaning the start. For before = 2 and count =
        // 3 the new rows are 3 to 5, the same place as index 2 in the model.
        fits_insert_rows(qorfits::cfitsio(file_), before, count, &status);
        ASSERT_EQ(status, 0);
        table_->rows.insert(table_->rows.begin() + before, count, {});
    }

    void checkRow() {
        if (!qorfits::readOK(file_)) return;
        qorfits::readRow(file_);
        const long long row = qorfits::currentRow(file_);
        for (const auto& column : table_->columns)
            ASSERT_EQ(Values(column->values.begin(), column->values.begin() + column->count),
                      table_->cell(row - 1, *column))
                << column->name << " in row " << row;
    }

    void writeRow() {
        const long long row = qorfits::currentRow(file_);
        // The cursor gets no further than one past the end, so one new model row is enough.
        if (row > rows()) table_->rows.emplace_back();
        for (const auto& column : table_->columns) {
            column->count = column->isList ? below(8) : 1;
            // Fills the slots beyond count as well, so that a wrong length would show up as stray
            // numbers.
            for (double& value : column->values) value = below(1000);
            table_->rows[row - 1][column->name] =
                Values(column->values.begin(), column->values.begin() + column->count);
        }
        qorfits::writeRow(file_);
    }

    std::mt19937 random_;
    qorfits::FilePtr file_ = nullptr;
    std::deque<Model> models_;  // its elements stay where they are
    Model* table_ = nullptr;
};

}  // namespace

TEST(RandomUse, LeavesWhatWasWritten) {
    const ScratchFolder folder;
    for (unsigned seed = 1; seed <= 15; ++seed) {
        SCOPED_TRACE("seed " + std::to_string(seed));
        const std::string path = folder / std::to_string(seed) + ".fits";
        RandomUse use(path, seed);
        // A failed ASSERT leaves just the function it stands in, so the loop has to ask for
        // failures itself.
        for (int i = 0; i < 200 && !testing::Test::HasFatalFailure(); ++i) use.step();
        use.compare(path);
        if (testing::Test::HasFailure()) return;
    }
}
