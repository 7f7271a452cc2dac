/// Copies a FITS file and inserts an HDU of another one.

#include <climits>

#include "hducopy/hducopy.h"
#include "libzwutils_2.7/outputfile.h"
#include "qmb.h"
#include "zwinitrun/olderrun.h"
#include "zwio.h"
#include "zwutils.h"

namespace {

constexpr int progress = 5;  // the chatter level of what is being done

bool readAfter() {
    int after = 0;
    if (const int status = QMBGetBool("after", &after))
        throw zwinitrun::ReportedFailure{
            ZWerror_throw("Error reading the 'after' parameter.", "krandov", __LINE__, status)};
    return after != 0;
}

// Counts from 1 for the primary HDU, whereas the number in a name such as in.fits[0] counts from
// 0.
int currentHdu(fitsfile* file) {
    int number = 0;
    return fits_get_hdu_num(file, &number);
}

/// Copies all HDUs to the output in their new order.
void copyHdus(fitsfile* hdu, fitsfile* file, fitsfile* output, bool after, int* status) {
    // With infile at HDU 2 of 3, after gives 1, 2, new, 3; otherwise last is 1 and the order is 1,
    // new, 2, 3. At HDU 1 without after, last is 0 and the first copy does nothing.
    const int last = currentHdu(file) - !after;  // before the new one
    hducopy::copyHdus(file, 1, last, output, status);
    zovtaq_chat(progress, "Copied first HDUs from infile to the output file.\n");
    hducopy::copyHdus(hdu, currentHdu(hdu), currentHdu(hdu), output, status);
    zovtaq_chat(progress, "Copied CHDU from inhdu to the output file.\n");
    // The output still stands at the inserted HDU; the next copy would make another one current.
    ZWpar_stamp(output, 0, status);
    // Asked for rather than computed as last + 1: CFITSIO puts an empty primary HDU before a table
    // that comes first, and the new one is then HDU 2.
    const int inserted = currentHdu(output);
    hducopy::copyHdus(file, last + 1, INT_MAX, output, status);
    zovtaq_chat(progress, "Copied any following HDUs from infile to the output file.\n");
    // Its header may have changed since the copy, and the old checksums with it.
    hducopy::renewChecksums(output, inserted, status);
    // The HDU at the place may have been filtered, or have been the primary one.
    hducopy::renewChecksums(output, after ? inserted - 1 : inserted + 1, status);
}

void writeOutput(const hducopy::Input& hdu, const hducopy::Input& file, const std::string& outfile,
                 bool after) {
    try {
        zwutils::OutputFile output(outfile);
        zovtaq_chat(progress, "Opened the output file:\n %s\n", output.name().c_str());
        int status = 0;
        copyHdus(hdu.handle, file.handle, output, after, &status);
        // The steps before needn't stop on an error, since the first failure stays in status and
        // reaches finish.
        output.finish(status);
    } catch (const zwutils::WriteFailure& failure) {
        // Turned into the one kind of failure that the other steps throw, with its status kept for
        // the exit.
        throw zwinitrun::ReportedFailure{
            ZWerror_throw(failure.what(), "krandov", __LINE__, failure.status)};
    }
}

void insertHdu() {
    set_toolname("krandov");
    set_toolversion("1.00");
    const std::string inhdu = hducopy::readFileName("inhdu");
    const std::string infile = hducopy::readFileName("infile");
    const std::string outfile = hducopy::readFileName("outfile");
    const bool after = readAfter();
    // Both inputs are opened before the output is created, so a wrong input name can't leave a new
    // file behind or cost an old one.
    const hducopy::Input hdu(inhdu);
    zovtaq_chat(progress, "Opened the inhdu file:\n %s\n", inhdu.c_str());
    const hducopy::Input file(infile);
    zovtaq_chat(progress, "Opened the infile:\n %s\n", infile.c_str());
    writeOutput(hdu, file, outfile, after);
}

}  // namespace

int main(int argc, char** argv) { return zwinitrun::runOlderTool(argc, argv, insertHdu); }
