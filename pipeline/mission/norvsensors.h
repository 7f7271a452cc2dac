/// From each sensor's own coordinates to its DET frame, where norvcoord.h goes on. The conventions
/// are in pranzel.h.
///
/// Status -4 stands for a definition of another kind of sensor and -6 for a value outside its
/// range, both with a message.
#pragma once

#include "norvteldef.h"

#pragma GCC visibility push(default)
extern "C" {

// --- CCD cameras ---

int qpw_ppu2raw(const teldef_coord_record* teldef, int ppux, int ppuy, int* rawx, int* rawy);
int qpw_raw2ppu(const teldef_coord_record* teldef, int rawx, int rawy, int* ppux, int* ppuy);

// Of the lines, window option 0 reads all, 1 a quarter, 2 an eighth and 3 a sixteenth, from line
// winst on. Status -7 for an unknown segment, -8 for an unknown option.
int qpw_raw2act(const teldef_coord_record* teldef, int segment, int rawx, int rawy, int winopt,
                int winst, int* actx, int* acty);
int qpw_act2raw(const teldef_coord_record* teldef, int actx, int acty, int winopt, int winst,
                int* segment, int* rawx, int* rawy);

int qpw_act2det(const teldef_coord_record* teldef, int actx, int acty, int* detx, int* dety);
int qpw_det2act(const teldef_coord_record* teldef, int detx, int dety, int* actx, int* acty);

// --- Microcalorimeter ---

/// Corner 1 to 4 of a pixel; other values stand for its centre.
int zhv_pixel2det(const teldef_coord_record* teldef, int pixel, int corner, double* detx,
                  double* dety);
/// Pixel -1, with status 0, for a place beside all pixels.
int zhv_det2pixel(const teldef_coord_record* teldef, double detx, double dety, int* pixel);

// --- Hard X-ray detector: 64 PIN and 16 GSO units ---

int jqt_pin2det(const teldef_coord_record* teldef, int unit, double* detx, double* dety);
int jqt_gso2det(const teldef_coord_record* teldef, int unit, double* detx, double* dety);

// A direction as the unit sees it: theta in arcminutes and phi in degrees.
int jqt_pin_ecs2pol(const teldef_coord_record* teldef, const AtEuler* attitude, int unit,
                    double alpha, double delta, double* theta, double* phi);
int jqt_gso_ecs2pol(const teldef_coord_record* teldef, const AtEuler* attitude, int unit,
                    double alpha, double delta, double* theta, double* phi);
int jqt_pin_pol2ecs(const teldef_coord_record* teldef, const AtEuler* attitude, int unit,
                    double theta, double phi, double* alpha, double* delta);
int jqt_gso_pol2ecs(const teldef_coord_record* teldef, const AtEuler* attitude, int unit,
                    double theta, double phi, double* alpha, double* delta);
}
#pragma GCC visibility pop
