/*
 * Gives ray-tracing calls something to link to, with C linkage from the header's declarations.
 */
#include "zobt.h"

void zobtgettdf() {}
void zobtgetatomicdatafile() {}
void zobtgetreflect() {}
void zobtsetatomicfiles() {}
void zobtscattermode() {}
void zobtgetatomscatfile() {}
void zobtvolqscatter() {}
void zobtloadmirror() {}
void zobtracephoton() {}
void zobtsetruntimereflect() {}
void zobtnorvakscatter() {}
