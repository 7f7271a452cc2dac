/*
 * Adds three Tcl commands that turn arrays of the plot into things a Tk canvas can show. zukPath
 * and zukDots return coordinates on the canvas, as lines split at gaps and as single dots;
 * zukPaint colours an image straight into a Tk photo. All three look up their arrays by name,
 * build a Canvas from the words for bounds and size, and convert through it. Errors travel as
 * exceptions up to the guarded wrapper.
 */
#include "drawing.h"

#include <tk.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <set>
#include <stdexcept>
#include <string>
#include <vector>

#include "libzukclient/tclcommand.h"
#include "thinning/thinning.h"
#include "zukclient.h"

using zukclient::guarded, zukclient::Words;

namespace {

/// The type of the arrays with a curve's points: reals of 32 bits.
constexpr int realType = 3;

[[noreturn]] void fail(const std::string& message) { throw std::runtime_error(message); }

// A wanted of 0 accepts a list of any length, as for the colours. Tcl gets no interpreter here, so
// it leaves no message of its own and the exception carries the only one.
std::vector<double> numbers(Tcl_Obj* list, std::size_t wanted) {
    int count = 0;
    Tcl_Obj** words = nullptr;
    if (Tcl_ListObjGetElements(nullptr, list, &count, &words) != TCL_OK ||
        (wanted > 0 && static_cast<std::size_t>(count) != wanted))
        fail("\"" + std::string(Tcl_GetString(list)) + "\" lacks numbers");
    std::vector<double> values(count);
    for (int i = 0; i < count; ++i)
        if (Tcl_GetDoubleFromObj(nullptr, words[i], &values[i]) != TCL_OK)
            fail("\"" + std::string(Tcl_GetString(words[i])) + "\" is no number");
    return values;
}

// The type must be checked before use, since callers cast the data pointer to float or unsigned
// char by it.
const ZUKData& dataOf(Tcl_Obj* name, int type) {
    const ZUKData* data = ZukFindData(Tcl_GetString(name));
    if (!data || data->type != type)
        fail("There is no such array as " + std::string(Tcl_GetString(name)));
    return *data;
}

/// Between plot coordinates and the canvas, whose y runs downwards.
struct Canvas {
    // The bounds come as lowest x, lowest y, highest x, highest y; the size as width, height.
    Canvas(Tcl_Obj* boundsWord, Tcl_Obj* sizeWord)
        : bounds(numbers(boundsWord, 4)), size(numbers(sizeWord, 2)) {}

    double column(double x) const { return (x - bounds[0]) / (bounds[2] - bounds[0]) * size[0]; }
    // With y from 0 to 5 on a height of 100, y = 5 gives row 0 and y = 0 gives row 100.
    double row(double y) const { return (bounds[3] - y) / (bounds[3] - bounds[1]) * size[1]; }
    double x(double column) const { return bounds[0] + column / size[0] * (bounds[2] - bounds[0]); }
    double y(double row) const { return bounds[3] - row / size[1] * (bounds[3] - bounds[1]); }

    std::vector<double> bounds, size;
};

/// The parts of a curve between its gaps, as a list of lists of coordinates. Of those that fall on
/// the same pixels, as error bars of many points do, one remains.
class Parts {
public:
    /// Takes the line's points, if it has any; it begins anew.
    void add(thinning::Line<double>& line) {
        std::vector<Tcl_Obj*> values;
        std::vector<long> pixels;
        // Taken before any return, so that the line begins anew even when its part is dropped.
        const auto points = line.take();
        for (const auto& point : points) {
            pixels.push_back(std::lround(point.x));
            pixels.push_back(std::lround(point.y));
        }
        // Two gaps in a row leave no points, and such a part is skipped before it can enter the
        // set. The insertion fails when an earlier part, not just the last one, rounded to the
        // same pixels.
        if (points.empty() || !drawn_.insert(std::move(pixels)).second) return;
        // The Tcl objects are made only now, so a dropped part leaves none behind. They keep the
        // unrounded coordinates.
        for (const auto& point : points) {
            values.push_back(Tcl_NewDoubleObj(point.x));
            values.push_back(Tcl_NewDoubleObj(point.y));
        }
        Tcl_ListObjAppendElement(nullptr, list,
                                 Tcl_NewListObj(static_cast<int>(values.size()), values.data()));
    }

