#include "qorapp.h"

namespace qorapp {
namespace {

int firstFailure = 0;

}  // namespace

int getStatus() { return firstFailure; }

int setStatus(int status) {
    if (firstFailure == 0) firstFailure = status;
    return firstFailure;
}

void resetStatus() { firstFailure = 0; }

}  // namespace qorapp
