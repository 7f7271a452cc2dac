/// The coordinate library: transforms between pixel grids, rotations, pointings and alignments.
///
/// The record that a function works with comes first, then its results, then its inputs. A result
/// may be one of the inputs. Functions without a status can't fail. What allocate... returns is
/// released with the destroy... of its kind, which accept null pointers.
#pragma once

#include "comboxform.h"
#include "detsky.h"
#include "pointing.h"
#include "projection.h"
#include "rotation.h"
#include "xform2d.h"
