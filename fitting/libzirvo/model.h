/// Models: an expression of components, with a copy of its parameters for each data group.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "expression.h"
#include "identity.h"
#include "parameter.h"
#include "qxmodels/modelfunctions.h"

#pragma GCC visibility push(default)
namespace zirvo {

class Component {
public:
    Component(const std::string& name, std::vector<Parameter*> parameters, ComponentType type);

    const std::string& name() const { return name_; }
    const std::vector<Parameter*>& parameters() const { return parameters_; }
    ComponentType type() const { return type_; }
    /// Additive ones; null for the others.
    Parameter* norm() const;
    /// Throws YellowAlert when the component was replaced by one with other parameters, or while
    /// another one is evaluated: a script's may call the engine.
    void evaluate(const RealArray& energies, int spectrumNumber, RealArray& flux) const;
    static bool isBeingEvaluated() { return isBeingEvaluated_; }

private:
    static bool isBeingEvaluated_;

    std::string name_;
    std::vector<Parameter*> parameters_;
    ComponentType type_;
};

/// The flux in a band, in erg/cm2/s and photons/cm2/s, or the luminosity, in erg/s and photons/s.
/// Limits are those of 1 sigma; 0 without a fit.
struct FluxCalculation {
    double energyFlux = 0, energyLow = 0, energyHigh = 0;
    double photonFlux = 0, photonLow = 0, photonHigh = 0;
};

/// What a model's copies share.
struct ModelDefinition {
    std::string name;
    std::string text;  ///< the expression as it was given
    Expression expression;
    /// The types of the expression's components, which scripts may replace by others of the same
    /// name.
    std::vector<ComponentType> types;
    std::vector<std::vector<ParameterDescription>> parameters;
    unsigned source = 1;
    int number = 0;        ///< later ones have higher numbers
    bool isActive = true;  ///< whether it is the latest model for its source
};

/// A model for one data group.
class Model {
public:
    static const std::string s_DEFAULT;  ///< the name of the model that was given none

    Model(std::shared_ptr<const ModelDefinition> definition, int group);
    ~Model();

    const std::string& name() const { return definition_->name; }
    /// "model m2, data group 1", for messages.
    std::string description() const;
    const std::string& fullExpression() const { return definition_->text; }
    unsigned sourceNumber() const { return definition_->source; }
    bool isActive() const { return definition_->isActive; }
    int dataGroupNumber() const { return group_; }
    int parameterIndexBase() const { return (group_ - 1) * numberOfParameters(); }
    int numberOfParameters() const { return static_cast<int>(parameters_.size()); }
    const std::vector<std::unique_ptr<Parameter>>& parameters() const { return parameters_; }
    const std::vector<Component>& components() const { return components_; }

    /// Photons/cm2/s in the bins between energies (keV).
    RealArray flux(const RealArray& energies, int spectrumNumber) const;
    /// The same for single additive components, which pass the multiplicative ones that they are
    /// multiplied with.
    std::vector<RealArray> additiveFluxes(const RealArray& energies, int spectrumNumber) const;

    const Identity identity;
    FluxCalculation lastModelFluxCalc, lastModelLuminCalc;

private:
    RealArray evaluateWith(const RealArray& energies, int spectrumNumber,
                           const Component* onlyAdditive) const;

    std::shared_ptr<const ModelDefinition> definition_;
    int group_;
    std::vector<std::unique_ptr<Parameter>> parameters_;
    std::vector<Component> components_;
};

/// The model's heading, components and parameters.
std::ostream& operator<<(std::ostream& stream, const Model& model);

class ModelContainer {
public:
    /// Replaces a model of that name. Another one on the same source isn't active as long as this
    /// one is there. Throws YellowAlert, and leaves all as it was, when the expression can't be
    /// used.
    void define(const std::string& name, unsigned source, const std::string& expression);
    bool remove(const std::string& name);  ///< false when there is none
    void clear();
    /// Makes as many copies of each model.
    void setGroupCount(int count);

    /// Null when there is none. Group 0 stands for the first.
    Model* lookup(const std::string& name, unsigned group) const;
    std::vector<Model*> lookupModelGroup(const std::string& name) const;
    /// An empty name is the default model's. Numbers go on over the copies.
    Parameter* lookupParameter(int number, const std::string& name) const;
    /// The name of the active model for a source, or nothing.
    std::string lookupModelForSource(unsigned source) const;
    /// By name, then by data group.
    std::vector<Model*> all() const;

    /// The step of numerical derivatives as a share of the parameter; 0: the engine's choice.
    double proportionalDelta = 0;

private:
    struct Entry {
        std::shared_ptr<ModelDefinition> definition;
        std::vector<std::unique_ptr<Model>> copies;
    };
    void addCopies(Entry& entry) const;
    static void removeCopies(Entry& entry, std::size_t left);
    void activateLatest(unsigned source);

    std::map<std::string, Entry> models_;
    int latestNumber_ = 0;
    int groupCount_ = 1;
};

}  // namespace zirvo

namespace QXContainer {
extern zirvo::ModelContainer* models;
}
#pragma GCC visibility pop
