/*
 * Fills a telescope definition from constants, without reading a file. The frames are set up
 * first, because the list of systems and the step from active to detector pixels are derived from
 * them. The sensor's id selects the turn between those two frames. Members that aren't set rely on
 * the zeros of a new Definition.
 */
#include <cstdio>
#include <cstring>

#include "definition.h"
#include "norvids.h"

using namespace pranzel;

namespace {

constexpr double pixelSize = 0.024;

/// Pixels count from `first` in both directions.
teldef_coord_system coordSystem(const char* name, int xsiz, int ysiz, int first, const char* xcol,
                                const char* ycol) {
    teldef_coord_system system{};
    std::strcpy(system.name, name);
    system.xsiz = xsiz;
    system.ysiz = ysiz;
    system.xpix1 = system.ypix1 = first;
    // The middle of the frame, which lies between two pixels for an even size: 1024 pixels give
    // 511.5 when counted from 0 and 512.5 from 1.
    system.xcen = first + (xsiz - 1) / 2.0;
    system.ycen = first + (ysiz - 1) / 2.0;
    system.xscl = system.yscl = pixelSize;
    std::strcpy(system.xcol, xcol);
    std::strcpy(system.ycol, ycol);
    std::strcpy(system.xunit, "mm");
    std::strcpy(system.yunit, "mm");
    return system;
}

/// Two of the four nodes are read out from the far end of their segment.
void setSegments(teldef_coord_mission& m) {
    // With 256 raw columns the segments cover 0 to 255, 511 down to 256, 512 to 767 and 1023 down
    // to 768, so each active column is reached once.
    constexpr double start[] = {0, 511, 512, 1023}, direction[] = {1, -1, 1, -1};
    std::strcpy(m.seg_col, "SEGMENT");
    m.seg_num = 4;
    for (int segment = 0; segment < m.seg_num; ++segment) {
        m.coe_x[segment][0] = start[segment];
        m.coe_x[segment][1] = direction[segment];
        // The other y coefficients stay 0, so y is taken over unchanged.
        m.coe_y[segment][2] = 1;
    }
}

// The result has to be a turn that activeToDetector knows.
constexpr double turnOf(int sensor) {
    if (sensor == NORV_QPW1) return -90;
    return sensor == NORV_QPW2 ? 90 : 180;
}

}  // namespace

void pranzel::buildDefinition(Definition& definition, const char* instrume) {
    std::snprintf(definition.telescop, sizeof definition.telescop, "%s", norv_telescop());
    // The name comes from the caller, so a long one is cut to fit; the strcpy calls copy literals.
    std::snprintf(definition.instrume, sizeof definition.instrume, "%s", instrume);
    std::strcpy(definition.file_keyword, "none");
    std::strcpy(definition.date, "2005-09-22");
    definition.format_version = 2;
    definition.sensor_id = norv_instrume_id(instrume);

    teldef_coord_mission& m = definition.values;
    m.ppu = coordSystem("PPU", 260, 1024, 0, "PPUX", "PPUY");
    m.raw = coordSystem("RAW", 256, 1024, 0, "RAWX", "RAWY");
    m.act = coordSystem("ACT", 1024, 1024, 0, "ACTX", "ACTY");
    m.det = coordSystem("DET", 1024, 1024, 1, "DETX", "DETY");
    m.foc = coordSystem("FOC", 1536, 1536, 1, "FOCX", "FOCY");
    m.sky = coordSystem("SKY", 1536, 1536, 1, "X", "Y");
    // These are copies: a frame changed after this line would differ from its entry in the list.
    definition.systems = {m.ppu, m.raw, m.act, m.det, m.foc, m.sky};
    m.raw_xoff = 2;
    setSegments(m);
    m.actxflip = m.actyflip = m.detxflip = 1;
    m.detyflip = -1;
    // Needs sensor_id, and the next line needs this turn as well as both frames.
    m.det_rotd = turnOf(definition.sensor_id);
    m.act2det = activeToDetector(m.act, m.det, m.det_rotd);
    m.focallen = 4750;
    // Makes the unit matrix, as the other elements are already 0.
    for (int i = 0; i < 3; ++i) m.alignm[i][i] = 1;
    std::strcpy(m.sky_from, "FOC");
    std::strcpy(m.optcoord, "DET");
    // The centre of DET, 1 + 1023 / 2.
    m.optaxisx = m.optaxisy = 512.5;
}
