/*
 * Draws the line that separates parts of the printed reports.
 */
#pragma once

#include "reports/reports.h"
#include "zwio.h"

namespace zqsplitsc {

inline void drawLine(int level) {
    zovtaq_chat(level, "---------------------------------------------------------------------\n");
}

}  // namespace zqsplitsc
