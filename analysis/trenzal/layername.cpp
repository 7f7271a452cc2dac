/*
 * Defines the constant highfits::layerName from a text and two numbers.
 */
#include "highfits/layername.h"

const highfits::LayerName highfits::layerName{"highfits/highfits", 1641, 2273};
