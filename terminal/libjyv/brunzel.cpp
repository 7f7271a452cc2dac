/*
 * Sets the caller's unit to 0 before lunlst_ gets it.
 */
#include "jyv.h"

void brunzel_(int* unit) {
    *unit = 0;
    lunlst_(unit);
}
