#include "commalocale.h"

#include <clocale>
#include <cstdlib>
#include <stdexcept>

#include "program.h"

CommaLocale::CommaLocale() {
    writeText(folder_ / "numbers",
              "LC_NUMERIC\ndecimal_point \",\"\nthousands_sep \"\"\ngrouping -1\nEND LC_NUMERIC\n");
    writeText(folder_ / "characters", "CHARMAP\n<U0000>..<U007F> /x00 ASCII\nEND CHARMAP\n");
    // It warns, and so fails, as there is nothing but numbers; what counts is that they are read.
    runProgram("/usr/bin/localedef", folder_.path(),
               {"-c", "-i", "./numbers", "-f", "./characters", "./comma"});
    setenv("LOCPATH", folder_.path().c_str(), 1);
    if (!std::setlocale(LC_NUMERIC, "comma"))
        throw std::runtime_error("There is no locale with a decimal comma");
}

CommaLocale::~CommaLocale() {
    std::setlocale(LC_NUMERIC, "C");
    unsetenv("LOCPATH");
}
