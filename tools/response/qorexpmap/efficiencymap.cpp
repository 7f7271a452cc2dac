/*
 * Computes the share of photons detected in each detector pixel as a mean over a spectrum.
 * calcEfficiencyMap reads the spectrum, has findFiles settle the calibration files in par, reads
 * efficiencies and vignetting from them and asks MeanEfficiency for each pixel's value. The files
 * must be settled first, because later steps go by the names in par, where NONE leaves an effect
 * out. Pixels share efficiencies by group, so the mean over energies is worked out once per pair
 * of groups.
 */
#include "efficiencymap.h"

#include <cmath>
#include <map>
#include <optional>

#include "exposuremap/filterwheel.h"
#include "inputs.h"
#include "libqorlog_1.0/report.h"
#include "libvuq_2.9/parameters.h"
#include "parametervalues/calibrationparameter.h"
#include "qorgen.h"
#include "spectrum.h"
#include "text/text.h"

using qorlog::fail;
using qorlog::logInfo;

namespace qorexpmap {
namespace {

using merzoq::Curves, merzoq::Efficiencies;

// How to look up one file. value points to a member of Params, so resolve can read the name asked
// for and store the one found in the same place.
struct CalibrationFile {
    const char* parameter;
    std::string Params::* value;
    const char *fileType, *codeName;
    const char* instrument = nullptr;  // where it isn't the detector's own
};

void resolve(Params& par, const Instrument& instrument, const CalibrationFile& file) {
    par.*file.value = parametervalues::resolveParameter(
        file.parameter, par.*file.value,
        {.fileType = file.fileType,
         .instrument = file.instrument ? file.instrument : instrument.name,
         .codeName = file.codeName});
}

void unset(const char* parameter, std::string& value) {
    // Changes the struct as well as the parameter itself, so that both agree that the file isn't
    // used.
    value = "NONE";
    vuq::set(parameter, value);
}

const exposuremap::Filter& findFilter(const Params& par) {
    const exposuremap::Filter* filter = exposuremap::findFilter(par.m_fwtype_used);
    if (!filter) fail("Bad FWTYPE parameter = " + par.m_fwtype + "; exiting");
    return *filter;
}

void findCalorimeterFiles(Params& par, const KeywordValues& values, const Instrument& instrument) {
    resolve(par, instrument,
            {"obffile", &Params::m_obffile, "optical blocking filter", "TRANSBLOCKING"});
    // Looked up even if fwfile is NONE, so an unknown filter type ends the run in either case. A
    // filter without a codeName needs no file.
    const exposuremap::Filter& filter = findFilter(par);
    if (filter.codeName && !text::isNone(par.m_fwfile))
        resolve(par, instrument, {"fwfile", &Params::m_fwfile, "filter wheel", filter.codeName});
    else
        unset("fwfile", par.m_fwfile);
    // Upper and lower case count alike, so "closed" matches too. For other values gvfile becomes
    // NONE, which readEfficiencies takes to mean that the valve isn't closed.
    if (qorgen::strtoupper(values.m_gatevalv).starts_with("CLOSE"))
        resolve(par, instrument, {"gvfile", &Params::m_gvfile, "gatevalve", "GATEVALVTRANS"});
    else
        unset("gvfile", par.m_gvfile);
}

void findFiles(Params& par, const KeywordValues& values, const Instrument& instrument) {
    const bool isCalorimeter = instrument.isCalorimeter();
    resolve(par, instrument, {"qefile", &Params::m_qefile, "QE", isCalorimeter ? "QE" : "QE_OBL"});
    resolve(par, instrument,
            {"contamifile", &Params::m_contamifile, "contamination",
             isCalorimeter ? "COLUMN_DENSITY" : "COLUMN_TRANS"});
    resolve(par, instrument,
            {"vigfile", &Params::m_vigfile, "vignetting coefficients", "VIGNCOEF", "GEN"});
    if (isCalorimeter) {
        findCalorimeterFiles(par, values, instrument);
        return;
    }
    // These files apply to the calorimeter alone, so names given for another detector are dropped.
    unset("obffile", par.m_obffile);
    unset("fwfile", par.m_fwfile);
    unset("gvfile", par.m_gvfile);
}

std::vector<double> numbersIn(const std::string& parameter) {
    std::vector<double> numbers;
    merzoq::listStringsToDoubles(parameter, numbers);
    return numbers;
}

Efficiencies readEfficiencies(const Params& par, const KeywordValues& values,
                              const Instrument& instrument, const Spectrum& spectrum) {
    // Converting the time needs the contamination file, so it is skipped without one, and also if
    // cols already holds numbers. The start time is then passed as it is.
    const bool needsTime = !text::isNone(par.m_contamifile) && numbersIn(par.m_cols).empty();
    const merzoq::EfficiencyQuery query{
        .time = needsTime ? keywordcheck::convertTime(values.m_tstart, values.m_epoch,
                                                      par.m_contamifile, "COLUMN")
                          : values.m_tstart,
        .qefile = par.m_qefile,
        .contamifile = par.m_contamifile,
        .numdetx = values.m_det_xsiz,
        .numdety = values.m_det_ysiz,
        .energies = spectrum.energies,
        .abund = numbersIn(par.m_abund),
        .cols = numbersIn(par.m_cols),
        .covfac = numbersIn(par.m_covfac)};
    // Without a quantum efficiency the filters, which are part of it, don't count either.
    if (!instrument.isCalorimeter() || text::isNone(par.m_qefile))
        return merzoq::zrpefficiencies(query);
    return merzoq::qmvefficiencies(query, {.obffile = par.m_obffile,
                                           .filter = par.m_fwtype_used,
                                           .fwfile = par.m_fwfile,
                                           .gatevalveclosed = !text::isNone(par.m_gvfile),
                                           .gatevalvefile = par.m_gvfile});
}

/// The efficiency of pixels by their groups and their distance from the optical axis.
class MeanEfficiency {
public:
    // Keeps references to the spectrum and the efficiencies, so both have to outlive it.
    MeanEfficiency(const Spectrum& spectrum, const Efficiencies& efficiencies,
                   const std::optional<Curves>& vignetting)
        : spectrum_(spectrum), efficiencies_(efficiencies) {
        // Without vignetting each energy gets the constant 1, a polynomial with one coefficient,
        // so the other methods need no special case.
        for (const double energy : spectrum.energies)
            polynomials_.push_back(vignetting ? vignetting->at(energy) : std::vector{1.0});
    }

