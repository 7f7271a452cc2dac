/*
 * Turns sources and spectra into comma or blank separated text, and writes such text to disk. The
 * formatting functions build the whole text in memory and touch no file; writeText then puts it at
 * a path. Point source and redshift lists walk the same vector in the same order, so line n of
 * both belongs to the same source.
 */
#include "lists.h"

#include <fstream>

#include "libzwutils_2.7/outputs.h"
#include "simulation/failure.h"

using simulation::formatted;

namespace mirvask {
namespace {

struct SpectrumFields {
    std::string model;
    double column, parameter;
};

// Sources of the first or second model take their spectrum from the parameters, with the Galaxy's
// column added to the model's own; the others carry their own column and parameter. mildTorus
// leaves the switch, so each path returns a value.
SpectrumFields spectrumFields(const Params& par, const PointSource& source) {
    const s_logNS& logNS = par.logNS;
    switch (source.spec_type) {
        case PointSource::firstModel:
            return {logNS.specmod1, logNS.nhmod1 + par.obs.nhgal, logNS.specpar1};
        case PointSource::secondModel:
            return {logNS.specmod2, logNS.nhmod2 + par.obs.nhgal, logNS.specpar2};
        case PointSource::absorbedPowerLaw:
            return {"pow", source.nh, source.spec_par};
        case PointSource::torus:
            return {"torus", source.nh, source.spec_par};
        case PointSource::thickTorus:
            return {"gilli_thick", source.nh, source.spec_par};
        case PointSource::mildTorus:
            break;
    }
    return {"gilli_mild", source.nh, source.spec_par};
}

}  // namespace

std::string pointSourceList(const Params& par, const std::vector<PointSource>& sources) {
    const std::string band = formatted("%f-%f", par.logNS.bandpasslo, par.logNS.bandpasshi);
    std::string text;
    for (const PointSource& source : sources) {
        const SpectrumFields spectrum = spectrumFields(par, source);
        text += formatted("%f, %f, %e, %s, %f, %e, %s, none, 1, 1\n", source.ra, source.dec,
                          spectrum.column, spectrum.model.c_str(), spectrum.parameter,
                          source.flux_par, band.c_str());
    }
    return text;
}

std::string redshiftList(const std::vector<PointSource>& sources) {
    std::string text;
    for (const PointSource& source : sources)
        text += formatted("%f, %e \n", source.zsrc, source.nhsrc);
    return text;
}

// The first ten fields stand as in pointSourceList, with the spectrum's file name in place of
// "none"; column, parameter and flux are 0, and extmod gives the radius in arcmin.
std::string diffuseSourceList(const Params& par) {
    return formatted("%f, %f, %f, user, 0, 0, 0.0-0.0, %s, 1, 1, extmod(flat,0,%f)\n", par.obs.ra,
                     par.obs.dec, 0., par.files.difspec_datfile.c_str(), par.obs.radius);
}

// The grid needs at least as many bin centres as the spectrum has values.
std::string spectrumTable(const s_engrid& grid, const std::vector<double>& spectrum) {
    std::string text;
    // With so many digits that narrow bins stay side by side.
    for (std::size_t bin = 0; bin < spectrum.size(); ++bin)
        text += formatted("%.12e %.12e\n", grid.ebin_mid[bin], spectrum[bin]);
    return text;
}

void writeText(const std::string& path, const std::string& text) {
    zwutils::OutputDraft draft(path);
    std::ofstream file(draft.path(), std::ios::binary);
    file << text;
    // Closing flushes the buffer, so the test below also sees a disk that filled up at the end. On
    // failure the throw comes before finish().
    file.close();
    if (!file) throw simulation::Failure(-1, "Error: can't write " + path + "\n");
    draft.finish();
}

}  // namespace mirvask
