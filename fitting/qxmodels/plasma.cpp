/*
 * Computes the photons that hot gas emits into energy bins. plasmaFlux moves the edges into the
 * frame of the source and has a Plasma made for one temperature; its spectrum starts from the
 * bremsstrahlung and adds lines, then recombination. Both additions walk through the table and the
 * bins together, so they need features sorted by energy and ascending edges. The function
 * bremsstrahlung uses the same continuum without the heavy elements.
 */
#include <cmath>
#include <initializer_list>
#include <iterator>
#include <numbers>

#include "qxmodels/binintegrals.h"
#include "qxmodels/plasma.h"
#include "qxmodels/plasmatable.h"

namespace {

using qxmodels::binIntegrals;
using qxmodels::PlasmaFeature;

constexpr double normDensity = 1e14;         // cm^-5
constexpr double continuumScale = 3.03e-15;  // photons cm3/s/keV
// Squared charges times density, relative to hydrogen.
constexpr double lightElements = 1.340, heavyElements = 0.090;
constexpr int helium = 2;

// Horner's rule, from the last coefficient back to the first, so the list starts with the constant
// term: {1, 3, 5} at x = 2 gives (5 * 2 + 3) * 2 + 1 = 27.
double polynomial(double x, std::initializer_list<double> coefficients) {
    double sum = 0;
    for (auto next = std::rbegin(coefficients); next != std::rend(coefficients); ++next)
        sum = sum * x + *next;
    return sum;
}

// exp(x) K0(x), after Abramowitz & Stegun 9.8.1, 9.8.5 and 9.8.6.
double scaledBesselK0(double x) {
    // For large x the factor exp(x) cancels the fall of K0 on paper; computed apart, exp(x) would
    // overflow and K0 would vanish.
    if (x > 2)
        return polynomial(2 / x, {1.25331414, -0.07832358, 0.02189568, -0.01062446, 0.00587872,
                                  -0.00251540, 0.00053208}) /
               std::sqrt(x);
    // 14.0625 is 3.75 squared: the series for I0 runs in (x / 3.75)^2.
    const double i0 = polynomial(
        x * x / 14.0625, {1, 3.5156229, 3.0899424, 1.2067492, 0.2659732, 0.0360768, 0.0045813});
    const double rest = polynomial(x * x / 4, {-0.57721566, 0.42278420, 0.23069756, 0.03488590,
                                               0.00262698, 0.00010750, 0.00000740});
    return std::exp(x) * (rest - std::log(x / 2) * i0);
}

// Densities of the continuum for one electron and one ion of charge 1 per cm3.
struct Recombination {
    // In keV, and above 0, since the density divides by it and by its root.
    double kT;
    double operator()(double energy) const {
        return continuumScale * std::exp(-energy / kT) / (energy * std::sqrt(kT));
    }
};

// Multiplies the recombination density by a Gaunt factor. Both grow without limit towards energy
// 0, which is why binIntegrals doesn't evaluate a density there.
struct Bremsstrahlung {
    double kT;
    double operator()(double energy) const {
        const double gaunt =
            std::numbers::sqrt3 / std::numbers::pi * scaledBesselK0(energy / (2 * kT));
        return gaunt * Recombination{kT}(energy);
    }
};

// One spectrum of a plasma at rest, in photons cm3/s.
class Plasma {
public:
    Plasma(const RealArray& energy, double kT, double abundance, qxmodels::Lines lines)
        : energy_(energy), density_{kT}, place_(kT), abundance_(abundance), lines_(lines) {}

    RealArray spectrum() const {
        RealArray flux = (lightElements + abundance_ * heavyElements) *
                         binIntegrals(energy_, Bremsstrahlung{density_.kT});
        addLines(flux);
        addRecombination(flux);
        return flux;
    }

private:
    // Hydrogen and helium keep their strength; the abundance scales what is heavier.
    double strength(const PlasmaFeature& feature) const {
        return place_.strength(feature) * (feature.element > helium ? abundance_ : 1);
    }

