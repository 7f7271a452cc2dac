/*
 * Answers questions about the plot device and prepares colours and levels for it, over PGPLOT and
 * plotdevices. The levels lie in the shared block level_, which pgsetlevs_ fills and pggetlevs_
 * reads, so they must be set before they are fetched. pg_setcir_ cuts a wanted number of levels to
 * what the device's colours allow and sets the image colours to match.
 */
#include <cpgplot.h>

#include <algorithm>
#include <string>

#include "cfaces/cfaces.h"
#include "colours.h"
#include "libjyv/jyv.h"
#include "plotdevices/plotdevices.h"
#include "zentrob.h"

namespace {

constexpr int advice = 10;  // chatter level

// The text passes through the shared zwritebuf_, so a message overwrites the one before.
void tell(const std::string& message, int level) {
    cfaces::toPadded(message, zwritebuf_, sizeof zwritebuf_);
    xwrite_(zwritebuf_, &level, sizeof zwritebuf_);
}

float scaled(float low, float high, float windowLow, float windowHigh, float place) {
    // About the centres, which loses the least digits.
    const float scale = (windowHigh - windowLow) / (high - low);
    // Mapping 0.1 to 0.9 onto 0 to 8 has a scale of 10, and the place 0.5 gives 4 - 5 + 5 = 4. low
    // and high must differ.
    return windowLow + (windowHigh - windowLow) * 0.5F - (low + (high - low) * 0.5F) * scale +
           scale * place;
}

void adviseOnColours() {
    const std::string type = plotdevices::inquire("TYPE");
    if (type == "XWINDOW" || type == "XSERVER") {
        tell(" Edit your .Xdefaults to contain the following line", advice);
        tell(" pgxwin.Win.maxColors: 255", advice);
        tell(" Close pgxwin_server and try again", advice);
    } else if (type == "XTK") {
        tell(" Use command: set xtkcols 255", advice);
        tell(" Close_pg_window and try again", advice);
    }
}

}  // namespace

int isdisplay_() { return plotdevices::inquire("STATE") == "OPEN"; }
int ishardcopy_() {
    return plotdevices::inquire("TYPE") != "GIF" && plotdevices::inquire("HARDCOPY") == "YES";
}
int ismouse_() { return plotdevices::inquire("CURSOR") == "YES"; }

void ndc2wor_(const float* xPage, const float* yPage, float* x, float* y) {
    float view[4], window[4];
    // Unit 0 asks for the viewport in normalized device coordinates, the ones xPage and yPage must
    // be in.
    cpgqvp(0, &view[0], &view[1], &view[2], &view[3]);
    cpgqwin(&window[0], &window[1], &window[2], &window[3]);
    *x = scaled(view[0], view[1], window[0], window[1], *xPage);
    *y = scaled(view[2], view[3], window[2], window[3], *yPage);
}

int location_(const float* table, const int* count, const float* x) {
    // A negative count would become a huge size_t; as 0 it makes an empty table, whose place is 0.
    return zentrob::placeIn({table, static_cast<std::size_t>(std::max(*count, 0))}, *x);
}

void pg_setcir_(int* levelCount) {
    using zentrob::Supply;
    const plotdevices::ColourRange range = plotdevices::colours();
    const int wanted = *levelCount;
    const auto [supply, levels] = zentrob::chooseLevels(range.last - range.first + 1, wanted);
    *levelCount = levels;
    // Returns before cpgscir, so the colour range stays as it was, but levelCount is already 1.
    if (supply == Supply::tooFewForImages)
        return tell(" Low-color device: Plotting with PGGRAY", advice);
    if (supply == Supply::fewer)
        tell(" Device incapable of displaying " + std::to_string(wanted) +
                 " levels. Truncating to " + std::to_string(levels) + " levels...",
             advice);
    // Both ends belong to the range: 3 levels take the colours 16 to 19.
    cpgscir(zentrob::firstImageColour, zentrob::firstImageColour + levels);
    if (supply == Supply::fewer) adviseOnColours();
}

void pgfillbg_(const int* count) {
    int first = 0, last = 0;
    float red = 0, green = 0, blue = 0;
    cpgqcir(&first, &last);
    cpgqcr(first, &red, &green, &blue);
    // Copies the first colour to the count indices behind it: from 16 with a count of 3, up to 19.
    for (int i = first; i <= first + *count; ++i) cpgscr(i, red, green, blue);
    pgupdt_();
}

void pgsetlevs_(const int* count, const float* levels) {
    constexpr int room = std::size(LevelBlock{}.values);
    // A list that is too long is refused as a whole, and the former levels stay.
    if (*count > room) {
        tell(
            " There is room for " + std::to_string(room) + " levels, not " + std::to_string(*count),
            5);
        return;
    }
    // A count of 0 or less leaves no levels; pggetlevs_ then gives status 1.
    level_.count = *count;
    if (*count > 0) std::copy_n(levels, *count, level_.values);
}

void pggetlevs_(int* count, float* levels, int* status) {
    *count = level_.count;
    *status = *count < 1;
    if (*status) return tell(" No levels to retrieve", 5);
    std::copy_n(level_.values, *count, levels);
}
