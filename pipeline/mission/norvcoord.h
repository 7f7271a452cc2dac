/// From the detector to the sky and back. The conventions are in pranzel.h.
///
/// Pixels count in their frame: DET of the detector, FOC of the focal plane, SKY of the image. ecs
/// are right ascension and declination (alpha, delta). An attitude is a set of Euler angles; skyref
/// is right ascension, declination and roll of the image's centre.
///
/// What ends on a plane has status -1 for a direction along it, and -12 for one from behind, which
/// a single step still converts.
#pragma once

#include "norvteldef.h"

#pragma GCC visibility push(default)
extern "C" {

// Pixels and millimetres from the frame's centre.
int norv_det_ch2mm(const teldef_coord_record* teldef, double x, double y, double* xmm, double* ymm);
int norv_foc_ch2mm(const teldef_coord_record* teldef, double x, double y, double* xmm, double* ymm);
int norv_sky_ch2mm(const teldef_coord_record* teldef, double x, double y, double* xmm, double* ymm);
int norv_det_mm2ch(const teldef_coord_record* teldef, double xmm, double ymm, double* x, double* y);
int norv_foc_mm2ch(const teldef_coord_record* teldef, double xmm, double ymm, double* x, double* y);
int norv_sky_mm2ch(const teldef_coord_record* teldef, double xmm, double ymm, double* x, double* y);

int norv_det2foc(const teldef_coord_record* teldef, double detx, double dety, double* focx,
                 double* focy);
int norv_foc2det(const teldef_coord_record* teldef, double focx, double focy, double* detx,
                 double* dety);
int norv_foc2ecs(const teldef_coord_record* teldef, const AtEuler* attitude, double focx,
                 double focy, double* alpha, double* delta);
int norv_ecs2foc(const teldef_coord_record* teldef, const AtEuler* attitude, double alpha,
                 double delta, double* focx, double* focy);
int norv_ecs2sky(const teldef_coord_record* teldef, const double skyref[3], double alpha,
                 double delta, double* x, double* y);
int norv_sky2ecs(const teldef_coord_record* teldef, const double skyref[3], double x, double y,
                 double* alpha, double* delta);

int norv_euler2skyref(const teldef_coord_record* teldef, const AtEuler* attitude, double skyref[3]);
int norv_skyref2euler(const teldef_coord_record* teldef, const double skyref[3], AtEuler* attitude);

// Several steps at once.
int norv_foc2sky(const teldef_coord_record* teldef, const AtEuler* attitude, const double skyref[3],
                 double focx, double focy, double* x, double* y);
int norv_sky2foc(const teldef_coord_record* teldef, const AtEuler* attitude, const double skyref[3],
                 double x, double y, double* focx, double* focy);
int norv_det2sky(const teldef_coord_record* teldef, const AtEuler* attitude, const double skyref[3],
                 double detx, double dety, double* x, double* y);
int norv_sky2det(const teldef_coord_record* teldef, const AtEuler* attitude, const double skyref[3],
                 double x, double y, double* detx, double* dety);
int norv_det2ecs(const teldef_coord_record* teldef, const AtEuler* attitude, double detx,
                 double dety, double* alpha, double* delta);
int norv_ecs2det(const teldef_coord_record* teldef, const AtEuler* attitude, double alpha,
                 double delta, double* detx, double* dety);
/// The pixel of another sensor at the same place of the focal plane.
int norv_det2det(const teldef_coord_record* from, const teldef_coord_record* to, double detx,
                 double dety, double* otherDetx, double* otherDety);

// The mirror's frame: mm from the optical axis, or theta in arcminutes and phi in degrees.
int norv_vmq_pol2rec(const teldef_coord_record* teldef, double theta, double phi, double* x,
                     double* y);
int norv_vmq_rec2pol(const teldef_coord_record* teldef, double x, double y, double* theta,
                     double* phi);
int norv_vmq2det(const teldef_coord_record* teldef, double x, double y, double* detx, double* dety);
int norv_det2vmq(const teldef_coord_record* teldef, double detx, double dety, double* x, double* y);

// Annual aberration, in place: to the apparent direction, and back to the true one. The time and
// its reference are those of an event file.
int norv_cor_aberration(double time, int mjdrefi, double mjdreff, double* alpha, double* delta);
int norv_inv_aberration(double time, int mjdrefi, double mjdreff, double* alpha, double* delta);
}
#pragma GCC visibility pop
