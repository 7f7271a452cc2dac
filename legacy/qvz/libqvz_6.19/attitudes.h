/// The spacecraft's attitude, and what the collimator lets through of a source.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// Quaternions have their scalar part last and needn't have unit length. A matrix's rows are the
// spacecraft's axes in the celestial frame. Vectors and matrices are in single precision.

void qvzamat_(const float* quaternion, float* matrix);
/// To the spacecraft's frame (direction 1) or from it (-1); others leave the result alone.
void qvztoirf_(const float* matrix, const float* vector, float* result, const int* direction);
/// Right ascensions and then declinations of the three axes, in degrees.
void qvzpnt_rd_(const float* matrix, float* pointing);
void qvzpnt_xyz_(const float* matrix, float* copy);

/// The angle in degrees between the attitudes at both ends of a spread around a mean one.
void ck_quats_(const float* mean, const double* spread, float* angle);

// These divide a light curve by the collimator's response to a source. Quaternion j has its parts
// at j, 250000 + j and so on. The first coordinate is along the spacecraft's Y axis, the second
// along Z; outside their limits there is no response. -100 is no intensity; what can't be corrected
// becomes -99. colid is that of qvzcol1_. status is 0, 1 or what that one returned.

/// One attitude for all rows. A source outside the limits is an error.
void onequat_(const int* colid, const float* source, const float* quaternions, const float* yMin,
              const float* yMax, const char* yName, const float* zMin, const float* zMax,
              const char* zName, const int* rowCount, const double* start, const double* stop,
              const double* times, const float* rates, float* newRates, const float* errors,
              float* newErrors, float* response, const int* chatter, int* status, int yNameLength,
              int zNameLength);
/// An attitude for each row, between those before and behind it.
void manyquat1_(const int* colid, const float* source, const float* yMin, const float* yMax,
                const char* yName, const float* zMin, const float* zMax, const char* zName,
                const int* quaternionCount, const double* quaternionTimes, const float* quaternions,
                const int* rowCount, const double* start, const double* stop, const double* times,
                const float* rates, const float* errors, float* newRates, float* newErrors,
                float* responses, const int* chatter, int* status, int yNameLength,
                int zNameLength);
/// For each bin the mean of the attitudes later than its start, up to its end.
void manyquat2_(const int* colid, const float* source, const float* yMin, const float* yMax,
                const char* yName, const float* zMin, const float* zMax, const char* zName,
                const int* quaternionCount, const double* quaternionTimes, const float* quaternions,
                const int* rowCount, const double* binSize, const double* start, const double* stop,
                const double* times, const float* rates, const float* errors, float* newRates,
                float* newErrors, float* responses, const int* chatter, int* status,
                int yNameLength, int zNameLength);

// These read attitudes from the first file of a list: TIME and ACSESTQ1 to ACSESTQ4 of its first
// extension. Problems are reported; status is 2 then.

/// The mean direction of a source in the spacecraft's frame while a spectrum was taken, and a
/// warning when it moved by more than the nominal jitter, in arcseconds.
void rd_quatrns_(const int* intervalCount, const double* starts, const double* stops,
                 const void* unused, const char* files, const float* source, const float* jitter,
                 float* direction, const int* chatter, int* status, int filesLength);
/// The attitudes of a light curve, whose times are cut to those of the file: their mean alone where
/// the jitter allows it. sampling is their distance in seconds.
void rd_quatrns2_(double* start, double* stop, const void* unused, const char* files,
                  const float* jitter, double* times, float* quaternions, int* count,
                  double* sampling, const int* chatter, int* status, int filesLength);

/// Reads a day of a table with the Earth's and Sun's positions and the time scales' difference;
/// lengths are light seconds. status is 2 for a day that the table doesn't have.
void qvzreadeph_(const int* unit, const int* day, const double* fraction, double* earth,
                 double* sun, double* timeDifference, double* velocity, int* status);
/// When the light that a spacecraft sees passes the solar system's barycentre. Angles are radians;
/// the position is the one from the Earth's centre, in metres.
void qvzbarycen_(const int* unit, const void* unused, const double* ra, const double* dec,
                 const int* day, const double* fraction, const double* spacecraft, int* newDay,
                 double* newFraction, int* status);
}
#pragma GCC visibility pop
