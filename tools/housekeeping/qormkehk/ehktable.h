#pragma once

#include "inputs.h"

/// One row of the table, but for the columns of the SAA regions, whose values are in their records.
/// Degrees where a comment doesn't say otherwise.
struct EhkRow {
    double time = 0;                  ///< mission time
    double yyyymmdd = 0, hhmmss = 0;  ///< UTC; whole numbers
    double euler1 = 0, euler2 = 0, euler3 = 0;
    double quat1 = 0, quat2 = 0, quat3 = 0, quat4 = 0;
    double ra = 0, dec = 0, roll = 0;
    double jvd1Ra = 0, jvd1Dec = 0, jvd2Ra = 0, jvd2Dec = 0;
    double qmvRa = 0, qmvDec = 0, zrpRa = 0, zrpDec = 0;
    double deltaRa = 0, deltaDec = 0;  ///< arcmin
    double deltaRoll = 0;
    double distance = 0;  ///< arcmin
    double altitude = 0;  ///< km
    double longitude = 0, latitude = 0;
    double elevation = 0, dayElevation = 0, nightElevation = 0, sunElevation = 0;
    double sinceDayNight = 0, toDayNight = 0;         ///< s
    double cor = 0, cor2 = 0, cor3 = 0, cortime = 0;  ///< GV
    double fieldAngle = 0, fieldPhi = 0, earthAngle = 0, earthPhi = 0;
    double minusZElevation = 0, minusZDayElevation = 0, minusZNightElevation = 0;
};

/// Creates the file with an empty table EHK, whose header is that of the attitude table.
void createOutputFile(const Param& par, const CalibrationFiles& files, qorfits::FilePtr& output);

/// Binds all columns for writing.
void connectRow(qorfits::Router& router, EhkRow& row, SAADataVec& regions);
