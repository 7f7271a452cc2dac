/*
 * Begins the chain: it collects the settings, opens the input files, creates the ARF and then
 * issues one energy bin per event. start() puts the file, the telescope definition and the target
 * into the bank for the modules after it. For each bin, process() sets the products to 1, the
 * later modules multiply their factors in, and the next call looks at the result before it starts
 * a new row. finish() does the same for the last bin and closes the ARF, or fails if no bin had
 * any area.
 */
#include "arfroot.h"

#include <cstdio>

#include "libqwt/qwt.h"
#include "libzwutils_2.7/outputs.h"
#include "text/text.h"

using arf::Root;
using modulework::fail;
using modulework::formatted;

namespace {

// Progress appears only from chatter level 2 on.
void tell(const std::string& progress) {
    if (qwt_msg_chatter() <= 1) return;
    qwt_flush();
    std::puts(progress.c_str());
    qwt_flush();
}

}  // namespace

Root::Root(const char* name, const char* version, const char* sensor, const char* positionType)
    : Module(name, version), sensor_(sensor), positionType_(positionType) {}

void Root::read(const char* parameter, modulework::Value value) const {
    if (!modulework::readParameter(parameter, value)) fail("QMBGet('%s') failed", parameter);
}

void Root::requireType(const char* parameter, const char* type) const {
    std::string given;
    read(parameter, &given);
    // Case does not matter, so "point_zhvxy" is accepted for POINT_ZHVXY.
    if (!text::isEqualNoCase(given, type))
        fail("QMBGet('%s') failed\n    '%s' is not %s", parameter, given.c_str(), type);
}

void Root::readParameters() {
    read("telescop", &telescop_);
    read("instrume", &instrume_);
    read("teldef", &teldefFile_);
    read("rmffile", &rmfFile_);
    read("outfile", &arfFile_);
    read("clobber", &clobber_);
    requireType("position_type", positionType_.c_str());
    read("pos_xcen", &target_.x);
    read("pos_ycen", &target_.y);
    readRegion();
}

void Root::chooseOnlyType(const char* title, const modulework::MenuItem& type) {
    modulework::runMenu(title, {type, {"EXIT", "Exit from this menu", {}}});
}

void Root::runMenu() {
    // These strings live until the menu has returned, which keeps the pointers from c_str() valid
    // for the items and for askForTarget.
    const std::string teldefHelp = sensor_ + " telescope definition file name";
    const std::string rmfHelp = sensor_ + " RMF file name";
    const std::string targetHelp =
        "Specify one target position in the " + sensor_ + " detector coordinates (mm)";
    const std::string x = sensor_ + "_XMM", y = sensor_ + "_YMM";
    // The inner lambda copies prompt and value, since ask's own parameters are gone when the user
    // picks the item.
    const auto ask = [](const char* prompt, modulework::Value value) {
        return [=] { modulework::askFor(prompt, value); };
    };
    const auto askForTarget = [&] {
        modulework::askFor(x.c_str(), &target_.x);
        modulework::askFor(y.c_str(), &target_.y);
    };
    std::vector<modulework::MenuItem> items{
        {"SHOW", "Show current settings", [&] { showSettings(); }},
        {"TELESCOP", "Telescope name for QUIRN access", ask("TELESCOP", &telescop_)},
        {"INSTRUME", "Instrument name for QUIRN access", ask("INSTRUME", &instrume_)},
        {"TELDEF", teldefHelp.c_str(), ask("TELDEF", &teldefFile_)},
        {"RMFFILE", rmfHelp.c_str(), ask("RMFFILE", &rmfFile_)},
        {"ARFFILE", "Output ARF file name", ask("ARFFILE", &arfFile_)},
        {"CLOBBER", "Overwrite output file if exists", ask("CLOBBER", &clobber_)},
        {"POSITION_TYPE", "Select a type of the target position specification", [&] {
             chooseOnlyType("********** Position Type **********",
                            {positionType_.c_str(), targetHelp.c_str(), askForTarget});
         }}};
    // The sensor's items go between the common ones and EXIT.
    for (modulework::MenuItem& item : regionMenu()) items.push_back(std::move(item));
    items.push_back({"EXIT", "Exit from this menu", {}});
    modulework::runMenu(name(), items);
}

void Root::showSettings() const {
    showHeading(name());
    showFile("TELDEF", teldefFile_.text, foundTeldef_);
    showFile("RMFFILE", rmfFile_.text);
    showFile("ARFFILE", arfFile_.text);
    showText("CLOBBER", clobber_ ? "YES" : "NO");
    showText("POSITION_TYPE", positionType_);
    showLength(("    " + sensor_ + "_XMM").c_str(), target_.x);
    showLength(("    " + sensor_ + "_YMM").c_str(), target_.y);
    showRegion();
}

