/*
 * Makes telescope definitions, hands them out and frees them. norv_coord_init fills a Definition
 * from built-in values or from a file, and finishDefinition checks it and derives the matrices and
 * the sine and cosine. The finished record goes both to the caller and into the registry, where
 * norv_coord_teldef finds it until norv_coord_free clears the slot. Failures below norv_coord_init
 * arrive as Failed exceptions and leave it as null with errno.
 */
#include "norvteldef.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <memory>

#include "arithmetic/angles.h"
#include "definition.h"
#include "failure.h"
#include "norvids.h"

using namespace pranzel;

namespace {

/// The definition last read for each sensor, by its number.
constexpr int sensors = NORV_JQT - NORV_QPW0 + 1;
// The slots don't own their records. A second init for a sensor replaces the pointer and leaves
// the earlier record to its caller.
std::array<teldef_coord_record*, sensors> registry{};

// For other sensors "none" is taken as the name of a file.
bool isBuiltIn(const char* telescop, const char* instrume, const char* filename) {
    const bool isOurs = match_name(norv_telescop(), telescop) == 0 || isKnownTelescope(telescop);
    return std::strcmp(filename, "none") == 0 && isOurs &&
           sensorKind(norv_instrume_id(instrume)) == Sensor::qpw;
}

// CCD cameras have no DET_SCAL and leave it 0, so 1 stands in to let them pass.
void requireScales(const Definition& definition) {
    const teldef_coord_mission& m = definition.values;
    const Sensor kind = sensorKind(definition.sensor_id);
    const struct {
        const char* keyword;
        double value;
    } divisors[] = {{"DET_XSCL", m.det.xscl}, {"DET_YSCL", m.det.yscl},
                    {"FOCALLEN", m.focallen}, {"FOC_XSCL", m.foc.xscl},
                    {"FOC_YSCL", m.foc.yscl}, {"SKY_XSCL", m.sky.xscl},
                    {"SKY_YSCL", m.sky.yscl}, {"DET_SCAL", kind == Sensor::qpw ? 1 : m.det_scal}};
    for (const auto& [keyword, value] : divisors)
        if (value == 0)
            fail(-1, "norv_coord: %s=0.0 must be non-zero in '%s'\n", keyword, definition.filename);
}

}  // namespace

Sensor pranzel::sensorKind(int id) {
    if (id >= NORV_QPW0 && id <= NORV_QPW3) return Sensor::qpw;
    if (id == NORV_ZHV) return Sensor::zhv;
    return id == NORV_JQT ? Sensor::jqt : Sensor::other;
}

bool pranzel::isKnownTelescope(const char* name) { return norv_telescop_id(name) >= 0; }

void pranzel::finishDefinition(Definition& definition) {
    requireScales(definition);
    teldef_coord_mission& m = definition.values;
    if (std::strcmp(m.sky_from, "FOC") != 0)
        fail(-1, "norv_coord: SKY_FROM='%s' must be 'FOC' in '%s'\n", m.sky_from,
             definition.filename);
    if (std::strcmp(m.optcoord, "DET") != 0)
        fail(-1, "norv_coord: OPTCOORD='%s' must be 'DET' in '%s'\n", m.optcoord,
             definition.filename);
    std::memcpy(m.alignment.elem, m.alignm, sizeof m.alignm);
    atInvRotMat(&m.alignment, &m.inverse_alignment);
    const double turn = angles::radians(m.foc_rotd);
    m.cos_foc_rotd = std::cos(turn);
    m.sin_foc_rotd = std::sin(turn);
    // Points into the vector's storage, so systems must not grow after this.
    definition.coords = definition.systems.data();
    definition.ncoords = static_cast<int>(definition.systems.size());
}

teldef_coord_record* norv_coord_init(const char* telescop, const char* instrume,
                                     const char* filename) {
    auto definition = std::make_unique<Definition>(filename);
    try {
        if (isBuiltIn(telescop, instrume, filename))
            buildDefinition(*definition, instrume);
        else
            readDefinition(*definition, telescop, instrume);
        finishDefinition(*definition);
    } catch (const Failed& failed) {
        errno = failed.status;
        return nullptr;
    }
    // A definition that failed never gets here: its unique_ptr deletes it, and the slot keeps the
    // earlier record.
    teldef_coord_record*& last = registry[definition->sensor_id - NORV_QPW0];
    return last = definition.release();
}

int norv_coord_free(teldef_coord_record* teldef) {
    if (teldef == nullptr) return -3;
    // Comes before the registry is touched, since the sensor's number is the index.
    if (sensorKind(teldef->sensor_id) == Sensor::other) {
        std::fprintf(stderr, "norv_coord: unknown sensor ID=%d\n", teldef->sensor_id);
        return -4;
    }
    registry[teldef->sensor_id - NORV_QPW0] = nullptr;
    // The cast back lets the members that Definition adds be destroyed too, so the record has to
    // come from norv_coord_init.
    delete static_cast<Definition*>(teldef);
    return 0;
}

teldef_coord_record* norv_coord_teldef(const char* telescop, const char* instrume) {
    const auto matches = [&](const teldef_coord_record* teldef) {
        return teldef != nullptr && match_name(teldef->telescop, telescop) == 0 &&
               match_name(teldef->instrume, instrume) == 0;
    };
    // Where the patterns fit several sensors, the lowest number wins.
    const auto found = std::find_if(registry.begin(), registry.end(), matches);
    return found == registry.end() ? nullptr : *found;
}

int match_name(const char* name, const char* pattern) {
    // "*" counts only as the whole pattern: "QPW*" is compared letter by letter.
    const bool fitsAll = pattern == nullptr || *pattern == '\0' || std::strcmp(pattern, "*") == 0;
    return fitsAll ? 0 : std::strcmp(name, pattern);
}
