/// What all functions of the module share.
#pragma once

#include <string>
#include <vector>

#include "libzirvo/model.h"
#include "libzirvo/response.h"
#include "libzirvo/spectrum.h"
#include "libzirvo/streams.h"
#include "pyvalues.h"
#include "text/plainlocale.h"

namespace PyQXutils {

// The object that a handle stands for; null, with an Exception set, when it isn't there any more.

zirvo::Model* verifyModelHandle(PyObject* handle);
zirvo::Response* verifyResponseHandle(PyObject* handle);
zirvo::SpectralData* verifySpectrumHandle(PyObject* handle);

/// Appends the texts of the list that is the only argument; false with an Exception set.
bool PyListToQXArgs(PyObject* arguments, std::vector<std::string>& words);

}  // namespace PyQXutils

namespace pyzirvo {

/// Calls a function of the module. What it throws becomes an Exception. Where the script has chosen
/// a locale with decimal commas, CFITSIO would read no keyword with a point.
template <typename Function>
PyObject* call(Function function) {
    const text::PlainLocale plain;
    try {
        return toPython(function()).release();
    } catch (const Raised&) {
    } catch (const std::exception& error) {
        PyErr_Clear();
        const Object text(PyUnicode_DecodeUTF8(
            error.what(), static_cast<Py_ssize_t>(std::char_traits<char>::length(error.what())),
            "surrogateescape"));
        if (text) PyErr_SetObject(PyExc_Exception, text.get());
    }
    return nullptr;
}

/// Throws Failure with the message unless the arguments have the format.
template <typename... Places>
void parse(PyObject* arguments, const char* format, const char* message, Places... places) {
    if (PyArg_ParseTuple(arguments, format, places...)) return;
    PyErr_Clear();
    throw Failure(message);
}

/// Handles are known by an address that no other object ever gets.
Object handleOf(const zirvo::Identity& identity);

// The same as verify..., but they throw Raised.

zirvo::Model& modelOf(PyObject* handle);
zirvo::Response& responseOf(PyObject* handle);
zirvo::SpectralData& spectrumOf(PyObject* handle);

/// The words of a command, behind those that are given.
std::vector<std::string> commandOf(PyObject* arguments, std::vector<std::string> first = {});

/// Throws Failure when the number has none.
zirvo::SpectralData& spectrumAt(unsigned number);

}  // namespace pyzirvo
