#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "cfaces/cfaces.h"
#include "plovark.h"
#include "selectioncore.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::SizeIs;
using testing::StartsWith;

namespace {

/// What reached the selection core, whole.
std::vector<std::string> tables, names, values;

void keepTable(const char* file, int* status, int length) {
    tables.emplace_back(file, length);
    *status = 0;
}

auto padded(const std::string& text, std::size_t length) {
    return AllOf(StartsWith(text + " "), SizeIs(length));
}

}  // namespace

// The core, as far as the shell needs one.
#pragma GCC visibility push(default)
Tcl_Interp* jlv_interp = nullptr;
void plov_common_init_(char*, int*, int) {
    cfaces::toPadded("$FOLDER", plov_zjk_.folderVariable, sizeof plov_zjk_.folderVariable);
    cfaces::toPadded("bin", plov_zjk_.folder, sizeof plov_zjk_.folder);
    cfaces::toPadded("core", plov_zjk_.stem, sizeof plov_zjk_.stem);
}
void plov_proc_command_(const char*, const int*, const int*, int) {}
void log_terminal(const char*, int) {}
void prompt_cmd(const char*, const char*) {}
int receive_ans(const char*, char*) { return 1; }
void c_fcerr(const char*) {}
void zjktbldcm_(const char* file, int* status, int length) { keepTable(file, status, length); }
void tbldkw1_(const char* file, int* status, int length) { keepTable(file, status, length); }
void tbldky_(const char* file, int* status, int length) { keepTable(file, status, length); }
void tbldal_(const char* file, int* status, int length) { keepTable(file, status, length); }
void tbgtky_(int* index, char*, char*, int*, int*, int*, int, int) { *index = -1; }
void tbgtpr_(int* index, char*, char*, char*, char*, char*, char*, char*, int, int, int, int, int,
             int, int) {
    *index = -1;
}
void yinit_() {}
void ycapcmd_(const char*, int) {}
void ycappar_(const char* name, int length) { names.emplace_back(name, length); }
void ycapval_(const char* value, int length) { values.emplace_back(value, length); }
void zjkopenlog_() {}
void zjkcloselog_() {}
#pragma GCC visibility pop

TEST(SelectionCore, GetsTextsOfFixedLengthsUnlessTheyAreLonger) {
    jlv_interp = Tcl_CreateInterp();
    setenv("FOLDER", "/tables", 1);
    char prefix[10];
    int length = 0;
    plov_init_(prefix, &length, sizeof prefix);
    EXPECT_THAT(
        tables,
        ElementsAre(padded("/tables/bin/tcore.cmd1", 255), padded("/tables/bin/tcore.kw", 255),
                    padded("/tables/bin/tcore.key", 255), padded("/tables/bin/core.udc1", 255)));

    const int position = 1;
    const std::string path(250, 'p'), argument = "infile=" + path;
    ldcmdpar_(&position, "infile=a.fits", 13);
    ldcmdpar_(&position, argument.c_str(), static_cast<int>(argument.size()));
    EXPECT_THAT(names, ElementsAre(padded("infile", 30), padded("infile", 30)));
    EXPECT_THAT(values, ElementsAre(padded("a.fits", 200), path));
    Tcl_DeleteInterp(jlv_interp);
}
