/*
 * Connects the entry points of a module with the virtual methods of its class, and offers helpers
 * for history, calibration files and display. Most entry points run their method inside
 * modulework::enter(), which gets the module's name and the status. The ARF and its name come from
 * the bank, so the root's start() must have shared them before another module writes history.
 */
#include "arfmodule.h"

#include <cstdio>

#include "libqwt/qwt.h"
#include "libzwutils_2.7/outputs.h"
#include "text/text.h"

using arf::Module;
using brekton::Key;

// Keeps the pointers and not copies, so name and version must outlive the module;
// ARF_DEFINE_MODULE passes literals and static arrays.
Module::Module(const char* name, const char* version)
    : name_(name),
      version_(version),
      beginFlag_(std::string(name) + ":BEGIN"),
      entryFlag_(std::string(name) + ":ENTRY"),
      okFlag_(std::string(name) + ":OK") {}

void Module::com(int* status) {
    // A status of 0 on entry asks for the menu, any other for the parameters. It is read before
    // enter() gets the pointer.
    const bool isMenu = *status == 0;
    modulework::enter(name_, status, [&] { isMenu ? runMenu() : readParameters(); });
}

void Module::init(int* status) {
    modulework::enter(name_, status, [&] {
        // Defined ahead of start(), so that bgnrun() and ana() find them.
        for (const std::string& flag : {beginFlag_, entryFlag_, okFlag_}) EvsDef(flag.c_str());
        start();
    });
}

void Module::bgnrun(int* status) {
    EvsSet(beginFlag_.c_str());
    *status = 0;
}

void Module::ana(int* status) {
    EvsfSet(entryFlag_.c_str(), &entryCache_);
    // The status is copied when the lambda is made, so process() sees the value from before
    // enter().
    modulework::enter(name_, status, [&, before = *status] {
        const int after = process(before);
        // An event that ends with -1, as from a root without bins left, counts as entered but not
        // as OK.
        if (after != -1) EvsfSet(okFlag_.c_str(), &okCache_);
        return after;
    });
}

void Module::exit(int* status) {
    // Whatever status this leaves is replaced by 0.
    modulework::enter(name_, status, [&] { finish(); });
    *status = 0;
}

void Module::writeHistory(const std::vector<std::string>& lines) const {
    fitsfile* const file = arfFile();
    int status = 0;
    fits_write_history(file, (std::string(name_) + " " + version_).c_str(), &status);
    for (const std::string& line : lines) fits_write_history(file, line.c_str(), &status);
    if (status != 0) modulework::fail("writing history failed for '%s'", arfName().c_str());
}

int arf::FactorModule::process(int status) {
    // Factors of 0.8 and 0.5 from two modules with different parts turn a SPECRESP of 1 into 0.4,
    // while the parts become 0.8 and 0.5. The status is handed on as it came.
    const double f = factor(low_.get(), high_.get());
    area_.put(area_.get() * f);
    part_.put(part_.get() * f);
    return status;
}

fitsfile* arf::arfFile() { return Key<fitsfile*>("NORVARF:FITS_PTR").get(); }
std::string arf::arfName() { return Key<const char*>("NORVARF:ARF_FILE").get(); }

bool arf::isFromDatabase(const std::string& parameter) {
    return text::isEqualNoCase(parameter, "QUIRN");
}

std::string arf::findCalibrationFile(const char* module, const char* telescope,
                                     const char* instrument, const char* code) {
    norv_quirn_record record;
    norv_quirn_init(&record);
    // Without a telescope, the record keeps what norv_quirn_init() put there.
    if (telescope != nullptr) record.telescope = telescope;
    record.instrument = instrument;
    record.codename = code;
    norv_quirn_get(&record);
    if (record.status != 0 || record.nfound < 1)
        modulework::fail("no QUIRN entry for '%s' (status=%d)", code, record.status);
    // Several matches are no failure: the first file is used, with a warning unless the chatter
    // level is 0 or less.
    if (record.nfound > 1 && qwt_msg_chatter() > 0)
        std::fprintf(stderr, "%s: WARNING: multiple QUIRN entry (nfound=%d) for '%s'\n", module,
                     record.nfound, code);
    // No parameter names it, so nothing else would keep an output from replacing it.
    zwutils::noteInput(record.files[0]);
    return record.files[0];
}

void arf::showHeading(const char* module) {
    std::printf("\n%s:  *** show parameter ***\n\n", module);
}

void arf::showText(const char* item, const std::string& text) {
    std::printf("%4s%-20s%s\n", "", item, text.c_str());
}

void arf::showFile(const char* item, const std::string& name) { showText(item, "'" + name + "'"); }

void arf::showFile(const char* item, const std::string& parameter, const std::string& found) {
    showText(item, found.empty() ? "'" + parameter + "'" : "'" + found + "' (QUIRN)");
}

void arf::showLength(const char* item, double millimetres) {
    showText(item, modulework::formatted("%.6f (mm)", millimetres));
}

std::string arf::withOrigin(const std::string& parameter, const std::string& found) {
    return found.empty() ? parameter : found + " (QUIRN)";
}
