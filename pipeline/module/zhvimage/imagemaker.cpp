/*
 * Runs the task from the parameters to the finished image file. zhvimage reads the parameters, and
 * makeImage opens the event table and lets zhv_det_image or zhv_sky_image paint. A detector or
 * focal-plane footprint is the same for all events of a pixel, so events are counted first and
 * each pixel is painted once with its count; on the sky each event has its own place and roll and
 * is painted by itself. Either way readImageScaleParams has to run before the file is written, as
 * it puts into ImageMakerParams the axis values that the header gets.
 */
#include "imagemaker.h"

#include <algorithm>
#include <cstdio>
#include <memory>
#include <utility>
#include <vector>

#include "fitscalls/fitscalls.h"
#include "libzwutils_2.7/inputfile.h"
#include "text/text.h"
#include "zwinitrun/olderrun.h"
#include "zwutils.h"

namespace {

constexpr int unknownType = 101, noDefinition = 100;
constexpr int corners = 4;

/// The frame of the image's axes.
const teldef_coord_system& frameOf(const ImageMakerParams& params,
                                   const teldef_coord_record& teldef) {
    // Neither flag means DET, as readParam lets no other kind through. The frame is part of the
    // telescope definition and must not be used after that is freed.
    const teldef_coord_mission& known = *teldef.mission;
    return params.is_sky ? known.sky : params.is_foc ? known.foc : known.det;
}

using Definition = std::unique_ptr<teldef_coord_record, decltype(&norv_coord_free)>;

/// Any telescope's will do: a difference is only worth a warning. But only a calorimeter has these
/// pixels.
teldef_coord_record* readDefinition(const std::string& file, int* status) {
    teldef_coord_record* const teldef = norv_coord_init("", "", file.c_str());
    // On success the record becomes the caller's. One for another instrument is freed below, so
    // the caller gets either a calorimeter's record or null with status 100.
    if (teldef && teldef->sensor_id == NORV_ZHV) return teldef;
    if (teldef)
        std::fprintf(stderr, "%s is for %s\n", file.c_str(), teldef->instrume);
    else
        std::fputs("Error; Cannot allocate TELDEF struct.\n", stderr);  // the reason is told
    norv_coord_free(teldef);
    *status = noDefinition;
    return nullptr;
}

FootprintImage* newImage(const teldef_coord_system& frame, int* status) {
    // allocateImage also gives null for a side below 1 or for more than INT32_MAX pixels, so such
    // a frame ends as MEMORY_ALLOCATION too. Its memory isn't cleared, and counts need to start
    // from 0.
    FootprintImage* const image = allocateImage(frame.xsiz, frame.ysiz);
    if (image)
        blankImage(image, 0);
    else
        *status = MEMORY_ALLOCATION;
    return image;
}

/// Footprints count pixels from 1, the image from 0.
void paint(FootprintImage* image, double* x, double* y, int value) {
    // The shift changes the caller's arrays, so the same footprint mustn't be painted twice. A
    // pixel with the number 6 that spans 5.5 to 6.5 becomes 4.5 to 5.5, which holds the centre of
    // column 5.
    for (int corner = 0; corner <= corners; ++corner) {
        --x[corner];
        --y[corner];
    }
    incrementConvexPolygonInImage(image, x, y, corners, value);
}

void warnOfDifference(const char* key, const std::string& found, const char* known,
                      const std::string& events, const char* definition) {
    if (found != known)
        std::fprintf(stderr, "Warning %s=%s in %s but =%s in %s\nn", key, found.c_str(),
                     events.c_str(), known, definition);
}

void compareNames(const ImageMakerParams& params, fitsfile* events,
                  const teldef_coord_record& teldef) {
    const auto nameIn = [&](const char* key) {
        // A missing keyword takes part in the comparisons below as UNKNOWN. What they find is only
        // printed and doesn't touch the status.
        return fitscalls::readKey<std::string>(events, key).value_or("UNKNOWN");
    };
    const std::string telescope = nameIn("TELESCOP"), instrument = nameIn("INSTRUME");
    if (telescope == "UNKNOWN" || instrument == "UNKNOWN")
        std::printf("Warning: can't read TELESCOP and INSTRUME keywords from %s\n",
                    params.eventfile.c_str());
    warnOfDifference("TELESCOP", telescope, teldef.telescop, params.eventfile, teldef.filename);
    warnOfDifference("INSTRUME", instrument, teldef.instrume, params.eventfile, teldef.filename);
}

/// Events without a place on the sky have nulls there, or 0 in both columns.
bool hasPlace(const double* x, const double* y, long event) {
    const auto isNull = [&](const double* values) {
        // CFITSIO leaves element 0 at 0 when there are no nulls; without the first test a true
        // coordinate of 0 would then count as null.
        return values[0] != 0 && values[event] == values[0];  // element 0 stands for null
    };
    // A single 0 is still a place, such as (0, 5); only 0 in both is left out.
    return !isNull(x) && !isNull(y) && (x[event] != 0 || y[event] != 0);
}

/// A column that the iterator hands to its work function.
struct InputColumn {
    const char* name;
    int type;
};

// The order of inputs is the order in which the work function finds its columns in table, so the
// two must change together.
int iterate(fitsfile* events, const std::vector<InputColumn>& inputs,
            int (*work)(long, long, long, long, int, iteratorCol*, void*), void* target) {
    std::vector<iteratorCol> columns(inputs.size());
    for (std::size_t i = 0; i < inputs.size(); ++i)
        fits_iter_set_by_name(&columns[i], events, const_cast<char*>(inputs[i].name),
                              inputs[i].type, InputCol);
    int status = 0;
    // With 0 rows per call CFITSIO chooses the size of the chunks. The work function may therefore
    // run many times and has to add to target, not start it anew.
    return fits_iterate_data(columns.size(), columns.data(), 0, 0, work, target, &status);
}

bool readScale(fitsfile* events, const char* key, int column, double& value) {
    // The column's number completes the keyword: TCRPX and 7 make TCRPX7. A missing one leaves 0
    // in value, and the caller decides whether that is a failure.
    const auto scale = fitscalls::readKey<double>(events, key + std::to_string(column));
    value = scale.value_or(0);
    return scale.has_value();
}

// Hands the status back, so that a caller can report and return in one statement.
int reportScale(int status, const char* format, const ImageMakerParams& params) {
    std::fprintf(stderr, format, params.eventfile.c_str());
    fits_report_error(stderr, status);
    return status;
}

/// Places are told in bytes from the start of what is known of the mission.
void tellFrame(const teldef_coord_record& teldef, const teldef_coord_system& frame) {
    // The frame must be one of this mission's own, as frameOf gives it; a distance between
    // separate objects would mean nothing.
    const auto placeOf = [&](const void* part) {
        return static_cast<int>(static_cast<const char*>(part) -
                                reinterpret_cast<const char*>(teldef.mission));
    };
    std::printf("readImageScaleParams: n_det_levels=%d\n", teldef.ncoords);
    std::printf("readImageScaleParams: coord@%d\n", placeOf(&frame));
    std::printf("readImageScaleParams: name_x@%d name_y@%d\n", placeOf(frame.xcol),
                placeOf(frame.ycol));
}

void tellPixels(const teldef_coord_mission& known) {
    std::printf("readImageScaleParams:checking rawx=%d rawy=%d\n", known.raw.xpix1,
                known.raw.ypix1);
    for (int pixel = 0; pixel < known.seg_num; ++pixel)
        std::printf("readImageScaleParams:checking seg=%d\n", pixel);
}

int makeImage(ImageMakerParams& params) {
    zwutils::InputFile events(params.eventfile);
    fitscalls::moveToTable(events.handle, params.eventext, &events.status);
    zwutils::countRows(events);
    // zhv_skycornercoord takes its angle in degrees, so ROLL is converted before any event is
    // read.
    if (events.status == 0) fitscalls::convertColumns(events.handle, {"ROLL"}, "deg");
    if (events.status) {
        std::fprintf(stderr, "Error while opening event file %s\n", params.eventfile.c_str());
        fits_report_error(stderr, events.status);
        return events.status;
    }
    int status = 0;
    const auto make = params.is_sky ? zhv_sky_image : zhv_det_image;
    // Both functions return null only along with a status other than 0, so there is an image
    // whenever the file gets written.
    const std::unique_ptr<FootprintImage, decltype(&releaseImage)> image(
        make(&params, events.handle, &status), releaseImage);
    if (status == 0)
        status = writeImageToFITSfile(image.get(), params.outfile.c_str(), events.handle, &params);
    if (status) std::fprintf(stderr, "zhvimage: Error %d; abort.\n", status);
    return status;
}

}  // namespace

