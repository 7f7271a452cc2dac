/// How telescope definitions come about. Faults are told and thrown as in failure.h.
#pragma once

#include <string>
#include <vector>

#include "norvteldef.h"

namespace pranzel {

enum class Sensor { qpw, zhv, jqt, other };
Sensor sensorKind(int id);

/// The record with what its pointers lead to.
struct Definition : teldef_coord_record {
    std::string name;
    std::vector<teldef_coord_system> systems;
    teldef_coord_mission values{};

    explicit Definition(const char* path) : teldef_coord_record{}, name(path) {
        filename = name.data();
        mission = &values;
    }
    Definition(const Definition&) = delete;
};

/// Whether the system's definitions are for this telescope, by any of its names.
bool isKnownTelescope(const char* name);

/// Fills in all but what finishDefinition adds.
void readDefinition(Definition& definition, const char* telescop, const char* instrume);
void buildDefinition(Definition& definition, const char* instrume);

/// From the whole turn between both, in degrees; both frames have sides of the same length.
teldef_act2det activeToDetector(const teldef_coord_system& act, const teldef_coord_system& det,
                                double turn);

/// Checks what all sensors need and derives the alignment.
void finishDefinition(Definition& definition);

}  // namespace pranzel
