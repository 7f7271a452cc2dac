/// Numbered keywords that describe a file's data. A free number is taken.
#pragma once

#include "highfits/fitsheader.h"

#pragma GCC visibility push(default)
extern "C" {

/// DSTYPn, DSFORMn and DSVALn; those that already have the name are replaced.
void ManageDSKeywords(FitsHeader* header, const char* name, const char* form, const char* value);
/// MTYPEn and MFORMn.
void ManageDMKeywords(FitsHeader* header, const char* mtype, const char* mform,
                      const char* comment);

/// ATTFLAG of an attitude file as text, "100" without one. Returns 1 for a failure.
int GetAttitudeATTFLAG(const char* attName, char* flagOut);
}
#pragma GCC visibility pop
