/// The modules ZHVeventFitsRD, which begins a chain, and ZHVeventFitsWT, which ends it.

#include <algorithm>
#include <cinttypes>
#include <cstdio>
#include <memory>

#include "eventbank/eventbank.h"
#include "eventfiles.h"
#include "libqwt/qwt.h"
#include "modulework/modulework.h"
#include "text/text.h"
#include "zandrok.h"
#include "zwutils.h"

using eventbank::Key;
using modulework::enter;
using modulework::FileName;
using modulework::Setting;
using zhvevents::EventColumn;
using zhvevents::EventFiles;

const char ZHVeventFitsRD_version[] = "version 2.1";
const char ZHVeventFitsWT_version[] = "version 2.1";

namespace {

const char* const name = "ZHVeventFitsRDWT";

/// A grade or a quality of the event, and the column that tells it.
struct EventFlag {
    const char *flag, *column;
    int cache = 0;
    // Points into Run::columns and is set by defineFlags().
    const EventColumn* value = nullptr;
};

/// What reader and writer share.
struct Run {
    std::vector<EventColumn> columns = zhvevents::eventColumns();
    // Holds a reference to columns, which therefore has to be declared first; that way it also
    // outlives files, whose destructor may still close them.
    EventFiles files{columns};
    std::vector<EventFlag> flags{{"ZHV:FLAG_SECONDARY", "FLAG_SECONDARY"},
                                 {"ZHV:FLAG_MIDRES", "FLAG_MIDRES"},
                                 {"ZHV:FLAG_LOWRES", "FLAG_LOWRES"},
                                 {"ZHV:FLAG_BASELINE", "FLAG_BASELINE"},
                                 {"ZHV:FLAG_ANTICO", "FLAG_ANTICO"},
                                 {"ZHV:FLAG_CLIPPED", "FLAG_CLIPPED"},
                                 {"ZHV:FLAG_PARITY_ERROR", "FLAG_PARITY_ERROR"}};
    int bestCache = 0;
    Key<std::int64_t> inputRow{"ZHV:EVENT:IROW"}, outputRow{"ZHV:EVENT:OROW"};
};
// Exists from the reader's init on. The exit functions test it, because they may run after a start
// that failed.
std::unique_ptr<Run> run;

FileName infile, outfile;
// Cleared by the reader's startup and set by the writer's, so the reader's must run first.
bool clobber = false, hasWriter = false;

const Setting inputSetting{"infile", "INFILE", "input event file name", &infile};
const std::vector<Setting> outputSettings{
    {"outfile", "OUTFILE", "output event file name", &outfile},
    {"clobber", "CLOBBER", "overwrite output file if exists", &clobber}};

void show() {
    std::vector<Setting> settings{inputSetting};
    if (hasWriter) settings.push_back(outputSettings[0]);
    settings.push_back(outputSettings[1]);
    modulework::showSettings(name, settings);
}

void defineKeys() {
    for (EventColumn& column : run->columns) column.define();
    for (const char* key : {"ZHV:EVENT:IFILE_NAME:PTR", "ZHV:EVENT:OFILE_NAME:PTR", "ZHV:EVENT:IFP",
                            "ZHV:EVENT:OFP", "ZHV:EVENT:IROW", "ZHV:EVENT:OROW"}) {
        // Row numbers and pointers alike take eight bytes here.
        BnkDef(key, sizeof(std::int64_t));
        Key<std::int64_t>(key).put(0);  // also a null pointer: without a writer there is no output
    }
}

void defineFlags() {
    EvsDef("ZHV:FLAG_HIRES");
    for (EventFlag& flag : run->flags) {
        EvsDef(flag.flag);
        // The result is dereferenced without a test, so each column named in flags must be in
        // eventColumns(). The names are compared as strings, since their addresses differ.
        flag.value = &*std::ranges::find_if(run->columns, [&](const EventColumn& column) {
            return std::string(column.name()) == flag.column;
        });
    }
}

void raiseFlags() {
    bool isBest = true;
    for (EventFlag& flag : run->flags) {
        // Looks at the value as it was read, not at what modules make of it. A column that is
        // missing from the file stays 0 and raises nothing.
        if (flag.value->row.whole == 0) continue;
        isBest = false;
        EvsfSet(flag.flag, &flag.cache);
    }
    // Raised when all the flags above are 0; an event with FLAG_MIDRES 1 raises that one and not
    // this.
    if (isBest) EvsfSet("ZHV:FLAG_HIRES", &run->bestCache);
}

void startReader() {
    run = std::make_unique<Run>();
    // The keys must be defined before anything is put into them, here or by readEvent().
    defineKeys();
    defineFlags();
    show();
    std::puts("");
    run->files.openInput(infile.text);
    // The bank gets the address of the text, so infile must not change while others use the key.
    Key<const char*>("ZHV:EVENT:IFILE_NAME:PTR").put(infile.text.c_str());
    Key<fitsfile*>("ZHV:EVENT:IFP").put(run->files.inputHandle());
    // No row has been read yet; readEvent() adds 1 before it reads.
    run->inputRow.put(0);
}

std::string banner() {
    char date[FLEN_VALUE];
    int isLocal = 0, status = 0;
    fits_get_system_time(date, &isLocal, &status);
    return modulework::formatted(" %s version %s at %s", qwt_task_name(), qwt_task_version(), date);
}

void writeReaderHistory() {
    constexpr std::size_t longestLine = 71;
    // The dashes are as long as the title but at most 71: a title of 50 characters gets 50, one of
    // 90 gets 71.
    const std::string title = banner(), dashes(std::min(title.size(), longestLine), '-');
    eventbank::writeHistory({dashes, title, dashes});
    std::vector<std::string> lines{"  infile='" + infile.text + "'"};
    if (hasWriter) lines.push_back("  outfile='" + outfile.text + "'");
    eventbank::writeHistory(name, ZHVeventFitsRD_version, lines);
}

int readEvent() {
    const std::int64_t row = run->inputRow.get() + 1;
    // Stored before the test for the end: with 100 rows, the call that finds no more leaves 101 in
    // the key and returns -1.
    run->inputRow.put(row);
    if (row > run->files.rows()) return -1;
    run->files.readRow(row);
    for (EventColumn& column : run->columns)
        if (column.isInFile) column.put();
    // Comes after the puts, because put() sets the row value of a null to 0, and that is what the
    // flags are judged by.
    raiseFlags();
    return 0;
}

/// The rest of what the output needs before the other modules complete it.
void finishTable() {
    // An edited file keeps its rows, as writeEvent() insists on one output row for each input row.
    if (!run || !run->files.hasOutput() || run->files.isEdited() || !eventbank::outputFile())
        return;
    const std::int64_t read = run->inputRow.get(), written = run->outputRow.get();
    // After 100 rows read to the end the keys say 101 and 100, and keepRows() finds nothing to
    // drop. If modules let just 30 of them through, rows 31 to 100, left from the clone, are
    // deleted.
    if (written < read) run->files.keepRows(written);
    // Missing intervals are worth a message but don't fail the run.
    if (!run->files.hasIntervals())
        std::fprintf(stderr, "%s: fits_copy_hdu('GTI') failed (%d)\n", name, BAD_HDU_NUM);
}

void openOutput() {
    zovtaq_clobpar = clobber;
    // Without an output the handle stays null, and writeEvent() merely counts.
    if (text::isNone(outfile.text)) return;
    if (outfile.text == infile.text) {
        std::printf("%s: infile & outfile are same, using OVERWRITE mode\n", name);
        // The new text makes the next test choose editing, so the input isn't cloned onto itself
        // as a new file.
        outfile.text = "overwrite";
    }
    if (text::isEqualNoCase(outfile.text, "overwrite")) {
        run->files.editInput();
        // editInput() has closed the handle that startReader() published, so the key needs the new
        // one.
        Key<fitsfile*>("ZHV:EVENT:IFP").put(run->files.inputHandle());
    } else {
        run->files.createOutput(outfile.text);
    }
}

void startWriter() {
    // The writer works on the reader's Run and can't start without it.
    if (!run) modulework::fail("ZHVeventFitsRD must come first");
    openOutput();
    Key<const char*>("ZHV:EVENT:OFILE_NAME:PTR").put(outfile.text.c_str());
    Key<fitsfile*>("ZHV:EVENT:OFP").put(run->files.outputHandle());
    run->outputRow.put(0);
}

void writeEvent() {
    const std::int64_t row = run->outputRow.get() + 1;
    // Counted even without an output, so the key tells how many events have come this far.
    run->outputRow.put(row);
    if (!run->files.hasOutput()) return;
    // If event 3 was discarded, event 4 arrives when the next output row is 3. Writing it there
    // would overwrite another event of the same file, so the run fails.
    if (run->files.isEdited() && run->inputRow.get() != row)
        modulework::fail("discarding row is not acceptable for overwrite mode");
    run->files.writeRow(row);
}

void finishWriter() {
    if (!run || !run->files.hasOutput()) return;
    // Both are asked before closing, because isEdited() needs the open handles.
    const bool isEdited = run->files.isEdited(), isSpoiled = !eventbank::outputFile();
    run->files.closeOutput();
    if (isSpoiled || qwt_has_failed()) return;
    if (isEdited)
        std::printf("\n%s: event file '%s' overwrited\n", name, infile.text.c_str());
    else
        std::printf("\n%s: event file '%s' created\n", name, outfile.plain());
}

}  // namespace

