#include <cstdlib>
#include <functional>
#include <iostream>
#include <vector>

#include "libvuq_2.9/parameters.h"
#include "libzwutils_2.7/outputs.h"
#include "parameterlist/parameterlist.h"
#include "qmb.h"
#include "qorapp.h"
#include "qorfits.h"
#include "qorgen.h"
#include "qorlog.h"
#include "text/text.h"
#include "vuq.h"
#include "zwutils.h"

namespace qorapp {
namespace {

/// A standard parameter that can't be used as it is, and the value that takes its place in this
/// run.
struct Repair {
    std::string name, value, message;
};
using Repairer = std::function<void(const Repair&)>;

void carryOut(const Repair& repair) {
    qorlog::macro_info(3, "startUp").prefix() << " *** " << repair.message << std::endl;
    vuq_trad_set_string(repair.name.c_str(), repair.value.c_str());
}

int readChatter(const Repairer& repair) {
    int chatter = 0;
    switch (vuq_trad_query_int("chatter", &chatter)) {
        case VUQ_OK:
            return chatter;
        case VUQ_BELOW_MINIMUM:
            repair({"chatter", "0", "Chatter too small; resetting to minimum value of 0"});
            return 0;
        case VUQ_ABOVE_MAXIMUM:
            repair({"chatter", "3", "Chatter too large; resetting to maximum value of 3"});
            return 3;
        default:
            repair({"chatter", "3", "Invalid chatter value; resetting to maximum value of 3"});
            return 3;
    }
}

std::string readLogFile(const Repairer& repair) {
    try {
        const std::string name = vuq::queryText("logfile");
        if (!text::trimmed(name).empty()) return name;
    } catch (const vuq::Error& error) {
        vuq::reportError(error);
    }
    repair({"logfile", "!DEFAULT",
            "VUQ error reading logfile parameter; setting logfile to !DEFAULT"});
    return "!DEFAULT";
}

bool readSwitch(const std::string& name, bool fallback, const Repairer& repair) {
    char on = 0;
    if (vuq_trad_query_bool(name.c_str(), &on) == 0) return on != 0;
    repair({name, fallback ? "yes" : "no",
            "VUQ error reading " + name + " parameter; setting " + name + " to " +
                (fallback ? "true" : "false")});
    return fallback;
}

int readBuffer(const Repairer& repair) {
    int rows = -1;
    const int status = vuq_trad_query_int("buffer", &rows);
    if (status == 0 && rows >= -1) return rows;
    repair({"buffer", "-1",
            std::string(status ? "VUQ error reading buffer parameter; setting"
                               : "buffer parameter set smaller than -1; resetting") +
                " buffer to -1 (automatic buffering)"});
    return -1;
}

// The parameter library's texts end their lines themselves.
void vuq_out_redirect(const char* message) { qorlog::macro_out("vuq_out_redirect") << message; }
void vuq_err_redirect(const char* message) {
    qorlog::macro_info(3, "vuq_err_redirect") << " *** " << message;
}
void vuq_warn_redirect(int level, const char* message) {
    qorlog::macro_warn(level, "").prefix() << zwutils::withFinalNames(message);
}

std::string toolVersion(std::string tag) {
    if (tag.find("Name$") != tag.npos) return "";  // a keyword that was never filled in
    if (tag.ends_with("$")) tag.pop_back();
    const std::string keyword = "$Name: ";
    if (const size_t start = tag.find(keyword); start != tag.npos) tag.erase(start, keyword.size());
    return tag;
}

void setToolName(const std::string& program, const std::string& tag) {
    set_toolname(program.substr(program.rfind('/') + 1).c_str());
    set_toolversion(toolVersion(tag).c_str());
}

/// The settings that apply to files.
void readFileSettings() {
    const bool clobber = readSwitch("clobber", false, carryOut);
    const int buffer = readBuffer(carryOut);
    const bool history = readSwitch("history", true, carryOut);
    qorgen::setClobber(clobber);
    qorgen::setBuffer(buffer);
    qorgen::setHistory(history);
    qorfits::setClobber(clobber);
    qorfits::setBuffer(buffer);
    qorfits::setHistory(history);
}

}  // namespace

int startUp(int argc, char** argv, const std::string& tag) {
    if (const int status = vuq_trad_init(argc, argv)) {
        std::cerr << "startUp: vuq_trad_init returned non-0 status" << std::endl;
        return status;
    }
    if (std::getenv("ZOVTAQNOQUERY")) QMBOverrideQueryMode(QMBNoQuery);
    set_history(1);
    zwutils::startRun();

    std::vector<Repair> repairs;  // reported once there is a log
    const Repairer holdBack = [&](const Repair& repair) { repairs.push_back(repair); };
    const int chatter = readChatter(holdBack);
    const std::string logFile = readLogFile(holdBack);
    const bool debug = readSwitch("debug", false, holdBack);
    try {
        parameterlist::checkLogFile(logFile);
        qorlog::setup(argv[0], logFile, chatter, debug);
    } catch (const std::exception& error) {
        std::cerr << "startUp: " << error.what() << std::endl;
        return 1;
    }
    vuq_msg_set_out_handler(vuq_out_redirect);
    vuq_msg_set_err_handler(vuq_err_redirect);
    vuq_msg_set_warn_handler(vuq_warn_redirect);
    for (const Repair& repair : repairs) carryOut(repair);

    readFileSettings();
    setToolName(argv[0], tag);
    return 0;
}

int shutDown() {
    zwutils::endRun();  // unless runTool has done it
    const int status = vuq_trad_close(1);
    qorlog::shutdown();
    return status;
}

}  // namespace qorapp
