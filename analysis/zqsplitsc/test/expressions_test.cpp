/*
 * Checks the condition made from range rows and the text of the selection script, with values in
 * memory and without running a program.
 */
#include "zqsplitsc/expressions.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include "zqsplitsc/selection.h"

using namespace zqsplitsc;

TEST(Expressions, JoinRowsAndGroups) {
    const struct {
        std::vector<RangeRow> rows;
        const char* expression;
    } cases[] = {
        {{}, "()"},
        {{{"A", "==1", "&&", 1, "||"}}, "(A==1)"},
        {{{"A", "==1", "&&", 1, "||"}, {"B", ">2", "??", 1, "??"}}, "(A==1&&B>2)"},
        {{{"A", "==1", "&&", 1, ""},
          {"B", ">2", "??", 1, "||"},
          {"C", "<3", "&&", 2, "??"},
          {"D", "!=4", "??", 2, "&&"},
          {"E", "==5", "??", 1, "??"}},
         "(A==1&&B>2)||(C<3&&D!=4)&&(E==5)"},
    };
    for (const auto& [rows, expression] : cases) EXPECT_EQ(expressionOf(rows), expression);
}

TEST(SelectionScripts, NameTheEventsFolder) {
    Params par;
    par.infile = "/data/ev.fits";
    Combination combination{};
    combination.gtiFile = "out/gti.fits";
    // Blank, brackets and dollar sign of the output's name are escaped, while "=" stays as it is.
    EXPECT_EQ(selectionScript(par, combination, "/a=b/out [1]/$x.evt"),
              "plov" + std::to_string(getpid()) +
                  "\nread event\n/data/\nev.fits\nyes\nfilter time file "
                  "timefile=out/gti.fits\nextract events copyall=yes\nsave events "
                  "outfile=/a=b/out\\ \\[1\\]/\\$x.evt\nno\nquit\nno");
    par.infile = "ev.fits";
    EXPECT_THAT(selectionScript(par, combination, "out.evt"),
                testing::HasSubstr("read event\n./\nev.fits\n"));
}