void ZHVeventFitsRD_startup(int* status) {
    // Dropping an earlier Run also closes files it may have left open.
    run.reset();
    hasWriter = false;
    outfile.text = "";
    *status = 0;
}

void ZHVeventFitsRD_com(int* status) {
    // Read before enter() gets hold of the status.
    const bool isMenu = *status == 0;
    enter(name, status, [&] {
        modulework::readSettings(name, {inputSetting}, isMenu, show);
        // Outside the menu the reader asks for the writer's settings too, right after its own;
        // ZHVeventFitsWT_com() then asks for nothing.
        if (!isMenu && hasWriter) modulework::readSettings(name, outputSettings, isMenu);
    });
}

void ZHVeventFitsRD_init(int* status) { enter(name, status, startReader); }
void ZHVeventFitsRD_his(int* status) { *status = 0; }
void ZHVeventFitsRD_bgnrun(int* status) {
    enter(name, status, [] {
        // The history goes into the output, so there is nothing to do without one.
        if (eventbank::outputFile()) writeReaderHistory();
    });
}
void ZHVeventFitsRD_ana(int, int, int* status) { enter(name, status, readEvent); }

void ZHVeventFitsRD_endrun(int* status) {
    // Others go on with the output, so all its rows must be there.
    enter(name, status, [] { run->files.outputHandle(); });
}

