/*
 * Converts a FITS calibration file into a binary file of fixed-length records. fits2cal_ opens the
 * input, checks its keywords, creates the output and passes the work to fits2sar_ for a plain
 * array or to fits2oth_ for groups of dispersion values. These two reach the open files through
 * the shared variable running, so they work only while fits2cal_ has set it. Pixels and columns
 * are read through Conversion, and RecordWriter packs them into records. Errors end in
 * Conversion::stop, which removes the unfinished output.
 */
#include <fitsio.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <limits>
#include <memory>
#include <vector>

#include "cfaces/cfaces.h"
#include "enter.h"
#include "fitscalls/fitscalls.h"
#include "kostrav.h"
#include "libzwutils_2.7/inputfile.h"
#include "text/text.h"

using kostrav::enter;

namespace {

/// An energy's dispersion, between an integer and a last value.
constexpr int dispersionSize = 100;
// Integers and reals alike are copied and written as four bytes each.
constexpr int valueSize = 4;

/// Ends the process, and leaves no part of a converted file.
class Conversion {
public:
    Conversion(const std::string& fitsName) : input_(fitsName) {
        if (input_.status) kostrav::stop("ERROR: FITS file not found " + fitsName);
    }
    // The result of fclose() is not looked at, so finish() must have been called before to notice
    // a failed write.
    ~Conversion() {
        if (output_) std::fclose(output_);
    }
    // A copy would close the same output a second time.
    Conversion(const Conversion&) = delete;
    Conversion& operator=(const Conversion&) = delete;

    [[noreturn]] void stop(const std::string& message) {
        // output_ is set only once create() has succeeded, so a file that was there before is not
        // removed.
        if (output_) std::remove(outputName_.c_str());
        kostrav::stop(message);
    }

    std::string readKeyword(const char* name, const char* complaint) {
        const auto value = fitscalls::readKey<std::string>(input_.handle, name);
        if (!value) stop(complaint);
        return *value;
    }

    void create(const std::string& name) {
        // The "x" makes fopen() fail when the file already exists, so nothing is overwritten.
        output_ = std::fopen(name.c_str(), "wbx");
        if (!output_) stop("ERROR: cannot create " + name + ": " + std::strerror(errno));
        outputName_ = name;
    }

    void write(const void* values, std::size_t count) {
        if (std::fwrite(values, valueSize, count, output_) != count) failWriting();
    }
    void finish() {
        // Flushing brings out errors such as a full disk while stop() can still remove the file.
        if (std::fflush(output_) != 0) failWriting();
    }

    fitsfile* file() const { return input_.handle; }
    // Besides checking the kind, this moves the input there, and the following reads depend on it.
    void requireHdu(int number, int kind, const char* complaint) {
        int found = 0;
        int status = 0;
        fits_movabs_hdu(input_.handle, number, &found, &status);
        if (status || found != kind) stop(complaint);
    }

    /// Undefined values are 0.
    void readPixels(long long first, std::vector<float>& values) {
        // Undefined pixels are read as NaN and replaced below, together with those that were
        // stored as NaN.
        float undefined = std::numeric_limits<float>::quiet_NaN();
        int anyUndefined = 0, status = 0;
        fits_read_img(input_.handle, TFLOAT, first, std::ssize(values), &undefined, values.data(),
                      &anyUndefined, &status);
        if (status) stop("ERROR: cannot read the primary array: status: " + std::to_string(status));
        std::ranges::replace_if(values, [](float value) { return std::isnan(value); }, 0.f);
    }

    /// Counted across rows, however many values a cell holds. Undefined ones are 0.
    template <typename T>
    void readColumn(int column, T* values, int count) {
        constexpr int type = std::is_integral_v<T> ? TINT : TFLOAT;
        std::vector<char> isNull(count);
        int anyNull = 0, status = 0;
        // Starts at the first element of row 1; CFITSIO goes on into the next rows until count
        // values are read.
        fits_read_colnull(input_.handle, type, column, 1, 1, count, values, isNull.data(), &anyNull,
                          &status);
        for (int i = 0; anyNull && i < count; ++i)
            if (isNull[i]) values[i] = 0;
        if (status)
            stop("ERROR: Error while reading column " + std::to_string(column) +
                 ": status: " + std::to_string(status));
    }

private:
    [[noreturn]] void failWriting() { stop("ERROR: cannot write " + outputName_); }

