#pragma once

#include <set>
#include <sstream>

#include "modelmap.h"

/// A file that can't be opened. Creating it tells the message.
class WrappersError {
public:
    explicit WrappersError(const std::string& message);
};

/// Also writes, for each C++ function, one with a plain C interface, and single- and
/// double-precision ones for Fortran callers.
class MapAndWrappers : public ModelMap {
public:
    using ModelMap::ModelMap;

    /// To be called before the model file is processed. Throws WrappersError without the template.
    void beginWrappers();
    /// Throws WrappersError, or std::runtime_error when a file can't be written to its end.
    void writeWrapperFiles();

protected:
    void addWrappers(const std::string& linkName, const std::string& functionType,
                     int parameterCount) override;

private:
    void copyCodeTemplate();

    std::ostringstream m_wrapperHeader;
    std::ostringstream m_wrapperCode;
    std::set<std::string> m_wrapped;  // several models may share a function
};
