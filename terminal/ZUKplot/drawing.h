#pragma once

#include <tcl.h>

namespace zukplot {

/// Makes the Tcl commands with which the canvas is drawn. BOUNDS are the plot coordinates of its
/// lower left and upper right corner, SIZE its width and height.
///
///     zukPath XNAME YNAME BOUNDS SIZE
/// returns the canvas coordinates of a line through two arrays' points: a list of them for each
/// part that joins. Points that wouldn't be seen are left out.
///
///     zukDots XNAME YNAME BOUNDS SIZE
/// returns one list of canvas coordinates, with one dot at most in each pixel.
///
///     zukPaint PHOTO NAME IMAGESIZE PLACE LOWEST COLOURS BOUNDS SIZE
/// paints an array's bytes as an image on a photo that covers the canvas. PLACE has the plot
/// coordinates of its corner, then the steps in x and y for a column and for a row; COLOURS has
/// red, green and blue for each value from LOWEST on.
void createDrawingCommands(Tcl_Interp* interpreter);

}  // namespace zukplot
