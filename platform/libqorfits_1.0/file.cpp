/*
 * Reads and writes table rows through bound variables, and brings what waits in memory into the
 * file before CFITSIO needs it there. Bindings become links for the current HDU, and links carry
 * values between variables, the window of rows and the heap. loaded_, linked_ and rowsNoted_ say
 * whether the layout, the links and the note of changed rows still hold. The methods that hand out
 * the handle differ in how much they write first: columns that wait, then rows and heap, then the
 * HDUs behind. close does all of this before the output is finished.
 */
#include "file.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include "clonefile.h"
#include "errors.h"
#include "fitscalls/fitscalls.h"

namespace qorfits {
namespace {

/// CFITSIO changes other names of columns without a word.
bool fitsHeader(const std::string& name) {
    // A header card has room for 68 characters of text, and a quote takes two of them: 66
    // characters with two quotes among them fit, with three they don't.
    constexpr std::size_t longest = 68;
    return name.size() + std::ranges::count(name, '\'') <= longest &&
           std::ranges::all_of(name, [](char letter) { return letter >= ' ' && letter <= '~'; });
}

}  // namespace

QorFitsFile& opened(FilePtr file) {
    if (!file) fail("a file is used that isn't open");
    if (!file->isUsable()) fail(file->path() + " can't be used after the failure before");
    return *file;
}

fitsfile* openForUpdate(const std::string& path, int hdu) {
    fitsfile* fits = nullptr;
    int status = 0, ignored = 0;
    fits_open_diskfile(&fits, path.c_str(), READWRITE, &status);
    // If the HDU can't be reached, the file is closed with a status of its own, so that check
    // still reports the first failure.
    if (status == 0 && fits_movabs_hdu(fits, hdu, nullptr, &status))
        fits_close_file(fits, &ignored);
    check(status, "opening HDU " + std::to_string(hdu) + " of " + path);
    return fits;
}

// original_ falls back to path_, because path has been moved from; path_ must therefore be
// declared before it. The callback holds this, so the object must stay at its address.
QorFitsFile::QorFitsFile(fitsfile* fits, std::string path,
                         std::unique_ptr<zwutils::OutputDraft> output, std::string original)
    : fits_(fits),
      path_(std::move(path)),
      original_(original.empty() ? path_ : std::move(original)),
      output_(std::move(output)),
      windowRows_(getBuffer()),
      selectedHdu_(hdu()),
      pending_([this](const PendingTable::Change& change) { rewriteFile(change); }) {}

// Without a close before, the output isn't finished here and errors are dropped. Lists that live
// on lose their pointer to this file.
QorFitsFile::~QorFitsFile() {
    int ignored = 0;
    if (fits_) fits_close_file(fits_, &ignored);
    for (BindingList* list : bindings_) list->file = nullptr;
}

// A missing EXTNAME is normal and leads to the number, which CFITSIO counts from 0 in brackets:
// HDU 3 becomes path[2], and HDU 1 is the bare path.
std::string QorFitsFile::placeIn(const std::string& path) {
    const fitscalls::Quiet quiet;
    int status = 0;
    char name[FLEN_VALUE] = "";
    fits_read_key_str(fits_, "EXTNAME", name, nullptr, &status);
    if (status == 0) return path + "[" + name + "]";
    return hdu() == 1 ? path : path + "[" + std::to_string(hdu() - 1) + "]";
}

int QorFitsFile::hdu() {
    int number = 0;
    return fits_get_hdu_num(fits_, &number);
}

void QorFitsFile::reload() {
    // Another handle of CFITSIO's on the same file may have deleted columns, or only have gone to
    // another HDU. Rows that wait can be written in the second case alone.
    if (loaded_ && isTable_) {
        window_.writeBack();
        pending_.heap().writeBack();
    }
    int status = 0, type = 0;
    // Brings CFITSIO's own picture of the table up to date with the keywords, and these with it.
    if (output_) fits_set_hdustruc(fits_, &status);
    fits_get_hdu_type(fits_, &type, &status);
    check(status, "reading the structure of " + where());
    if (!output_) checkComplete(fits_, where());
    if (hdu() != hdu_) row_ = 1;
    hdu_ = hdu();
    isTable_ = type == BINARY_TBL;
    // Conversions are asked for again at each reload, before readLayout, so that the layout is
    // read from converted columns.
    for (const WantedUnit& wanted : wantedUnits_)
        if (wanted.hdu == hdu_)
            fitscalls::convertColumns(fits_, {wanted.column.c_str()}, wanted.unit.c_str());
    layout_ = isTable_ ? readLayout(fits_) : TableLayout();
    if (isTable_) {
        window_.attach(fits_, where(), windowRows_);
        pending_.heap().attach(fits_, where());
    }
    // Keeps the row within the table or just behind it, where a new one is appended: with 10 rows,
    // 50 becomes 11.
    row_ = std::min(row_, isTable_ ? window_.rows() + 1 : 1);
    // The links were made from the layout just replaced.
    linked_ = false;
    rowsNoted_ = false;
    loaded_ = true;
}

// Rows and heap are written before the header gets their sizes, and only then is the heap attached
// anew. Without a loaded table or an output there is nothing to write.
void QorFitsFile::writeOut() {
    if (!loaded_ || !isTable_ || !output_) return;
    window_.writeBack();
    pending_.writeHeap();
    window_.trim();
    int status = 0;
    fits_set_hdustruc(fits_, &status);  // puts the sizes of rows and heap into the header
    check(status, "updating the size of " + where());
    pending_.heap().attach(fits_, where());
}

// Lets change work on the file while CFITSIO has it closed, then opens it at the same HDU. If
// something throws in between, fits_ stays null and the destructor has nothing to close. The
// layout must be read again afterwards.
void QorFitsFile::rewriteFile(const PendingTable::Change& change) {
    int status = 0;
    if (cfitsiostate::handleCount(fits_) > 1) fail(path_ + " is open twice while its tables move");
    closeFits(std::exchange(fits_, nullptr), &status);
    check(status, "writing " + path_);
    change(output_->path());
    fits_ = openForUpdate(output_->path(), hdu_);
    loaded_ = false;
}

// Makes room for a growing heap, or with forRows for a new row, which would run into the heap
// behind the rows. In the last HDU lists alone need no room, and a heap that is aside already is
// in no row's way.
void QorFitsFile::freeHeap(bool forRows) {
    const bool isLast = cfitsiostate::isLastHdu(fits_);
    if (isLast && (!forRows || pending_.heap().isAside())) return;
    // CFITSIO doesn't close and open a file that another handle is on.
    if (cfitsiostate::handleCount(fits_) > 1) return;
    if (!isLast) {
        writeOut();
        pending_.putBehindAside(fits_);
    }
    load();
    if (forRows) {
        writeOut();
        pending_.heap().putAside(output_->path());
    }
    // writeRow made its links before this call, and loading again drops them.
    if (!linked_) prepareLinks();
}

void QorFitsFile::requireWritable() {
    if (!output_) fail(path_ + " is open for reading only");
}

fitsfile* QorFitsFile::toReadKeywords() {
    pending_.writeColumns(fits_);
    return fits_;
}

// Sizes in the header are right only once rows and heap are written, which toReadKeywords can do
// without.
fitsfile* QorFitsFile::toReadSizes() {
    pending_.writeColumns(fits_);
    writeOut();
    return fits_;
}

fitsfile* QorFitsFile::toChangeKeywords() {
    requireWritable();
    pending_.writeColumns(fits_);
    noteChange(HeaderUpdates::Part::keywords);
    return fits_;
}

// The caller may change anything in the table, so all that waits is written first, the layout
// counts as outdated, and the list lengths as possibly wrong.
fitsfile* QorFitsFile::toChange() {
    requireWritable();
    noteChange(HeaderUpdates::Part::all);
    settle();
    pending_.noteLists();
    return fits_;
}

fitsfile* QorFitsFile::toAddHdu() {
    requireWritable();
    return settled();
}

// The order matters: columns that wait change the rows, and the HDUs behind return only when the
// table before them is written.
fitsfile* QorFitsFile::settle() {
    pending_.writeColumns(fits_);
    writeOut();
    pending_.putBehindBack();
    loaded_ = false;
    return fits_;
}

Departure QorFitsFile::settled() {
    settle();
    // Departure needs right lengths, so they are written before it is made.
    pending_.writeListLengths(fits_, where());
    return Departure(fits_);
}

int QorFitsFile::column(const std::string& name) {
    const int index = layout().find(name);
    if (index < 0) fail("there is no column " + name + " in " + origin());
    return index;
}

void QorFitsFile::insertColumn(int number, const std::string& name, const std::string& format) {
    requireWritable();
    if (!isTable()) fail(origin() + " is not a binary table");
    if (layout().find(name) >= 0) fail("there is a column " + name + " already in " + where());
    if (!fitsHeader(name))
        fail("a column can't be called " + name + "; names have up to 68 ASCII characters");
    // In a table with rows, new columns are gathered and written together later. Rows that wait
    // must be in the file before that starts. An empty table has no rows to move, so CFITSIO
    // inserts the column directly.
    if (!pending_.columns() && rows() > 0) {
        noteChange(HeaderUpdates::Part::all);
        writeOut();
        pending_.startColumns(fits_, where());
    }
    if (pending_.columns()) return pending_.columns()->insertColumn(number, name, format);
    int status = 0;
    fits_insert_col(toChange(), number, const_cast<char*>(name.c_str()),
                    const_cast<char*>(format.c_str()), &status);
    if (status)
        check(status, "adding column " + name + " with format " + format + " to " + where());
}

void QorFitsFile::convertColumn(const std::string& name, const std::string& unit) {
    // Written values would need the reverse.
    if (isWritable()) fail(path_ + " is written to, so its units can't be converted");
    fitscalls::convertColumns(fits_, {name.c_str()}, unit.c_str());
    wantedUnits_.push_back({.hdu = hdu(), .column = name, .unit = unit});
    loaded_ = false;
}

// While columns are being gathered, their keywords go into the header kept with them, which spares
// writing the columns now.
fitsfile* QorFitsFile::toChangeColumnKeywords() {
    return pending_.columns() ? pending_.columns()->header() : toChangeKeywords();
}

void QorFitsFile::keywordChanged(const std::string& key) {
    if (pending_.columns()) return pending_.columns()->headerChanged();
    // TUNIT3 counts as a column's keyword, TELESCOP doesn't. An empty key fails at starts_with, so
    // back() isn't reached.
    const bool ofColumn =
        key.starts_with('T') && std::isdigit(static_cast<unsigned char>(key.back()));
    if (ofColumn || key == "EXTNAME") settled();
}

void QorFitsFile::remove(BindingList* list) {
    std::erase(bindings_, list);
    linked_ = false;
}

Link QorFitsFile::link(const Binding& binding) {
    const int index = column(binding.column);
    try {
        return makeLink(binding, layout_, index);
    } catch (const Misfit& misfit) {
        fail("column " + binding.column + " of " + origin() + ": " + misfit.what());
    }
}

Link QorFitsFile::bind(BindingList& list, Binding binding) {
    pending_.writeColumns(fits_);
    if (!isTable()) fail(origin() + " is not a binary table");
    if (binding.mode < readOnly || binding.mode > writeOnly)
        fail("column " + binding.column + " can't be bound in mode " +
             std::to_string(binding.mode));
    // Linking comes before the binding is stored, so one that can't work throws and leaves the
    // list as it was.
    const Link result = link(binding);
    binding.hdu = hdu_;
    list.bindings.push_back(binding);
    linked_ = false;
    return result;
}

void QorFitsFile::prepareLinks() {
    reads_.clear();
    writes_.clear();
    writesLists_ = false;
    for (const BindingList* list : bindings_)
        for (const Binding& binding : list->bindings) {
            // Bindings of other HDUs stay in their lists and count again when the file is back
            // there.
            if (binding.hdu != hdu_) continue;
            const Link one = link(binding);
            if (binding.mode != writeOnly) reads_.push_back(one);
            if (binding.mode == readOnly) continue;
            writes_.push_back(one);
            writesLists_ |= one.kind == Link::Kind::variable;
        }
    holdUsedBytes();
    linked_ = true;
}

// Narrows the window of a wide row to the stretch that bound columns span. Columns at 1000 with 8
// bytes and at 5000 with 4 give 1000 to 5004, so 4004 bytes are held and the offsets become 0 and
// 4000. Without bound bytes the window stays as it is.
void QorFitsFile::holdUsedBytes() {
    if (layout_.rowLength <= RowWindow::wideRow) return;
    long long begin = layout_.rowLength, end = 0;
    for (const auto* links : {&reads_, &writes_})
        for (const Link& link : *links) {
            begin = std::min(begin, link.column->offset);
            end = std::max(end, link.column->offset + link.column->size);
        }
    if (begin >= end) return;
    window_.setSpan(begin, end - begin);
    for (auto* links : {&reads_, &writes_})
        for (Link& link : *links) link.offset = link.column->offset - begin;
}

bool QorFitsFile::readRow() {
    pending_.writeColumns(fits_);
    if (row_ > rows()) return false;
    if (!linked_) prepareLinks();
    const unsigned char* bytes = window_.row(row_);
    // Declared outside the try, so that the handler knows which column failed.
    const Link* link = reads_.data();
    try {
        for (const Link* end = link + reads_.size(); link != end; ++link)
            readCell(*link, pending_.heap(), bytes + link->offset);
    } catch (const Misfit& misfit) {
        failAt(*link, misfit, origin());
    }
    return true;
}

void QorFitsFile::writeRow() {
    requireWritable();
    pending_.writeColumns(fits_);
    load();
    if (!isTable_) fail(origin() + " is not a binary table");
    if (!linked_) prepareLinks();
    const bool appends = row_ > window_.rows();
    // Must come before append and row, because it may load the table anew, and a pointer into the
    // window would then be stale.
    if (writesLists_ || (appends && pending_.heap().size() > 0)) freeHeap(appends);
    if (writesLists_) pending_.noteLists();
    // The change is noted with the first row written after a load, not with each.
    if (!std::exchange(rowsNoted_, true)) noteChange(HeaderUpdates::Part::all);
    if (appends) window_.append();
    unsigned char* bytes = window_.row(row_);
    window_.markChanged(row_);
    const Link* link = writes_.data();
    try {
        for (const Link* end = link + writes_.size(); link != end; ++link)
            writeCell(*link, pending_.heap(), bytes + link->offset);
    } catch (const Misfit& misfit) {
        failAt(*link, misfit, where());
    }
    // New rows will push the heap on, so it must be complete.
    if (writesLists_ && !pending_.heap().isAside() &&
        window_.rows() > cfitsiostate::storedRows(fits_))
        pending_.heap().writeBack();
}

void QorFitsFile::failAt(const Link& link, const Misfit& misfit, const std::string& place) {
    fail("column " + link.column->name + " in row " + std::to_string(row_) + " of " + place + ": " +
         misfit.what());
}

void QorFitsFile::noteCopy(int hdus) {
    for (int hdu = 1; hdu <= hdus; ++hdu) updates_.note(hdu, HeaderUpdates::Part::keywords, false);
}

// A second call does nothing. The handle is given up before closing, so a failure can't lead to
// closing it twice, and the output is finished only if closing succeeded.
void QorFitsFile::close() {
    if (!fits_) return;
    if (output_) {
        settled();
        updates_.carryOut(fits_, path_);
    }
    int status = 0;
    closeFits(std::exchange(fits_, nullptr), &status);
    check(status, "closing " + path_);
    if (output_) output_->finish();
}

}  // namespace qorfits
