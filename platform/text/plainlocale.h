/// Numbers in texts, whatever the locale of the program that calls a library.
#pragma once

#include <locale.h>

namespace text {

/// While it lives, its thread reads and writes numbers as the C locale does, with a decimal point.
class PlainLocale {
public:
    PlainLocale() : old_(::uselocale(plain())) {}
    ~PlainLocale() { ::uselocale(old_); }
    PlainLocale(const PlainLocale&) = delete;
    PlainLocale& operator=(const PlainLocale&) = delete;

private:
    static locale_t plain() {
        static const locale_t locale = ::newlocale(LC_ALL_MASK, "C", nullptr);
        return locale;
    }

    locale_t old_;
};

}  // namespace text
