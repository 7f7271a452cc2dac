/*
 * Helpers that build images from nested vectors and read them back, with a smart pointer that
 * hands each image to destroyImage().
 */
#pragma once

#include <memory>
#include <vector>

#include "korbimo.h"

using ImagePointer = std::unique_ptr<PixelImage, decltype(&destroyImage)>;
using Rows = std::vector<std::vector<double>>;

// Needs at least one row, and no row shorter than the first, whose length sets the width. A NaN in
// rows makes a null pixel.
inline ImagePointer makeImage(const Rows& rows, int dataType = DOUBLE_IMG) {
    const int width = static_cast<int>(rows[0].size()), height = static_cast<int>(rows.size());
    ImagePointer image(allocateImage(width, height, dataType), destroyImage);
    for (int row = 0; row < height; ++row)
        for (int column = 0; column < width; ++column)
            setImagePixel(image.get(), column, row, rows[row][column]);
    return image;
}

inline ImagePointer blankImage(long width, long height) {
    return {allocateImage(width, height, DOUBLE_IMG), destroyImage};
}

/// Row after row; NaN for null.
inline std::vector<double> pixels(const ImagePointer& image) {
    // The pixel at (column, row) ends up at index row * width + column.
    std::vector<double> values;
    for (int row = 0; row < image->height; ++row)
        for (int column = 0; column < image->width; ++column)
            values.push_back(getImagePixel(image.get(), column, row));
    return values;
}
