#include "vuq.h"

#include <cstdlib>
#include <gmock/gmock.h>

#include "qmb.h"
#include "scratchfolder.h"

using testing::HasSubstr;

namespace {

const char* const parameters = R"par(# Folds events
infile,f,a,"a.fits",,,"Event file"
period,r,a,4,0.1,10,"Period (s)"
shape,s,h,"sine","sine|square",,"Shape"
clobber,b,h,no,,,"Replace the output?"
mode,s,h,"ql",,,""
)par";

std::string errors;

class Vuq : public testing::Test {
protected:
    Vuq() {
        std::filesystem::create_directory(folder / "system");
        writeText(folder / "system/fold.par", parameters);
        setenv("PFILES", (folder / "user" + ";" + folder / "system").c_str(), 1);
        setenv("ZOVTAQNOQUERY", "1", 1);
        errors.clear();
        vuq_msg_set_err_handler([](const char* message) { errors += message; });
    }
    ~Vuq() override { vuq_trad_close(0); }

    int open(std::vector<std::string> arguments, std::string program = "/bin/fold") {
        std::vector<char*> words{program.data()};
        for (std::string& argument : arguments) words.push_back(argument.data());
        return vuq_trad_init(static_cast<int>(words.size()), words.data());
    }

    const ScratchFolder folder;
};

}  // namespace

TEST_F(Vuq, CommandLineWinsAndIsLearnedWhereTheModeSaysSo) {
    ASSERT_EQ(open({"PERIOD=2.5", "clobber=y"}), 0);
    double period = 0;
    char clobber = 0;
    EXPECT_EQ(vuq_trad_query_double("period", &period), 0);
    EXPECT_EQ(vuq_trad_query_bool("clobber", &clobber), 0);
    EXPECT_EQ(period, 2.5);
    EXPECT_EQ(clobber, 1);
    EXPECT_EQ(vuq_trad_set_bool("clobber", clobber), 0);
    EXPECT_EQ(vuq_trad_set_string("infile", "b,\"c\".fits"), 0);
    EXPECT_EQ(vuq_trad_close(1), 0);

    const std::string saved = readText(folder / "user/fold.par");
    EXPECT_THAT(saved, HasSubstr("period,r,a,2.5,0.1,10,\"Period (s)\"\n"));
    EXPECT_THAT(saved, HasSubstr("clobber,b,h,no,"));
    ASSERT_EQ(open({}), 0);
    char infile[QMBMAXLINE];
    EXPECT_EQ(QMBGetFname("infile", infile), 0);
    EXPECT_STREQ(infile, "b,\"c\".fits");
}
