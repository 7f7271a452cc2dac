/*
 * Opens an event file and fills the shared state blocks from its headers, so that later steps know
 * the instrument, the modes, the column numbers and the scales. Both entry points pack their
 * arguments into a Request and pass it to open, which runs EventFile::read and turns exceptions
 * into a status. Reading begins at the header where the file opens and then moves to the events
 * table. The detector type found at the start decides which keys and columns are needed
 * afterwards, and isFull adds those for sky coordinates and housekeeping.
 */
#include "eventfile.h"

#include <algorithm>
#include <string>

#include "headerkeys.h"
#include "keywordcodes.h"
#include "libjyv/messages.h"
#include "stateblocks.h"
#include "unitfile.h"

using cfaces::fromPadded;
using morquet::Failure;
using morquet::findKey;
using morquet::numbered;
using morquet::require;
using morquet::requireKey;
using morquet::UnitFile;

namespace {

/// A text that the caller receives.
struct CallerText {
    char* text = nullptr;
    int length = 0;
    void set(const std::string& value) const { cfaces::toPadded(value, text, length); }
};

// Holds the caller's arguments in one form for both entry points. The column names are the
// caller's wishes; for some columns findColumns has a second name to fall back on.
struct Request {
    std::string file;
    int unit;
    CallerText tlmFile, creator, instrument, method;
    std::string time, eleX, eleY, ccdid, detX, detY, pha, pi;
    bool isFull = false;  ///< with what analysing tools need
    // These have no buffer unless the request is full, so they may be set only under isFull.
    CallerText object{}, sequence{};
};

/// Opens the file step by step, as its headers are read.
class EventFile {
public:
    // The request is kept by reference and must outlive this object. A failure to open carries an
    // empty message, for which the handler in open prints nothing.
    EventFile(const Request& request, int& extension)
        : request_(request), file_(request.unit, request.file, READWRITE, "") {
        // The caller receives the number before the check, so it is set even when the primary
        // array is refused.
        extension = file_.extension();
        if (extension == 0) throw Failure(1, "Primary array not supported");
    }

    void read() {
        readOrigin();
        // isGasImager relies on the detector type that readOrigin has just stored. Both branches
        // have to run before moveToEvents leaves the current header.
        if (isGasImager())
            findRiseTimeScale();
        else
            readCcdSettings();
        moveToEvents();
        // The sky coordinates further down build their key names from the column numbers found
        // here.
        findColumns();
        requireKey(file_, "TSTART", start_stop_.tstart, "Cannot get TSTART");
        requireKey(file_, "TSTOP", start_stop_.tstop, "Cannot get TSTOP");
        // Gas imagers take their channel numbers from the header. For CCD cameras they follow from
        // the data mode, 2048 for mode 2 and 4096 for the others, but a full request leaves them
        // as they were.
        if (isGasImager())
            readGasImagerChannels();
        else if (!request_.isFull)
            transform_.pi_channels = operation_mode_.pha_channels =
                operation_mode_.data_mode == 2 ? 2048 : 4096;
        if (request_.isFull) readSkyCoordinates();
        // An exception in a step above skips this call, apart from the one failure for which
        // moveToEvents makes it itself.
        file_.keepOpen();
    }

private:
    static bool isGasImager() { return operation_mode_.detector_type == morquet::gasImager; }

    template <typename T>
    T get(const std::string& key, const std::string& message) const {
        T value{};
        requireKey(file_, key, value, message);
        return value;
    }

    void readOrigin();
    void findNominal(const std::string& key, const std::string& padding, float& value) const;
    void findRiseTimeScale() const;
    void readRiseTimeScale() const;
    void readCcdSettings() const;
    void moveToEvents();
    void readModes() const;
    void findColumns() const;
    void readGasImagerChannels() const;
    void readSkyCoordinates() const;

