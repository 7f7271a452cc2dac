/*
 * Supplies silent chat output and turns fatal codes into exceptions.
 */
#include <stdexcept>

#include "toolservices.h"

int zovtaq_chatpar = 0;
int zovtaq_chat(int, const char*, ...) { return 0; }
void att_fatal(int code) { throw std::runtime_error("att_fatal " + std::to_string(code)); }
