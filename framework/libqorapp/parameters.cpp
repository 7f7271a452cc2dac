#include "libvuq_2.9/parameters.h"
#include "libqorlog_1.0/report.h"
#include "parameterlist/parameterlist.h"
#include "qorapp.h"

using qorlog::fail;

namespace qorapp {
namespace {

template <typename Value>
Value valueOrFailure(Value (*query)(const std::string&), const std::string& name,
                     std::source_location getter = std::source_location::current()) {
    try {
        return query(name);
    } catch (const vuq::Error& error) {
        fail(reportGetParErr(name, error.status) + ": " + error.what(), getter);
    }
}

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

std::string getParString(const std::string& name) { return valueOrFailure(vuq::queryText, name); }
bool getParBool(std::string name) { return valueOrFailure(vuq::queryBool, name); }
int getParInt(std::string name) { return valueOrFailure(vuq::queryInt, name); }
double getParDouble(std::string name) { return valueOrFailure(vuq::queryDouble, name); }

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

void writeParametersToLog() { parameterlist::logParameterList(); }

}  // namespace qorapp
