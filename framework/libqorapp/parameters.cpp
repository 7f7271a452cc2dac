#include <cstdlib>
#include <memory>

#include "libqorlog_1.0/report.h"
#include "parameterlist/parameterlist.h"
#include "qorapp.h"
#include "vuq.h"

namespace qorapp {
namespace {

/// What the getter gives, or an empty value when it throws.
template <typename Value, typename Name>
Value valueOrWarning(Value (*getter)(Name), const std::string& name, bool& ok,
                     const std::string& caller) {
    try {
        return getter(name);
    } catch (const std::exception& error) {
        ok = false;
        qorlog::macro_info(2, caller).prefix() << " *** " << error.what() << std::endl;
        return Value();
    }
}

}  // namespace

std::string reportGetParErr(const std::string& name, int status) {
    return "problem getting parameter: " + name + " (VUQ status: " + std::to_string(status) + ")";
}

std::string getParString(const std::string& name) {
    char* text = nullptr;
    const int status = vuq_trad_query_string(name.c_str(), &text);
    const std::unique_ptr<char, decltype(&std::free)> owner(text, &std::free);
    if (status != 0) fail(reportGetParErr(name, status));
    return text;
}

bool getParBool(std::string name) {
    char value = 0;
    if (const int status = vuq_trad_query_bool(name.c_str(), &value))
        fail(reportGetParErr(name, status));
    return value != 0;
}

int getParInt(std::string name) {
    int value = 0;
    if (const int status = vuq_trad_query_int(name.c_str(), &value))
        fail(reportGetParErr(name, status));
    return value;
}

double getParDouble(std::string name) {
    double value = 0;
    if (const int status = vuq_trad_query_double(name.c_str(), &value))
        fail(reportGetParErr(name, status));
    return value;
}

std::string getParString_warn(const std::string& name, bool& ok) {
    return valueOrWarning(getParString, name, ok, "getParString_warn");
}
bool getParBool_warn(const std::string& name, bool& ok) {
    return valueOrWarning(getParBool, name, ok, "getParBool_warn");
}
int getParInt_warn(const std::string& name, bool& ok) {
    return valueOrWarning(getParInt, name, ok, "getParInt_warn");
}
double getParDouble_warn(const std::string& name, bool& ok) {
    return valueOrWarning(getParDouble, name, ok, "getParDouble_warn");
}

void writeParametersToLog() { logParameterList(); }

}  // namespace qorapp