    const Request& request_;
    UnitFile file_;
};

void EventFile::readOrigin() {
    const auto telescope = get<std::string>("TELESCOP", "Cannot determine telescope");
    // The name may stand anywhere in the value, so additions before or behind it do no harm.
    if (telescope.find("VOLQ") == telescope.npos)
        throw Failure(1, "Is this VOLQ data? TELESCOP= " + telescope);
    const auto instrument = get<std::string>("INSTRUME", "Cannot determine detector");
    request_.instrument.set(instrument);
    operation_mode_.instrument = morquet::instrumentCode(instrument);
    if (operation_mode_.instrument < 0) throw Failure(1, " Unknown instrument: " + instrument);
    // The codes are ordered: those from firstGasImager on are gas imagers and those from 0 up to
    // it are CCD cameras. Each later use of isGasImager rests on this assignment.
    operation_mode_.detector_type = operation_mode_.instrument >= morquet::firstGasImager
                                        ? morquet::gasImager
                                        : morquet::ccdCamera;
    request_.tlmFile.set(get<std::string>("TLM_FILE", "Cannot determine TLM_FILE"));
    if (request_.isFull) {
        // Both begin as N/A and the results of findKey are not looked at, so an absent key is no
        // failure here.
        std::string object = "N/A", sequence = "N/A";
        findKey(file_, "OBJECT", object, "Cannot determine OBJECT");
        request_.object.set(object);
        findKey(file_, "SEQNUM", sequence, "Cannot determine SEQNUM");
        request_.sequence.set(sequence);
    }
    findNominal("RA_NOM", " ", aspect_.nom_ra);
    findNominal("DEC_NOM", "", aspect_.nom_dec);
    std::string creator;
    const std::string message = "Cannot determine CREATOR/AUTHOR";
    // AUTHOR is asked for only where CREATOR is absent, and the reading fails only if both are.
    if (!findKey(file_, "CREATOR", creator, message)) requireKey(file_, "AUTHOR", creator, message);
    request_.creator.set(creator);
}

// An absent key leads to a warning and the value 0, not to a failure. The padding changes nothing
// but the text of the warning.
void EventFile::findNominal(const std::string& key, const std::string& padding,
                            float& value) const {
    if (findKey(file_, key, value, "Cannot determine " + key + " in primary header")) return;
    jyv::echo("WARNING: Cannot find " + key + padding + " in primary hdr, set to zero");
    value = 0;
}

/// Two to that power, as the shift of a 32-bit integer gives it.
float binFactor(int power) {
    if (power <= 0) return 1;
    // A power of 3 gives 8. Shifting an unsigned 1 keeps 31 defined, and the conversion makes it
    // -2147483648; from 32 on, where a shift would be undefined, the result is 0. No power gives
    // -1, so this can stand for a missing factor.
    return power > 31 ? 0 : static_cast<float>(static_cast<int>(1U << power));
}

void EventFile::findRiseTimeScale() const {
    int lowest = 0, power = 0;
    // The -1 marks values that this header lacks. readGasImagerChannels looks at the factor later
    // and, if it is still -1, demands both keys from the events table.
    cal_.rt_lower_disc = cal_.rt_bin_factor = -1;
    if (findKey(file_, "RT_LD", lowest, "Cannot get RT_LD"))
        cal_.rt_lower_disc = static_cast<float>(lowest);
    if (findKey(file_, "RT_B_CD", power, "Cannot get RT_B_CD"))
        cal_.rt_bin_factor = binFactor(power);
}

// Reads both keys again even if the first header had one of them, so the two values come from the
// same header.
void EventFile::readRiseTimeScale() const {
    cal_.rt_lower_disc = static_cast<float>(get<int>("RT_LD", "Cannot get RT_LD"));
    cal_.rt_bin_factor = binFactor(get<int>("RT_B_CD", "Cannot get RT_B_CD"));
}

// One key for the whole camera, or four that end in the numbers 0 to 3.
struct HousekeepingGroup {
    const char* name;
    bool isForEachCcd;
};
// The order is that of the values in wqj_ob_params_.hk, so a change here moves all that follow.
// Eight single keys and nine groups of four make 44 values. The first six are single, so _LVDU0
// goes to index 6 and _LVDU2 to index 8.
constexpr HousekeepingGroup housekeeping[] = {
    {"_AEPOW", false}, {"_AEANL", false}, {"_DESTA", false}, {"BIASHV", false}, {"_ARENA", false},
    {"_LVENA", false}, {"_LVDU", true},   {"_LVDL", true},   {"_ARIO", true},   {"_STAH", true},
    {"_ENDH", true},   {"BIASOF", false}, {"CCDMOD", false}, {"_STAV", true},   {"_ENDV", true},
    {"_EVTR", true},   {"_SPTR", true}};

template <std::size_t count>
void readSwitches(const std::string& text, int (&switches)[count]) {
    // The text 0110 gives 0, 1, 1, 0. Characters other than 1 count as off, and so do places
    // beyond the end of a short text.
    for (std::size_t i = 0; i < count; ++i) switches[i] = i < text.size() && text[i] == '1';
}

void EventFile::readCcdSettings() const {
    // The keys count the cameras from 0 and the instrument codes from 1, so instrument 1 has keys
    // that begin with S0.
    const std::string camera = "S" + std::to_string(operation_mode_.instrument - 1);
    if (request_.isFull) {
        // The pointer moves on with each key read, through both loops, and so needs no index of
        // its own.
        int* value = wqj_ob_params_.hk;
        for (const auto& [name, isForEachCcd] : housekeeping)
            for (int ccd = 0; ccd < (isForEachCcd ? 4 : 1); ++ccd)
                requireKey(file_, camera + name + (isForEachCcd ? std::to_string(ccd) : ""),
                           *value++, "Cannot get WQJ AE/DE/LV/AD keywords");
    }
    auto& [ccds, grades, hk] = wqj_ob_params_;
    readSwitches(get<std::string>(camera + "CCDPOW", "Cannot get WQJ CCDPOW keyword"), ccds);
    // readSwitches leaves only 0 and 1, so counting the ones gives the number of CCDs that are on.
    // The gain file's table is later chosen by it.
    operation_mode_.n_ccds_on = static_cast<int>(std::count(ccds, ccds + 4, 1));
    if (request_.isFull)
        readSwitches(get<std::string>(camera + "_GRADE", "Cannot get WQJ GRADE keyword"), grades);
}

void EventFile::moveToEvents() {
    // From here on, keys are read from the header of the events table. The move also gives its
    // number of rows.
    operation_mode_.event_rows =
        file_.moveToTable(file_.extension(), "Error moving to requested extension (1)",
                          "File extension type not supported");
    readModes();
    int columns = 0, status = 0;
    require(fits_get_num_cols(file_, &columns, &status), "Error getting extension header info");
    // A scale of 1 and an offset of 0 make CFITSIO deliver the stored numbers as they are,
    // whatever scaling the header names. This holds for the open file only and does not change its
    // header. A failure stays in status, which makes the remaining calls do nothing.
    for (int column = 1; column <= columns; ++column) fits_set_tscale(file_, column, 1, 0, &status);
    // On this failure the file stays open, and the empty message keeps open from printing an
    // error.
    if (status) file_.keepOpen();
    require(status, "");
}

void EventFile::readModes() const {
    const auto mode = get<std::string>("DATAMODE", "Cannot determine DATAMODE");
    operation_mode_.data_mode = morquet::dataModeCode(mode);
    if (operation_mode_.data_mode < 0) throw Failure(1, "Unknown DATAMODE: " + mode);
    // Modes up to 2 count as imaging for gas imagers and up to 3 for CCD cameras. readModes runs
    // before findColumns, which chooses column names by the mode.
    const int lastImagingMode = isGasImager() ? 2 : 3;
    if (operation_mode_.data_mode > lastImagingMode)
        throw Failure(1, "Non-imaging data modes not supported: " + mode);

    std::string rate;
    int status = 0;
    if (morquet::readKey(file_, "BIT_RATE", rate, &status))
        morquet::failAloud(1, "Cannot determine BIT_RATE:");
    operation_mode_.bit_rate = morquet::bitRateCode(rate);
    if (operation_mode_.bit_rate < 0) morquet::failAloud(1, "Unknown BIT_RATE: " + rate);
}

void EventFile::findColumns() const {
    // The wording of the messages depends on isFull. A column that is not sought for a detector or
    // mode keeps its earlier number, such as col_pi for a CCD camera in mode 1.
    OperationModeBlock& mode = operation_mode_;
    const std::string missing = request_.isFull ? " column do not exist" : " column does not exist";
    const auto find = [&](const std::string& name, const std::string& message) {
        return morquet::requireColumn(file_, name, message);
    };
    // Tries the caller's name first. findColumn gives 0 where there is no such column, and then
    // the second name must exist.
    const auto findEither = [&](const std::string& name, const std::string& other,
                                const std::string& message) {
        const int column = fitscalls::findColumn(file_, name);
        return column ? column : find(other, message);
    };
    mode.col_time = find(request_.time, "TIME column does not exist");
    mode.col_sky_x = find("X", "SKY X or Y" + missing);
    mode.col_sky_y = find("Y", "SKY X or Y" + missing);
    if (isGasImager()) {
        const std::string both = "PHA or PI" + missing;
        // A full request takes the caller's name or fails. Otherwise a second name is tried, which
        // is PHAS in mode 1 and PHA in the others.
        mode.col_pha =
            request_.isFull
                ? find(request_.pha, both)
                : findEither(request_.pha, mode.data_mode == 1 ? "PHAS" : "PHA", "PHA" + missing);
        mode.col_pi = request_.isFull ? find(request_.pi, both)
                                      : findEither(request_.pi, "PI", "PI" + missing);
        mode.col_spread = find("SPREAD", "SP, or RT" + missing);
        mode.col_rise_time = find("RISE_TIME", "SP, or RT" + missing);
        mode.col_rti = find("RTI", "RTI" + missing);
    } else {
        // A full request is handled like mode 1 whatever the data mode is: PHAS is the second
        // name, and no PI column is sought.
        const bool isFaint = request_.isFull || mode.data_mode == 1;
        mode.col_pha = findEither(request_.pha, isFaint ? "PHAS" : "PHA", "PHA" + missing);
        if (!isFaint) mode.col_pi = findEither(request_.pi, "PI", "PI" + missing);
        mode.col_ccdid = find(request_.ccdid, "CCD ID " + missing);
    }
    mode.col_ele_x = find(request_.eleX, "ELECTRONIC X or Y" + missing);
    mode.col_ele_y = find(request_.eleY, "ELECTRONIC X or Y" + missing);
    mode.col_det_x = find(request_.detX, "DETECTOR X or Y" + missing);
    mode.col_det_y = find(request_.detY, "DETECTOR X or Y" + missing);
}

void EventFile::readGasImagerChannels() const {
    OperationModeBlock& mode = operation_mode_;
    transform_.pi_channels = mode.pha_channels = get<int>("PHA_BINS", "Cannot get PHA_BINS");
    const std::string message = "Cannot get RISE_BIN or RISEBINS";
    // Either spelling of the key will do, and the reading fails only where both are absent.
    if (!findKey(file_, "RISEBINS", mode.rise_bins, message))
        requireKey(file_, "RISE_BIN", mode.rise_bins, message);
    mode.spread_bins = get<int>("SP_BINS", "Cannot get SP_BINS");
    const int x = get<int>("RAWXBINS", "Cannot get RAWXBINS"),
              y = get<int>("RAWYBINS", "Cannot get RAWYBINS");
    if (x != y) jyv::echo("WARNING: X and Y scales differ !!!");
    // Sides that differ give a warning and no failure. For 64 and 256, a full request takes 64 and
    // the other kind 256.
    mode.raw_bins = request_.isFull ? std::min(x, y) : std::max(x, y);
    const auto method = get<std::string>("POS_DET", "Cannot determine POS_DET");
    // The caller's text for the method is written for gas imagers only; with CCD cameras it stays
    // as it was.
    request_.method.set(method);
    mode.pos_det = morquet::positionMethodCode(method);
    if (mode.pos_det < 0) throw Failure(1, "Unknown POS_DET keyword walue");
    // The comparison is exact, because findRiseTimeScale assigns the same -1 and binFactor does
    // not produce it.
    if (cal_.rt_bin_factor == -1) readRiseTimeScale();
}

/// Two values that are both replaced where one is missing.
void findPair(fitsfile* file, const std::string& first, const std::string& second,
              const std::string& message, float substitute, float& a, float& b) {
    // If only the second key is absent, the value already read for the first is replaced too, so a
    // pair is either wholly from the file or wholly the substitute.
    if (!findKey(file, first, a, message) || !findKey(file, second, b, message)) a = b = substitute;
}

void EventFile::readSkyCoordinates() const {
    // The keys of a table column end in its number: with the sky X in column 5, its reference
    // value is in TCRVL5. findColumns must therefore have run before.
    const auto [skyX, skyY] = std::pair(operation_mode_.col_sky_x, operation_mode_.col_sky_y);
    const auto readPair = [&](const std::string& root, auto& x, auto& y,
                              const std::string& message) {
        requireKey(file_, numbered(root, skyX), x, message);
        requireKey(file_, numbered(root, skyY), y, message);
    };
    AspectBlock& aspect = aspect_;
    // The value is dropped; the call only makes sure that the key exists.
    get<std::string>("RADECSYS", " cannot get RADECSYS");
    requireKey(file_, "EQUINOX", aspect.equinox, " cannot get EQUINOX");
    // The two types are read but not compared with anything, so only their absence is a failure.
    std::string typeX, typeY;
    readPair("TCTYP", typeX, typeY, " cannot get RA---TAN/DEC--TAN");
    readPair("TCRVL", aspect.sky_ref_ra, aspect.sky_ref_dec, " cannot get TCRVLn");
    readPair("TCRPX", aspect.sky_x_ref_pix, aspect.sky_y_ref_pix, " cannot get TCRPCn");
    readPair("TCDLT", aspect.sky_x_scale, aspect.sky_y_scale, " cannot get TCDLTn");
    readPair("TLMAX", aspect.sky_x_size, aspect.sky_y_size, " cannot get TLMAXn");
    // A missing mean position is no failure and becomes -999 in both values. The optical axis on
    // the sky below is treated likewise, with -1.
    findPair(file_, "RA__MEAN", "DEC_MEAN", " cannot get RA__MEAN/DEC_MEAN", -999,
             aspect.bin_mean_ra, aspect.bin_mean_dec);
    requireKey(file_, "RA_PNT", aspect.mean_ra, " cannot get RA_PNT/DEC_PNT");
    requireKey(file_, "DEC_PNT", aspect.mean_dec, " cannot get RA_PNT/DEC_PNT");
    requireKey(file_, "PA_PNT", aspect.mean_roll, " cannot get PA_PNT");
    requireKey(file_, numbered("OPTIC", operation_mode_.col_det_x), telescope_.opt_axis_det_x,
               " cannot get DET OPTICn");
    requireKey(file_, numbered("OPTIC", operation_mode_.col_det_y), telescope_.opt_axis_det_y,
               " cannot get DET OPTICn");
    findPair(file_, numbered("OPTIC", skyX), numbered("OPTIC", skyY), " cannot get SKY OPTICn", -1,
             telescope_.opt_axis_sky_x, telescope_.opt_axis_sky_y);
}

void open(const Request& request, int* extension, int* status) {
    // A status other than zero on entry leaves everything untouched, including the extension and
    // the caller's texts.
    if (*status) return;
    cfaces::guarded(
        status, [&] { EventFile(request, *extension).read(); },
        [](const std::exception& error) {
            // An empty message marks a failure that is not to be printed here.
            if (*error.what()) jyv::error(error.what());
        });
}

}  // namespace

