/// The quick-look plotter: pages with the sky, the detector and the counts of each pixel.

#include <cpgplot.h>

#include <cstdlib>
#include <exception>
#include <filesystem>
#include <optional>
#include <string_view>

#include "countpage.h"
#include "detectorpage.h"
#include "drawing.h"
#include "fitscalls/fitscalls.h"
#include "libqorfits_1.0/openfile.h"
#include "messages.h"
#include "modulework/modulework.h"
#include "plotdevices/plotdevices.h"
#include "quicklook.h"
#include "skypage.h"
#include "zwutils.h"

using modulework::FileName;
using modulework::readParameter;
using quicklook::echo;
using quicklook::EulerAngles;
using quicklook::EventImages;
using quicklook::EventSource;
using quicklook::reportError;
using quicklook::SkyAxis;
using quicklook::written;

namespace {

// The events' place in the input file; EventFile moves there once, and its header reads rely on
// that.
constexpr int eventHdu = 2;

// What the user chose for one run. The fields outputFits and clobber are filled only when
// writesFits is set; otherwise they keep their defaults, an empty name and false.
struct Parameters {
    FileName infile, teldef, outputFits;
    std::string device;
    bool hasPanels = false, isLogarithmic = false, writesFits = false, clobber = false;
    int binning = 0, smoothWidth = 0, contours = 0;
};

// Reports the first fault only, the smoothing width before the binning. Widths of 1, 3 or 5 pass,
// while 4 is refused, as is 0 or a negative number; an odd width has a middle cell.
bool isUsable(const Parameters& par) {
    constexpr int largestBinning = 128;
    if (par.smoothWidth < 1 || par.smoothWidth % 2 == 0)
        reportError("Error in SmoothWidth, must be odd number");
    else if (par.binning < 1 || par.binning > largestBinning)
        reportError("Error in ImageBinning, must be 1 to 128");
    else
        return true;
    return false;
}

/// Tells of all parameters that can't be read, up to outfits. Nothing when there was any.
std::optional<Parameters> readParameters() {
    Parameters par;
    // Each row holds a pointer into par, and the pointer's type decides how the text of the
    // parameter is understood. A new parameter needs only a field and a row here.
    const struct {
        const char* name;
        modulework::Value value;
        const char* error;
    } parameters[] = {
        {"infile", &par.infile, "Error in getting infile"},
        {"gdevice", &par.device, "Error in getting gdevice"},
        {"page", &par.hasPanels, "Error in getting page"},
        {"ImageBinning", &par.binning, "Error in getting ImageBinning"},
        {"SmoothWidth", &par.smoothWidth, "Error in Getting SmoothWidth"},
        {"logscale", &par.isLogarithmic, "Error in getting logscale"},
        {"ncont", &par.contours, "Error in getting ncont"},
        {"teldef_file", &par.teldef, "Error in getting teldef_file"},
        {"outfits", &par.writesFits, "Error in getting outfits"},
    };
    bool isComplete = true;
    for (const auto& [name, value, error] : parameters) {
        if (readParameter(name, value)) continue;
        reportError(error);
        isComplete = false;
    }
    // The ranges are looked at only when everything was read: a binning that couldn't be read is
    // still 0 and would bring a second, misleading message.
    if (!isComplete || !isUsable(par)) return std::nullopt;
    // The name and clobber matter only for a run that writes an image, so other runs don't need
    // them. They are read in this order, and clobber is left out when the name fails.
    if (par.writesFits &&
        (!readParameter("outputFITS", &par.outputFits) || !readParameter("clobber", &par.clobber)))
        return std::nullopt;
    return par;
}

/// False when an old image is in the way.
bool makeWayForOutput(const Parameters& par) {
    // Set before the first return, so that the shared flag agrees with the parameter in runs
    // without an image, too.
    zovtaq_clobpar = par.clobber;
    const std::string& name = par.outputFits.text;
    // The test yields 0 or 1, which is the number of characters to skip: "!sky.fits" is looked up
    // as "sky.fits", and "sky.fits" stays whole.
    if (!par.writesFits || !std::filesystem::exists(name.substr(name.starts_with('!'))))
        return true;
    // Either clobber or a leading "!" is enough. The old file isn't touched here, only the
    // permission is given.
    if (par.clobber || name.starts_with('!')) {
        echo("Output file exists and will be overwritten since clobber=yes");
        return true;
    }
    reportError("Output file exists and will NOT be overwritten since clobber=no");
    return false;
}

void reportStatus(int status) {
    char meaning[FLEN_STATUS];
    fits_get_errstatus(status, meaning);
    reportError(meaning);
}

// The constructor of EventFile calls this in its initializer list. The general message goes out
// here, and the same exception travels on, so that zhvqlp_ can add the particular reason.
qorfits::OpenFile openEvents(const std::string& name) {
    try {
        return qorfits::OpenFile(name);
    } catch (const std::exception&) {
        reportError("Error to open the input event file");
        throw;
    }
}

/// An open event file, at its events.
class EventFile {
public:
    // Leaves the file at the events. The other methods read keywords and cells from wherever the
    // file stands and don't move it, so this has to come first.
    explicit EventFile(const std::string& name) : file_(openEvents(name)) {
        qorfits::move(file_, eventHdu);
        // Without the keyword the creator is an empty text, and the file counts as observed. The
        // search below heeds upper and lower case and finds the name anywhere in the value.
        const std::string creator =
            qorfits::keywordExists(file_, "CREATOR") ? qorfits::getKeyValStr(file_, "CREATOR") : "";
        echo("Creator = " + creator);
        if (creator.find("zhvsim") != creator.npos) {
            echo("This is a simulatied event file.");
            source_ = EventSource::simulated;
        } else {
            echo("This is a real ZHV event file.");
        }
    }

