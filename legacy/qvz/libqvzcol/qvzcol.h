/// What libqvz_6.19 takes from the programs that load it: a search for extensions, and the
/// collimator's response.
///
/// A collimator file holds a table with a row for each energy, at most 10, with the columns
/// - ENERGY: keV
/// - Y, Z: rising grids of the spacecraft coordinates, at most 30 points each
/// - RESPONSE: for each point of the two grids, that of Y running first
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Opens a file on the unit at the first extension whose HDUCLAS1 is one of the classes. Also tells
/// the extensions, their HDUCLAS1, EXTNAME and HDUVERS1, and the name of the one that is open.
/// status is 1 when there is none; then the file is closed.
void mvext_(const int* mode, const char* file, const int* unit, const int* classCount,
            const char* classes, const int* maximum, int* extensions, char* foundClasses,
            char* names, char* versions, char* name, int* status, const int* chatter,
            int fileLength, int classLength, int foundClassLength, int namesLength,
            int versionLength, int nameLength);

/// The response around a box of the coordinates, at the collimator file's energies up to the
/// highest. colid is the unit on which the file is open. Each grid's value stands in the first of
/// its two places, and response runs over energies first. For a single place the grids have the two
/// points around it. The names of the coordinates don't matter. status is 1 outside the table.
void qvzcol1_(const int* colid, const int* chatter, const int* energyRoom, const int* yRoom,
              const int* zRoom, const float* unused1, const int* unused2, const char* energyUnit,
              const char* frame, const float* yMin, const float* yMax, const char* yName,
              const float* zMin, const float* zMax, const char* zName, int* energyCount,
              float* energies, int* yCount, float* yGrid, int* zCount, float* zGrid,
              float* response, float* errors, int* status, int energyUnitLength, int frameLength,
              int yNameLength, int zNameLength);

/// Bilinear interpolation in a table whose first index belongs to x. status is 1 for a place
/// outside it.
void bilint_(const int* chatter, const float* x, const float* y, const int* xRoom, const int* yRoom,
             const int* xCount, const int* yCount, const float* xGrid, const float* yGrid,
             const float* table, const int* unused, float* value, int* status);
}
#pragma GCC visibility pop
