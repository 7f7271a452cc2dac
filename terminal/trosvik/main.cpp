/// Shows a program's parameters: their values and what they are for.

#include <cstdio>
#include <exception>

#include "libvuq_2.9/parameters.h"
#include "vuq.h"

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fprintf(stderr, "Usage: %s program\n", argv[0]);
        return 1;
    }
    // The library expects a program's own arguments, so it gets a list in which the wanted program
    // stands first, ended by a null pointer as in main. Its parameters are then the ones loaded.
    char* program[] = {argv[1], nullptr};
    if (const int status = vuq_trad_init(1, program)) return status;
    for (const vuq::Parameter& parameter : vuq::parameters())
        std::printf("%-16s %s\n%-16s = %s\n", parameter.name.c_str(), parameter.prompt.c_str(), "",
                    parameter.value.c_str());
    vuq_trad_close(0);
}
