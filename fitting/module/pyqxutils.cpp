/*
 * Translates between Python handles and engine objects. A handle is a capsule with an identity
 * address, which is compared with those of the live objects and never followed, so a handle to a
 * deleted object is recognised. The verify functions report a miss by setting an Exception and
 * returning null; their counterparts in pyzirvo throw Raised instead, for use inside call.
 */
#include "pyqxutils.h"

using namespace zirvo;

namespace {

void raise(const char* message) { PyErr_SetString(PyExc_Exception, message); }

/// The address that a handle holds; null for other objects.
const void* addressIn(PyObject* handle) {
    // The validity test comes first because PyCapsule_GetPointer would set an error of its own for
    // an object that isn't a capsule.
    return PyCapsule_IsValid(handle, nullptr) ? PyCapsule_GetPointer(handle, nullptr) : nullptr;
}

template <typename Objects>
auto find(const Objects& objects, PyObject* handle, const char* message) {
    const void* address = addressIn(handle);
    for (const auto& object : objects)
        if (object->identity.address() == address) return &*object;
    raise(message);
    // Gives a null pointer of the same type as the return above. decltype doesn't evaluate its
    // operand, so this also holds for an empty container.
    return decltype(&*objects[0]){};
}

}  // namespace

Model* PyQXutils::verifyModelHandle(PyObject* handle) {
    return find(QXContainer::models->all(), handle,
                "Error: Python Model object reference no longer corresponds to\n"
                "          an actual ZIRVO model.");
}

Response* PyQXutils::verifyResponseHandle(PyObject* handle) {
    return find(QXContainer::datasets->responses(), handle,
                "Error: Python Response object reference no longer corresponds to\n"
                "          an actual ZIRVO response.");
}

SpectralData* PyQXutils::verifySpectrumHandle(PyObject* handle) {
    return find(QXContainer::datasets->all(), handle, "Error: Unable to locate Spectrum object.");
}

bool PyQXutils::PyListToQXArgs(PyObject* arguments, std::vector<std::string>& words) {
    PyObject* list = nullptr;
    try {
        if (PyArg_ParseTuple(arguments, "O", &list)) {
            // The whole list is converted before words is touched, so a bad element leaves words
            // as it was.
            const std::vector<std::string> texts = pyzirvo::textsOf(list);
            words.insert(words.end(), texts.begin(), texts.end());
            return true;
        }
    } catch (const pyzirvo::Failure&) {
    } catch (const pyzirvo::Raised&) {
    }
    PyErr_Clear();
    raise("Programmer Error: converting Python list to Zirvo args.");
    return false;
}

namespace pyzirvo {
namespace {

template <typename T>
T& verified(T* object) {
    // Raised carries no message: the Exception is already set, and call leaves it in place.
    if (!object) throw Raised{};
    return *object;
}

}  // namespace

Object handleOf(const Identity& identity) {
    // The capsule has no name, which addressIn relies on, and no destructor, so dropping a handle
    // never deletes the engine's object.
    return owned(PyCapsule_New(identity.address(), nullptr, nullptr));
}

Model& modelOf(PyObject* handle) { return verified(PyQXutils::verifyModelHandle(handle)); }

Response& responseOf(PyObject* handle) { return verified(PyQXutils::verifyResponseHandle(handle)); }

SpectralData& spectrumOf(PyObject* handle) {
    return verified(PyQXutils::verifySpectrumHandle(handle));
}

std::vector<std::string> commandOf(PyObject* arguments, std::vector<std::string> first) {
    // The given words stay in front and the script's words are appended to this function's own
    // copy.
    if (!PyQXutils::PyListToQXArgs(arguments, first)) throw Raised{};
    return first;
}

SpectralData& spectrumAt(unsigned number) {
    SpectralData* spectrum = QXContainer::datasets->lookup(number);
    if (!spectrum)
        throw Failure("Error: Spectrum index number is out of range: " + std::to_string(number));
    return *spectrum;
}

}  // namespace pyzirvo
