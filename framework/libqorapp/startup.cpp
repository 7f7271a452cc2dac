#include <cstdlib>
#include <functional>
#include <iostream>
#include <vector>

#include "parameterlist.h"
#include "qmb.h"
#include "qorapp.h"
#include "qorfits.h"
#include "qorgen.h"
#include "qorlog.h"
#include "vuq.h"
#include "zwutils.h"

namespace qorapp {
namespace {

/// Takes the news that a standard parameter was repaired.
using Reporter = std::function<void(const std::string&)>;

void report(const std::string& text) {
    qorlog::macro_info(3, "startUp").prefix() << " *** " << text << std::endl;
}

int readChatter(const Reporter& repaired) {
    int chatter = 0;
    switch (vuq_trad_query_int("chatter", &chatter)) {
        case VUQ_OK:
            return chatter;
        case VUQ_BELOW_MINIMUM:
            repaired("Chatter too small; resetting to minimum value of 0");
            return 0;
        case VUQ_ABOVE_MAXIMUM:
            repaired("Chatter too large; resetting to maximum value of 3");
            return 3;
        default:
            repaired("Invalid chatter value; resetting to maximum value of 3");
            return 3;
    }
}

std::string readLogFile(const Reporter& repaired) {
    char* text = nullptr;
    const int status = vuq_trad_query_string("logfile", &text);
    const std::string name = status == 0 && text ? text : "";
    std::free(text);
    if (!name.empty()) return name;
    repaired("VUQ error reading logfile parameter; setting logfile to !DEFAULT");
    return "!DEFAULT";
}

bool readSwitch(const std::string& name, bool fallback, const Reporter& repaired) {
    char on = 0;
    if (vuq_trad_query_bool(name.c_str(), &on) == 0) return on != 0;
    repaired("VUQ error reading " + name + " parameter; setting " + name + " to " +
             (fallback ? "true" : "false"));
    return fallback;
}

int readBuffer(const Reporter& repaired) {
    int rows = -1;
    if (vuq_trad_query_int("buffer", &rows) != 0) {
        repaired("VUQ error reading buffer parameter; setting buffer to -1 (automatic buffering)");
        return -1;
    }
    if (rows >= -1) return rows;
    repaired("buffer parameter set smaller than -1; resetting buffer to -1 (automatic buffering)");
    return -1;
}

// The parameter library's texts end their lines themselves.
void vuq_out_redirect(const char* message) { qorlog::macro_out("vuq_out_redirect") << message; }
void vuq_err_redirect(const char* message) {
    qorlog::macro_info(3, "vuq_err_redirect") << " *** " << message;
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
    const bool clobber = readSwitch("clobber", false, report);
    const int buffer = readBuffer(report);
    const bool history = readSwitch("history", true, report);
    qorgen::setClobber(clobber);
    qorgen::setBuffer(buffer);
    qorgen::setHistory(history);
    qorfits::setClobber(clobber);
    qorfits::setBuffer(buffer);
    qorfits::setHistory(history);
}

/// Saves a value that was repaired. What the command line says for this run only, such as
/// clobber=yes, must not become the default of later runs.
void saveSetting(const char* name, const std::string& value) {
    if (currentValue(name) != value) vuq_trad_set_string(name, value.c_str());
}

void saveSettings(int chatter, const std::string& logFile, bool debug) {
    const auto yesOrNo = [](bool on) { return on ? "yes" : "no"; };
    saveSetting("chatter", std::to_string(chatter));
    saveSetting("logfile", logFile);
    saveSetting("debug", yesOrNo(debug));
    saveSetting("clobber", yesOrNo(qorgen::getClobber()));
    saveSetting("buffer", std::to_string(qorgen::getBuffer()));
    saveSetting("history", yesOrNo(qorgen::getHistory()));
}

}  // namespace

int startUp(int argc, char** argv, const std::string& tag) {
    if (const int status = vuq_trad_init(argc, argv)) {
        std::cerr << "startUp: vuq_trad_init returned non-0 status" << std::endl;
        return status;
    }
    if (std::getenv("ZOVTAQNOQUERY")) QMBOverrideQueryMode(QMBNoQuery);
    set_history(1);

    std::vector<std::string> repairs;
    const Reporter holdBack = [&](const std::string& text) { repairs.push_back(text); };
    const int chatter = readChatter(holdBack);
    const std::string logFile = readLogFile(holdBack);
    const bool debug = readSwitch("debug", false, holdBack);
    if (const int status = qorlog_setup(argv[0], logFile.c_str(), chatter, debug)) return status;
    for (const std::string& text : repairs) report(text);
    vuq_msg_set_out_handler(vuq_out_redirect);
    vuq_msg_set_err_handler(vuq_err_redirect);

    readFileSettings();
    saveSettings(chatter, logFile, debug);
    setToolName(argv[0], tag);
    return 0;
}

int shutDown() {
    const int status = vuq_trad_close(1);
    qorlog::shutdown();
    return status;
}

}  // namespace qorapp
