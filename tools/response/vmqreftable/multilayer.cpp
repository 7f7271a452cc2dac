#include "multilayer.h"

#include <cmath>
#include <complex>

#include "libqorlog_1.0/report.h"
#include "text/text.h"

using qorlog::logInfo;

namespace vmqreftable {
namespace {

using Complex = std::complex<double>;

/// What a layer does to a photon of one energy, at any angle.
struct Medium {
    Complex indexSq, inverseIndexSq;  ///< square of the refractive index
    double roughnessFactor = 0;       ///< of its upper side, times the squared wave vector
    double phaseFactor = 0;           ///< of one way through it, times its wave vector
};

/// The amplitudes of a polarisation while layers are added from below.
struct Amplitudes {
    Complex reflected = 0, transmitted = 1;

    /// Adds a boundary with its Fresnel coefficient, and the way through the layer below it.
    void cross(Complex coefficient, Complex phaseBelow) {
        const Complex echoes = 1.0 + coefficient * reflected;
        // Not times the inverse, which can round total reflection up to more than 1.
        reflected = (coefficient + reflected) / echoes;
        transmitted *= (1.0 + coefficient) * phaseBelow / echoes;
    }
};

Complex fresnelCoefficient(Complex above, Complex below) {
    return (above - below) / (above + below);
}

/// Wave vectors stand for their part across the layers, in units of that in vacuum.
Complex calcRoughness(RoughnessModel model, double factor, Complex waveVectorSq, Complex waveVector,
                      Complex waveVectorBelow) {
    if (model == RoughnessModel::nc) return std::exp(factor * (waveVector * waveVectorBelow));
    if (model == RoughnessModel::dw) return std::exp(factor * waveVectorSq);
    return 1;
}

/// The films and the first layer of the substrate, below vacuum.
std::vector<Medium> findMedia(const Photon& photon, const Group& group,
                              const std::vector<OpticalConstants>& constants) {
    std::vector<Medium> media{{.indexSq = 1, .inverseIndexSq = 1}};
    for (size_t i = 0; i <= group.m_numFilms; ++i) {
        const Layer& layer = group.m_layers[i];
        const OpticalConstants& material = constants[layer.m_materialindex];
        const Complex index(1 - layer.m_density * material.m_delta,
                            layer.m_density * material.m_beta);
        media.push_back(
            {.indexSq = index * index,
             .inverseIndexSq = 1.0 / (index * index),
             .roughnessFactor = -photon.m_lambdaSqFac * layer.m_roughness * layer.m_roughness,
             .phaseFactor = 6.283185482025 * layer.m_thickness / photon.m_lambda});
    }
    return media;
}

struct Probability {
    double reflection, transmission;
};

Probability traverse(const std::vector<Medium>& media, double angle, RoughnessModel model) {
    const double sine = std::sin(angle), cosine = std::cos(angle);
    const Medium& substrate = media.back();
    const Complex lastWaveVector = std::sqrt(substrate.indexSq - cosine * cosine);
    Amplitudes s, p;
    Complex waveVectorBelow = lastWaveVector, phaseBelow = 1;
    for (size_t i = media.size() - 1; i-- > 0;) {
        const Medium &layer = media[i], &below = media[i + 1];
        const bool isVacuum = i == 0;
        const Complex waveVectorSq = isVacuum ? sine * sine : layer.indexSq - cosine * cosine;
        const Complex waveVector = isVacuum ? sine : std::sqrt(waveVectorSq);
        const Complex roughness =
            calcRoughness(model, below.roughnessFactor, waveVectorSq, waveVector, waveVectorBelow);
        s.cross(fresnelCoefficient(waveVector, waveVectorBelow) * roughness, phaseBelow);
        p.cross(fresnelCoefficient(waveVector * layer.inverseIndexSq,
                                   waveVectorBelow * below.inverseIndexSq) *
                    roughness,
                phaseBelow);
        if (isVacuum) break;
        phaseBelow = std::exp(Complex(0, layer.phaseFactor) * waveVector);
        s.reflected *= phaseBelow * phaseBelow;
        p.reflected *= phaseBelow * phaseBelow;
        waveVectorBelow = waveVector;
    }
    const double reflection = 0.5 * (std::norm(s.reflected) + std::norm(p.reflected));
    if (!(sine > 0)) return {reflection, 0};
    const double transmission =
        std::norm(s.transmitted) + std::norm(p.transmitted) / std::abs(substrate.indexSq);
    return {reflection, 0.5 * transmission * lastWaveVector.real() / sine};
}

}  // namespace

RoughnessModel findRoughnessModel(const std::string& name) {
    if (text::isEqualNoCase(name, "NC")) return RoughnessModel::nc;
    if (text::isEqualNoCase(name, "DW")) return RoughnessModel::dw;
    if (!text::isNone(name))
        logInfo(2) << "Requested roughness model is not supported – assuming NONE" << std::endl;
    return RoughnessModel::none;
}

Probabilities multilayerRefl(const Photon& photon, size_t group, const Surface& surface,
                             const Angle& angle, RoughnessModel model,
                             const std::vector<OpticalConstants>& constants) {
    const std::vector<Medium> media = findMedia(photon, surface.m_groups[group], constants);
    // If the first group is bare, all foils are thick: what isn't reflected goes into them.
    const bool isThick = surface.m_groups[0].m_numFilms == 0;
    Probabilities result;
    for (const double value : angle.m_angle) {
        const Probability probability = traverse(media, value, model);
        result.m_reflection.push_back(probability.reflection);
        result.m_transmission.push_back(isThick ? 1 - probability.reflection
                                                : probability.transmission);
    }
    return result;
}

}  // namespace vmqreftable
