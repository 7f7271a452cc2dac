// A small tool with an application record.

#include <cstdlib>
#include <filesystem>

#include "qorlog.h"
#include "vuq.h"
#include "zwapprun.h"

namespace {

int doWork() {
    int count = 0;
    double scale = 0;
    if (vuq_trad_query_int("count", &count) || vuq_trad_query_double("scale", &scale)) return 1;
    qorlog_info(2, "doWork", "%g\n", count * scale);
    qorlog_info(3, "doWork", "detail\n");
    vuq_trad_set_double("result", count * scale);
    if (count == 9) std::filesystem::remove("recordtool.par");
    return 0;
}

}  // namespace

int main(int argc, char** argv) {
    AppData record{};
    int status = startUp(argc, argv, "$Name: recordtool_1_0 $", &record);
    if (status == 0) status = doWork();
    if (status != 0) writeParametersToLog();
    return shutDown(&record) != 0 || status != 0;
}