int zhvimage() {
    set_toolversion("0.1");
    try {
        int status = 0;
        // The parameters live until makeImage has returned, which ImageInfo relies on, as it only
        // points to them.
        const std::unique_ptr<ImageMakerParams> params(readParam(&status));
        if (params) return makeImage(*params);
        std::fprintf(stderr, "zhvimage: Error %d; abort.\n", status);
        return status;
    } catch (const zwinitrun::ReportedFailure& failure) {
        return failure.status;
    }
}

ImageMakerParams* readParam(int* status) {
    // The unique_ptr frees the parameters on the early return and when a later read throws. The
    // axis values start at 0 until readImageScaleParams fills them.
    auto params = std::make_unique<ImageMakerParams>();
    params->image_type = zwinitrun::readFileName("image_type");
    params->is_det = text::isEqualNoCase(params->image_type, "DET");
    params->is_foc = text::isEqualNoCase(params->image_type, "FOC");
    params->is_sky = text::isEqualNoCase(params->image_type, "SKY");
    // The kind is checked before the other parameters are read, so an unknown one ends the run at
    // once.
    if (!params->is_det && !params->is_foc && !params->is_sky) {
        std::fprintf(stderr, "Unknown image type %s requested, not DET, FOC or SKY\n",
                     params->image_type.c_str());
        *status = unknownType;
        return nullptr;
    }
    params->eventext = zwinitrun::readFileName("eventext");
    params->eventfile = zwinitrun::readFileName("eventfile");
    params->teldef = zwinitrun::readFileName("teldef");
    params->outfile = zwinitrun::readFileName("outfile");
    return params.release();
}