    // Starts without a reference; Tcl_SetObjResult in path takes the first one.
    Tcl_Obj* const list = Tcl_NewListObj(0, nullptr);

private:
    std::set<std::vector<long>> drawn_;
};

void path(Tcl_Interp* interpreter, int count, Words words) {
    if (count != 5) fail("usage: zukPath xName yName bounds size");
    const ZUKData &x = dataOf(words[1], realType), &y = dataOf(words[2], realType);
    const Canvas canvas(words[3], words[4]);
    const auto* xs = static_cast<const float*>(x.data);
    const auto* ys = static_cast<const float*>(y.data);
    constexpr float gap = std::numeric_limits<float>::max();
    Parts parts;
    thinning::Line<double> line;
    for (int i = 0; i < std::min(x.length, y.length); ++i) {
        // The sum is not finite when either value is NaN or infinite, so one test covers both.
        if (xs[i] == gap || !std::isfinite(xs[i] + ys[i]))
            parts.add(line);
        else
            line.add(canvas.column(xs[i]), {canvas.column(xs[i]), canvas.row(ys[i])});
    }
    // No gap follows the last part, which would be lost without this call.
    parts.add(line);
    Tcl_SetObjResult(interpreter, parts.list);
}

void dotPlaces(Tcl_Interp* interpreter, int count, Words words) {
    if (count != 5) fail("usage: zukDots xName yName bounds size");
    const ZUKData &x = dataOf(words[1], realType), &y = dataOf(words[2], realType);
    const Canvas canvas(words[3], words[4]);
    thinning::Dots dots(canvas.size[0], canvas.size[1]);
    // A flat list, column and row by turns, unlike the nested one of zukPath.
    Tcl_Obj* places = Tcl_NewListObj(0, nullptr);
    for (int i = 0; i < std::min(x.length, y.length); ++i) {
        const double column = canvas.column(static_cast<const float*>(x.data)[i]);
        const double row = canvas.row(static_cast<const float*>(y.data)[i]);
        if (!dots.add(column, row)) continue;
        Tcl_ListObjAppendElement(nullptr, places, Tcl_NewDoubleObj(column));
        Tcl_ListObjAppendElement(nullptr, places, Tcl_NewDoubleObj(row));
    }
    Tcl_SetObjResult(interpreter, places);
}

/// An image's colours on a canvas, four bytes a pixel; transparent where it isn't.
std::vector<unsigned char> painted(const Canvas& canvas, const ZUKData& data,
                                   const std::vector<double>& imageSize,
                                   const std::vector<double>& place, int lowest,
                                   const std::vector<double>& colours) {
    const auto* values = static_cast<const unsigned char*>(data.data);
    const int width = static_cast<int>(canvas.size[0]), height = static_cast<int>(canvas.size[1]);
    // Image pixel (i, j) has its corner at place[0] + i * place[2] + j * place[4] in x and
    // place[1] + i * place[3] + j * place[5] in y. The loop inverts this, so each canvas pixel
    // looks up its image pixel and enlarging leaves no holes.
    const double det = place[2] * place[5] - place[3] * place[4];
    // All zeros, so a pixel that the loop skips keeps an alpha of 0.
    std::vector<unsigned char> pixels(static_cast<std::size_t>(width) * height * 4);
    for (int row = 0; row < height; ++row)
        for (int column = 0; column < width; ++column) {
            // The half steps sample the middle of the canvas pixel rather than its corner.
            const double x = canvas.x(column + 0.5) - place[0], y = canvas.y(row + 0.5) - place[1];
            // For place 10 20 2 0 0 2, the point (15, 21) is (5, 1) from the corner and det is 4:
            // i = floor(10 / 4) = 2, j = floor(2 / 4) = 0.
            const double i = std::floor((place[5] * x - place[4] * y) / det);
            const double j = std::floor((place[2] * y - place[3] * x) / det);
            // Negated so that NaN, which a det of 0 can give, is skipped too; the conversion to an
            // index below needs finite values within the image.
            if (!(i >= 0 && i < imageSize[0] && j >= 0 && j < imageSize[1])) continue;
            const auto at = static_cast<std::size_t>(j * imageSize[0] + i);
            // Three numbers for each value from lowest on: with lowest 10, value 12 uses colours 6
            // to 8. Values beyond the table stay transparent.
            const std::size_t colour = 3 * static_cast<std::size_t>(values[at] - lowest);
            if (values[at] < lowest || colour + 2 >= colours.size()) continue;
            unsigned char* pixel = &pixels[4 * (static_cast<std::size_t>(row) * width + column)];
            for (int k = 0; k < 3; ++k) pixel[k] = static_cast<unsigned char>(colours[colour + k]);
            pixel[3] = 255;
        }
    return pixels;
}

void paint(Tcl_Interp* interpreter, int count, Words words) {
    if (count != 9) fail("usage: zukPaint photo name imageSize place lowest colours bounds size");
    const ZUKData& data = dataOf(words[2], 0);
    const std::vector<double> size = numbers(words[3], 2), place = numbers(words[4], 6);
    // painted indexes the array by this size without checking its length, so the test has to come
    // first.
    if (size[0] < 1 || size[1] < 1 || size[0] * size[1] > data.length)
        fail("The image " + std::string(Tcl_GetString(words[2])) + " has fewer pixels");
    const double lowest = numbers(words[5], 1)[0];
    const Canvas canvas(words[7], words[8]);
    std::vector<unsigned char> pixels =
        painted(canvas, data, size, place, static_cast<int>(lowest), numbers(words[6], 0));
    Tk_PhotoHandle photo = Tk_FindPhoto(interpreter, Tcl_GetString(words[1]));
    if (!photo) fail("There is no photo " + std::string(Tcl_GetString(words[1])));
    const int width = static_cast<int>(canvas.size[0]), height = static_cast<int>(canvas.size[1]);
    // The block only points to pixels, which must live until Tk has copied them. A row takes 4 *
    // width bytes, with red, green, blue and alpha at offsets 0 to 3.
    Tk_PhotoImageBlock block = {pixels.data(), width, height, 4 * width, 4, {0, 1, 2, 3}};
    // Overlaying keeps what the photo already shows under transparent pixels, so several images
    // can be painted into it in turn.
    if (Tk_PhotoPutBlock(interpreter, photo, &block, 0, 0, width, height,
                         TK_PHOTO_COMPOSITE_OVERLAY) != TCL_OK)
        fail(Tcl_GetStringResult(interpreter));
}

}  // namespace

// The functions return nothing and throw on failure, whereas Tcl expects a status code; guarded
// stands between the two.
void zukplot::createDrawingCommands(Tcl_Interp* interpreter) {
    Tcl_CreateObjCommand(interpreter, "zukPath", guarded<path>, nullptr, nullptr);
    Tcl_CreateObjCommand(interpreter, "zukDots", guarded<dotPlaces>, nullptr, nullptr);
    Tcl_CreateObjCommand(interpreter, "zukPaint", guarded<paint>, nullptr, nullptr);
}
