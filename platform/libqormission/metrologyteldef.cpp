/*
 * Reads the place of a metrology camera or an imager unit from the primary header of a telescope
 * definition file and writes it out as text. Both constructors call readPlace first, for the
 * keywords that the two kinds share, then read their own; the output operators do the same with
 * writePlace. The unit number comes from the caller, not from the file.
 */
#include "metrologyteldef.h"

#include <ostream>

#include "libqorfits_1.0/openfile.h"

namespace {
/// Reads the keywords that cameras and imager units share.
template <typename Definition>
void readPlace(qorfits::FilePtr file, Definition& definition) {
    // HDU 1 is the primary one. The constructors read their further keywords without moving again,
    // so they rely on this and must call readPlace first.
    qorfits::move(file, 1);
    definition.telescope = qorfits::getKeyValStr(file, "TELESCOP");
    definition.instrument = qorfits::getKeyValStr(file, "INSTRUME");
    definition.x_pos = qorfits::getKeyValDbl(file, "X_POS");
    definition.y_pos = qorfits::getKeyValDbl(file, "Y_POS");
    definition.z_pos = qorfits::getKeyValDbl(file, "Z_POS");
    definition.rot_angle = qorfits::getKeyValDbl(file, "ROT_ANGL");
}

// Needs the same member names in both structs, unit included. It ends its last line, so what the
// operators add begins on a new one.
template <typename Definition>
void writePlace(std::ostream& stream, const Definition& definition) {
    stream << "  telescope: " << definition.telescope << "\n  instrument: " << definition.instrument
           << "\n  unit: " << definition.unit << "\n  x_pos: " << definition.x_pos
           << "\n  y_pos: " << definition.y_pos << "\n  z_pos: " << definition.z_pos
           << "\n  rot_angle: " << definition.rot_angle << '\n';
}
}  // namespace

namespace qormission::teldef {

VONKTelDef::VONKTelDef(const std::string& fileName, int unitNumber) : unit(unitNumber) {
    const qorfits::OpenFile file(fileName);
    readPlace(file, *this);
    x_sign = qorfits::getKeyValLLong(file, "X_SIGN");
    y_sign = qorfits::getKeyValLLong(file, "Y_SIGN");
    pix_size = qorfits::getKeyValDbl(file, "PIX_SIZE");
    x_cen = qorfits::getKeyValDbl(file, "X_CEN");
    y_cen = qorfits::getKeyValDbl(file, "Y_CEN");
}

JVDTelDef::JVDTelDef(const std::string& fileName, int unitNumber) : unit(unitNumber) {
    const qorfits::OpenFile file(fileName);
    readPlace(file, *this);
    x_size = qorfits::getKeyValDbl(file, "X_SIZE");
    y_size = qorfits::getKeyValDbl(file, "Y_SIZE");
}

std::ostream& operator<<(std::ostream& stream, const VONKTelDef& definition) {
    writePlace(stream, definition);
    return stream << "  x_sign: " << definition.x_sign << "\n  y_sign: " << definition.y_sign
                  << "\n  pix_size: " << definition.pix_size << "\n  x_cen: " << definition.x_cen
                  << "\n  y_cen: " << definition.y_cen << '\n';
}

std::ostream& operator<<(std::ostream& stream, const JVDTelDef& definition) {
    writePlace(stream, definition);
    return stream << "  x_size: " << definition.x_size << "\n  y_size: " << definition.y_size
                  << '\n';
}

}  // namespace qormission::teldef