int readImageScaleParams(ImageMakerParams* params, fitsfile* events,
                         const teldef_coord_record* teldef) {
    std::puts("readImageScaleParams: start");
    const teldef_coord_system& frame = frameOf(*params, *teldef);
    const char* const names[] = {frame.xcol, frame.ycol};
    int columns[2] = {};
    std::puts("readImageScaleParams: about to get column numbers");
    tellFrame(*teldef, frame);
    for (int axis = 0; axis < 2; ++axis) columns[axis] = fitscalls::findColumn(events, names[axis]);
    if (columns[0] == 0 || columns[1] == 0)
        return reportScale(COL_NOT_FOUND, "Error finding coordinate column numbers in %s\n",
                           *params);
    std::printf("readImageScaleParams: col[0]=%d col[1]=%d\n", columns[0], columns[1]);
    std::puts("readImageScaleParams: about to read TC values");
    // The image takes over the scale of the event columns: with X as column 5, TCRPX5 goes to
    // crpix[0] and later into the header as CRPIX1. The first missing keyword ends the search, and
    // values read before it stay in params.
    for (int axis = 0; axis < 2; ++axis)
        if (!readScale(events, "TCRPX", columns[axis], params->crpix[axis]) ||
            !readScale(events, "TCRVL", columns[axis], params->crval[axis]) ||
            !readScale(events, "TCDLT", columns[axis], params->cdelt[axis]))
            return reportScale(KEY_NO_EXIST, "Error reading image scale values from %s\n", *params);
    // The rotation comes from the second column alone, to go with the CROTA2 of the header. The
    // result is ignored because a missing one is no failure.
    readScale(events, "TCROT", columns[1], params->crota);  // 0 where it is missing
    std::puts("readImageScaleParams: done reading TC status=0");
    tellPixels(*teldef->mission);
    return 0;
}

int accumulate_histogram(long, long, long, long count, int, iteratorCol* table, void* target) {
    auto& histogram = *static_cast<std::vector<int>*>(target);
    // Element 0 is the iterator's null value, so the events start one place behind it.
    const int* const pixels = static_cast<int*>(fits_iter_get_array(&table[0])) + 1;
    // The histogram has one counter for each pixel from 0 to seg_num - 1, so numbers outside that
    // range must be dropped before they are used as an index.
    for (long i = 0; i < count; ++i)
        if (pixels[i] >= 0 && pixels[i] < static_cast<int>(histogram.size()))
            ++histogram[pixels[i]];
    return 0;
}