    qorfits::FilePtr table() const { return file_; }
    EventSource source() const { return source_; }

    // Builds keyword names from the column's number: for a column X that is the fifth, they are
    // TCRVL5, TCRPX5, TCDLT5 and TCROT5. Only the rotation has a fallback, 0, when it can't be
    // read.
    SkyAxis axis(const std::string& column) const {
        const std::string number = std::to_string(qorfits::name2Num(file_, column));
        return {qorfits::getKeyValDbl(file_, "TCRVL" + number),
                qorfits::getKeyValDbl(file_, "TCRPX" + number),
                qorfits::getKeyValDbl(file_, "TCDLT" + number),
                fitscalls::readKey<double>(qorfits::cfitsio(file_), "TCROT" + number).value_or(0)};
    }

    // A simulated file gives its angles or throws, whereas an observed one may have none. The
    // caller then goes on without them.
    std::optional<EulerAngles> eulerAngles() const {
        const std::optional<EulerAngles> angles =
            source_ == EventSource::simulated ? simulatedAngles() : observedAngles();
        if (angles)
            echo(written("(a,f9.3,a,f9.3,a,f9.3,a)",
                         {"(", (*angles)[0], ",", (*angles)[1], ",", (*angles)[2], ")"}));
        return angles;
    }

private:
    // Takes the angles from the axes of columns 7 and 8 and from the first row's roll. The last
    // two are complements to 90 degrees: a TCRVL8 of 30 becomes 60, and a roll of 10 becomes 80.
    EulerAngles simulatedAngles() const {
        constexpr int rollColumn = 9;
        int status = 0;
        const auto roll =
            fitscalls::readCells<double>(qorfits::cfitsio(file_), rollColumn, 1, 1, 0, &status);
        // Has to stand before the use of roll.front(), as a failed read needn't have given a cell.
        // A status other than 0 throws here.
        modulework::check(status, "reading the first roll angle");
        return {qorfits::getKeyValDbl(file_, "TCRVL7"), 90 - qorfits::getKeyValDbl(file_, "TCRVL8"),
                90 - roll.front()};
    }
    // Wants MEAN_EA1, MEAN_EA2 and MEAN_EA3 together. After the first missing one nothing more is
    // read, and the angles found so far are dropped in favor of the history.
    std::optional<EulerAngles> observedAngles() const {
        EulerAngles angles;
        bool isComplete = true;
        for (int i = 0; i < 3; ++i) {
            const std::string key = "MEAN_EA" + std::to_string(i + 1);
            isComplete = isComplete && qorfits::keywordExists(file_, key);
            if (isComplete) angles[i] = qorfits::getKeyValDbl(file_, key);
        }
        if (!isComplete) return anglesInHistory();
        echo("FITS keywords for mean euler angles found.");
        return angles;
    }
    // Goes through the header from its first card, as CFITSIO counts cards from 1, and takes the
    // first HISTORY card with "mean" in it that can be parsed. A card that can't be parsed doesn't
    // end the search, but a CFITSIO error does.
    std::optional<EulerAngles> anglesInHistory() const {
        fitsfile* const file = qorfits::cfitsio(file_);
        int cards = 0, status = 0;
        fits_get_hdrspace(file, &cards, nullptr, &status);
        for (int number = 1; number <= cards && status == 0; ++number) {
            char card[FLEN_CARD];
            fits_read_record(file, number, card, &status);
            const std::string_view text = card;
            if (!text.starts_with("HISTORY") || text.find("mean") == text.npos) continue;
            if (const auto angles = quicklook::parseEulerAngles(text)) {
                echo("Mean euler angles found.");
                return angles;
            }
        }
        echo("Mean euler angles not found.");
        echo("Coordinage grids are not written for DET images.");
        return std::nullopt;
    }

