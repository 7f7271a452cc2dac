/// What fills each file.
#pragma once

#include "fitsoutput.h"

/// Columns of neutral hydrogen, 1e18/cm2, in pixels of 2 degrees: layers of gas along the Milky
/// Way, as thick as most lines of sight suggest.
void writeHydrogenMap(FitsOutput& file);
/// The same soft X-ray rate in all pixels of 1 degree.
void writeEvenMap(FitsOutput& file, double rate);

/// Spectra of active nuclei behind a torus of gas.
void writeTorusTemplates(FitsOutput& file);

// An instrument like many CCD cameras.
void writeExampleMatrix(FitsOutput& file);
void writeExampleArea(FitsOutput& file);
void writeExampleBackground(FitsOutput& file);
/// The live pixels of its focal plane.
void writeExampleMap(FitsOutput& file);