FootprintImage* zhv_det_image(ImageMakerParams* params, fitsfile* events, int* status) {
    std::puts("zhv_det_image: start");
    const Definition teldef(readDefinition(params->teldef, status), norv_coord_free);
    if (!teldef) return nullptr;
    std::puts(
        "zhv_det_image: teldef intialized\nzhv_det_image: about to read image scale parameters");
    *status = readImageScaleParams(params, events, teldef.get());
    if (*status) return nullptr;
    std::puts("zhv_det_image: about to allocate histogram");
    std::vector<int> histogram(teldef->mission->seg_num);
    std::puts("zhv_det_image: about to set up columns\nzhv_det_image: about to iterate");
    *status = iterate(events, {{teldef->mission->seg_col, TINT}}, accumulate_histogram, &histogram);
    if (*status) {
        std::fputs("Error accumulating histogram\n", stderr);
        fits_report_error(stderr, *status);
        return nullptr;
    }
    std::printf("done iterating mission.norv->seg_num=%zu\n", histogram.size());
    FootprintImage* const image = newImage(frameOf(*params, *teldef), status);
    // A failed newImage has already set the status, and the loop is then skipped. Three events in
    // pixel 7 add 3 to its whole footprint at once, and a pixel without events adds 0.
    for (std::size_t pixel = 0; image && pixel < histogram.size(); ++pixel) {
        double x[corners + 1], y[corners + 1];
        // The flag serves as the mode: false is 0 for the detector, true is 1 for the focal plane.
        zhv_cornercoord(teldef.get(), pixel, params->is_foc, x, y);
        paint(image, x, y, histogram[pixel]);
    }
    return image;
}

ImageInfo* createInfo(const ImageMakerParams* params, fitsfile* events, int* status) {
    Definition teldef(readDefinition(params->teldef, status), norv_coord_free);
    if (!teldef) return nullptr;
    compareNames(*params, events, *teldef);
    FootprintImage* const image = newImage(teldef->mission->sky, status);
    // The definition changes hands only when there is an image; otherwise the unique_ptr still
    // frees it.
    return image ? new ImageInfo{params, teldef.release(), image} : nullptr;
}

void releaseInfo(ImageInfo* info) {
    if (!info) return;
    norv_coord_free(info->teldef);
    // The image is null once zhv_sky_image has taken it out, which releaseImage accepts. The
    // params aren't freed here, as they belong to the caller of createInfo.
    releaseImage(info->image);
    delete info;
}

int paint_sky_pixels(long, long, long, long count, int, iteratorCol* table, void* target) {
    const ImageInfo& info = *static_cast<ImageInfo*>(target);
    // These indices follow the list of columns in zhv_sky_image, where the time column is number
    // 0.
    const int* const pixels = static_cast<int*>(fits_iter_get_array(&table[1]));
    const double* const x = static_cast<double*>(fits_iter_get_array(&table[2]));
    const double* const y = static_cast<double*>(fits_iter_get_array(&table[3]));
    const double* const roll = static_cast<double*>(fits_iter_get_array(&table[4]));
    // Element 0 holds the null value in each array, so the events run from 1 to count.
    for (long i = 1; i <= count; ++i) {
        if (pixels[i] < 0 || pixels[i] >= info.teldef->mission->seg_num) continue;
        if (!hasPlace(x, y, i)) continue;
        double cornerX[corners + 1], cornerY[corners + 1];
        // X and Y are turned against the roll of the sky's reference.
        zhv_skycornercoord(info.teldef, pixels[i], cornerX, cornerY, x[i], y[i],
                           roll[i] + info.params->crota);
        paint(info.image, cornerX, cornerY, 1);
    }
    return 0;
}

FootprintImage* zhv_sky_image(ImageMakerParams* params, fitsfile* events, int* status) {
    const std::unique_ptr<ImageInfo, decltype(&releaseInfo)> info(
        createInfo(params, events, status), releaseInfo);
    if (!info) return nullptr;
    *status = readImageScaleParams(params, events, info->teldef);
    // From here on params->crota is set. info points to the same params, and paint_sky_pixels adds
    // that angle to each event's roll, so the scale must be read before the iteration.
    if (*status) return nullptr;
    std::puts("zhv_sky_image:about to iterate");
    *status = iterate(events,
                      {{params->timecol.c_str(), TDOUBLE},
                       {info->teldef->mission->seg_col, TINT},
                       {"X", TDOUBLE},
                       {"Y", TDOUBLE},
                       {"ROLL", TDOUBLE}},
                      paint_sky_pixels, info.get());
    if (*status) {
        std::fputs("Error iterating to make image\n", stderr);
        fits_report_error(stderr, *status);
        return nullptr;
    }
    std::puts("zhv_sky_image: done iterating");
    // Leaves null in info, so that releaseInfo frees the definition but not the image, which now
    // belongs to the caller.
    return std::exchange(info->image, nullptr);
}
