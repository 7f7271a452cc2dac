/// Combines a red, a green and a blue image into one whose pixels hold a level of each colour.

#include <fitsio.h>

#include <algorithm>
#include <climits>
#include <cmath>
#include <filesystem>
#include <sstream>
#include <vector>

#include "fitscalls/fitscalls.h"
#include "levels.h"
#include "libzwutils_2.7/inputfile.h"
#include "libzwutils_2.7/outputfile.h"
#include "libzwutils_2.7/zwutils.h"
#include "parameters.h"
#include "taskrun/taskrun.h"

using namespace vaskreb;
using namespace zwutils;
using taskrun::Failure, taskrun::tell;

namespace {

// The same order as in the files, cuts and levels, which are all indexed by colour.
constexpr const char* colours[] = {"red", "green", "blue"};

/// Chatter levels of messages.
enum Chatter { errors = 5, progress = 10, details = 15, memory = 25 };

struct Size {
    long nx, ny;
    bool operator==(const Size&) const = default;
    // Widened before the multiplication, as long has only 32 bits on some systems.
    long long pixelCount() const { return static_cast<long long>(nx) * ny; }
};

// Both vectors have one element per pixel, in the order of the file. The extremes leave out
// undefined pixels.
struct Image {
    std::vector<int> pixels;
    std::vector<char> isUndefined;
    Cuts extremes;
};

Size readSize(const std::string& name, const std::string& colour) {
    InputFile file(name);
    if (file.status) throw Failure("Unable to open the " + colour + " image " + name, file.status);
    // An image with a single axis leaves the second length at 0 and is refused. Axes beyond the
    // second aren't looked at, so a cube counts by its first plane.
    long axes[2] = {};
    if (fits_get_img_size(file.handle, 2, axes, &file.status) || axes[0] < 1 || axes[1] < 1)
        throw Failure(" Failed to read NAXISn keywords for " + colour + " image");
    if (!fitscalls::isComplete(file.handle))
        throw Failure("The " + colour + " image " + name + " is cut short", END_OF_FILE);
    return {axes[0], axes[1]};
}

Size readImageSizes(const std::array<std::string, 3>& files) {
    const Size size = readSize(files[0], colours[0]);
    // Kept until the blue image has been read too, so that a blue image that can't be opened is
    // reported as such and not hidden behind a mismatch.
    const bool isSame = size == readSize(files[1], colours[1]);
    if (size != readSize(files[2], colours[2]) || !isSame) throw Failure(" Image size mismatch");
    tell(progress, " Image size: ", size.nx, " x ", size.ny);
    return size;
}

/// The least and the greatest value of the defined pixels; both are 0 without any.
Cuts findExtremes(const Image& image) {
    // Starts reversed, so that the first defined pixel sets both ends. If the pair is still
    // reversed after the loop, there was no such pixel.
    Cuts extremes{INT_MAX, INT_MIN};
    for (std::size_t i = 0; i < image.pixels.size(); ++i)
        if (!image.isUndefined[i])
            extremes = {std::min<double>(extremes.min, image.pixels[i]),
                        std::max<double>(extremes.max, image.pixels[i])};
    return extremes.min > extremes.max ? Cuts{0, 0} : extremes;
}

/// Rates, below 1 in each pixel, would all become 0.
void requireWholeNumbers(InputFile& file, const std::string& name, const Image& image) {
    // Only an image whose integers are all equal needs the second reading, as real numbers. It
    // tells a truly constant image, which is fine, from one like 0, 0.0031 and 0.0062, which reads
    // as 0 throughout.
    if (file.status || image.extremes.min != image.extremes.max) return;
    std::vector<double> values(image.pixels.size());
    // CFITSIO puts this value in place of undefined pixels, so that they can be told from the
    // others and removed.
    double undefined = NAN;
    int hasUndefined = 0;
    fits_read_img(file.handle, TDOUBLE, 1, static_cast<LONGLONG>(values.size()), &undefined,
                  values.data(), &hasUndefined, &file.status);
    // Must come before the comparison: NaN compares as false with everything and would spoil the
    // minimum and maximum.
    std::erase_if(values, [](double value) { return std::isnan(value); });
    if (values.empty() || std::ranges::min(values) == std::ranges::max(values)) return;
    // The advice is a pixel filter, which CFITSIO applies when it opens a file of that name; it
    // turns 0.0031 into 31.
    throw Failure("The pixels of " + name +
                  " don't differ in whole numbers, which alone count. Scale them: '" + name +
                  "[pixr X*1e4]'");
}

// All elements start at 0. A failed allocation becomes a message with the image's size; it serves
// the three input images and the encoded one.
std::vector<int> allocIntMap(const Size& size) {
    std::ostringstream map;
    map << size.nx << 'x' << size.ny << " integer work map";
    tell(memory, " Allocating ", map.str());
    try {
        return std::vector<int>(size.pixelCount());
    } catch (const std::exception&) {
        throw Failure(" Could not allocate " + map.str());
    }
}

Image readImage(const std::string& name, const Size& size) {
    // A failure to open isn't checked here: CFITSIO's calls do nothing once the status is set,
    // requireWholeNumbers returns at once, and the check below reports it.
    InputFile file(name);
    Image image{allocIntMap(size), std::vector<char>(size.pixelCount()), {}};
    int hasUndefined = 0;
    // Marks undefined pixels in an array of their own, so that no integer has to stand for them.
    fits_read_imgnull(file.handle, TINT, 1, size.pixelCount(), image.pixels.data(),
                      image.isUndefined.data(), &hasUndefined, &file.status);
    image.extremes = findExtremes(image);
    requireWholeNumbers(file, name, image);
    if (file.status) throw Failure("Unable to read the image " + name, file.status);
    // Undefined pixels count for nothing in the histogram.
    for (std::size_t i = 0; i < image.pixels.size(); ++i)
        if (image.isUndefined[i]) image.pixels[i] = 0;
    return image;
}

/// Turns the intensities of one pixel into its levels, colour by colour.
class Scale {
public:
    // The highest level is one less than the base, as levels count from 0. The order matters: cuts
    // are completed first, the boundaries come next, and describe reports both.
    Scale(const ColourParams& par, const std::array<Image, 3>& images)
        : mode_(par.mode), highestLevel_(par.base - 1), cuts_(par.cuts) {
        for (int colour = 0; colour < 3; ++colour) {
            const Cuts& extremes = images[colour].extremes;
            // A negative cut is replaced by the image's own extreme, each end by itself. With
            // rmin=31 and no rmax, a red image from 0 to 62 gets the cuts 31 and 62.
            if (cuts_[colour].min < 0) cuts_[colour].min = extremes.min;
            if (cuts_[colour].max < 0) cuts_[colour].max = extremes.max;
        }
        if (mode_ == CutMode::histogram) equalise(images);
        describe();
    }

