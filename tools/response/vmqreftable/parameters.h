#pragma once

#include <string>

namespace vmqreftable {

struct Param {
    std::string m_telescop, m_instrume;
    std::string m_atomicfile, m_atmscafile;
    std::string m_atmsctng;  ///< the scattering table's name; as read, once it is
    std::string m_energyfile, m_anglefile, m_mirrorfile;
    std::string m_outfile, m_outext;
    std::string m_roughmodel, m_roughkey;
    std::string m_validdate, m_validtime, m_desc;
};

/// Reads the parameters, finds the calibration files and adds the extensions that their names lack.
void getPar(Param& param);

}  // namespace vmqreftable
