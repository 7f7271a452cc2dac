#pragma once

#include <string>

#include "engine/photonpath.h"

/// How many photons, or impacts on edges, of the run had what kind of path. Each number is named
/// after its keyword in the photon history.
struct StatResults {
    long m_nrespln = 0, m_nnzrspln = 0, m_nperror = 0;
    // Reflections of those that reached the results plane without an error.
    long m_nzfmrefl = 0, m_ndblrefl = 0, m_n1p1sfrl = 0, m_n1pfonly = 0, m_n1sfonly = 0;
    long m_nmfgt2 = 0, m_n1mbrefl = 0, m_nmgt2brf = 0;
    long m_ncreflzm = 0, m_ncrefl1m = 0, m_ncrefl2m = 0, m_ncrfgt2m = 0;
    long m_nscatter = 0, m_nfrntsct = 0;
    long m_nrpge1tr = 0, m_nmrptran = 0, m_ncrptran = 0;

    long m_nmedge = 0, m_ncedge = 0;
    long m_nge1tran = 0, m_nmirtran = 0, m_ncoltran = 0;
    long m_ntotabsd = 0, m_nabobstr = 0, m_nabsdwll = 0, m_ninrhsng = 0, m_nouthsng = 0;
    long m_nabfrntm = 0, m_nabbackm = 0, m_nabedgem = 0, m_nabpcoll = 0, m_nabedgec = 0;

    long outsideSurfaceTable = 0;  ///< has no keyword
};

/// Whether the photon reached the results plane after one reflection at the front of a primary foil
/// and one at that of a secondary foil: those make up the effective area.
bool accumulatePathStatistics(const engine::PhotonPath& path, StatResults& statistics);

/// The sum of the error flags of a path; 0 is none.
int errorSum(const engine::PhotonPath& path);

/// The first seven events: each is its kind, what the photon met in two digits, and the side.
void buildPathCodeText(const engine::PhotonPath& path, std::string& text);
