#include "model.h"

#include <algorithm>
#include <numeric>
#include <stdexcept>

#include "QXModelFunction.h"
#include "streams.h"

zirvo::ModelContainer* QXContainer::models = new zirvo::ModelContainer;

namespace zirvo {
namespace {

ComponentType componentType(const ComponentInfo& info) {
    if (info.type == "add") return ComponentType::additive;
    if (info.type == "mul") return ComponentType::multiplicative;
    if (info.type == "con") return ComponentType::convolution;
    QXModelFunction::refuseMixing();
}

[[noreturn]] void refuseComponent(const std::string& component) {
    std::string known;
    for (const auto& [key, info] : QXModelFunction::s_nameCache)
        known += (known.empty() ? "" : ", ") + info.name;
    throw YellowAlert("There is no model component \"" + component + "\", only " + known + ".");
}

const ComponentInfo& infoOf(const std::string& component) {
    const auto found = QXModelFunction::exactMatch(component);
    if (found == QXModelFunction::s_nameCache.end() || !QXFunctionMap.contains(component))
        refuseComponent(component);
    return found->second;
}

Parameter* findParameter(const std::string& model, int number) {
    return QXContainer::models->lookupParameter(number, model);
}

std::vector<ParameterDescription> parametersOf(const std::string& component, ComponentType type) {
    std::vector<ParameterDescription> parameters;
    for (const std::string& text : QXModelFunction::s_parInfoCache[component])
        parameters.push_back(parseDescription(text).value());
    if (type == ComponentType::additive)
        parameters.push_back({"norm", "", {1, 0.01, {0, 0, 1e20, 1e24}}});
    return parameters;
}

std::string scopeOf(const std::string& model) { return model == Model::s_DEFAULT ? "" : model; }

}  // namespace

bool Component::isBeingEvaluated_ = false;

Component::Component(const std::string& name, std::vector<Parameter*> parameters,
                     ComponentType type)
    : name_(name), parameters_(std::move(parameters)), type_(type) {}

Parameter* Component::norm() const {
    return type_ == ComponentType::additive ? parameters_.back() : nullptr;
}

void Component::evaluate(const RealArray& energies, int spectrumNumber, RealArray& flux) const {
    // Scripts may have replaced the function since the model was made.
    const auto function = QXFunctionMap.find(name_);
    const std::size_t count = parameters_.size() - (norm() ? 1 : 0);
    if (function == QXFunctionMap.end() || QXModelFunction::s_parInfoCache[name_].size() != count)
        throw YellowAlert("The component " + name_ +
                          " has other parameters now; the model must be defined anew.");
    RealArray values(count), errors;
    for (std::size_t i = 0; i < count; ++i) values[i] = parameters_[i]->value();
    if (isBeingEvaluated_)
        throw YellowAlert("A component can't ask for what it has to calculate itself.");
    const struct Mark {
        Mark() { isBeingEvaluated_ = true; }
        ~Mark() { isBeingEvaluated_ = false; }
    } mark;
    (*function->second)(energies, values, spectrumNumber, flux, errors, "");
    if (flux.size() != energies.size() - 1)
        throw RedAlert("The component " + name_ + " gave " + std::to_string(flux.size()) +
                       " values for " + std::to_string(energies.size() - 1) + " energy bins.");
    if (norm()) flux *= norm()->value();
}

const std::string Model::s_DEFAULT = "_DEFAULT";

Model::Model(std::shared_ptr<const ModelDefinition> definition, int group)
    : definition_(std::move(definition)), group_(group) {
    const auto& descriptions = definition_->parameters;
    const auto add = [](int sum, const auto& own) { return sum + static_cast<int>(own.size()); };
    int number = (group - 1) * std::accumulate(descriptions.begin(), descriptions.end(), 0, add);
    for (std::size_t i = 0; i < descriptions.size(); ++i) {
        std::vector<Parameter*> own;
        for (const ParameterDescription& description : descriptions[i]) {
            parameters_.push_back(
                std::make_unique<Parameter>(description, scopeOf(name()), ++number, findParameter));
            own.push_back(parameters_.back().get());
        }
        components_.emplace_back(definition_->expression.components[i], std::move(own),
                                 definition_->types[i]);
    }
}

std::string Model::description() const {
    return (name() == s_DEFAULT ? "model" : "model " + name()) + ", data group " +
           std::to_string(group_);
}

Model::~Model() {
    // Only links from elsewhere are worth a message.
    for (const auto& parameter : parameters_) parameter->untie();
}

RealArray Model::evaluateWith(const RealArray& energies, int spectrumNumber,
                              const Component* onlyAdditive) const {
    return evaluate(definition_->expression.term, definition_->types,
                    [&](std::size_t i, RealArray& flux) {
                        const Component& component = components_[i];
                        if (onlyAdditive && component.norm() && &component != onlyAdditive)
                            flux.resize(energies.size() - 1);
                        else
                            component.evaluate(energies, spectrumNumber, flux);
                    });
}

RealArray Model::flux(const RealArray& energies, int spectrumNumber) const {
    return evaluateWith(energies, spectrumNumber, nullptr);
}

std::vector<RealArray> Model::additiveFluxes(const RealArray& energies, int spectrumNumber) const {
    std::vector<RealArray> fluxes;
    for (const Component& component : components_)
        if (component.norm()) fluxes.push_back(evaluateWith(energies, spectrumNumber, &component));
    return fluxes;
}

std::ostream& operator<<(std::ostream& stream, const Model& model) {
    stream << model.fullExpression() << ": " << model.description() << ", source "
           << model.sourceNumber() << (model.isActive() ? ", active\n" : ", not active\n");
    for (const Component& component : model.components()) {
        stream << "  " << component.name() << '\n';
        for (const Parameter* parameter : component.parameters()) stream << *parameter;
    }
    return stream;
}

void ModelContainer::define(const std::string& name, unsigned source, const std::string& text) {
    auto definition = std::make_shared<ModelDefinition>();
    Entry entry{definition, {}};
    definition->name = name;
    definition->text = text;
    definition->source = source;
    try {
        definition->expression = parseExpression(text);
        for (const std::string& component : definition->expression.components) {
            const ComponentType type = componentType(infoOf(component));
            definition->types.push_back(type);
            definition->parameters.push_back(parametersOf(component, type));
        }
        if (typeOf(definition->expression.term, definition->types) != ComponentType::additive)
            throw std::invalid_argument("The model has no additive component.");
    } catch (const std::invalid_argument& error) {
        throw YellowAlert(error.what());
    }
    remove(name);
    definition->number = ++latestNumber_;
    addCopies(models_[name] = std::move(entry));
    activateLatest(source);
}

void ModelContainer::activateLatest(unsigned source) {
    ModelDefinition* latest = nullptr;
    for (auto& [name, entry] : models_) {
        ModelDefinition& definition = *entry.definition;
        if (definition.source != source) continue;
        definition.isActive = false;
        if (!latest || definition.number > latest->number) latest = &definition;
    }
    if (latest) latest->isActive = true;
}

void ModelContainer::addCopies(Entry& entry) const {
    while (static_cast<int>(entry.copies.size()) < groupCount_) {
        const int group = static_cast<int>(entry.copies.size()) + 1;
        entry.copies.push_back(std::make_unique<Model>(entry.definition, group));
        if (group == 1) continue;
        const auto& first = entry.copies.front()->parameters();
        for (std::size_t i = 0; i < first.size(); ++i) {
            const std::string scope = scopeOf(entry.definition->name);
            entry.copies.back()->parameters()[i]->modify("= " + (scope.empty() ? "" : scope + ":") +
                                                         "p" + std::to_string(first[i]->number()));
        }
    }
}

void ModelContainer::removeCopies(Entry& entry, std::size_t left) {
    // The last ones first, as they are linked to the others.
    while (entry.copies.size() > left) entry.copies.pop_back();
}

bool ModelContainer::remove(const std::string& name) {
    const auto found = models_.find(name);
    if (found == models_.end()) return false;
    const unsigned source = found->second.definition->source;
    removeCopies(found->second, 0);
    models_.erase(found);
    activateLatest(source);
    return true;
}

void ModelContainer::clear() {
    while (!models_.empty()) remove(models_.rbegin()->first);
}

void ModelContainer::setGroupCount(int count) {
    groupCount_ = std::max(count, 1);
    for (auto& [name, entry] : models_) {
        removeCopies(entry, groupCount_);
        addCopies(entry);
    }
}

Model* ModelContainer::lookup(const std::string& name, unsigned group) const {
    const auto found = models_.find(name);
    const std::size_t place = std::max(group, 1U) - 1;
    if (found == models_.end() || place >= found->second.copies.size()) return nullptr;
    return found->second.copies[place].get();
}

std::vector<Model*> ModelContainer::lookupModelGroup(const std::string& name) const {
    std::vector<Model*> copies;
    for (Model* model : all())
        if (model->name() == (name.empty() ? Model::s_DEFAULT : name)) copies.push_back(model);
    return copies;
}

Parameter* ModelContainer::lookupParameter(int number, const std::string& name) const {
    for (const Model* model : lookupModelGroup(name)) {
        const int place = number - model->parameterIndexBase();
        if (place >= 1 && place <= model->numberOfParameters())
            return model->parameters()[place - 1].get();
    }
    return nullptr;
}

std::string ModelContainer::lookupModelForSource(unsigned source) const {
    for (const auto& [name, entry] : models_)
        if (entry.definition->isActive && entry.definition->source == source) return name;
    return "";
}

std::vector<Model*> ModelContainer::all() const {
    std::vector<Model*> models;
    for (const auto& [name, entry] : models_)
        for (const auto& copy : entry.copies) models.push_back(copy.get());
    return models;
}

}  // namespace zirvo
