/// Images of double values and their regridding from one pixel grid onto another.
///
/// Columns and rows count from 0; pixel (column, row) is the unit square centred on that point. A
/// null pixel reads as NaN and stays null whatever is written to it. Writing outside an image
/// changes nothing, reading there gives its outsideValue.
///
/// The program that loads this library supplies zovtaq_chat, att_fatal, applyComboXform and
/// get_random.
#pragma once

#include <fitsio.h>

#include "trasv.h"

#pragma GCC visibility push(default)
extern "C" {

// --- Images ---

/// Made by allocateImage and readFITSImage alone, released by destroyImage.
struct PixelImage {
    int dataType;          ///< BITPIX in a file: 8, 16, 32, -32 or -64
    double** data;         ///< rows of one block
    char** nullFlags;      ///< the same shape; not 0 is null
    int hasNulls;          ///< not 0 once any pixel became null
    long width, height;    ///< columns, rows
    double bzero, bscale;  ///< an integer image stores (value - bzero) / bscale
    double outsideValue;   ///< what pixels outside the image read as
    double quadValue;      ///< that the latest operation on a quadrilateral set or shared out
    long quadFlags;        ///< that the latest one set
    int blankSet;          ///< whether blank may be used
    int blank;             ///< the BLANK to prefer when an integer image is written
    /// Where set, it receives the overlap of everything that is added to quadrilaterals.
    PixelImage* weightImage;
};

/// All pixels are 0.
PixelImage* allocateImage(long width, long height, int dataType);
/// Takes over the model's scaling and BLANK, and its data type unless another is given.
PixelImage* allocateSimilarImage(long width, long height, const PixelImage* model, int dataType);
/// Leaves the weight image alone; accepts a null pointer.
void destroyImage(PixelImage* image);

int isInImage(const PixelImage* image, int column, int row);
int imageIsNull(const PixelImage* image, int column, int row);
double getImagePixel(const PixelImage* image, int column, int row);
/// Bilinear between the four nearest pixels; NaN when one that counts is null.
double interpolateImagePixel(const PixelImage* image, double x, double y);
/// A NaN makes the pixel null.
void setImagePixel(PixelImage* image, int column, int row, double value);
void setImageNull(PixelImage* image, int column, int row);
/// A NaN makes the pixel null.
void incrementImagePixel(PixelImage* image, int column, int row, double increment);
/// Sets bits of the pixel's whole-number part.
void flagImagePixel(PixelImage* image, int column, int row, long flags);

/// Does nothing but forget the old one when the data type can't hold the value.
void suggestBlankForImage(PixelImage* image, int blank);
/// CFITSIO's code of the type in which pixels are read and written.
int getFITSImageDataType(const PixelImage* image);
double getNaN();

// --- FITS files ---

/// The image of the current HDU. A failure is reported on standard error and gives a null pointer.
PixelImage* readFITSImage(fitsfile* file, int nullsToZero);
/// Appends an HDU. A failure is reported on standard error and ends through att_fatal.
void writeFITSImage(fitsfile* file, const PixelImage* image);
/// Rows of the current image's stored integers, without scaling; the nearest int where one doesn't
/// fit. The caller frees the first row, which begins the block, and the array of rows. A failure is
/// reported on standard error and gives a null pointer.
int** read_unscaled_fits_pixels(fitsfile* file);

// --- Quadrilaterals on an image ---

struct PixelCorner {
    double x, y;
};
/// A pixel's corners on another grid, in order along the outline.
struct PixelQuad {
    PixelCorner corners[4];
};

/// Shares the value out by overlap.
void incrementQuadOnImage(PixelImage* image, const PixelQuad* quad, double value);
// These change every pixel that the quadrilateral overlaps.
void setQuadOnImage(PixelImage* image, const PixelQuad* quad, double value);
void setQuadOnImageNull(PixelImage* image, const PixelQuad* quad);
void applyFlagsToImage(PixelImage* image, const PixelQuad* quad, long flags);

/// fraction is the part of the quadrilateral that lies on the pixel, above 0.
typedef void (*OverlapAction)(int column, int row, void* data, double fraction);
void iterate_overlap(const PixelQuad* quad, OverlapAction action, void* data);

/// Positive when the corners run anticlockwise, with x to the right and y up.
double quad_area(const PixelQuad* quad);
/// Twice the area of the triangle between a, b and the first corner, signed likewise.
double point_area2(const PixelQuad* quad, const PixelCorner* a, const PixelCorner* b);
/// The area that the quadrilateral with these corners, in clockwise order, shares with a pixel.
double boxer(int column, int row, const double x[4], const double y[4], double* area);
/// The area between a line and the x axis inside the unit square, negative for a line to the left.
/// Column and row are for messages.
double sgarea(int column, int row, double x1, double y1, double x2, double y2);

// --- Transforms: they add to or set pixels of the output ---

/// Zero it and set combo; the other members matter to transform_by_interalpha alone.
struct ImageTransform {
    int outputWidth, outputHeight;  ///< those of the output image; 0 if the caller doesn't check
    COMBOXFORM* combo;
    double power;        ///< of the distance, in the weight of a known point
    double minDistance;  ///< a known point nearer than this gives its value directly
};

// These take a transform from the input's grid to the output's.

/// Shares each value out over the output pixels by overlap, so that the sum is kept.
void transform_by_area(const PixelImage* input, PixelImage* output,
                       const ImageTransform* transform);
/// Adds each value to the pixel that holds the centre of its own.
void transform_by_center(const PixelImage* input, PixelImage* output,
                         const ImageTransform* transform);
/// Takes each value as a number of events, which fall anywhere in their pixel.
void transform_by_events(const PixelImage* input, PixelImage* output,
                         const ImageTransform* transform);
/// Takes each value as flag bits, which every overlapped pixel gets.
void transform_flag_area(const PixelImage* input, PixelImage* output,
                         const ImageTransform* transform);
/// As by area, then divides by the summed overlap, which levels out the edges. The output gets a
/// weight image, which the caller releases.
void transform_flattened_area(const PixelImage* input, PixelImage* output,
                              const ImageTransform* transform);
/// Means each output pixel over the nearest input pixels around it, weighted by distance.
void transform_by_interalpha(const PixelImage* input, PixelImage* output,
                             const ImageTransform* transform);

/// Takes a transform from the output's grid to the input's, and interpolates there.
void transform_by_interpolate(const PixelImage* input, PixelImage* output,
                              const ImageTransform* transform);

/// What transform_by_area does with one input pixel.
void distribute_value(PixelImage* output, const COMBOXFORM* combo, int column, int row,
                      double value);
/// What transform_flag_area does with one input pixel.
void distribute_flags(PixelImage* output, const COMBOXFORM* combo, int column, int row, long flags);

// --- Sets of integers: red-black trees; a null root is the empty set ---

struct IntNode {
    int colour;  ///< 0 is red
    int value;
    IntNode *left, *right;  ///< smaller values, larger values
    IntNode* parent;
};

IntNode* createNode();
/// Releases the nodes below it too.
void destroyNode(IntNode* node);
int nodeHasValue(const IntNode* root, int value);
/// Adds a value. Returns 0 when the set has it already.
int addValueToNode(IntNode** root, int value);
/// Adds a node and keeps the tree balanced; returns 0, and leaves the node to the caller, when the
/// set has its value already.
int addNodeAndBallance(IntNode** root, IntNode* node);
/// The same without balancing.
int addNode(IntNode** root, IntNode* node);
// The node goes down to the left or right, and the child on the other side takes its place.
void leftRotateNode(IntNode** root, IntNode* node);
void rightRotateNode(IntNode** root, IntNode* node);
/// Write a node, or the whole set, on standard output.
void printNode(const IntNode* node);
void printNodes(const IntNode* root);
}
#pragma GCC visibility pop
