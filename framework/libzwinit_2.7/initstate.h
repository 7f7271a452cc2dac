#pragma once

/// Set by zovtaq_init, for zovtaq_close.
extern bool parameterFileIsOpen;
