/*
 * Checks that finishing a run puts each output in place that it can, and reports a failure only by
 * an exception that names the lost file.
 */
#include "run.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "testing/scratchfolder.h"

// The folder of one output vanishes before it takes its place.
TEST(Run, OneLostOutputDoesntCostTheOthers) {
    const ScratchFolder folder;
    std::filesystem::create_directory(folder / "lost");
    ::Run run;
    run.param.m_outpsffile = folder / "lost/psf.fits";
    run.param.m_outeafile = folder / "ea.fits";
    createOutput(run.param.m_outpsffile, &run.psfFile);
    createOutput(run.param.m_outeafile, &run.eaFile);
    std::filesystem::remove_all(folder / "lost");
    // The exception may not leave finalize before the other output has been handled.
    EXPECT_THAT([&] { finalize(run); },
                testing::ThrowsMessage<std::runtime_error>(testing::HasSubstr("psf.fits")));
    EXPECT_TRUE(std::filesystem::exists(run.param.m_outeafile));
}
