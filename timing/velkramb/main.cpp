/// Makes a light curve from event lists or binned time series.

#include "tumvel.h"
#include "zwinit.h"

namespace {

int run() {
    timing_task task{};
    task.name = "velkramb";
    task.version = "1.00";
    task.kind = "lc";
    task.read_newbin = task.want_output = task.read_gapfill = 1;
    task.max_newbins = 512;
    timing_params params{};
    timing_frame frame{};
    int status = 0;
    qyinit(&task, &status);
    qygetparams(&task, &params, &status);
    qysetupfrm(&task, &params, &frame, &status);
    // A nonzero status from an earlier call or from the last interval ends the loop, and a frame
    // with a count of zero skips it.
    for (; status == 0 && frame.current < frame.count; ++frame.current)
        qygetintv(&task, &params, &frame, &status);
    qywroutf(&task, &params, &frame, &status);
    // No failure returns early, so this is reached whatever the status.
    qyrelease(&params, &frame);
    return status;
}

}  // namespace

int main(int argc, char** argv) {
    int status = zovtaq_init(argc, argv);
    if (status == 0) status = run();
    // Called after a failed start too; what it returns becomes the exit code.
    return zovtaq_close(status);
}
