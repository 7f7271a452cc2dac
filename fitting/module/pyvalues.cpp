/*
 * Turns Python objects into C++ values, and C++ text into Python strings. A null from the
 * interpreter becomes Raised, with Python's own error left in place, while an object of the wrong
 * kind becomes a Failure with a readable message. The functions for whole sequences go through
 * itemsOf and convert item by item, so the first bad item ends the conversion.
 */
#include "pyvalues.h"

#include <climits>

namespace pyzirvo {

Object owned(PyObject* object) {
    if (!object) throw Raised{};
    return Object(object);
}

// A null passes the increment untouched, and owned then throws Raised for it.
Object shared(PyObject* object) {
    Py_XINCREF(object);
    return owned(object);
}

Object toPython(const std::string& text) {
    return owned(
        PyUnicode_DecodeUTF8(text.data(), static_cast<Py_ssize_t>(text.size()), "surrogateescape"));
}

std::string textOf(PyObject* object) {
    if (!PyUnicode_Check(object))
        throw Failure("A text was expected, not an object of type " +
                      std::string(Py_TYPE(object)->tp_name) + ".");
    // The same error handler as in toPython, so that bytes that weren't UTF-8 come back unchanged.
    const Object bytes = owned(PyUnicode_AsEncodedString(object, "utf-8", "surrogateescape"));
    return {PyBytes_AS_STRING(bytes.get()),
            static_cast<std::size_t>(PyBytes_GET_SIZE(bytes.get()))};
}

int integerOf(PyObject* object) {
    // Where long is wider than int, LONG_MAX marks an object of another type, and the range test
    // refuses it just as it refuses 3000000000.
    const long value = PyLong_Check(object) ? PyLong_AsLong(object) : LONG_MAX;
    PyErr_Clear();
    if (value < INT_MIN || value > INT_MAX) throw Failure("A whole number was expected.");
    return static_cast<int>(value);
}

double realOf(PyObject* object) {
    const double value = PyFloat_AsDouble(object);
    // PyFloat_AsDouble returns -1.0 on failure, which is also a valid number, so the error
    // indicator has to decide.
    if (PyErr_Occurred()) {
        PyErr_Clear();
        throw Failure("A number was expected.");
    }
    return value;
}

std::string textAttribute(PyObject* object, const char* name) {
    // Not through owned, because a missing attribute must end in Failure and not in Raised.
    const Object value(PyObject_GetAttrString(object, name));
    PyErr_Clear();
    if (!value || !PyUnicode_Check(value.get()))
        throw Failure("The object has no text \"" + std::string(name) + "\".");
    return textOf(value.get());
}

std::vector<PyObject*> itemsOf(PyObject* sequence) {
    if (!PyList_Check(sequence) && !PyTuple_Check(sequence))
        throw Failure("A list or tuple was expected, not an object of type " +
                      std::string(Py_TYPE(sequence)->tp_name) + ".");
    // These pointers are borrowed and valid only while the sequence keeps its items.
    PyObject** const first = PySequence_Fast_ITEMS(sequence);
    return {first, first + PySequence_Fast_GET_SIZE(sequence)};
}

std::vector<std::string> textsOf(PyObject* sequence) {
    std::vector<std::string> texts;
    for (PyObject* item : itemsOf(sequence)) texts.push_back(textOf(item));
    return texts;
}

std::vector<int> integersOf(PyObject* sequence) {
    std::vector<int> integers;
    for (PyObject* item : itemsOf(sequence)) integers.push_back(integerOf(item));
    return integers;
}

}  // namespace pyzirvo
