// A tool of the older kind, small enough to see its start and end.
#include "tessvar.h"
#include "zwinit.h"
#include "zwio.h"

namespace {

int run() {
    if (const int status = setjmp(*att_fatal_jump_buffer())) return status;
    const double number = read_double_param("number");
    write_double_param("half", number / 2);
    zovtaq_chat(1, "Half of %g is %g\n", number, number / 2);
    return read_int_param("status");
}

}  // namespace

int main(int argc, char** argv) {
    int status = zovtaq_init(argc, argv);
    if (status == 0) status = run();
    return zovtaq_close(status);
}
