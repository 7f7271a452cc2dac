/// Makes a history of the gain's drift from the events of a pixel that sees a calibration line.

#include <array>
#include <cstdio>
#include <cstdlib>
#include <memory>

#include "driftfile.h"
#include "eventbank/eventbank.h"
#include "leapseconds.h"
#include "libqwt/qwt.h"
#include "modulework/modulework.h"
#include "text/text.h"
#include "zandrok.h"
#include "zhv_gain/pulseheight.h"

using eventbank::Key;
using modulework::enter;
using modulework::FileName;
using modulework::formatted;
using modulework::Setting;
using zhvdrift::DriftFile;
using zhvdrift::DriftHistory;

const char ZHVdriftMake_version[] = "version 1.7";

namespace {

const char* const name = "ZHVdriftMake";
// The result of addEvent for an event that adds nothing to the mean; one that counts gives 0.
constexpr int notUsed = 2;

using Grade = std::array<char, 2>;

/// The events that a user may leave out by their grade; all others count.
struct GradeChoice {
    Grade grade;
    bool isUsed;
};

struct Parameters {
    FileName driftfile{"none"}, gainfile, leapfile{"REFDATA"};
    bool clobber = false;
    double gainTrim = 1;
    // The settings and historyLines pick these by index, so the order is fixed: Hp, Mp, Ms, Lp,
    // Ls.
    std::array<GradeChoice, 5> grades{{{{'H', 'p'}, true},
                                       {{'M', 'p'}, true},
                                       {{'M', 's'}, false},
                                       {{'L', 'p'}, false},
                                       {{'L', 's'}, false}}};
    int referencePixel = 0, lowest = 5800, highest = 6000, groupSize = 500;
    double mean = 5894.4;
    zhvgain::Spread spread;
};
// The settings point into this object, so it has to stay where it is. New values are assigned to
// it; it is never replaced by another object.
Parameters par;

const std::vector<Setting> settings{
    {"driftfile", "DRIFTFILE", "output gain drift file", &par.driftfile},
    {"clobber", "CLOBBER", "overwrite output file if exists", &par.clobber},
    {"gainfile", "GAINFILE", "gain file name", &par.gainfile},
    {"gain_trim", "GAIN_TRIM", "gain trimming factor", &par.gainTrim, "%.6f"},
    {"use_Hp", "USE_Hp", "use Hp events", &par.grades[0].isUsed},
    {"use_Mp", "USE_Mp", "use Mp events", &par.grades[1].isUsed},
    {"use_Ms", "USE_Ms", "use Ms events", &par.grades[2].isUsed},
    {"use_Lp", "USE_Lp", "use Lp events", &par.grades[3].isUsed},
    {"use_Ls", "USE_Ls", "use Ls events", &par.grades[4].isUsed},
    {"leapfile", "LEAPFILE", "leap seconds table file name", &par.leapfile},
    {"pixref", "REFERENCE_PIXEL", "reference pixel to calc mean pi", &par.referencePixel, "%02d"},
    {"pimin", "PI_MIN", "minimum pi to calc mean pi", &par.lowest},
    {"pimax", "PI_MAX", "maximum pi to calc mean pi", &par.highest},
    {"pimean", "PI_MEAN", "mean pi of mnka", &par.mean, "%.6f"},
    {"numpimax", "NUMPI_MAX", "maximum numpi to calc mean pi", &par.groupSize},
    {"rand_seed", "RANDOM_SEED", "random number seed", &par.spread.seed},
    {"rand_skip", "SKIP_RANDOM", "random number skip count", &par.spread.skipped, "%.0f"}};

// What lives from start to finish. The gains are released with std::free, so they must come from
// malloc or its kin.
struct Run {
    zhvgain::Gains gains{nullptr, std::free};
    std::unique_ptr<DriftFile> file;
    DriftHistory history;
    std::string infile;
    Key<double> time{"ZHV:TIME"};
    Key<int> pulseHeight{"ZHV:PHA"}, pixel{"ZHV:PIXEL"};
    Key<Grade> type{"ZHV:TYPE"};
};
// Null before start and after finish.
std::unique_ptr<Run> run;

std::unique_ptr<DriftFile> createFile() {
    // "none" is also the default, so a run without a chosen name fails here.
    if (text::isNone(par.driftfile.text)) modulework::fail("driftfile must name the new history");
    const std::string creator = formatted("QWT %s %s", name, ZHVdriftMake_version);
    return std::make_unique<DriftFile>(par.driftfile.text, par.clobber, creator,
                                       eventbank::inputFile());
}

void start() {
    modulework::showSettings(name, settings);
    // The casts are needed because braces don't allow a narrowing from int to double.
    const DriftHistory::Line line{static_cast<double>(par.lowest), static_cast<double>(par.highest),
                                  par.mean, par.groupSize};
    // The run exists before the steps that can fail, still without a file; finish sees that and
    // writes nothing. make_unique can't take designated initializers, hence the plain new.
    run.reset(new Run{.file = nullptr,
                      .history = DriftHistory(line, par.gainTrim),
                      .infile = eventbank::inputName()});
    zhvevents::startLeapSeconds(par.leapfile.text);
    std::puts("");
    run->gains = zhvgain::readGains(par.gainfile.text);
    // The output is created after the gains have been read.
    run->file = createFile();
    par.spread.start(name);
}

bool isGradeUsed(const Grade& grade) {
    for (const GradeChoice& choice : par.grades)
        if (choice.grade == grade) return choice.isUsed;
    return true;
}

// Takes one event: it passes the pixel and grade tests, gets a pulse invariant from the gain at
// its time, and joins the current group. A row goes to the file as soon as a group is finished.
int addEvent() {
    const double time = run->time.get();
    const int pulseHeight = run->pulseHeight.get(), pixel = run->pixel.get();
    // Comes before the tests below, so that the history learns the time of events from other
    // pixels and grades too.
    run->history.see(time);
    if (pixel != par.referencePixel || !isGradeUsed(run->type.get())) return notUsed;
    const zhv_gain* const gain =
        zhv_gain_param_get(run->gains.get(), par.referencePixel, time, nullptr);
    // The function has no gain for this pixel and time, and the whole module stops instead of
    // passing over the event.
    if (!gain) throw modulework::ReportedFailure();
    const double spread = par.spread(pulseHeight);
    if (gain->method != 0)
        modulework::fail("unknown method=%d for PIXEL=%d, TIME=%.3f", gain->method, pixel, time);
    // The history can turn the value down, and such an event isn't counted as used.
    if (!run->history.add(zhvgain::evaluate(*gain, spread))) return notUsed;
    // finishGroup gives a row just when it closes a group; otherwise there is nothing to write
    // yet.
    if (const auto row = run->history.finishGroup(time)) run->file->write(*row);
    return 0;
}

const char* yesOrNo(bool value) { return value ? "yes" : "no"; }

// The settings as they are recorded in the output, one string to a line. The infile is passed in
// because the run has already been taken out of its global by then.
std::vector<std::string> historyLines(const std::string& infile) {
    const auto isUsed = [](int grade) { return yesOrNo(par.grades[grade].isUsed); };
    return {"  infile='" + infile + "'",
            "  driftfile='" + par.driftfile.text + "'",
            formatted("  clobber=%s", yesOrNo(par.clobber)),
            "  gainfile='" + par.gainfile.text + "'",
            formatted("  gain_trim=%.6f", par.gainTrim),
            formatted("  use_Hp=%s, use_Mp=%s, use_Ms=%s, use_Lp=%s, use_Ls=%s", isUsed(0),
                      isUsed(1), isUsed(2), isUsed(3), isUsed(4)),
            "  leapfile='" + par.leapfile.text + "'",
            formatted("  rand_seed=%d, rand_skip=%.0f", par.spread.seed, par.spread.skipped)};
}

void finish() {
    // Taking the run out first means that it is released on every way out of here, also when a
    // later step throws.
    const std::unique_ptr<Run> finished = std::move(run);
    // There is nothing to complete if start never ran or stopped before the file was made, or if
    // the framework reports a failure.
    if (!finished || !finished->file || qwt_has_failed()) return;
    // The last group may be incomplete; its row must be written before the file is finished.
    if (const auto row = finished->history.finish()) finished->file->write(*row);
    finished->file->finish(finished->history.start(), name, historyLines(finished->infile));
    std::printf("%s: gain history file '%s' created\n", name, par.driftfile.plain());
}

}  // namespace

void ZHVdriftMake_startup(int* status) {
    // Puts the defaults back in place, so the pointers in the settings stay valid.
    par = {};
    *status = 0;
}
void ZHVdriftMake_com(int* status) {
    // Read before enter gets the pointer, since the status that comes in tells whether the
    // settings are asked for as a menu.
    const bool isMenu = *status == 0;
    enter(name, status, [&] { modulework::readSettings(name, settings, isMenu); });
}
void ZHVdriftMake_init(int* status) { enter(name, status, start); }
void ZHVdriftMake_his(int* status) { *status = 0; }
void ZHVdriftMake_bgnrun(int* status) { *status = 0; }
// The two numbers that come with the call are ignored: addEvent gets its values through the keys
// of the run.
void ZHVdriftMake_ana(int, int, int* status) { enter(name, status, addEvent); }
void ZHVdriftMake_endrun(int* status) { *status = 0; }
void ZHVdriftMake_exit(int* status) { enter(name, status, finish); }
