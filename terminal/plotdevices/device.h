#pragma once

#include "plotdevices.h"

namespace plotdevices {

/// The widget, when it is the open device. The package's device without output stands behind it and
/// keeps viewport, window and colours.
class Widget {
public:
    static Widget& instance();

    bool isOpen() const { return isOpen_; }
    bool open();
    void close();

    void beginPicture();
    void endPicture();
    void flush();
    void drawLine(int count, const float* x, const float* y);
    void drawDots(int count, const float* x, const float* y);
    /// Sends the package's colours, on a page begun if need be.
    void beginImage();
    /// Waits for a key or button, and tells the place in world coordinates.
    char askCursor(float& x, float& y);

    float width() const { return width_; }
    float height() const { return height_; }

private:
    struct Pen {
        int colour = -1, style = -1, width = -1;
        float red = 0, green = 0, blue = 0;
        bool operator==(const Pen&) const = default;
    };
    bool prepare();

    bool isOpen_ = false, hasPicture_ = false;
    float width_ = 0, height_ = 0;
    Pen pen_;
};

}  // namespace plotdevices
