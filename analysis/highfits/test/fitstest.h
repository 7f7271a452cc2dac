/*
 * Gives FITS tests a scratch folder, a tool name for their messages, and a chat setting that goes
 * to -1 afterwards.
 */
#pragma once

#include <gmock/gmock.h>

#include "highfits/fitsfiles.h"
#include "highfits/fitsheader.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"
#include "zwio.h"
#include "zwutils.h"

/// A folder for files, and messages that appear.
struct FitsTest : testing::Test {
    FitsTest() {
        set_toolname("task");
        zovtaq_chatpar = 4;
    }
    ~FitsTest() override { zovtaq_chatpar = -1; }

    const ScratchFolder folder;
};
