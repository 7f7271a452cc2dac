/*
 * Draws the random point sources: their fluxes from power laws, their places in the field and
 * their redshifts. For each population the expected number above the flux limit sets a Poisson
 * count, and that many fluxes are drawn; what the resolved sources leave of the expected total
 * flux is returned as the rest. Fluxes are handled as ratios to fluxmin or fluxbreak, so the
 * integrals work with plain numbers. fluxlim must have been set before.
 */
#include "populations.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numeric>

#include "simulation/failure.h"
#include "simulation/numerics.h"

namespace mirvask {
namespace {

// The integral of x^(power - 1).
double powerIntegral(double power, double from, double to) {
    // The general formula would divide zero by zero at power 0. With power -1.5 from 1 to 4 it
    // gives (0.125 - 1) / -1.5 = 0.583.
    return power == 0 ? std::log(to / from) : (std::pow(to, power) - std::pow(from, power)) / power;
}

// The radius is in arcmin, and a square degree has 3600 square arcmin: a radius of 30 gives 0.785.
double squareDegrees(const s_obs& obs) { return 3.14159265359 * obs.radius * obs.radius / 3600; }

std::size_t drawCount(double expected, int population, simulation::Random& random) {
    constexpr double most = 1e8;
    // Written so that NaN is refused too, before anything is allocated for the count.
    if (!(expected <= most))
        throw simulation::Failure(
            -1,
            simulation::formatted("Error: population %d has %e sources above the sensitivity.\n",
                                  population, expected));
    const auto count = static_cast<std::size_t>(random.poisson(std::max(expected, 0.)));
    std::printf("   ns_%d = %zu\n", population, count);
    return count;
}

// The sources above the limit were drawn from an expected total, which they may exceed by chance.
Population withRest(std::vector<double> fluxes, double total, double expectedRest, int population) {
    const double resolved = std::accumulate(fluxes.begin(), fluxes.end(), 0.);
    // Never negative: if 10 is expected and the drawn sources add up to 12, the rest is 0 and the
    // total is printed as 12.
    const double rest = std::max(total - resolved, 0.);
    std::printf("   flux_tot_%d =     %e\n   flux_res_%d =     %e\n", population,
                std::max(total, resolved), population, resolved);
    std::printf("   estflux_unr_%d =  %e\n   flux_unr_%d =     %e\n", population, expectedRest,
                population, rest);
    return {std::move(fluxes), rest};
}

// A cumulative distribution, tabulated at places that grow by a constant ratio.
class GrowingTable {
public:
    // Needs at least two places and a distribution that rises from 0 to 1. From 1 to 1000 with 4
    // places the ratio is 10, and the places are 1, 10, 100 and 1000.
    template <typename Distribution>
    GrowingTable(double first, double last, std::size_t places, const Distribution& distribution)
        : first_(first),
          ratio_(std::pow(last / first, 1 / static_cast<double>(places - 1))),
          shares_(places) {
        double place = first;
        for (double& share : shares_) {
            share = distribution(place);
            place *= ratio_;
        }
    }

