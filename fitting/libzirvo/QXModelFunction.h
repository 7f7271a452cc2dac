/// Model functions as the engine calls them, and what it knows of the components that they serve.
#pragma once

#include <type_traits>

#include "funcType.h"

#pragma GCC visibility push(default)

struct ComponentInfo {
    std::string name;
    std::string type;  ///< "add", "mul" or "con"; models of other types can't be evaluated
    bool givesErrors = false;
    bool dependsOnSpectrum = false;
};

class QXModelFunction {
public:
    virtual ~QXModelFunction() = default;

    /// Energies are the edges of bins. flux holds one value a bin; it is empty before, or, for
    /// convolutions, what they change. fluxErrors may stay empty.
    virtual void operator()(const RealArray& energies, const RealArray& params, int spectrumNumber,
                            RealArray& flux, RealArray& fluxErrors,
                            const std::string& initString) const = 0;
    /// What becomes of mixing models: the engine evaluates one spectrum at a time.
    [[noreturn]] static void refuseMixing();

    using NameCache = std::multimap<std::string, ComponentInfo>;
    /// By the first two letters of the names, in lower case.
    static NameCache s_nameCache;
    /// By component: the descriptions of its parameters, as in a model description file.
    static std::map<std::string, std::vector<std::string>> s_parInfoCache;

    /// Adds the components that a model description file lists; they replace those of the same
    /// name. Throws YellowAlert.
    static void updateComponentList(const std::string& path);
    /// Throws YellowAlert where a parameter's description can't be understood.
    static void addComponent(const ComponentInfo& info, const std::vector<std::string>& parameters);
    /// The end of s_nameCache for a name that isn't there.
    static NameCache::iterator exactMatch(const std::string& name);
};

/// A function of one of the forms in funcType.h.
template <typename Function>
class QXCall : public QXModelFunction {
public:
    explicit QXCall(Function* function) : function_(function) {}

    void operator()(const RealArray& energies, const RealArray& params, int spectrumNumber,
                    RealArray& flux, RealArray& fluxErrors,
                    const std::string& initString) const override {
        if constexpr (std::is_same_v<Function, QXCCall>) {
            function_(energies, params, spectrumNumber, flux, fluxErrors, initString);
        } else if constexpr (std::is_same_v<Function, qxf77Call>) {
            callWithArrays<float>(energies, params, flux, [&](auto... arrays) {
                callFortran(spectrumNumber, energies.size() - 1, arrays...);
            });
        } else if constexpr (std::is_same_v<Function, qxF77Call>) {
            callWithArrays<double>(energies, params, flux, [&](auto... arrays) {
                callFortran(spectrumNumber, energies.size() - 1, arrays...);
            });
        } else if constexpr (std::is_same_v<Function, qxccCall>) {
            callWithArrays<double>(
                energies, params, flux,
                [&](const double* edges, const double* values, double* fluxes, double* errors) {
                    function_(edges, static_cast<int>(energies.size()) - 1, values, spectrumNumber,
                              fluxes, errors, initString.c_str());
                });
        } else {
            refuseMixing();
        }
    }

private:
    template <typename Real>
    void callFortran(int spectrumNumber, std::size_t bins, const Real* energies, const Real* params,
                     Real* flux, Real* errors) const {
        const int count = static_cast<int>(bins);
        function_(energies, &count, params, &spectrumNumber, flux, errors);
    }

    template <typename Real, typename Call>
    static void callWithArrays(const RealArray& energies, const RealArray& params, RealArray& flux,
                               Call call) {
        const std::vector<Real> edges(std::begin(energies), std::end(energies));
        const std::vector<Real> values(std::begin(params), std::end(params));
        std::vector<Real> fluxes(edges.size() - 1), errors(edges.size() - 1);
        if (flux.size() == fluxes.size()) fluxes.assign(std::begin(flux), std::end(flux));
        call(edges.data(), values.data(), fluxes.data(), errors.data());
        flux.resize(fluxes.size());
        for (std::size_t i = 0; i < fluxes.size(); ++i) flux[i] = fluxes[i];
    }

    Function* function_;
};

#pragma GCC visibility pop
