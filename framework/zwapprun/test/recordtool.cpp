// A small tool with an application record.

#include <filesystem>
#include <stdexcept>

#include "libvuq_2.9/parameterqueries.h"
#include "libvuq_2.9/parameters.h"
#include "qorlog.h"
#include "recordrun.h"

namespace {

int count = 0;
double scale = 0, turn = 0;

// A failed query doesn't throw by itself but leaves its name in failedNames(). The loop throws for
// the first name; an empty list lets the run go on.
void getPar() {
    vuq::ParameterQueries queries;
    count = queries.whole("count");
    scale = queries.number("scale");
    turn = queries.angle("turn");
    for (const std::string& name : queries.failedNames())
        throw std::runtime_error("can't use " + name);
}

void doWork() {
    // With chatter 2 this message reaches standard output, the next one only the log.
    qorlog_info(2, "doWork", "%g\n", count * scale + turn);
    qorlog_info(3, "doWork", "detail\n");
    vuq::set("result", count * scale);
    // Makes the later saving of the parameters fail.
    if (count == 9) std::filesystem::remove("recordtool.par");
}

}  // namespace

int main(int argc, char** argv) {
    return zwapprun::runSteps(
        argc, argv, getPar, [] {}, doWork, [] { qorlog_info(3, "finalize", "the end\n"); });
}