// The lengths of the texts follow behind the other arguments, in the order of the texts. The
// unnamed ones belong to the two unnamed column names and must stay, or the lengths of the PHA and
// PI names would shift. object and sequence are left out, which fits a request that is not full.
void open_volq_data_(const char* file, char* tlm_file, char* creator, const int* unit,
                     int* extension, char* instrume, char* pos_det, const char* time_column,
                     const char* ele_x_column, const char* ele_y_column, const char* ccdid_column,
                     const char* det_x_column, const char* det_y_column, const char*, const char*,
                     const char* pha_column, const char* pi_column, const void*, int* status,
                     int file_length, int tlm_file_length, int creator_length, int instrume_length,
                     int pos_det_length, int time_length, int ele_x_length, int ele_y_length,
                     int ccdid_length, int det_x_length, int det_y_length, int, int, int pha_length,
                     int pi_length) {
    open({.file = fromPadded(file, file_length),
          .unit = *unit,
          .tlmFile = {tlm_file, tlm_file_length},
          .creator = {creator, creator_length},
          .instrument = {instrume, instrume_length},
          .method = {pos_det, pos_det_length},
          .time = fromPadded(time_column, time_length),
          .eleX = fromPadded(ele_x_column, ele_x_length),
          .eleY = fromPadded(ele_y_column, ele_y_length),
          .ccdid = fromPadded(ccdid_column, ccdid_length),
          .detX = fromPadded(det_x_column, det_x_length),
          .detY = fromPadded(det_y_column, det_y_length),
          .pha = fromPadded(pha_column, pha_length),
          .pi = fromPadded(pi_column, pi_length)},
         extension, status);
}

