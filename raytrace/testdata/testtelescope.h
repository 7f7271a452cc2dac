/// Small X-ray telescopes with all files that describe them.
///
///     TestTelescope telescope({60, 62});
///     telescope.displacement = {0, 0, 0, 3, 0, 0};
///     runProgram("vmqraytrace", folder.path(), writeTelescope(folder.path(), telescope));
#pragma once

#include <array>
#include <string>
#include <vector>

#include "testing/fitstable.h"

/// A row of the MIRROR or the COLLIMATOR table, named as its columns are.
struct TestFoil {
    int layer = 1, assembly = 1, number = 1, sectorNumber = 1;
    double sectorShift = 0, sysTilt = 0, sysTwist = 0;
    int function = 2;
    std::string scatter = "FRONT", freflect = "RefProb01", breflect = "BACK";
    double fstart = 0, fend = 0;
    double topInR = 0, topOutR = 0, botInR = 0, botOutR = 0, topD = 0, botD = 0;
    bool sCross = false, eCross = false;
};

struct TestStructure {
    double rmin, rmax, zmin, zmax;
    double density = 1;
    double startAngle = 0, endAngle = 360;
    int mabsIndex = 1;
};

/// A flat plate across the aperture.
struct TestObstruction {
    double z;
    std::vector<std::array<double, 2>> outline;
};

struct TestTelescope {
    static constexpr double focalLength = 5600, foilLength = 100, thickness = 0.2;

    /// Conical shells whose two mirrors meet, at the focal length and without a gap, at these inner
    /// radii. Photons from the axis that both reflect reach the focal plane there.
    explicit TestTelescope(const std::vector<double>& radii, int segmentCount = 4);
    /// Adds a blade above each primary foil.
    void addBlades();

    int segments;
    std::vector<TestFoil> mirrors, blades;
    std::vector<TestStructure> structures;
    std::vector<TestObstruction> obstructions;
    double innerHousing, outerHousing;
    /// How far all components in all segments lie off in x, y and z (mm), and are turned about
    /// these (arcmin).
    std::array<double, 6> displacement{};
    /// Shifts of the primary's and the secondary's housing in x.
    double primaryShift = 0, secondaryShift = 0;

    std::string material = "Gold";  ///< of the foils; the reflectivity file only has gold
    double density = 10;            ///< g/cm^3
    // Reflectivities at all angles and energies.
    double frontReflectivity = 1, backReflectivity = 0, bladeReflectivity = 0;
    // Those that the reflectivity file has.
    std::vector<double> energies{0.5, 1, 2, 4, 8};       ///< keV
    std::vector<double> angles{0, 0.01, 0.1, 0.5, 1.6};  ///< of the foils' fronts, rad
};

/// The tables of the telescope description file, MIRROR first.
std::vector<FitsTable> descriptionTables(const TestTelescope& telescope);
/// The tables of the reflectivity file.
std::vector<FitsTable> frontTables(const TestTelescope& telescope);
/// The table of one reflectivity by energy and angle.
FitsTable reflectivityTable(const TestTelescope& telescope, const std::string& extension,
                            double reflectivity);

/// A table for each segment, in which every reflection adds up to 4e-4 rad to its angle, evenly.
std::vector<FitsTable> scatteringTables(const TestTelescope& telescope);

/// Writes all files into the folder. Returns the parameters of the ray-trace tool that name them.
std::vector<std::string> writeTelescope(const std::string& folder, const TestTelescope& telescope);
