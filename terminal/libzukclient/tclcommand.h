/// What Tcl commands written in C++ have in common.
#pragma once

#include <tcl.h>

#include <exception>

namespace zukclient {

/// A command's words, its name first.
using Words = Tcl_Obj* const*;

/// The command as Tcl calls it. The text of what it throws becomes Tcl's error.
template <void (*command)(Tcl_Interp*, int, Words)>
int guarded(ClientData, Tcl_Interp* interpreter, int count, Words words) {
    Tcl_ResetResult(interpreter);
    try {
        command(interpreter, count, words);
        return TCL_OK;
    } catch (const std::exception& error) {
        Tcl_SetObjResult(interpreter, Tcl_NewStringObj(error.what(), -1));
        return TCL_ERROR;
    }
}

}  // namespace zukclient
