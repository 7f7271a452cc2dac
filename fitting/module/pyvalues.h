/// Values of the interpreter from C++ ones, and back.
#pragma once

#define PY_SSIZE_T_CLEAN
#include <Python.h>

#include <memory>
#include <stdexcept>
#include <string>
#include <type_traits>
#include <vector>

namespace pyzirvo {

struct Release {
    void operator()(PyObject* object) const { Py_DECREF(object); }
};
/// Owns a reference.
using Object = std::unique_ptr<PyObject, Release>;

/// Says that the interpreter's error is already set.
struct Raised {};
/// Becomes an Exception with this text.
struct Failure : std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// Throws Raised for a null, which the interpreter gives after an error.
Object owned(PyObject* object);
Object shared(PyObject* object);  ///< with a new reference

template <typename Number, typename = std::enable_if_t<std::is_arithmetic_v<Number>>>
Object toPython(Number value) {
    if constexpr (std::is_same_v<Number, bool>)
        return shared(value ? Py_True : Py_False);
    else if constexpr (std::is_floating_point_v<Number>)
        return owned(PyFloat_FromDouble(value));
    else
        return owned(PyLong_FromLongLong(static_cast<long long>(value)));
}
/// Bytes that aren't UTF-8 become surrogates, as in the names of files.
Object toPython(const std::string& text);
inline Object toPython(const char* text) { return toPython(std::string(text)); }
inline Object toPython(Object object) { return object; }

/// A tuple of unlike values.
template <typename... Values>
Object record(Values&&... values) {
    Object tuple = owned(PyTuple_New(sizeof...(Values)));
    Py_ssize_t place = 0;
    (PyTuple_SET_ITEM(tuple.get(), place++, toPython(std::forward<Values>(values)).release()), ...);
    return tuple;
}

template <typename Range>
Object tupleOf(const Range& values) {
    Object tuple = owned(PyTuple_New(static_cast<Py_ssize_t>(std::size(values))));
    Py_ssize_t place = 0;
    for (const auto& value : values)
        PyTuple_SET_ITEM(tuple.get(), place++, toPython(value).release());
    return tuple;
}

template <typename Range>
Object listOf(const Range& values) {
    Object list = owned(PyList_New(static_cast<Py_ssize_t>(std::size(values))));
    Py_ssize_t place = 0;
    for (const auto& value : values)
        PyList_SET_ITEM(list.get(), place++, toPython(value).release());
    return list;
}

// These throw Failure, which tells what was expected, for other objects.

std::string textOf(PyObject* object);
int integerOf(PyObject* object);
double realOf(PyObject* object);
std::string textAttribute(PyObject* object, const char* name);
/// The items of a list or tuple.
std::vector<PyObject*> itemsOf(PyObject* sequence);
std::vector<std::string> textsOf(PyObject* sequence);
std::vector<int> integersOf(PyObject* sequence);

}  // namespace pyzirvo
