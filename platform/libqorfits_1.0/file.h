/// The inside of a file handle.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "bindings.h"
#include "cfitsiostate/cfitsiostate.h"
#include "departure.h"
#include "hdunames.h"
#include "headerupdates.h"
#include "layout.h"
#include "libzwutils_2.7/outputs.h"
#include "pendingtable.h"
#include "qorfits.h"
#include "rowwindow.h"

namespace qorfits {

/// An open file, its current HDU with the cursor and the window of rows, and what is bound to its
/// columns.
class QorFitsFile {
public:
    /// Takes over the handle; without an output the file is for reading only. The output may be a
    /// copy of the file called original.
    QorFitsFile(fitsfile* fits, std::string path,
                std::unique_ptr<zwutils::OutputDraft> output = nullptr, std::string original = "");
    ~QorFitsFile();
    QorFitsFile(const QorFitsFile&) = delete;
    QorFitsFile& operator=(const QorFitsFile&) = delete;

    /// The file's name. What is written lies elsewhere until it is closed.
    const std::string& path() const { return path_; }
    /// The file and its current extension, as messages name them.
    std::string where() { return placeIn(path_); }
    /// Whom to blame for what is missing or unsuitable: of a copy, the file that it was made from.
    const std::string& originalPath() const { return original_; }
    std::string origin() { return placeIn(original_); }
    bool isWritable() const { return output_ != nullptr; }
    /// False once a failure has left no file to work on.
    bool isUsable() const { return fits_ != nullptr; }
    int hdu();
    /// The HDU where the file was opened: the one that its name selects, or the primary.
    int selectedHdu() const { return selectedHdu_; }
    /// The names of a file that is written to may change, so they are read anew each time.
    HduNames& hduNames() {
        if (isWritable()) hduNames_ = {};
        return hduNames_;
    }

    // CFITSIO's handle, for a caller who ...
    fitsfile* toReadKeywords();    ///< ... isn't interested in the table's size
    fitsfile* toReadSizes();       ///< ... needs NAXIS2 and its like to be true
    fitsfile* toChangeKeywords();  ///< ... leaves rows and columns alone
    fitsfile* toChange();          ///< ... changes anything in this HDU
    fitsfile* toAddHdu();
    Departure settled();  ///< ... goes elsewhere: all rows are written, none remembered

    // Columns. Those that are added to a table with rows wait until rows or other keywords are
    // asked for; the functions for columns see them already.
    bool isTable() { return load(), isTable_; }
    const TableLayout& layout() {
        return load(), pending_.columns() ? pending_.columns()->layout() : layout_;
    }
    /// The column's index; throws when the table hasn't got it.
    int column(const std::string& name);
    void insertColumn(int number, const std::string& name, const std::string& format);
    void convertColumn(const std::string& name, const std::string& unit);
    fitsfile* toReadColumnKeywords() {
        return pending_.columns() ? pending_.columns()->header() : fits_;
    }
    fitsfile* toChangeColumnKeywords();
    /// To be told of each keyword that was written: some describe columns.
    void keywordChanged(const std::string& key);

    // Rows. The cursor is on one or just behind the last.
    long long rows() { return load(), isTable_ ? window_.rows() : 0; }
    long long row() { return load(), row_; }
    void goTo(long long row) { load(), row_ = row; }
    bool readRow();  ///< false when there is none
    void writeRow();

    void add(BindingList* list) { bindings_.push_back(list); }
    void remove(BindingList* list);
    void bindingsChanged() { linked_ = false; }
    /// Adds a binding for the current table; throws when its column can't serve it.
    Link bind(BindingList& list, Binding binding);

    /// Whether the changes to come ask for the tool's parameters in the history.
    void setStamping(bool on) { stamping_ = on; }
    bool stamping() const { return stamping_; }
    void noteChange(HeaderUpdates::Part part) { updates_.note(hdu(), part, stamping_); }
    /// The headers of that many HDUs aren't quite as they were.
    void noteCopy(int hdus);

    /// Writes everything and closes. Whether this throws or not, only the destructor may follow.
    void close();

private:
    void load() {
        if (!loaded_ || (isTable_ && hasOtherColumns())) reload();
    }
    /// Since the table was loaded, through another handle.
    bool hasOtherColumns() const {
        return cfitsiostate::rowLength(fits_) != layout_.rowLength ||
               cfitsiostate::columns(fits_).size() != layout_.columns.size();
    }
    std::string placeIn(const std::string& path);
    void reload();
    void writeOut();
    fitsfile* settle();
    /// CFITSIO's handle is closed meanwhile.
    void rewriteFile(const PendingTable::Change& change);
    void freeHeap(bool forRows);
    void requireWritable();
    Link link(const Binding& binding);
    void prepareLinks();
    void holdUsedBytes();
    [[noreturn]] void failAt(const Link& link, const Misfit& misfit, const std::string& place);

    fitsfile* fits_;
    std::string path_, original_;
    std::unique_ptr<zwutils::OutputDraft> output_;
    int windowRows_, selectedHdu_;
    HduNames hduNames_;
    struct WantedUnit {
        int hdu;
        std::string column, unit;
    };
    std::vector<WantedUnit> wantedUnits_;  // CFITSIO forgets them with each move
    bool stamping_ = true;
    HeaderUpdates updates_;

    bool loaded_ = false;  // what follows describes the current HDU
    int hdu_ = 0;
    bool isTable_ = false;
    TableLayout layout_;
    RowWindow window_;
    PendingTable pending_;
    long long row_ = 1;

    std::vector<BindingList*> bindings_;
    bool linked_ = false;  // the links fit the current table and all bindings
    std::vector<Link> reads_, writes_;
    bool writesLists_ = false;
    bool rowsNoted_ = false;  // as changed
};

/// Opens a file of our own making at the given HDU.
fitsfile* openForUpdate(const std::string& path, int hdu);
/// The object behind a handle; throws for a null one.
QorFitsFile& opened(FilePtr file);

}  // namespace qorfits
