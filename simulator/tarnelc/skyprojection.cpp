#include "skyprojection.h"

#include <wcsfix.h>
#include <wcshdr.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <cmath>
#include <cstring>
#include <span>
#include <string>
#include <string_view>

#include "fitscalls/unittexts.h"
#include "simulation/failure.h"

using simulation::Failure;

namespace tarnelc {
namespace {

/// Null for images in J2000, as those are that don't tell.
decltype(atGaltoJ2000)* conversionOf(zwutils::InputFile& file) {
    const auto axis = fitscalls::readKey<std::string>(file.handle, "CTYPE1").value_or("RA");
    if (axis.starts_with("GLON")) return atGaltoJ2000;
    if (axis.find("LON") != axis.npos || axis.find("LAT") != axis.npos || axis.starts_with("DEC"))
        throw Failure(-1, "  ERROR! The image's CTYPE1 must be RA or GLON, not " + axis + ".\n");
    const auto equinox = fitscalls::readKey<double>(file.handle, "EQUINOX");
    // Files of that time call it EPOCH.
    const bool isOld =
        (equinox ? equinox : fitscalls::readKey<double>(file.handle, "EPOCH")) == 1950;
    return isOld ? atB1950toJ2000 : nullptr;
}

/// The library reads 1.5D+02 as 1.5. Texts and remarks stay as they are.
void replaceFortranExponents(char* header, int cards) {
    constexpr int cardSize = 80, valueAt = 10;
    for (char* card = header; card != header + cards * cardSize; card += cardSize) {
        const std::span value(card + valueAt, card + cardSize);
        std::replace(value.begin(), std::ranges::find_first_of(value, std::string_view("'/")), 'D',
                     'E');
    }
}

std::shared_ptr<wcsprm> readCoordinates(zwutils::InputFile& image) {
    char* header = nullptr;
    int keys = 0, rejected = 0, count = 0;
    wcsprm* all = nullptr;
    if (fits_hdr2str(image.handle, 1, nullptr, 0, &header, &keys, &image.status) == 0) {
        replaceFortranExponents(header, keys);
        wcspih(header, keys, WCSHDR_all, 0, &rejected, &count, &all);
    }
    fits_free_memory(header, &image.status);
    const std::shared_ptr<wcsprm> wcs(new wcsprm{}, [](wcsprm* own) {
        wcsfree(own);
        delete own;
    });
    wcs->flag = -1;
    // The header may tell more axes, of a cube that the image was cut from.
    int axes = 2;
    const int error = wcssub(1, all, &axes, nullptr, wcs.get());
    wcsvfree(&count, &all);
    if (error) throw Failure(-1, "  ERROR! Can't read the image's coordinates.\n");
    return wcs;
}

/// The library knows fewer names of units. One that nobody can read counts as degrees, of which
/// reading the grid has warned.
void renameUnits(wcsprm& wcs) {
    for (auto& unit : std::span(wcs.cunit, 2))
        for (const char* name : {"deg", "arcmin", "arcsec", "rad"})
            if (fitscalls::unitFactor(unit, name) == 1) std::strcpy(unit, name);
}

/// Whether it has a projection.
bool prepare(wcsprm& wcs) { return wcsset(&wcs) == 0 && std::isalpha(wcs.cel.prj.code[0]); }

}  // namespace

SkyProjection::SkyProjection(zwutils::InputFile& image)
    : wcs_(readCoordinates(image)), toJ2000_(conversionOf(image)) {
    std::array<int, NWCSFIX> changes{};
    wcsfix(0, nullptr, wcs_.get(), changes.data());
    renameUnits(*wcs_);
    if (!prepare(*wcs_)) {
        const bool isGalactic = toJ2000_ == atGaltoJ2000;
        std::strcpy(wcs_->ctype[0], isGalactic ? "GLON-ARC" : "RA---ARC");
        std::strcpy(wcs_->ctype[1], isGalactic ? "GLAT-ARC" : "DEC--ARC");
        wcs_->flag = 0;
        if (!prepare(*wcs_)) throw Failure(-1, "  ERROR! Can't use the image's coordinates.\n");
    }
    // Maps of the whole sky may go on beyond 180 degrees from their reference, which a third check,
    // 4, would refuse.
    wcsbchk(wcs_.get(), 1 | 2);
}

SkyDirection SkyProjection::directionOf(plane::Vector pixel) const {
    const std::array<double, 2> place{pixel.x, pixel.y};
    std::array<double, 2> projected{}, sky{};
    double phi = 0, theta = 0;
    int status = 0;
    if (wcsp2s(wcs_.get(), 1, 2, place.data(), projected.data(), &phi, &theta, sky.data(), &status))
        return {NAN, NAN};
    SkyDirection direction{sky[wcs_->lng], sky[wcs_->lat]};
    if (toJ2000_) toJ2000_(direction.ra, direction.dec, &direction.ra, &direction.dec);
    return direction;
}

}  // namespace tarnelc
