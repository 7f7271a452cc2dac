/// The tables of events and of traces.
#pragma once

#include "jvdwkzevtid/occurrencerow.h"
#include "rows.h"

namespace wkzevtidlib {

// The new files have the keywords of the input's table.
void createEventFile(qorfits::FilePtr input, const std::string& name, qorfits::FilePtr& output);
void createTraceFile(qorfits::FilePtr input, const std::string& name, qorfits::FilePtr& output);

// Both rows repeat what describes the occurrence.
void connectEventColumns(jvdwkzevtid::SFFRowData& occurrence, OutputRowData& event,
                         qorfits::Router& router);
void connectTraceColumns(jvdwkzevtid::SFFRowData& occurrence, ExtraOutputRowData& trace,
                         qorfits::Router& router);

}  // namespace wkzevtidlib
