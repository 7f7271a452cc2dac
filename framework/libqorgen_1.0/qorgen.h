/// Texts, and the settings that start-up takes from the parameter file for the whole process.
#pragma once

#include <string>

#pragma GCC visibility push(default)
namespace qorgen {

std::string strtoupper(std::string text);
/// Whether strtod reads the whole text: blanks may lead but not trail.
bool isNumber(std::string text);

void setClobber(bool on);  ///< existing outputs may be replaced
bool getClobber();
void setBuffer(int rows);  ///< a negative number stands for automatic buffering, -1
int getBuffer();
void setHistory(bool on);  ///< outputs record the parameters that made them
void unsetHistory();
bool getHistory();

}  // namespace qorgen
#pragma GCC visibility pop
