// Shows the help file of its first argument, from the topics of its second one on.
#include "ihf.h"

int main(int, char** argv) { ihf(argv[1], argv[2]); }