    void addLines(RealArray& flux) const {
        size_t bin = 0;
        for (const PlasmaFeature& line : qxmodels::plasmaTable().lines) {
            // Lines below the grid are skipped. One exactly on an edge belongs to the bin above,
            // as the loop below moves on while the upper edge is at or below the line.
            if (line.energy < energy_[0]) continue;
            while (bin < flux.size() && energy_[bin + 1] <= line.energy) ++bin;
            // The lines ascend, so all that follow are beyond the grid too.
            if (bin == flux.size()) return;
            addLine(line, bin, flux);
        }
    }

    double middle(size_t bin) const { return (energy_[bin] + energy_[bin + 1]) / 2; }

    // What goes to the nearer neighbour grows from none in the middle of the bin to half at its
    // edge, beyond which the bins change their parts.
    void addLine(const PlasmaFeature& line, size_t bin, RealArray& flux) const {
        const double photons = strength(line), distance = line.energy - middle(bin);
        // For bin 0, bin - 1 wraps round to the largest size_t, so the one comparison with
        // flux.size() rules out a neighbour at either end.
        const size_t neighbour = distance < 0 ? bin - 1 : bin + 1;  // none beyond either end
        const bool isDivided = lines_ == qxmodels::Lines::divided && neighbour < flux.size();
        // With bins 1 to 2 and 2 to 3, a line at 1.9 is 0.4 from its middle 1.5, and the middles
        // are 1 apart: 0.4 of it goes to the upper bin. Below the middle both differences are
        // negative, so the share stays positive.
        const double share = isDivided ? distance / (middle(neighbour) - middle(bin)) : 0;
        flux[bin] += (1 - share) * photons;
        if (isDivided) flux[neighbour] += share * photons;
    }

    // Each edge adds to the bins above it, and to its part of the bin that it lies in.
    void addRecombination(RealArray& flux) const {
        // All edges share one shape of continuum and differ in strength, so one set of integrals
        // serves them all, multiplied by the running sum of strengths.
        const RealArray whole = binIntegrals(energy_, density_);
        const auto& edges = qxmodels::plasmaTable().edges;
        auto edge = edges.begin();
        double sum = 0;
        for (size_t bin = 0; bin < flux.size(); ++bin) {
            const double low = energy_[bin], high = energy_[bin + 1];
            // This also takes in the edges below the grid, whose continuum reaches into it.
            for (; edge != edges.end() && edge->energy <= low; ++edge) sum += strength(*edge);
            flux[bin] += sum * whole[bin];
            // An edge at 1.28 in a bin from 1.25 to 1.3 adds its part from 1.28 up here, and joins
            // the sum for the bins above.
            for (; edge != edges.end() && edge->energy < high; ++edge) {
                const double added = strength(*edge);
                flux[bin] +=
                    added * qxmodels::integral(density_, edge->energy, density_(edge->energy), high,
                                               density_(high));
                sum += added;
            }
        }
    }

    // A reference: the edges must outlive this object, as the local array in plasmaFlux does.
    const RealArray& energy_;
    const Recombination density_;
    const qxmodels::TemperaturePlace place_;
    const double abundance_;
    const qxmodels::Lines lines_;
};

}  // namespace

void bremsstrahlung(const RealArray& energy, const RealArray& params, int, RealArray& flux,
                    RealArray& fluxError, const std::string&) {
    fluxError.resize(0);
    flux.resize(energy.size() - 1);
    const double kT = params[0];
    // resize has set flux to zeros, which stay if there is no heat.
    if (kT > 0) flux = normDensity * lightElements * binIntegrals(energy, Bremsstrahlung{kT});
}

RealArray qxmodels::plasmaFlux(const RealArray& energy, const RealArray& params, Lines lines) {
    const double kT = params[0], stretch = 1 + params[2];
    // Returns zeros before the logarithm and root of kT are needed.
    if (kT <= 0) return RealArray(energy.size() - 1);
    // At redshift 1, a bin from 0.25 to 1 keV collects what was emitted from 0.5 to 2 keV.
    const RealArray emitted = energy * stretch;
    // Photons arrive more slowly than they left.
    return normDensity / stretch * Plasma(emitted, kT, params[1], lines).spectrum();
}

void thermalPlasma(const RealArray& energy, const RealArray& params, int, RealArray& flux,
                   RealArray& fluxError, const std::string&) {
    fluxError.resize(0);
    flux = qxmodels::plasmaFlux(energy, params, qxmodels::Lines::divided);
}