    zwutils::InputFile input_;
    std::string outputName_;
    std::FILE* output_ = nullptr;
};

/// The one that fits2cal_ is at.
std::unique_ptr<Conversion> running;

Conversion& runningConversion() {
    if (!running) kostrav::stop("ERROR: no calibration file is open");
    return *running;
}

/// How many values a record holds, and how many are used: a record of another machine may be
/// shorter than its buffer.
struct RecordSize {
    // Both are counted in values of four bytes, and used is at most written.
    int used, written;
};

RecordSize findRecordSize(int* recordLength, std::string_view machine) {
    // A "SUN" length comes in bytes: 1440 becomes 360 values. The caller's variable itself is
    // changed, so passing it a second time would divide it again.
    if (machine == "SUN") *recordLength /= valueSize;
    const RecordSize size{*recordLength, machine == "VAX" ? 128 : 360};
    // With used at 0, add() would not come to an end; above written it would copy beyond the
    // record's buffer.
    if (size.used < 1 || size.used > size.written)
        runningConversion().stop("ERROR: bad record length " + std::to_string(size.used));
    return size;
}

/// Writes values as records, the last one filled up with zeros.
class RecordWriter {
public:
    RecordWriter(Conversion& conversion, const RecordSize& size)
        : conversion_(conversion), size_(size), record_(size.written * valueSize) {}

    void add(const void* values, int count) {
        const char* from = static_cast<const char*>(values);
        while (count > 0) {
            // A group of 102 values may run across records: with 360 to a record, the fourth group
            // has 53 of its 100 dispersion values in the first one and 47 in the next.
            const int part = std::min(count, size_.used - filled_);
            std::memcpy(&record_[0] + filled_ * valueSize, from, part * valueSize);
            from += part * valueSize;
            count -= part;
            filled_ += part;
            if (filled_ == size_.used) writeRecord();
        }
    }
    void finish() {
        // When the last values just filled a record it is already written, and no empty one
        // follows.
        if (filled_ > 0) writeRecord();
    }

private:
    void writeRecord() {
        conversion_.write(record_.data(), size_.written);
        // The zeros fill up the last record, and also the part between used and written in each of
        // them.
        std::ranges::fill(record_, '\0');
        filled_ = 0;
    }

    Conversion& conversion_;
    const RecordSize size_;
    std::vector<char> record_;
    int filled_ = 0;
};

/// Later calibrations have more values than their version tells.
int countValues(Conversion& conversion, const std::string& version, int perValue) {
    constexpr int oldCount = 39960, newCount = 216000, firstNewVersion = 11;
    const std::string_view digits = text::trimmed(version);
    int number = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    // The whole text must be a number; "11a" is refused.
    if (error != std::errc() || end != digits.data() + digits.size())
        conversion.stop("ERROR: the calibration's version is no number: " + version);
    int axisCount = 0, status = 0;
    long axes[9] = {};
    fits_get_img_dim(conversion.file(), &axisCount, &status);
    fits_get_img_size(conversion.file(), std::min(axisCount, 9), axes, &status);
    // An image without axes has no pixels, although the empty product would be 1.
    long long pixels = axisCount > 0 ? 1 : 0;
    for (int axis = 0; axis < std::min(axisCount, 9); ++axis) pixels *= axes[axis];
    // The limit of 2160000 keeps the count within an int and bounds the memory that the caller
    // asks for.
    const long long held = std::min<long long>(pixels / perValue, 10 * newCount);
    // The version gives the least count: version 10 stands for 39960 values, but an array of
    // 21600000 pixels with 100 to a value raises it to 216000.
    return std::max(number < firstNewVersion ? oldCount : newCount, static_cast<int>(held));
}

void checkTelescope(Conversion& conversion) {
    const struct {
        const char *keyword, *value, *missing, *other;
    } checks[] = {
        {"TELESCOP", "ZHQ", "ERROR: TELESCOP keyword not found", "ERROR: FITS file not a ZHQ file"},
        {"INSTRUME", "QUELD", "ERROR: INSTRUME keyword not found",
         "ERROR: FITS file not a QUELD file"}};
    for (const auto& [keyword, value, missing, other] : checks)
        if (conversion.readKeyword(keyword, missing) != value) conversion.stop(other);
}

}  // namespace

