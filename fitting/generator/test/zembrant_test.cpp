/*
 * Tests the generator of the model function map at two levels. Some tests run the zembrant program
 * on a scratch source tree and check its exit status, its output and the files it generates. The
 * others call ModelMap directly, with a package name and an output folder of their own,
 * processModelFile before writeMapFiles because the second writes what the first collected. The
 * fixture gives each test a new tree with a one-model description and a template, which a test
 * overwrites or removes before it runs anything.
 */
#include <sys/resource.h>

#include <csignal>
#include <filesystem>

#include "mapandwrappers.h"
#include "testing/captured.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

/// An installation with the sources beside it that zembrant works on.
class ZembrantTest : public testing::Test {
protected:
    ZembrantTest() {
        for (const char* name : {"installation", "Zirvo/src/QXFunctions", "Zirvo/src/manager",
                                 "Zirvo/src/tools/zembrant"})
            std::filesystem::create_directories(folder / name);
        writeText(modelFile, "soft 2 0 1e20 C_Soft add 0\n");
        writeText(templateFile, "// common\n");
    }

    // The program finds its tree through the environment variable: the sources lie in Zirvo/src
    // beside the installation folder it names.
    ProgramResult run() const {
        return runProgram("zembrant", folder.path(), {"ignored"},
                          {{"ZOVTAQ", folder / "installation"}});
    }
    std::string generated(const std::string& name) const {
        return readText(folder / ("Zirvo/src/QXFunctions/" + name));
    }

    // Must stay the first member, as the two paths below are built from it and members are
    // initialised in the order of their declaration.
    const ScratchFolder folder;
    const std::string modelFile = folder / "Zirvo/src/manager/model.dat";
    const std::string templateFile = folder / "Zirvo/src/tools/zembrant/funcWrapper.tmpl";
};

}  // namespace

TEST_F(ZembrantTest, RegistersModelsByTheFormOfTheirFunction) {
    // The prefix selects the call type and is dropped: C_Soft becomes Soft with QXCCall, c_hard
    // becomes hard with qxccCall. Fortran names become lower case with an underscore added, so
    // F_Old gives old_ and Older gives older_. The nH line describes a parameter, not a model. The
    // last two lines don't count, because the type must match exactly: neither ADD nor an add
    // followed by a carriage return does.
    writeText(modelFile,
              "soft 2 0 1e20 C_Soft add 0\n"
              "nH \" \" 1 2 add\n"
              "harder 1 0.1 1e20 c_hard mul\n"
              "verylongname 1 0 1e20 F_Old con\n"
              "old 1 0 1e20 Older acn\n"
              "blend 1 0 1e20 C_blend mix\n"
              "ignored 1 0 1e20 C_other ADD\n"
              "ignored 1 0 1e20 C_other add\r\n");
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    // The brace right after blend shows that the ignored lines declared nothing.
    EXPECT_THAT(generated("functionMap.h"), HasSubstr("\tQXCCall      Soft;\n"
                                                      "\tqxccCall     hard;\n"
                                                      "\tqxF77Call    old_;\n"
                                                      "\tqxf77Call    older_;\n"
                                                      "\tQXMixCCall   blend;\n}"));
    // Short names are padded to a common column; one that is longer, as verylongname, gets a
    // single space.
    EXPECT_THAT(generated("functionMap.cxx"),
                HasSubstr("\tQXFunctionMap[\"soft\"]     = new QXCall<QXCCall>(Soft);\n"
                          "\tQXFunctionMap[\"harder\"]   = new QXCall<qxccCall>(hard);\n"
                          "\tQXFunctionMap[\"verylongname\"] = new QXCall<qxF77Call>(old_);\n"));
    EXPECT_THAT(result.out, HasSubstr("Model name: soft      No. of params:    2  Emin:     "
                                      "0.00e+00  Emax:     1.00e+20  f(): Soft      Type: add\n"));
    EXPECT_THAT(result.out, HasSubstr("   1  Additive models\n   1  Multiplicative models\n"
                                      "   1  Convolution models\n   1  Mixing models\n"
                                      "   1  Pile-up models\n"
                                      "   0  Mixing pile-up models found altogether.\n"));
}