    // Takes all three images, since one colour's level may depend on the others. The images must
    // be of the same size, which readImageSizes has checked.
    Levels levels(const std::array<Image, 3>& images, std::size_t pixel) const {
        Levels levels{};
        std::array<double, 3> fractions{};
        for (int colour = 0; colour < 3; ++colour) {
            // Leaves level and fraction at 0, so that the colour stays dark and can't be the
            // largest one in relative mode.
            if (images[colour].isUndefined[pixel]) continue;
            const int intensity = images[colour].pixels[pixel];
            levels[colour] = level(colour, intensity);
            fractions[colour] = cutFraction(intensity, cuts_[colour]);
        }
        // In relative mode the levels gathered above are all 0 and go unused; in the other modes
        // it is the fractions that go unused.
        return mode_ == CutMode::relative ? relativeLevels(fractions, highestLevel_) : levels;
    }

private:
    int level(int colour, int intensity) const {
        switch (mode_) {
            case CutMode::histogram:
                // locateLevel would give highestLevel_ + 1 for an intensity above the last
                // boundary, and that level would spill into the next colour when encoded.
                return std::min(locateLevel(boundaries_[colour], intensity), highestLevel_);
            case CutMode::linear:
                return linearLevel(intensity, cuts_[colour], highestLevel_);
            case CutMode::logarithmic:
                return logarithmicLevel(intensity, cuts_[colour], highestLevel_);
            case CutMode::relative:
                break;  // depends on all three
        }
        return 0;
    }

    void equalise(const std::array<Image, 3>& images) {
        // One highest value for all three images, so that no pixel of any colour lies above the
        // last boundary. Starting at 0 keeps the boundaries ascending when all pixels are
        // negative, since the other boundaries are then 0.
        double highest = 0;
        for (const Image& image : images) highest = std::max(highest, image.extremes.max);
        for (int colour = 0; colour < 3; ++colour)
            boundaries_[colour] = equaliseHistogram(images[colour].pixels, highest, highestLevel_);
    }

    void describe() const {
        const auto tellCuts = [&](const char* title) {
            tell(details, title);
            tell(details, cuts_[0].min, " ", cuts_[1].min, " ", cuts_[2].min);
            tell(details, cuts_[0].max, " ", cuts_[1].max, " ", cuts_[2].max);
        };
        switch (mode_) {
            case CutMode::histogram:
                tell(progress, " Using histogram of intensities to make cut");
                tell(details, " i, Red, Green, Blue (levels)");
                // The table counts levels from 1, while the code counts them from 0.
                for (int i = 0; i <= highestLevel_; ++i)
                    tell(details, i + 1, " ", boundaries_[0][i], " ", boundaries_[1][i], " ",
                         boundaries_[2][i]);
                return;
            case CutMode::linear:
                tell(progress, " Using linear scaling of intensities");
                return tellCuts(" Red, Green, Blue (min/max values)");
            case CutMode::relative:
                tell(progress, " Using linear scaling by maximum color");
                return tellCuts(" Red, Green, Blue (cut values)");
            case CutMode::logarithmic:
                tell(progress, " Using logarithmic scaling of intensities");
                return tellCuts(" Red, Green, Blue (min/max values)");
        }
    }

