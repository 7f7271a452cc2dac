/*
 * Defines the constant that names the highfits layer, with two numbers.
 */
#include "highfits/layername.h"

const highfits::LayerName highfits::layerName{"highfits/zq_highfits", 1591, 2223};
