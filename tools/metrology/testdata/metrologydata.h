#pragma once

#include <string>
#include <vector>

#include "testing/fitstable.h"
#include "testing/testevents.h"

/// What a camera saw, by column; the other columns hold a good row with the spot at rest.
FitsTable cameraStream(int unit, const std::vector<EventValues>& rows);

/// Events of an imager unit from 100 to 110 s, in the middle of ACT where nothing else is said.
FitsTable imagerEvents(int unit, const std::vector<EventValues>& events);

/// Writes jvd1.teldef and jvd2.teldef, whose RAW pixels count from 1 here, vonk1.teldef and
/// vonk2.teldef.
void writeMetrologyDefinitions(const std::string& folder);