void Root::defineRowKeys() const {
    // The sizes must fit the types of the Key members in the modules that use them: int for the
    // row, double for the rest.
    BnkDef("NORVARF:ROW", sizeof(int));
    for (const char* key : {"NORVARF:ENERG_LO", "NORVARF:ENERG_HI", "NORVARF:SPECRESP",
                            "NORVARF:EFFAREA", "NORVARF:EXPOSURE"})
        BnkDef(key, sizeof(double));
}

void Root::readTeldef() {
    const std::string& file = foundTeldef_.empty() ? teldefFile_.text : foundTeldef_;
    tell(formatted("\n%s: reading teldef file '%s'", name(), file.c_str()));
    const bool isCalorimeter = sensor_ == "ZHV";
    // Noted before start() creates the ARF, so that the output cannot replace the file it is made
    // from.
    zwutils::noteInput(file);
    // Only the ZHV names its instrument here; any other sensor passes a null pointer.
    teldef_.reset(norv_coord_init(nullptr, isCalorimeter ? "ZHV" : nullptr, file.c_str()));
    if (!teldef_) fail("%s teldef file '%s' open failed", sensor_.c_str(), file.c_str());
}

void Root::shareFiles() const {
    // The handle, the name and the definition are shared as pointers to what this object owns.
    // They hold only while it lives, and arfFile_.text must not change after this.
    share("NORVARF:FITS_PTR", arf_->handle());
    share("NORVARF:ARF_FILE", arfFile_.text.c_str());
    share("NORVARF:TELDEF", teldef_.get());
    share("NORVARF:POS:TYPE", 0);
    share(("NORVARF:POS:" + sensor_ + "_XMM").c_str(), target_.x);
    share(("NORVARF:POS:" + sensor_ + "_YMM").c_str(), target_.y);
    shareRegion();
}

std::vector<std::string> Root::history() const {
    std::vector<std::string> lines{"  teldef=" + withOrigin(teldefFile_.text, foundTeldef_),
                                   "  rmffile=" + rmfFile_.text,
                                   "  outfile=" + arfFile_.text,
                                   std::string("  clobber=") + (clobber_ ? "yes" : "no"),
                                   "  position_type=" + positionType_,
                                   formatted("  pos_xcen=%.6f (mm)", target_.x),
                                   formatted("  pos_ycen=%.6f (mm)", target_.y)};
    for (std::string& line : regionHistory()) lines.push_back(std::move(line));
    return lines;
}

void Root::start() {
    // Comes first, because showSettings() and readTeldef() both prefer the found file to the
    // parameter.
    if (isFromDatabase(teldefFile_.text))
        foundTeldef_ =
            findCalibrationFile(name(), telescop_.text.c_str(), instrume_.text.c_str(), "TELDEF");
    showSettings();
    readTeldef();
    tell(formatted("%s: reading RMF file '%s'", name(), rmfFile_.text.c_str()));
    bins_ = readEnergyGrid(rmfFile_.text, sensor_.c_str());
    if (text::isNone(arfFile_.text)) fail("output ARF name not specified");
    tell(formatted("%s: creating ARF file '%s'", name(), arfFile_.text.c_str()));
    // Needs both inputs: the definition gives the size of the map and the names in the header, the
    // bins give the number of rows.
    arf_.emplace(arfFile_.text, clobber_, teldef_.get(), static_cast<long>(bins_.size()));
    defineRowKeys();
    // Must come before writeHistory(), which fetches the file from the bank.
    shareFiles();
    writeHistory(history());
}

int Root::process(int) {
    // Without any bin there is nothing to give, and that is no failure.
    if (issued_ == bins_.size()) return -1;
    // SPECRESP still holds the last bin's product of all factors, and is overwritten a few lines
    // below.
    if (issued_ > 0) hasArea_ = hasArea_ || specresp_.get() != 0;  // of the last bin
    const EnergyBin& bin = bins_[issued_++];
    low_.put(bin.low);
    high_.put(bin.high);
    // The modules multiply into these, so anything but 1 would carry over from the bin before.
    for (brekton::Key<double>* product : {&specresp_, &effarea_, &exposure_}) product->put(1);
    // issued_ has already been raised, which makes this the row number as FITS counts it, from 1.
    row_.put(static_cast<int>(issued_));
    return issued_ == bins_.size() ? 1 : 0;
}

void Root::finish() {
    // start() may have failed before the ARF was created.
    if (!arf_) return;
    // No call of process() follows the last bin, so its SPECRESP is looked at here. Without any
    // bin the run does not count as dark.
    const bool isDark = issued_ > 0 && !hasArea_ && specresp_.get() == 0;
    // Thrown before close(), so an ARF without any area is not finished. If the run has failed
    // already, that failure stands and no second one is raised.
    if (isDark && !qwt_has_failed()) fail("the effective area is 0 at all energies");
    arf_->close();
}
