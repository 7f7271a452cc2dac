#pragma once

#include <string>

namespace qorexpmap {

/// The tool's parameters, by their names.
struct Params {
    std::string m_ehkfile, m_gtifile, m_instrume, m_badimgfile, m_pixgtifile, m_outfile;
    std::string m_outmaptype;
    double m_delta = 0;  ///< arcmin
    long long m_numphi = 0;
    std::string m_stopsys, m_instmap;
    std::string m_qefile, m_contamifile, m_vigfile, m_obffile, m_fwfile, m_gvfile;
    bool m_maskcalsrc = false;
    std::string m_fwtype;
    std::string m_fwtype_used;  ///< the calorimeter's filter, which may come from the events
    std::string m_specmode, m_specform, m_specfile, m_energy, m_evperchan;
    std::string m_abund, m_cols, m_covfac;
};

Params getPar();

}  // namespace qorexpmap
