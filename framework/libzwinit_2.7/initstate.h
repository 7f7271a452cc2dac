#pragma once

namespace zwinit {

/// Set by zovtaq_init, for zovtaq_close.
extern bool parameterFileIsOpen;

}  // namespace zwinit