void ZHVeventFitsRD_exit(int* status) {
    enter(name, status, [] {
        // Trims the output while it is still open; finishWriter() closes it later. closeInput()
        // may follow even for an edited file, since it leaves the shared handle open.
        finishTable();
        if (run) run->files.closeInput();
        if (run) run->files.outputHandle();
    });
}

void ZHVeventFitsWT_startup(int* status) {
    hasWriter = true;
    // Unless a setting replaces it, this name means that no output is made.
    outfile.text = "none";
    *status = 0;
}

void ZHVeventFitsWT_com(int* status) {
    const bool isMenu = *status == 0;
    enter(name, status, [&] {
        if (isMenu) modulework::readSettings(name, outputSettings, isMenu, show);
    });
}

void ZHVeventFitsWT_init(int* status) { enter(name, status, startWriter); }
void ZHVeventFitsWT_his(int* status) { *status = 0; }
void ZHVeventFitsWT_bgnrun(int* status) { *status = 0; }
void ZHVeventFitsWT_ana(int, int, int* status) { enter(name, status, writeEvent); }
void ZHVeventFitsWT_endrun(int* status) { *status = 0; }
// Closing belongs in the writer's exit, since modules between the two may still use the output
// handle in theirs.
void ZHVeventFitsWT_exit(int* status) { enter(name, status, finishWriter); }
