/*
 * Runs a model component written in Python on behalf of the engine. For a call, argumentsFor
 * builds the argument tuple, the script fills the flux and error lists in place, sizeMessage
 * checks their lengths, and copyList brings the numbers into the engine's arrays. The lengths are
 * tested after the script returns, since it can lengthen or shorten the lists. If a step fails
 * with Raised or Failure, the flux becomes NaN and the reason goes to tcerr, but errors outside
 * Python's Exception class are passed on.
 */
#include "qxcall.h"

#include <limits>

#include "libzirvo/streams.h"

using namespace pyzirvo;

// Positional parameters count, also those with defaults, but not *args or keyword-only ones: def
// f(e, p, flux, err=None) gives 4. A bound method or another callable object gives -1.
int parameterCount(PyObject* function) {
    if (!PyFunction_Check(function)) return -1;
    const Object count =
        owned(PyObject_GetAttrString(PyFunction_GET_CODE(function), "co_argcount"));
    return integerOf(count.get());
}

QXCall<PyObject>::QXCall(PyObject* function) : function_(shared(function)) {}

QXCall<PyObject>::~QXCall() {
    // At the end of the process the interpreter is gone before the engine.
    if (!Py_IsInitialized()) static_cast<void>(function_.release());
}

namespace {

constexpr const char* callMessage =
    "***Error: Cannot perform model calculation in user-defined Python model.";

/// Takes the interpreter's error away, which nobody else would ask for.
std::string takeError() {
    PyObject *type = nullptr, *value = nullptr, *trace = nullptr;
    PyErr_Fetch(&type, &value, &trace);
    // Normalizing makes value an instance of its exception class and may exchange the pointers, so
    // ownership is taken only afterwards.
    PyErr_NormalizeException(&type, &value, &trace);
    const Object ownedType(type), ownedValue(value), ownedTrace(trace);
    // Calling str() on the exception can fail too. That error is cleared, and the class name then
    // stands alone.
    const Object text(value ? PyObject_Str(value) : nullptr);
    PyErr_Clear();
    const std::string name = value ? Py_TYPE(value)->tp_name : "";
    return text ? name + ": " + textOf(text.get()) : name;
}

void copyList(PyObject* list, RealArray& values) {
    values.resize(PyList_GET_SIZE(list));
    for (std::size_t i = 0; i < values.size(); ++i)
        values[i] = realOf(PyList_GET_ITEM(list, static_cast<Py_ssize_t>(i)));
}

/// The arguments of a call, and the lists among them.
struct Arguments {
    // Owns what flux and errors point to; both are borrowed from it and valid only as long as it
    // lives.
    Object tuple;
    PyObject *flux = nullptr, *errors = nullptr;
};

Arguments argumentsFor(int count, const RealArray& energies, const RealArray& params,
                       const RealArray& flux, int spectrumNumber) {
    Arguments arguments{owned(PyTuple_New(count))};
    // PyTuple_SET_ITEM takes over the reference, so value has to release it. The pointer returned
    // is borrowed.
    const auto set = [&](int place, Object value) {
        PyTuple_SET_ITEM(arguments.tuple.get(), place, value.release());
        return PyTuple_GET_ITEM(arguments.tuple.get(), place);
    };
    set(0, tupleOf(energies));
    set(1, tupleOf(params));
    // A list, unlike the tuples of energies and parameters, because the script has to change it.
    arguments.flux = set(2, listOf(flux));
    // May stay empty if the script has no errors to give, which sizeMessage accepts.
    if (count > 3) arguments.errors = set(3, owned(PyList_New(0)));
    if (count > 4) set(4, toPython(spectrumNumber));
    return arguments;
}

/// What is wrong with the lists' sizes; null if nothing is.
const char* sizeMessage(const Arguments& arguments, Py_ssize_t bins) {
    const Py_ssize_t errors = arguments.errors ? PyList_GET_SIZE(arguments.errors) : 0;
    if (errors != 0 && errors != bins)
        return "***Error: User-defined Python model fills fluxError array to wrong size.";
    if (PyList_GET_SIZE(arguments.flux) != bins)
        return "***Error: User-defined Python model did not fill flux array to proper size.";
    return nullptr;
}

}  // namespace

void QXCall<PyObject>::operator()(const RealArray& energies, const RealArray& params,
                                  int spectrumNumber, RealArray& flux, RealArray& fluxErrors,
                                  const std::string&) const {
    // The energies are the edges of the bins, so 101 energies make 100 bins.
    const std::size_t bins = energies.size() - 1;
    if (flux.size() != 0 && flux.size() != bins)
        throw RedAlert("Programmer Error: Improper sized flux array passed to PyZirvo");
    // The script may replace this component while it is called.
    const Object function = shared(function_.get());
    std::string message;
    try {
        // An empty flux goes to the script as zeros, one for each bin. The script works on a copy,
        // and its results reach flux only through copyList.
        const Arguments arguments =
            argumentsFor(parameterCount(function.get()), energies, params,
                         flux.size() == 0 ? RealArray(bins) : flux, spectrumNumber);
        // Errors from an earlier call would otherwise remain when the script takes no list for
        // them.
        fluxErrors.resize(0);
        // The script's return value isn't read; owned is needed here to turn an exception into
        // Raised.
        const Object result = owned(PyObject_CallObject(function.get(), arguments.tuple.get()));
        if (const char* wrongSize = sizeMessage(arguments, static_cast<Py_ssize_t>(bins))) {
            message = wrongSize;
        } else {
            copyList(arguments.flux, flux);
            if (arguments.errors) copyList(arguments.errors, fluxErrors);
            return;
        }
    } catch (const Raised&) {
        // Ctrl-C, for one, is no error of the component, and ends the script as it does elsewhere.
        if (!PyErr_ExceptionMatches(PyExc_Exception)) throw;
        message = callMessage + ("\n" + takeError());
    } catch (const Failure& error) {
        message = callMessage + ("\n" + std::string(error.what()));
    }
    // The flux may still be empty here, and the assignment below sets only elements that exist.
    flux.resize(bins);
    flux = std::numeric_limits<double>::quiet_NaN();
    tcerr << message << std::endl;
}
