#pragma once

#include <string>

#include "testing/fitstable.h"

// The tables that the pulse heights of ccdEvents() are corrected with, valid from TIME 0 on. Each
// has a row for every segment and its active read node; the comments tell what all rows do.

/// The video temperature of each CCD, 25 from TIME 1000 to 2000. The time tool takes it for
/// housekeeping by its name.
FitsTable ccdHousekeeping();
/// What even and odd columns gain. At a temperature of 25 pulse heights are divided by 0.99 before
/// that.
FitsTable ccdEvenOdd(double even = 20, double odd = 10);
/// A horizontal transfer leaves 1e-5 of a pulse height behind.
FitsTable ccdChargeTrail();
/// A transfer row by row loses 2e-5 of a pulse height of 1000, and grows with its root. Grades 3 to
/// 5 add 50 to the centre.
FitsTable ccdTransferLoss();
/// No anomalous rows but 100 to 150 of column 100 on CCD 0.
FitsTable ccdAnomalies();
/// 15 and 1 % of the pulse height.
FitsTable ccdSplitThreshold();
/// PI is 2 PHA up to PHA 500, then PHA + 500, then from PHA 1500 on 2000.
FitsTable ccdGain();
/// Grade 0 for the centre alone, 1 with corners, 2 to 5 with the side 2, 4, 5 or 7, 6 with two
/// neighbouring sides, 7 for the rest.
FitsTable ccdGrades();

/// Writes them as hk.fits, evenodd.fits, chargetrail.fits, cti.fits, spth.fits, gain.fits and
/// grades.fits. Files with a table for each data mode hold the same one twice.
void writeCcdCalibration(const std::string& folder);