TEST_F(ZembrantTest, WrapsAFunctionOnceHoweverManyModelsShareIt) {
    writeText(modelFile,
              "a 1 0 1e20 C_powerLaw add\n"
              "b 1 0 1e20 C_powerLaw add\n"
              "c 3 0 1e20 C_Mine add\n");
    ASSERT_EQ(run().status, 0);
    const std::string code = generated("funcWrappers.cxx");
    EXPECT_THAT(code, StartsWith("// common\nvoid f_powerLaw("));
    EXPECT_THAT(code, HasSubstr("FCALLSCSUB6(f_powerLaw,QXPWLW,qxpwlw,FLOATV"));
    EXPECT_THAT(code, HasSubstr("FCALLSCSUB7(C_Mine,DMINE,dmine,DOUBLEV"));
    // The 3 is the parameter count of model c.
    EXPECT_THAT(code, HasSubstr("const size_t nPar = 3;\n"));
    const std::string macro = "FCALLSCSUB6(f_powerLaw";
    // The first and the last occurrence coincide, so models a and b share one wrapper. That there
    // is one at all is checked above.
    EXPECT_EQ(code.find(macro), code.rfind(macro));
}

TEST_F(ZembrantTest, StopsAtWhatItCannotUseAndLeavesTheOldFiles) {
    // Known contents show afterwards whether a failed run has touched these files.
    for (const char* name : {"functionMap.h", "funcWrappers.h", "funcWrappers.cxx"})
        writeText(folder / ("Zirvo/src/QXFunctions/" + std::string(name)), "old");
    const struct {
        const char *model, *message;
    } cases[] = {
        {"a 1 0 1 U_Class mix", "package name cannot be identical to  the name of a model"},
        {"a 1 0 1 C_foo_bar add", "must not contain \"_\" or \"$\" (foo_bar) ... exiting\n"},
        {"a 1 0 1 ab$foo add", "must not contain"},
        {"a 1 0 1 f add", "too short"},
    };
    for (const auto& [model, message] : cases) {
        writeText(modelFile, model);
        const ProgramResult result = run();
        EXPECT_EQ(result.status, 1) << model;
        EXPECT_THAT(result.err, HasSubstr(message));
        for (const char* name : {"functionMap.h", "funcWrappers.h", "funcWrappers.cxx"})
            EXPECT_EQ(generated(name), "old") << model;
    }
}

TEST_F(ZembrantTest, TellsWhichFileIsMissing) {
    std::filesystem::remove(templateFile);
    ProgramResult result = run();
    EXPECT_EQ(result.status, 1);
    EXPECT_THAT(result.err, HasSubstr("Unable to read wrapper template file at:\n"));

    // The template is still missing here, so this also shows that the model file is reported
    // first, with a status of its own.
    std::filesystem::remove(modelFile);
    result = run();
    EXPECT_EQ(result.status, 255);
    EXPECT_EQ(result.out, "");
    EXPECT_THAT(result.err, StartsWith("Unable to read model data file at "));
}

TEST_F(ZembrantTest, FailsWhenAFileCannotHoldAllThatIsWritten) {
    // Like a full disk; without the handler the signal would end the test.
    const auto former = std::signal(SIGXFSZ, SIG_IGN);
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    const ScratchFolder output;
    ModelMap map(modelFile, output.path(), "mine");
    // Done before the limit is set, so that only the writing can fail.
    outputOf([&] { map.processModelFile(); });
    rlimit small = usual;
    // Only the soft limit is lowered, since a process without privileges couldn't raise the hard
    // one again. The header is longer than 100 bytes.
    small.rlim_cur = 100;
    setrlimit(RLIMIT_FSIZE, &small);
    std::string message;
    try {
        map.writeMapFiles();
    } catch (const std::exception& error) {
        // Caught here so that the limit and the handler, which hold for the whole process, are
        // restored before anything is checked. Without an exception the message stays empty and
        // the check fails.
        message = error.what();
    }
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, former);
    EXPECT_THAT(message, HasSubstr(output / "mineFunctionMap.h"));
}

TEST_F(ZembrantTest, NamesFilesAfterAPackage) {
    const ScratchFolder output;
    ModelMap map(modelFile, output.path(), "mine");
    outputOf([&] { map.processModelFile(); });
    map.writeMapFiles();
    const std::string header = readText(output / "mineFunctionMap.h");
    EXPECT_THAT(header, StartsWith("//\n// Code auto-generated by rodidivirod (ZIRVO12 local \n"));
    // The package's name goes into the file names and the create function, but not into the
    // include guard.
    EXPECT_THAT(header, HasSubstr("#ifndef    FUNCTIONMAP_H\n"));
    EXPECT_THAT(header, HasSubstr("void  createmineFunctionMap();\n\nextern \"C\""));
    EXPECT_THAT(readText(output / "mineFunctionMap.cxx"), Not(HasSubstr("clearFunctionMap")));
}
