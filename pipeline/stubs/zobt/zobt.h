/// The ray-tracing library's functions, which do nothing here, whatever arguments callers pass.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

void zobtgettdf();
void zobtgetatomicdatafile();
void zobtgetreflect();
void zobtsetatomicfiles();
void zobtscattermode();
void zobtgetatomscatfile();
void zobtvolqscatter();
void zobtloadmirror();
void zobtracephoton();
void zobtsetruntimereflect();
void zobtnorvakscatter();
}
#pragma GCC visibility pop