void fits2cal_(const char* version, const char* fitsName, char* calName, int versionLength,
               int fitsNameLength, int calNameLength) {
    enter(__func__);
    // From here on the two routines below can find the files.
    running = std::make_unique<Conversion>(cfaces::fromPadded(fitsName, fitsNameLength));
    std::string output = cfaces::fromPadded(calName, calNameLength);
    if (output.empty()) {
        output = running->readKeyword("FILENAME",
                                      "ERROR: no FILENAME keyword found        in primary header");
        // The file may come from anybody: it mustn't write a shell's start-up file, for one.
        if (output.starts_with('.') || output.find('/') != output.npos)
            running->stop("ERROR: FILENAME must be a plain name, not " + output);
        // The name goes back to the caller, and a buffer too short for it is noticed before any
        // file is created.
        if (!cfaces::toPadded(output, calName, calNameLength))
            running->stop("ERROR: there is no room for the name " + output);
    }
    checkTelescope(*running);
    const std::string kind = running->readKeyword("PRIMTYPE", "ERROR: PRIMTYPE keyword not found");
    const bool isArea = kind == "QUELD_SARCAL";
    if (!isArea && kind != "QUELD_EDPCAL" && kind != "QUELD_PSDCAL")
        running->stop("ERROR: FITS file not a calibration file");
    // A sensitive area has one pixel for each value, the other kinds have 100.
    const int count = countValues(*running, cfaces::fromPadded(version, versionLength),
                                  isArea ? 1 : dispersionSize);
    // Created only after all the checks above, so that a refused input leaves no file behind.
    running->create(output);
    int recordLength = 1440;
    const int verbose = 1;
    const std::string_view machine = "SUN";
    if (isArea) {
        fits2sar_(&recordLength, machine.data(), &verbose, &count, 3);
    } else {
        std::vector<float> reals(count);
        std::vector<int> integers(count);
        fits2oth_(&recordLength, machine.data(), &verbose, &count, reals.data(), integers.data(),
                  3);
    }
    running->finish();
    // Closes both files. A later call of fits2sar_ or fits2oth_ alone then stops with an error.
    running.reset();
    enter(__func__);
}

void fits2sar_(int* recordLength, const char* machine, const int* /*verbose*/, const int* count,
               int machineLength) {
    enter(__func__);
    Conversion& conversion = runningConversion();
    RecordWriter writer(conversion,
                        findRecordSize(recordLength, cfaces::fromPadded(machine, machineLength)));
    std::vector<float> values(std::max(*count, 0));
    // Reads from the HDU that the input stands at, which is the primary array after fits2cal_
    // opened it.
    conversion.readPixels(1, values);
    writer.add(values.data(), *count);
    writer.finish();
}

void fits2oth_(int* recordLength, const char* machine, const int* /*verbose*/, const int* count,
               float* reals, int* integers, int machineLength) {
    enter(__func__);
    Conversion& conversion = runningConversion();
    // Both columns are read whole before going back to the primary array, because the file stands
    // at one HDU at a time. integers and reals need room for count values each.
    conversion.requireHdu(2, BINARY_TBL, "ERROR: binary table not found");
    conversion.readColumn(1, integers, *count);
    conversion.readColumn(2, reals, *count);
    conversion.requireHdu(1, IMAGE_HDU, "ERROR: cannot re-access the primary array: ");
    RecordWriter writer(conversion,
                        findRecordSize(recordLength, cfaces::fromPadded(machine, machineLength)));
    // At most 100000 pixels are held at once, however large the array is.
    constexpr int groupsAtOnce = 1000;
    for (int done = 0; done < *count; done += groupsAtOnce) {
        const int groups = std::min(groupsAtOnce, *count - done);
        std::vector<float> values(static_cast<std::size_t>(groups) * dispersionSize);
        // Pixels count from 1: the second round begins at 100001.
        conversion.readPixels(1 + static_cast<long long>(done) * dispersionSize, values);
        for (int group = 0; group < groups; ++group) {
            // The order within a group is the integer, its 100 dispersion values, then the real.
            writer.add(&integers[done + group], 1);
            writer.add(&values[static_cast<std::size_t>(group) * dispersionSize], dispersionSize);
            writer.add(&reals[done + group], 1);
        }
    }
    writer.finish();
}
