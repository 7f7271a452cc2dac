/*
 * Gives the modules access to the event files that are shared through keys in the bank. Pointers
 * are looked up at each call instead of being kept, so a change to a key shows at once. A missing
 * input file is an error, while a missing output file makes writeHistory do nothing.
 */
#include "eventbank.h"

#include "fitscalls/times.h"
#include "modulework/modulework.h"

namespace {

/// Null without a reader, too.
template <typename T>
T* pointerAt(const char* key) {
    // The key is read only after the bank has confirmed that it is defined.
    return BnkIsDef(key) == 0 ? eventbank::Key<T*>(key).get() : nullptr;
}

}  // namespace

fitsfile* eventbank::inputFile() {
    auto* const file = pointerAt<fitsfile>("ZHV:EVENT:IFP");
    if (!file) modulework::fail("ZHVeventFitsRD must come first");
    return file;
}
fitsfile* eventbank::outputFile() { return pointerAt<fitsfile>("ZHV:EVENT:OFP"); }
// From here on outputFile returns null, so later calls of writeHistory skip the file.
void eventbank::forgetOutputFile() { Key<fitsfile*>("ZHV:EVENT:OFP").put(nullptr); }

std::string eventbank::inputName() {
    const char* const name = pointerAt<const char>("ZHV:EVENT:IFILE_NAME:PTR");
    return name ? name : "";
}

void eventbank::requireSameEpoch(fitsfile* table, const std::string& file) {
    // The comparison needs the input file, so this throws without a reader as well.
    if (!fitscalls::isSameEpoch(fitscalls::readEpoch(inputFile()), fitscalls::readEpoch(table)))
        modulework::fail(
            "the times in '%s' and in the event file count from different dates (MJDREF and "
            "TIMEZERO)",
            file.c_str());
}

void eventbank::writeHistory(const std::vector<std::string>& lines) {
    fitsfile* const file = outputFile();
    if (!file) return;
    int status = 0;
    // After a failure CFITSIO skips the remaining writes and keeps the status, so one check behind
    // the loop is enough.
    for (const std::string& line : lines) fits_write_history(file, line.c_str(), &status);
    if (status) modulework::fail("fits_write_history failed (%d)", status);
}

void eventbank::writeHistory(const char* module, const char* version,
                             const std::vector<std::string>& lines) {
    writeHistory({std::string(module) + " " + version});
    writeHistory(lines);
}
