/// The files that outputs are until they take their names.
#pragma once

#include <cstdio>
#include <map>
#include <memory>
#include <string>

#include "outputs.h"

namespace drafts {

/// A file that other runs that lock it wait for, until the last copy of this is gone.
using Lock = std::shared_ptr<std::FILE>;
/// Waits while another run has it. Null for a file that isn't there.
Lock lock(const std::string& path, const std::string& output);

struct Draft {
    std::string name, target;  ///< as the user calls the output, and the place that this leads to
    bool mayReplace;
    zwutils::OldFile old;
    Lock edited;  ///< what the output is a changed copy of
    bool isFinished = false;
};

/// This process's drafts by their paths.
const std::map<std::string, Draft>& all();

/// Where the draft of the output at that place lies.
std::string pathFor(const std::string& target);
/// What the paths of this process's drafts end in, and those of no other's on whatever machine.
std::string mark();

/// They are also deleted when the program ends.
void add(const std::string& path, Draft draft);
void finish(const std::string& path);
void remove(const std::string& path);
void removeFinished();
/// All finished ones get their outputs' names or, when one can't, none does. Throws
/// std::runtime_error.
void takeNames();

}  // namespace drafts

namespace zwutils {

/// The place that a name leads to, links followed but for those of made-up names; no file need be
/// there.
std::string targetOf(const std::string& name);
bool isSameFile(const std::string& one, const std::string& other);
bool isThere(const std::string& path);
[[noreturn]] void refuseOutput(const std::string& output, const std::string& reason);
/// Replaces a file of that name; output is what messages call it.
void renameFile(const std::string& from, const std::string& to, const std::string& output);

}  // namespace zwutils
