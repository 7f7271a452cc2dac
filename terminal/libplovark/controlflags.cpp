/*
 * Copies the program's integer flags into the global Tcl array JLVCTRLFLAG, where scripts can read
 * them as "0" or "1". A table ties names of array elements to places in four shared blocks, and
 * plov_set_control_ walks it, sending each value through cset_plov_ctrl. The copy runs one way and
 * shows the blocks as they were at that moment, so it must be made again after flags change. The
 * interpreter must exist before that. The plot window's settings take another path: they go
 * straight into shared variables, without Tcl.
 */
#include "cfaces/cfaces.h"
#include "plovark.h"
#include "selectioncore.h"

namespace {

// valueOf uses these as indices, so their order must match its array of blocks.
enum Block { data, products, filters, general };

constexpr struct {
    const char* name;
    Block block;
    // Counts from 1 and must lie within the size that plovark.h gives the block.
    int element;
} flags[] = {
    {"READ", data, 1},          {"SPEC", products, 1},       {"CURV", products, 2},
    {"IMAGE", products, 5},     {"CLEANI", products, 7},     {"CLEAN", products, 6},
    {"DIRTY", products, 15},    {"FFCURV", products, 8},     {"HKCURV", products, 3},
    {"SELCT", products, 4},     {"HKSEL", filters, 8},       {"FFTFL", filters, 7},
    {"MERGED", data, 2},        {"USEHK", data, 15},         {"HKREAD", data, 13},
    {"MANYHK", data, 14},       {"MERGHK", data, 16},        {"EXPAND", data, 18},
    {"MANY", data, 3},          {"MADE", data, 4},           {"LOADED", data, 9},
    {"SHOWOC", general, 2},     {"WORK", data, 5},           {"WRKGTI", data, 8},
    {"WORKHK", data, 17},       {"FILTER", filters, 1},      {"REGION", filters, 2},
    {"ASCTFL", filters, 3},     {"XWNTFL", filters, 6},      {"XPHTFL", filters, 9},
    {"XPHSAV", general, 3},     {"FITTFL", filters, 4},      {"DETFL", filters, 5},
    {"BININ", data, 10},        {"BINOUT", data, 11},        {"EVTSAV", general, 4},
    {"CLNSAV", general, 5},     {"WTMAPB", products, 9},     {"ECHO", general, 1},
    {"TORDER", data, 12},       {"UNBIN", data, 19},         {"USEJQM", products, 16},
    {"FAST", products, 13},     {"FAINT", products, 14},     {"VIMAGE", products, 19},
    {"VSPEC", products, 20},    {"VREGION", filters, 10},    {"VPHACUT", filters, 11},
    {"VKZHCLEAN", filters, 12}, {"INTENS", filters, 13},     {"HAVEMKF", filters, 14},
    {"SMOOTH", products, 17},   {"SAVSMOOTH", products, 18},
};

// SPEC, element 1 of products, reads plov_log_prod_[0].
int valueOf(Block block, int element) {
    const int* const blocks[] = {plov_log_data_, plov_log_prod_, plov_log_filt_, plov_log_gen_};
    return blocks[block][element - 1];
}

}  // namespace

void set_plov_tarray(const char* array, const char* element, const char* value) {
    // The flag reaches the global array even while a Tcl procedure is running.
    Tcl_SetVar2(jlv_interp, array, element, value, TCL_GLOBAL_ONLY);
}
void cset_plov_ctrl(const char* name, int flag) {
    // Any value but 0 becomes "1", also a negative one.
    set_plov_tarray("JLVCTRLFLAG", name, flag ? "1" : "0");
}
void set_plov_ctrl_(const char* name, const int* flag, int length) {
    cset_plov_ctrl(cfaces::fromPadded(name, length).c_str(), *flag);
}

void plov_set_control_() {
    // For scripts that test how flags are read.
    cset_plov_ctrl("mytestf", 0);
    cset_plov_ctrl("mytestt", 1);
    cset_plov_ctrl("mytestu", 0);
    for (const auto& [name, block, element] : flags) cset_plov_ctrl(name, valueOf(block, element));
}

void xset_qlorpwin_(const char* window, const char* background, const int* viewer, int windowLength,
                    int backgroundLength) {
    // Both fields are padded with blanks and have no terminating zero, so readers need their
    // sizes.
    cfaces::toPadded(cfaces::fromPadded(window, windowLength), plov_qlrp_.name,
                     sizeof plov_qlrp_.name);
    cfaces::toPadded(cfaces::fromPadded(background, backgroundLength), plov_qlrp_.background,
                     sizeof plov_qlrp_.background);
    plov_qj_ = *viewer;
}
