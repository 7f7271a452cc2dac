#include "qorgen.h"

#include <algorithm>
#include <cstdlib>

#include "text/plainlocale.h"
#include "text/text.h"

namespace qorgen {
namespace {

bool clobber = false;
int buffer = -1;
bool history = true;

}  // namespace

std::string strtoupper(std::string text) { return text::upperCase(text); }

bool isNumber(std::string text) {
    const text::PlainLocale plain;
    char* end = nullptr;
    std::strtod(text.c_str(), &end);
    return !text.empty() && end == text.c_str() + text.size();
}

void setClobber(bool on) { clobber = on; }
bool getClobber() { return clobber; }
void setBuffer(int rows) { buffer = std::max(rows, -1); }
int getBuffer() { return buffer; }
void setHistory(bool on) { history = on; }
void unsetHistory() { history = false; }
bool getHistory() { return history; }

}  // namespace qorgen