    const CutMode mode_;
    const int highestLevel_;
    // Negative values that stand for an image's extreme are gone once the constructor is through;
    // a negative cut is then a real intensity.
    std::array<Cuts, 3> cuts_;
    // Filled in histogram mode only, with highestLevel_ + 1 elements for each colour.
    std::array<std::vector<double>, 3> boundaries_;
};

std::vector<int> encodeImage(const ColourParams& par, const Size& size) {
    // All three are in memory together, as every encoded pixel needs its three intensities, and
    // Scale needs the extremes of whole images before the first pixel.
    const std::array<Image, 3> images{readImage(par.files[0], size), readImage(par.files[1], size),
                                      readImage(par.files[2], size)};
    const Scale scale(par, images);
    std::vector<int> encoded = allocIntMap(size);
    for (std::size_t pixel = 0; pixel < encoded.size(); ++pixel)
        encoded[pixel] = encode(scale.levels(images, pixel), par.base);
    return encoded;
}

/// All but what describes the red image's own pixels.
void copyHeader(const std::string& from, fitsfile* to, int* status) {
    // Structure, compression, scaling, null value and checksum belong to the red file's way of
    // storing its pixels. Copied, they would contradict the new image or change how its pixels are
    // read.
    constexpr int left[] = {TYP_STRUC_KEY, TYP_CMPRS_KEY, TYP_SCAL_KEY, TYP_NULL_KEY,
                            TYP_CKSUM_KEY};
    InputFile file(from);
    int count = 0;
    fits_get_hdrspace(file.handle, &count, nullptr, &file.status);
    // Header records count from 1. After a failed read nothing more is copied.
    for (int number = 1; number <= count; ++number) {
        char card[FLEN_CARD];
        fits_read_record(file.handle, number, card, &file.status);
        if (file.status == 0 && !std::ranges::count(left, fits_get_keyclass(card)))
            fits_write_record(to, card, status);
    }
    // An error in writing goes first; one in reading is passed on only where there is none.
    if (*status == 0) *status = file.status;
}

// Has to follow copyHeader: updating replaces a keyword that came from the red image, where it
// would otherwise be the red image's value that stays.
void writeKeywords(fitsfile* file, const Cuts& extremes, int base, int* status) {
    constexpr int decimals = 8;
    fits_update_key_fixdbl(file, "DATAMIN", extremes.min, decimals, "Minimum in array", status);
    fits_update_key_fixdbl(file, "DATAMAX", extremes.max, decimals, "Maximum in array", status);
    fits_update_key_str(file, "AUTHOR", "VASKREB", "Program that produced this file", status);
    fits_update_key_lng(file, "VSKBASE", base, "Base encoding used by vaskreb", status);
    fits_write_date(file, status);
}

void writeColourImage(const ColourParams& par, const Size& size, std::vector<int>& encoded) {
    OutputFile file(par.outfile);
    // Needs at least one pixel, which readSize guarantees by refusing axes shorter than 1.
    const auto [lowest, highest] = std::ranges::minmax(encoded);
    // Up to base 32 16 bits always suffice, as the greatest value is 32 * 32 * 32 - 1 = 32767.
    // With a larger base it depends on the pixels that occur.
    const int format = lowest >= SHRT_MIN && highest <= SHRT_MAX ? SHORT_IMG : LONG_IMG;
    long axes[] = {size.nx, size.ny};
    // One status runs through all calls. CFITSIO skips its work once it is set, so finish gets the
    // first error.
    int status = 0;
    fits_create_img(file, format, 2, axes, &status);
    copyHeader(par.files[0], file, &status);
    writeKeywords(file, {static_cast<double>(lowest), static_cast<double>(highest)}, par.base,
                  &status);
    fits_write_img(file, TINT, 1, size.pixelCount(), encoded.data(), &status);
    file.finish(status);
}

/// Before the long work.
void requireOutput(const ColourParams& par) {
    zovtaq_clobpar = par.clobber;
    // With an error code, exists doesn't throw; a path that can't be examined counts as not there
    // and is left to checkOutput.
    std::error_code ignored;
    if (!par.clobber && std::filesystem::exists(par.outfile, ignored))
        throw Failure(" File already exists");
    checkOutput(par.outfile);
}

// The chatter levels are set before the first message. The sizes and the output are checked before
// encodeImage reads any pixels, so that a bad request fails early.
void run() {
    const ColourParams par = getColourParams();
    taskrun::setChatter(par.terminalChatter, par.logChatter);
    tell(par.logChatter, "vaskreb");
    const Size size = readImageSizes(par.files);
    requireOutput(par);
    std::vector<int> encoded = encodeImage(par, size);
    writeColourImage(par, size, encoded);
}

}  // namespace

int main(int argc, char** argv) { return taskrun::run(argc, argv, "vaskreb", errors, run); }
