/// What the plot package lacks: the device "/ZUK", which is the plot widget, and calls of the open
/// device's driver. The routines stand in front of the package's own of the same name, so programs
/// link this library before it. One device is open at a time.
///
/// On the widget only lines, dots and images appear; texts and ticks can't reach it.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#pragma GCC visibility push(default)
extern "C" {

/// Opens "NAME/TYPE". 1, or 0 with a warning when that failed.
int pgopen_(const char* device, int length);
/// Warns of a plot that couldn't be written. C++ callers had better use plotdevices::Device.
void pgclos_();
void pgpage_();
void pgenv_(const float* xLow, const float* xHigh, const float* yLow, const float* yHigh,
            const int* hasEqualScales, const int* axes);
void pgupdt_();
void pgline_(const int* count, const float* x, const float* y);
/// The widget shows each symbol as a dot.
void pgpt_(const int* count, const float* x, const float* y, const int* symbol);
/// Waits for a key or button. 1, or 0 on a device without a cursor.
int pgcurs_(float* x, float* y, char* key, int room);

/// One call of the open device's driver; libzkdriv/zkdriv.h tells of opcodes and values. The
/// package's own devices take lines of pixels only.
void grexec_(const int* device, const int* opcode, float* values, int* valueCount, char* text,
             int* textLength, int textRoom);
/// Begins a picture on the open device.
void grbpic_();
/// Shows what was drawn.
void grterm_();
void grwarn_(const char* text, int length);
/// 1, with a warning that names the routine, where no device is open.
int pgnoto_(const char* routine, int length);
}

namespace plotdevices {

/// An open device, "NAME/TYPE". Its files take their places when it is closed.
class Device {
public:
    /// Throws std::runtime_error, as close does.
    explicit Device(const std::string& name);
    /// Leaves old files as they are, unless the device was closed before.
    ~Device();
    Device(const Device&) = delete;
    Device& operator=(const Device&) = delete;
    /// Fails, and leaves old files as they are, when the new ones aren't whole.
    void close();

private:
    std::unique_ptr<class PlotFiles> files_;  // null when it is closed
};

/// Whether a device's name stands for the plot widget.
bool isWidget(std::string_view device);

/// Device pixels of world coordinates are origin + scale * coordinate. The first pixel's centre is
/// 0 on the package's own devices.
struct Axis {
    float origin, scale;
    float clipLow, clipHigh;  ///< the viewport, in device pixels
};
struct Geometry {
    Axis x, y;
};
Geometry geometry();

/// The eleven letters that tell what the open device can do; the seventh is for images: Q, P or N.
std::string capabilities();
/// What the package's inquiry answers, in upper case and without the "/" of types.
std::string inquire(std::string_view item);

struct ColourRange {
    int first, last;
};
ColourRange colours();

}  // namespace plotdevices
#pragma GCC visibility pop
