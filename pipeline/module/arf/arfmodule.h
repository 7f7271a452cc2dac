/// What the modules have in common. Failures are thrown with their message.
#pragma once

#include <fitsio.h>

#include <memory>
#include <string>
#include <vector>

#include "bank/bankkey.h"
#include "modulework/modulework.h"

namespace arf {

class Module {
public:
    Module(const char* name, const char* version);
    Module(const Module&) = delete;
    virtual ~Module() = default;

    const char* name() const { return name_; }

    // --- The entry points ---

    void com(int* status);
    void init(int* status);
    void bgnrun(int* status);
    void ana(int* status);
    void exit(int* status);

protected:
    virtual void readParameters() {}
    virtual void runMenu() {}
    virtual void start() = 0;
    /// Returns the status after an event, by the one before it.
    virtual int process(int status) = 0;
    virtual void finish() {}

    /// Adds the module, its version and the lines to the history of the ARF.
    void writeHistory(const std::vector<std::string>& lines = {}) const;

private:
    const char *name_, *version_;
    std::string beginFlag_, entryFlag_, okFlag_;
    int entryCache_ = 0, okCache_ = 0;
};

/// Defines the entry points of a module by a class derived from Module. Each chain gets a new
/// object.
#define ARF_DEFINE_MODULE(NAME, VERSION, CLASS)                                            \
    const char NAME##_version[] = VERSION;                                                 \
    static std::unique_ptr<arf::Module> NAME##_module;                                     \
    void NAME##_startup(int*) { NAME##_module = std::make_unique<CLASS>(#NAME, VERSION); } \
    void NAME##_com(int* status) { NAME##_module->com(status); }                           \
    void NAME##_init(int* status) { NAME##_module->init(status); }                         \
    void NAME##_his(int* status) { *status = 0; }                                          \
    void NAME##_bgnrun(int* status) { NAME##_module->bgnrun(status); }                     \
    void NAME##_ana(int, int, int* status) { NAME##_module->ana(status); }                 \
    void NAME##_endrun(int* status) { *status = 0; }                                       \
    void NAME##_exit(int* status) { NAME##_module->exit(status); }

/// A module that multiplies the current row by a factor, the whole area as well as the part of it
/// that the key stands for.
class FactorModule : public Module {
protected:
    FactorModule(const char* name, const char* version, const char* partKey)
        : Module(name, version), part_(partKey) {}
    /// For an energy bin, in keV.
    virtual double factor(double low, double high) = 0;

private:
    int process(int status) final;

    brekton::Key<double> low_{"NORVARF:ENERG_LO"}, high_{"NORVARF:ENERG_HI"};
    brekton::Key<double> area_{"NORVARF:SPECRESP"}, part_;
};

// --- The ARF, as the root made it known ---

fitsfile* arfFile();
std::string arfName();

// --- Files from the calibration database ---

/// Whether the parameter leaves the choice to the database.
bool isFromDatabase(const std::string& parameter);
std::string findCalibrationFile(const char* module, const char* telescope, const char* instrument,
                                const char* code);

// --- Settings on the terminal ---

void showHeading(const char* module);
void showText(const char* item, const std::string& text);
void showFile(const char* item, const std::string& name);
void showFile(const char* item, const std::string& parameter, const std::string& found);
void showLength(const char* item, double millimetres);

/// "name", or "name (QUIRN)" for one that was found.
std::string withOrigin(const std::string& parameter, const std::string& found);

}  // namespace arf
