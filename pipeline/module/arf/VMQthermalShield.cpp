/*
 * Scales the SPECRESP and EFFAREA of an energy bin by the shield's transmission, averaged over
 * that bin. Parameters or the menu set file_; start() turns it into a real file, through found_
 * when the database is to choose, loads transmission_ once and records the choice in the ARF's
 * history. From then on the base class calls factor() for an event and multiplies the result into
 * the row. If the file name stands for none, transmission_ stays empty and the factor is 1.
 */
#include <cmath>
#include <cstdio>

#include "arfmodule.h"
#include "energytablefile.h"
#include "libqwt/qwt.h"
#include "libzwutils_2.7/inputfile.h"
#include "mokvar.h"
#include "text/text.h"

using modulework::fail;

namespace {

/// Column names count case here.
std::vector<double> readColumn(zwutils::InputFile& file, const std::vector<const char*>& names,
                               long rows) {
    // Starting with COL_NOT_FOUND lets the loop try the first name; a name that matches leaves
    // status at 0 and ends the search. In a table that has only TRANSMISSION, the try for TRANSMIS
    // fails, status is reset and the second name succeeds.
    int column = 0, status = COL_NOT_FOUND;
    for (const char* name : names)
        if (status != 0) {
            status = 0;
            fits_get_colnum(file.handle, CASESEN, const_cast<char*>(name), &column, &status);
        }
    // The status is that of the last name tried, while the message quotes only the first.
    if (status != 0) fail("fits_get_colunm('%s') failed (%d)", names[0], status);
    return fitscalls::readCells<double>(file.handle, column, 1, rows, NAN, &file.status);
}

arf::EnergyTable readTransmission(const std::string& name) {
    zwutils::InputFile file(name);
    if (file.status != 0) fail("VMQ thermal shield transmission '%s' open failed", name.c_str());
    // CFITSIO counts HDUs from 1, so the table has to be the first extension.
    fits_movabs_hdu(file.handle, 2, nullptr, &file.status);
    if (file.status != 0) fail("no transmission data in '%s'", name.c_str());
    // Has to come before the cells are read, since factor() compares the energies with bin limits
    // in keV.
    fitscalls::convertColumns(file.handle, {"ENERGY"}, "keV");
    const long rows = zwutils::countRows(file);
    if (file.status != 0) fail("fits_read_key('NAXIS2') failed (%d)", file.status);
    arf::EnergyTable table{readColumn(file, {"ENERGY"}, rows),
                           readColumn(file, {"TRANSMIS", "TRANSMISSION"}, rows)};
    if (file.status != 0)
        fail("ENERGY/TRANSMIS read error in '%s' (%d)", name.c_str(), file.status);
    arf::requireSound(table, name);
    return table;
}

/// The transmission of the mirror's thermal shield.
class ThermalShield : public arf::FactorModule {
public:
    ThermalShield(const char* name, const char* version)
        : FactorModule(name, version, "NORVARF:EFFAREA") {}

private:
    void readParameters() override {
        if (!modulework::readParameter("shieldfile", &file_))
            fail("QMBGet('%s') failed", "shieldfile");
    }

    void runMenu() override {
        modulework::runMenu(name(), {{"SHOW", "Show current settings", [this] { showSettings(); }},
                                     {"SHIELDFILE", "VMQ thermal shield transmission file name",
                                      [this] { modulework::askFor("SHIELDFILE", &file_); }},
                                     {"EXIT", "Exit from this menu", {}}});
    }

    void showSettings() const {
        arf::showHeading(name());
        arf::showFile("SHIELDFILE", file_.text, found_);
    }

    void start() override {
        // Done before showSettings(), which prints the found file in place of the parameter.
        if (arf::isFromDatabase(file_.text))
            found_ = arf::findCalibrationFile(name(), nullptr, "VMQ", "FTRANS");
        showSettings();
        if (!text::isNone(file_.text)) {
            const std::string& current = found_.empty() ? file_.text : found_;
            if (qwt_msg_chatter() > 1)
                std::printf("\n%s: reading shield file '%s'\n", name(), current.c_str());
            transmission_ = readTransmission(current);
        }
        writeHistory({"  shieldfile=" + arf::withOrigin(file_.text, found_)});
    }

    double factor(double low, double high) override {
        return transmission_.isEmpty() ? 1 : transmission_.average(low, high);
    }

    modulework::FileName file_{"QUIRN"};
    std::string found_;              ///< in the calibration database
    arf::EnergyTable transmission_;  ///< without a point when the light passes unhindered
};

}  // namespace

ARF_DEFINE_MODULE(VMQthermalShield, "version 1.4", ThermalShield)