    qorfits::OpenFile file_;
    EventSource source_ = EventSource::observed;
};

void drawDetectorPages(const Parameters& par, const quicklook::PixelCorners& corners,
                       const quicklook::DetectorOverlay& overlay, const EventImages& images) {
    quicklook::PixelValues all{}, good{};
    int mediumSecondary = 0;
    for (int pixel = 0; pixel < quicklook::pixels; ++pixel) {
        all[pixel] = static_cast<float>(images.counts[pixel].total);
        good[pixel] = static_cast<float>(images.counts[pixel].good());
        // Summed over the pixels in use alone, for the caption of the second page.
        if (quicklook::isInUse(pixel)) mediumSecondary += images.counts[pixel].mediumSecondary;
    }
    const int width = par.smoothWidth * par.binning;
    quicklook::drawDetector(all, corners, overlay);
    // PGPLOT puts this text three character heights above the top edge, centered on it.
    cpgmtxt("t", 3, 0.5F, 0.5F, "All events (High+Mid+Low)");
    quicklook::drawCaption(images.painted, 1, width);
    quicklook::drawDetector(good, corners, overlay);
    cpgmtxt("t", 3, 0.5F, 0.5F, "Only High+Mid-primary events");
    // The events left when both unwanted kinds are taken away: 1000 painted with 100 low and 50
    // medium secondaries gives 850.
    quicklook::drawCaption(images.painted - images.paintedLow - mediumSecondary, 1, width);
}

// Reads and computes everything before it opens the plot device, so a bad event file ends the run
// without a plot begun. Failures leave as exceptions, which zhvqlp_ reports.
void plot(const Parameters& par, const quicklook::PixelCorners& corners) {
    if (plotdevices::isWidget(par.device))
        modulework::fail("The plot widget can't show these pages, only files and windows");
    const EventFile events(par.infile.text);
    const SkyAxis x = events.axis("X"), y = events.axis("Y");
    const std::optional<EulerAngles> euler = events.eulerAngles();
    EventImages images(par.binning);
    quicklook::readEvents(events.table(), events.source(), y.rotation, corners, images);
    // Comes before the smoothing below, so the file gets the images as they were filled.
    if (par.writesFits) quicklook::writeSkyFile(images, x, y, par.infile.text, par.outputFits.text);

    // Only what is simulated has enough events for contours.
    const bool hasContours = events.source() == EventSource::simulated;
    // A smoothing width of 3 with a binning of 4 gives 12 for the detector image, while the sky
    // image is smoothed by 3. For observed events there are no contour levels, whatever ncont
    // says.
    const int width = par.smoothWidth * par.binning, levels = hasContours ? par.contours : 0;
    const quicklook::CountRange sky = images.sky.smooth(par.smoothWidth),
                                detector = images.detector.smooth(width);
    plotdevices::Device device(par.device);
    const int panels = par.hasPanels ? 2 : 1;
    // With panels, a sheet is divided two by two, and PGPLOT's step to a new page then goes to the
    // next panel.
    cpgsubp(panels, panels);
    // A window shows each page until the user goes on, where there is one.
    if (std::getenv("ZOVTAQNOQUERY")) cpgask(0);
    quicklook::drawSky(images, x, y, par.infile.text, par.smoothWidth,
                       quicklook::levelsOf(sky, levels, par.isLogarithmic));
    drawDetectorPages(par, corners,
                      {euler, hasContours ? &images.detector : nullptr, width,
                       quicklook::levelsOf(detector, levels, par.isLogarithmic)},
                      images);
    quicklook::drawCounts(images.counts);
    device.close();
}

}  // namespace

// Returns 0 after a complete plot and 1 after any failure handled here. Parameters, the old output
// and the telescope definition are dealt with before the events are opened.
int zhvqlp_() {
    // The numbers are the lengths of the texts without their closing null; the blanks behind the
    // version count, which makes 5.
    zwnameset_("zhvqlp", 6);
    zwverset_("3.0  ", 5);
    echo("zhvqlp version 3.0");
    const std::optional<Parameters> par = readParameters();
    if (!par || !makeWayForOutput(*par)) return 1;
    quicklook::PixelCorners corners;
    if (const int status = quicklook::readPixelCorners(par->teldef.text, corners)) {
        reportError("Error to read the telescope definition " + par->teldef.text);
        reportStatus(status);
        return 1;
    }
    try {
        plot(*par, corners);
    } catch (const std::exception& error) {
        reportError(error.what());
        return 1;
    }
    // The status written is a constant, because failed runs have returned before this line.
    echo(written("(a,i7)", {"zhvqlt plot finishing status: ", 0}));
    return 0;
}
