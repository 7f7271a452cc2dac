/*
 * Ties each open output to a draft that holds its final name back. createOutput opens the file at
 * the draft's path and files the draft under the unit number; closeOutput finishes it and
 * abandonOutput drops it. Units without a draft, opened by others, are just closed.
 */
#include "outputunits.h"

#include <fitsio.h>

#include <algorithm>
#include <map>
#include <memory>

#include "cfaces/cfaces.h"
#include "fitscalls/fitscalls.h"
#include "fitsunits/fitsunits.h"
#include "inputs.h"
#include "libjyv/messages.h"
#include "libzwutils_2.7/outputs.h"
#include "outputfiles/outputfiles.h"

namespace {

using Draft = std::unique_ptr<zwutils::OutputDraft>;

/// Made after the first draft, so that at the end of the program it goes before what the drafts
/// need.
std::map<int, Draft>& openDrafts() {
    static std::map<int, Draft> drafts;
    return drafts;
}

Draft makeDraft(std::string name, const std::vector<std::string>& inputs) {
    const bool mayReplace = quvels::mayReplace(name);
    for (const std::string& input : inputs)
        if (zwutils::namesFile(qvz::splitName(input, "").file, name))
            throw cfaces::Failure(FILE_NOT_CREATED, "The output " + name + " is also an input");
    // createOutput handles only cfaces::Failure, so other errors of the draft are turned into one.
    try {
        return std::make_unique<zwutils::OutputDraft>(name, mayReplace);
    } catch (const std::runtime_error& error) {
        throw cfaces::Failure(FILE_NOT_CREATED, error.what());
    }
}

}  // namespace

int qvz::createOutput(const std::string& name, const std::vector<std::string>& inputs,
                      const char* complaint) {
    try {
        // Held locally until the file exists, so a failure here discards the draft.
        Draft draft = makeDraft(name, inputs);
        fitsfile* file = nullptr;
        int status = 0;
        if (fitscalls::createNamed(draft->path(), &file, &status))
            throw cfaces::Failure(status, "The output " + draft->name() + " can't be created");
        const int unit = CFITS2Unit(file);
        openDrafts()[unit] = std::move(draft);
        return unit;
    } catch (const cfaces::Failure&) {
        jyv::error(complaint);
        throw;
    }
}

int qvz::closeOutput(int unit) {
    int closing = 0, freeing = 0;
    zwutils::closeWritten(CUnit2FITS(unit), &closing);
    // Has its own status, so that a failed close doesn't keep the unit from being freed.
    ftfiou_(&unit, &freeing);
    const auto draft = openDrafts().find(unit);
    if (draft == openDrafts().end()) return closing;
    try {
        // The output gets its name only after a clean close. Otherwise the draft is erased
        // unfinished and the error returned.
        if (closing == 0) draft->second->finish();
    } catch (const std::runtime_error& error) {
        jyv::error(error.what());
        closing = FILE_NOT_CLOSED;
    }
    openDrafts().erase(draft);
    return closing;
}

void qvz::abandonOutput(int unit) {
    closeUnit(unit);
    // Erasing without finish() gives up the output; a unit without a draft is no problem.
    openDrafts().erase(unit);
}
