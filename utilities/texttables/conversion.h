#pragma once

#include "fitslayouts.h"

namespace texttables {

/// The whole program for one kind of tables: PROGRAM <ascii filename> <fits type (1 or 2)>. Returns
/// the exit status.
int convertTextTable(int argc, char** argv, const Kind& kind);

}  // namespace texttables
