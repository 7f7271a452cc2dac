#pragma once

#include "scratchfolder.h"

/// While it lives, this process reads and writes numbers with a decimal comma, as a program does
/// that takes its user's locale. It needs none that is installed.
class CommaLocale {
public:
    CommaLocale();
    ~CommaLocale();

private:
    ScratchFolder folder_;
};
