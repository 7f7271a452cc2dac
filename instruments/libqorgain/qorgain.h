/// Fits how far a calibration feature has moved in groups of events.
///
/// A mesh is a row of evenly spaced bin centres in the unit of the events' pulse heights: channels,
/// or eV. Shifts, widths and radii are in the same unit. What can't be computed is NaN.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "callines.h"
#include "outputcolumns/outputcolumns.h"
#include "qorfits.h"

#pragma GCC visibility push(default)
namespace qorgain {

struct EventData {
    double time = 0;  ///< s
    char timeNull = 0;
    int splitValue = 0;  ///< what groups are made by, such as the pixel
    double energy = 0;   ///< pulse height, in the unit of the mesh
    char energyNull = 0;
};

/// The expected profile of a feature on a mesh.
struct CalProfile {
    int count = 0;
    std::vector<double> mesh;
    std::vector<double> amplitude;  ///< expected share of the events in each bin; the sum is 1
    std::vector<double> energy;     ///< eV of each mesh point, also where mesh is in channels
    double average = 0, variance = 0;
    double referenceOffset = 0;  ///< average + referenceOffset is the feature's reference position
    callines::CalLines lines;

    /// The profile with one Gaussian, between the mesh points and beyond them.
    struct Fine {
        int margin = 0;  ///< bins beyond each end of the mesh
        int perBin = 0;  ///< values a bin; 0 when there are none yet
        std::vector<double> values;
    };
    std::vector<Fine> logarithms;  ///< for a row of widths, each built by the first fit near it
};

class GroupFit;

struct FitResults {
    FitResults();
    ~FitResults();

    int eventCount = 0, splitValue = 0;
    double shift, width, scale;  ///< width: sigma of the Gaussian in the fitted profile
    double background, slope;    ///< counts a bin at the middle of the mesh; their rise per unit
    double chiSquare;            ///< reduced, with the model as variance
    double averageUnbinned, averageBinned, averageFitted;
    int pointCount = 0;
    std::vector<double> mesh, spectrum, fittedProfile;  ///< NaN behind the fitted mesh's end
    double fittedRatio, averageRatio;                   ///< to the reference position
    double groupTime, elapsedTime, exposure;            ///< s; the caller sets the exposure
    double shiftSigmaLikelihood, shiftSigmaChiSquare;
    std::vector<double> shifts, shiftLikelihood, shiftChiSquare;
    double widthSigmaLikelihood, widthSigmaChiSquare;
    std::vector<double> widths, widthLikelihood, widthChiSquare;

    std::unique_ptr<GroupFit> fit;  ///< the latest fit, for the uncertainties
};

enum Background { noBackground = 0, constantBackground = 1, slopingBackground = 2 };

/// Gives the arrays their sizes, which they keep for the whole run.
void initializeFitResults(const double* mesh, int pointCount, int shiftTrials, int widthTrials,
                          FitResults& results);

/// The feature's Lorentzians, each with the area of its component, convolved with a Gaussian of
/// sigma. scale is eV per mesh unit. rangeGiven says that the mesh's ends were chosen by hand, so
/// that the profile's average on it needn't be the feature's: with a mesh in eV (scale 1) the
/// reference offset then leads to the feature's reference energy, otherwise it is 0.
void constructCalibrationProfile(const double* mesh, int count, double scale,
                                 const callines::CalLines& lines, bool rangeGiven, double sigma,
                                 CalProfile& profile);

/// eV per mesh unit at the feature, also after the mesh was converted to channels.
double energyPerMeshUnit(const CalProfile& profile);

void calcAverageAndVariance(const double* x, const double* weights, int count, double& average,
                            double& variance);

/// A radius (eV) around the reference energy that holds the feature: the distance of its farthest
/// component and factor times the broadening.
double computeAverageWindowRadius(const callines::CalLines& lines, double broadening,
                                  double factor);

void resetUncertainties(FitResults& results);

/// Fits the first eventCount events by maximum likelihood: counts are Poisson numbers around
/// scale × shifted profile + background. status 0 is success; otherwise there are too few events on
/// the mesh, no line above the background or no likeliest shift within ±maxShift, and the fitted
/// values are NaN. Averages, times and the spectrum are there in either case.
///
/// The averages are taken within averageRadius around themselves. Shifts are scanned in steps of
/// shiftStep and the best refined to shiftTolerance. With fitWidth the Gaussian's width, at least
/// minWidth and at most maxWidthChange from its start (sigma, at least startWidth), is found
/// likewise, in turn with the shift, until -2 ln L changes by less than convergence or maxCycles
/// are over.
void fitEvents(const std::vector<EventData>& events, int eventCount, CalProfile& profile,
               double sigma, bool fitWidth, int background, double averageRadius, double startWidth,
               int maxCycles, double convergence, double shiftStep, double maxShift,
               double shiftTolerance, double widthStep, double minWidth, double maxWidthChange,
               double widthTolerance, FitResults& results, int& status);

// Uncertainties of the latest successful fit, whose profile must still be there: the shift's first,
// then the width's. The trial values are evenly spaced around the fitted one and reach factor times
// as far as ln L needs to fall by 0.5, which is searched from firstStep on. At each stand ln L less
// its best and the reduced chi-square, scale and background refitted. False, and nothing changes,
// when ln L doesn't fall or the fitted width is at a limit, where it needn't be the likeliest. The
// sigmas are then the distances from the best value at which ln L has fallen by 0.5 or the
// unreduced chi-square has risen by 1.
bool constructShiftArray(FitResults& results, double firstStep, double factor);
void computeLikelihoodShift(FitResults& results);
void computeChi2ShiftUncertainty(FitResults& results);
bool constructWidthArray(FitResults& results, double firstStep, double factor);
void computeLikelihoodWidth(FitResults& results);
void computeChi2WidthUncertainty(FitResults& results);

// --- The drift table, as both gain tools write it ---

/// TIME to EXPOSURE; an empty splitColumn leaves that one out. NEVENT follows, as wide as the
/// tool's groups need.
std::vector<outputcolumns::OutputColumn> groupColumns(const std::string& splitColumn,
                                                      const std::string& splitFormat,
                                                      const std::string& splitDescription);
/// SPECTRUM and FITPROF.
std::vector<outputcolumns::OutputColumn> spectrumColumns(int pointCount);
/// The four sigmas and, with functions, the trial values behind them.
std::vector<outputcolumns::OutputColumn> uncertaintyColumns(bool functions, int shiftTrials,
                                                            int widthTrials);

/// Binds all these columns for writing. A NaN is a null there.
void connectResults(qorfits::Router& row, const std::string& splitColumn, bool uncertainties,
                    bool functions, FitResults& results);

/// Creates the output of the instrument-neutral gain tool: Grid_profile (ENERGY, AMPLITUDE) and,
/// unless gridProfile, Drift_energy; no rows.
void createGainOutput(const std::string& outfile, const std::string& splitColumn,
                      const std::string& telescope, const std::string& instrument,
                      const std::string& detector, bool gridProfile, const std::string& line,
                      double low, double high, double binWidth, const std::string& energyColumn,
                      int pointCount, bool uncertainties, bool functions, int shiftTrials,
                      int widthTrials, qorfits::FilePtr& file);

}  // namespace qorgain
#pragma GCC visibility pop