    double draw(simulation::Random& random) const {
        const double u = random.uniform();
        // Finds the cell whose shares enclose u: with shares 0, 0.2, 0.7 and 1, u = 0.5 gives cell
        // 1. Leaving out both ends of the table keeps the cell valid even if rounding leaves the
        // last share below u. A second random number then spreads the draw evenly in the logarithm
        // within the cell.
        const auto above = std::lower_bound(shares_.begin() + 1, shares_.end() - 1, u);
        const auto cell = static_cast<double>(above - shares_.begin() - 1);
        return first_ * std::pow(ratio_, cell + random.uniform());
    }

private:
    double first_, ratio_;
    std::vector<double> shares_;
};

}  // namespace

// Integrates from s to h with the break at 1, where the two laws meet; h must not be below 1. If s
// lies above the break, the faint part adds nothing.
double brokenPowerLawIntegral(double pf, double pb, double h, double s) {
    return s > 1 ? powerIntegral(pb, s, h) : powerIntegral(pb, 1, h) + powerIntegral(pf, s, 1);
}

Population drawPowerLaw(const s_logNS& logNS, const s_obs& obs, simulation::Random& random) {
    // The powers for counting sources and for summing their flux; weighting by flux raises the
    // power by one.
    const double p = -logNS.slope2, q = 1 - logNS.slope2;
    const double brightest = logNS.fluxmax / logNS.fluxmin, limit = logNS.fluxlim / logNS.fluxmin;
    const double density = squareDegrees(obs) * logNS.norm2 / powerIntegral(p, 1, brightest);
    std::vector<double> fluxes(drawCount(density * powerIntegral(p, limit, brightest), 2, random));
    const double range = logNS.fluxmax / logNS.fluxlim;
    for (double& flux : fluxes) {
        // Inverts the cumulative distribution: u = 0 gives fluxlim and u = 1 gives fluxmax, with
        // the logarithmic case apart.
        const double u = random.uniform();
        flux = logNS.fluxlim *
               (p == 0 ? std::pow(range, u) : std::pow(1 + u * (std::pow(range, p) - 1), 1 / p));
    }
    const double scale = density * logNS.fluxmin;
    return withRest(std::move(fluxes), scale * powerIntegral(q, 1, brightest),
                    scale * powerIntegral(q, 1, limit), 2);
}

Population drawBrokenPowerLaw(const s_logNS& logNS, const s_obs& obs, simulation::Random& random) {
    const double brightest = logNS.fluxmax / logNS.fluxbreak;
    const double faintest = logNS.fluxmin / logNS.fluxbreak;
    const double limit = logNS.fluxlim / logNS.fluxbreak;
    const auto sources = [&](double above) {
        return brokenPowerLawIntegral(-logNS.slopefaint1, -logNS.slopebright1, brightest, above);
    };
    const auto flux = [&](double above) {
        return brokenPowerLawIntegral(1 - logNS.slopefaint1, 1 - logNS.slopebright1, brightest,
                                      above);
    };
    const double density = squareDegrees(obs) * logNS.norm1 / sources(faintest);
    std::vector<double> fluxes(drawCount(density * sources(limit), 1, random));
    // With fluxlim at fluxmax nothing is expected or drawn, and the table's shares would be
    // divided by zero.
    if (!fluxes.empty()) {
        const GrowingTable table(limit, brightest, 1000, [&](double place) {
            return (sources(limit) - sources(place)) / sources(limit);
        });
        for (double& drawn : fluxes) drawn = logNS.fluxbreak * table.draw(random);
    }
    const double scale = density * logNS.fluxbreak;
    return withRest(std::move(fluxes), scale * flux(faintest),
                    scale * (flux(faintest) - flux(limit)), 1);
}

std::vector<Position> scatterPositions(std::size_t count, const s_obs& obs,
                                       simulation::Random& random) {
    constexpr double degree = 0.0174532930056254;
    const double sine = std::sin(obs.dec * degree), cosine = std::cos(obs.dec * degree);
    std::vector<Position> positions(count);
    for (auto& [ra, dec] : positions) {
        const double angle = simulation::fullTurn * random.uniform();
        // The root spreads sources evenly over the area: a quarter of them fall within half the
        // radius.
        const double offset = std::sqrt(random.uniform()) * obs.radius / 60 * degree;
        const double north = std::sin(offset) * std::sin(angle);
        const double east = std::sin(offset) * std::cos(angle);
        const double sineDec = std::cos(offset) * sine + north * cosine;
        const double towards = std::cos(offset) * cosine - north * sine;
        // Both angles come from the rotated direction's components, which holds near the poles
        // too, where dividing by the cosine of dec would fail.
        dec = std::atan2(sineDec, std::hypot(east, towards)) / degree;
        // Adding 360 keeps the argument of fmod positive, so a source 0.3 degrees below ra 0.1
        // gets 359.8.
        ra = std::fmod(obs.ra + std::atan2(east, towards) / degree + 360, 360);
    }
    return positions;
}

double zDistTail(double a, double z) { return (1 + z / a) * std::exp(-z / a); }

// The table is built at the first call and kept. It runs in 1 + z because places that grow by a
// ratio can't start at 0.
double drawRedshift(simulation::Random& random) {
    // In 1 + z.
    static const GrowingTable table(1, 1 + farthest, 100, [](double place) {
        // The tail falls from 1 at z = 0, so this share rises from 0 there to 1 at farthest, and
        // no redshift lies beyond.
        return (zDistTail(1, place - 1) - 1) / (zDistTail(1, farthest) - 1);
    });
    return table.draw(random) - 1;
}

}  // namespace mirvask
