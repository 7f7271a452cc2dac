#pragma once

#include <gmock/gmock.h>

#include <cstdio>
#include <string>

/// What a call writes to standard output.
template <typename Call>
std::string outputOf(Call call) {
    testing::internal::CaptureStdout();
    call();
    std::fflush(stdout);
    return testing::internal::GetCapturedStdout();
}

/// What it writes to the error stream.
template <typename Call>
std::string errorsOf(Call call) {
    testing::internal::CaptureStderr();
    call();
    return testing::internal::GetCapturedStderr();
}
