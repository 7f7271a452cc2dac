#pragma once

#include "libzirvo/QXModelFunction.h"
#include "pyvalues.h"

/// A model component whose function is a script's: f(energies, parameters, flux), and then, if it
/// has so many parameters, flux errors and the spectrum's number. It fills the lists flux and flux
/// errors in place. After an error the flux is NaN, and a message tells the reason.
template <>
class QXCall<PyObject> : public QXModelFunction {
public:
    explicit QXCall(PyObject* function);
    ~QXCall() override;

    void operator()(const RealArray& energies, const RealArray& params, int spectrumNumber,
                    RealArray& flux, RealArray& fluxErrors,
                    const std::string& initString) const override;

private:
    pyzirvo::Object function_;
};

/// How many parameters a script's function has; -1 for other objects.
int parameterCount(PyObject* function);
