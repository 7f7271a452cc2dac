/*
 * Runs one help request from a clean error flag, browsing only if the file could be read, and
 * cleans up either way.
 */
#include "ihf.h"

#include "cfaces/cfaces.h"
#include "helpparts.h"

void ihf(const char* helpFile, const char* topics) {
    ihf_error = false;
    ihf_init();
    if (ihf_rd_help_file(helpFile)) ihf_be_helpful(topics);
    ihf_cleanup();
}

void f_ihf_(const char* helpFile, const char* topics, int helpFileLength, int topicsLength) {
    ihf(cfaces::fromPadded(helpFile, helpFileLength).c_str(),
        cfaces::fromPadded(topics, topicsLength).c_str());
}