// Differs from open_volq_data_ in the two further texts, whose lengths stand behind that of the
// creator, and in isFull, which makes read demand the housekeeping, grade and sky keys.
void read_volq_data_(const char* file, char* tlm_file, char* creator, char* object, char* seqnum,
                     const int* unit, int* extension, char* instrume, char* pos_det,
                     const char* time_column, const char* ele_x_column, const char* ele_y_column,
                     const char* ccdid_column, const char* det_x_column, const char* det_y_column,
                     const char*, const char*, const char* pha_column, const char* pi_column,
                     const void*, int* status, int file_length, int tlm_file_length,
                     int creator_length, int object_length, int seqnum_length, int instrume_length,
                     int pos_det_length, int time_length, int ele_x_length, int ele_y_length,
                     int ccdid_length, int det_x_length, int det_y_length, int, int, int pha_length,
                     int pi_length) {
    open({.file = fromPadded(file, file_length),
          .unit = *unit,
          .tlmFile = {tlm_file, tlm_file_length},
          .creator = {creator, creator_length},
          .instrument = {instrume, instrume_length},
          .method = {pos_det, pos_det_length},
          .time = fromPadded(time_column, time_length),
          .eleX = fromPadded(ele_x_column, ele_x_length),
          .eleY = fromPadded(ele_y_column, ele_y_length),
          .ccdid = fromPadded(ccdid_column, ccdid_length),
          .detX = fromPadded(det_x_column, det_x_length),
          .detY = fromPadded(det_y_column, det_y_length),
          .pha = fromPadded(pha_column, pha_length),
          .pi = fromPadded(pi_column, pi_length),
          .isFull = true,
          .object = {object, object_length},
          .sequence = {seqnum, seqnum_length}},
         extension, status);
}