    double at(int qeGroup, int contaminationGroup, double theta) {
        // Without a group for its quantum efficiency a pixel detects nothing, whereas a negative
        // contamination group just leaves out that factor.
        if (qeGroup < 0) return 0;
        // A new pair gets an empty entry that is filled at once, and later pixels of the same pair
        // reuse it. The mean is stored as a single curve at energy 0, hence the 0 in the call that
        // evaluates it.
        const auto [mean, isNew] = means_.try_emplace({qeGroup, contaminationGroup});
        if (isNew) mean->second = {{0}, {meanPolynomial(qeGroup, contaminationGroup)}};
        return merzoq::qorvignetfactor(mean->second, 0, theta);
    }

private:
    /// Vignetting is a polynomial of the angle at each energy, and so is its weighted mean.
    std::vector<double> meanPolynomial(int qeGroup, int contaminationGroup) const {
        // The first energy sets the number of coefficients, so the spectrum can't be empty and the
        // polynomials need equal lengths.
        std::vector<double> mean(polynomials_.front().size());
        for (size_t i = 0; i < polynomials_.size(); ++i) {
            double weight = spectrum_.weights[i] / spectrum_.total;
            weight *= efficiencies_.qe.transmission[i][qeGroup];
            if (contaminationGroup >= 0)
                weight *= efficiencies_.contamination.transmission[i][contaminationGroup];
            // The angle is the same for all energies, so coefficients can be added power by power.
            // Two energies of equal weight with efficiencies of 0.8 and 0.6 count 0.4 and 0.3,
            // which turns {1, -0.02} and {1, -0.04} into {0.7, -0.02}.
            for (size_t power = 0; power < mean.size(); ++power)
                mean[power] += weight * polynomials_[i][power];
        }
        return mean;
    }

    const Spectrum& spectrum_;
    const Efficiencies& efficiencies_;
    std::vector<std::vector<double>> polynomials_;  ///< vignetting at each energy
    std::map<std::pair<int, int>, Curves> means_;
};

/// arcmin per mm
double plateScale(const KeywordValues& values) {
    // The angle that 1 mm spans at the focal length, converted from radians: 10000 mm gives about
    // 0.344.
    const double scale = 3437.0 * std::atan(1 / values.m_focallen);
    logInfo(3) << "Conversion factor, mm to arcmin: " << scale << std::endl;
    logInfo(3) << "Conversion factor, DETX pix to arcmin: " << scale * values.m_det_xscl
               << std::endl;
    logInfo(3) << "Conversion factor, DETY pix to arcmin: " << scale * values.m_det_yscl
               << std::endl;
    return scale;
}

}  // namespace

merzoq::Image<double> calcEfficiencyMap(Params& par, const KeywordValues& values,
                                        const Instrument& instrument) {
    const Spectrum spectrum = readSpectrum(par);
    findFiles(par, values, instrument);
    const Efficiencies efficiencies = readEfficiencies(par, values, instrument, spectrum);
    std::optional<Curves> vignetting;
    if (!text::isNone(par.m_vigfile))
        vignetting = merzoq::readqorvignetfile(par.m_vigfile, instrument.name);

    // Without vignetting the angle has no effect, so 0 will do.
    const double scale = vignetting ? plateScale(values) : 0;
    MeanEfficiency efficiency(spectrum, efficiencies, vignetting);
    merzoq::Image<double> map(values.m_det_xsiz, std::vector<double>(values.m_det_ysiz));
    for (long long x = 0; x < values.m_det_xsiz; ++x)
        for (long long y = 0; y < values.m_det_ysiz; ++y) {
            // The axis position counts pixels from 1 and the map from 0. Offsets are scaled per
            // axis before hypot, as DETX and DETY pixels may differ in size.
            const double fromAxisX = static_cast<double>(x + 1) - values.m_optaxisx;
            const double fromAxisY = static_cast<double>(y + 1) - values.m_optaxisy;
            const double theta =
                scale * std::hypot(fromAxisX * values.m_det_xscl, fromAxisY * values.m_det_yscl);
            map[x][y] = efficiency.at(efficiencies.qe.group[x][y],
                                      efficiencies.contamination.group[x][y], theta);
        }
    return map;
}

}  // namespace qorexpmap
