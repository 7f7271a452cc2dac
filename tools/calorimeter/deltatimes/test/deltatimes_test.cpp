/*
 * Takes one DeltaTimeFile through numbers, a repeated name and a conflicting one; the steps share
 * its state, so their order matters.
 */
#include "deltatimes.h"

#include <cmath>
#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::ThrowsMessage;

TEST(DeltaTimeFile, IsOneForAllParametersThatNameIt) {
    deltatimes::DeltaTimeFile file("one file only");
    EXPECT_EQ(file.numberIn("0.07"), 0.07);
    EXPECT_ANY_THROW(file.numberIn("nan"));
    // Neither the number nor the refused nan was kept as a name.
    EXPECT_FALSE(file.isNamed());
    EXPECT_EQ(file.numberIn("QUIRN"), std::nullopt);
    EXPECT_EQ(file.numberIn("QUIRN"), std::nullopt);
    EXPECT_TRUE(file.isNamed());
    EXPECT_THAT([&] { file.numberIn("deltimes.fits"); },
                ThrowsMessage<std::runtime_error>(HasSubstr("one file only")));
    // Zero is a value; only NaN is missing.
    EXPECT_EQ(file.require(0, "proxdt"), 0);
    EXPECT_THAT([&] { file.require(NAN, "proxdt"); },
                ThrowsMessage<std::runtime_error>(HasSubstr("QUIRN has no value for")));
}
