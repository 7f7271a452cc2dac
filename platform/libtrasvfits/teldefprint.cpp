/*
 * Writes a telescope definition to a stream as text: its systems, then the steps between them,
 * then the optical axis where it is known. Each kind of record has its own overload of print, and
 * the one for a step chooses by the step's type which of them to call. Nothing in the definition
 * is changed.
 */
#include "stepreader.h"
#include "teldef.h"

namespace {

void print(const COORDDEF& system, int number, FILE* stream) {
    std::fprintf(stream, "system %d: %s\n", number, system.name.c_str());
    std::fprintf(stream, "  columns %s, %s\n", system.x_column.c_str(), system.y_column.c_str());
    std::fprintf(stream, "  pixels %d to %d, %d to %d\n", system.first_x, system.last_x,
                 system.first_y, system.last_y);
    std::fprintf(stream, "  centre %.15g, %.15g\n", system.x_center, system.y_center);
    std::fprintf(stream, "  scale %.15g, %.15g %s\n", system.x_scale, system.y_scale,
                 system.unit.c_str());
    // A single segment gets no line. Both numbers are inclusive: first_segment 1 with 4 segments
    // prints 1 to 4.
    if (system.segments > 1)
        std::fprintf(stream, "  segments %d to %d\n", system.first_segment,
                     system.first_segment + system.segments - 1);
}

void print(const TRMULTISEG& multiseg, FILE* stream) {
    std::fprintf(stream, "  window offsets %s, %s\n", multiseg.x_offset_stem.c_str(),
                 multiseg.y_offset_stem.c_str());
    // Rows are numbered from 0, as findMultisegRow counts them, so row 0 shows the defaults.
    for (size_t row = 0; row < multiseg.rows.size(); ++row) {
        std::fprintf(stream, "  row %zu:", row);
        for (size_t i = 0; i < multiseg.properties.size(); ++i)
            std::fprintf(stream, " %s=%d", multiseg.properties[i].name.c_str(),
                         multiseg.rows[row][i]);
        std::fprintf(stream, "\n");
    }
}

void print(const TRSKYATT& skyatt, FILE* stream) {
    std::fprintf(stream, "  focal length %.15g mm, %.15g pixels a radian\n", skyatt.focal_length,
                 skyatt.pixels_per_radian);
    std::fprintf(stream, "  nominal quaternion ");
    printQuat(&skyatt.nominal, stream);
    std::fprintf(stream, "\n");
    printAlign(&skyatt.align, stream);
}

// number is that of the lower system, so systems[number + 1] must exist; it does, as there is one
// step fewer than there are systems.
void print(const TELDEF2& teldef, int number, FILE* stream) {
    const TRSTEP& step = teldef.steps[number];
    const int type = teldef.trtypes[number];
    std::fprintf(stream, "step from %s to %s: %s\n", teldef.systems[number].name.c_str(),
                 teldef.systems[number + 1].name.c_str(), trasvfits::stepTypeName(type));
    // The type tells which of the step's records was filled, and the others hold nothing worth
    // printing. A BASIC step shows just its name and transforms.
    if (type == trRawToDet)
        std::fprintf(stream, "  segment column %s\n", step.rawtodet.segment_column.c_str());
    if (type == trMultiseg) print(step.multiseg, stream);
    if (type == trSkyAtt) print(step.skyatt, stream);
    // One transform for a segment or row, in the direction of the higher system; the inverses are
    // left out.
    for (const XFORM2D& xform : step.xforms) printXform2d(&xform, stream);
}

}  // namespace

void printTelDef2(const TELDEF2* teldef, FILE* stream) {
    std::fprintf(stream, "telescope definition %s: %s %s\n", teldef->filename.c_str(),
                 teldef->mission.c_str(), teldef->instrument.c_str());
    for (size_t i = 0; i < teldef->systems.size(); ++i)
        print(teldef->systems[i], static_cast<int>(i), stream);
    for (size_t i = 0; i < teldef->steps.size(); ++i) print(*teldef, static_cast<int>(i), stream);
    const TRTELESCOPE& telescope = teldef->telescope;
    // An unknown axis has the number -999, which must not be used as an index into systems.
    if (telescope.optcoord_sysnum >= 0)
        std::fprintf(stream, "optical axis at %s %.15g, %.15g, turned by %.15g deg\n",
                     teldef->systems[telescope.optcoord_sysnum].name.c_str(), telescope.x_axis,
                     telescope.y_axis, telescope.rotation);
}
