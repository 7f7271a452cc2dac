/*
 * Turns numbered plot calls into Tcl commands and binary arrays for the widget. zkdriv_ picks a
 * function by opcode; drawing calls convert device pixels to plot coordinates and collect points,
 * which go out as curves when the colour, style or width is set or the plot is flushed. Commands
 * wait in a queue that is sent ahead of any data or question, so the widget sees everything in
 * order. Two static objects, one for the drawing and one for the connection, hold all state
 * between calls. A page begins before its scaling is set, and the scaling is fixed by the first
 * thing drawn.
 */
#include "zkdriv.h"

#include <unistd.h>
#include <xpa.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <string>
#include <utility>

#include "cfaces/cfaces.h"
#include "text/formatted.h"
#include "widgetaccess/widgetaccess.h"

namespace {

constexpr const char* deviceName = "ZUK (a tk plotting device)";
// Indexed by lineStyle, which is one less than the number that opcode 19 brings. The size of this
// table is the limit for accepted styles.
constexpr const char* dashes[] = {"{ }", "10", "{15 10 4 10}", "{4 4}", "{15 10 4 10 4 10 4 10}"};
constexpr int colourCount = 256;
/// More than this many characters of commands aren't held back.
constexpr std::size_t fullQueue = 60000;
constexpr float largest = std::numeric_limits<float>::max();
/// Between two lines that don't join.
constexpr ZukPoint gap = {largest, largest};

using text::formatted;
using Colour = std::array<int, 3>;

// Index i starts as the grey i, i, i, then 1 to 4 become black, red, green and blue. No new page
// restores these, so changes by setColour last as long as the process.
std::array<Colour, colourCount> firstColours() {
    std::array<Colour, colourCount> colours;
    for (int i = 0; i < colourCount; ++i) colours[i] = {i, i, i};
    colours[1] = {0, 0, 0};
    colours[2] = {255, 0, 0};
    colours[3] = {0, 255, 0};
    colours[4] = {0, 0, 255};
    return colours;
}

struct Image {
    int number = -1;
    std::size_t width = 0, height = 0;
    std::array<float, 4> matrix = {};  ///< plot coordinates for a step in x, then for one in y
    ZukPoint corner = {0, 0};
    std::vector<std::uint8_t> pixels;
    // Crossed over at first, so the first pixel sets both: a 7 gives 7 and 7.
    int lowest = 255, highest = 0;
};

// Plot coordinates are (device - offset) / scale on each side. curveNumber only goes up, even
// across pages, so curve names don't repeat within a process.
struct Driver {
    int resolution = 72;  ///< pixels per inch
    int lineWidth = 1, lineStyle = 0, colourIndex = 1;
    std::array<Colour, colourCount> colours = firstColours();
    int pageWidth = -1, pageHeight = -1;  ///< negative: not known
    int graph = 0;
    // While this is set the scaling may still change; once the bounds are sent, it is fixed until
    // the page ends or a new one begins.
    bool areBoundsPending = false;
    ZukPoint offset = {0, 0}, scale = {1, 1};
    ZukCurve dots = {false, {}}, lines = {true, {}};
    int curveNumber = 0;
    Image image;
};

// The name is chosen at the first opening and outlives closing; the handle is null while closed.
struct Connection {
    XPA handle = nullptr;
    std::string name, queue;
};

Driver& driver() {
    static Driver only;
    return only;
}
Connection& connection() {
    static Connection only;
    return only;
}

void queue(const std::string& command) { sendSetCmdToZuk(command.c_str(), nullptr, zukQueue); }
void sendQueue() { sendSetCmdToZuk("", nullptr, zukSendQueue); }

// The cast cuts towards zero, so this rounds values from 0 up: 3.6 gives 4 and 2.4 gives 2.
int nearest(float value) { return static_cast<int>(value + 0.5F); }
bool isColour(int index) { return index >= 0 && index < colourCount; }

/// Exchanges with the one access point that the connection is for.
int sendNow(const std::string& command, const void* data, std::size_t length) {
    Connection& zuk = connection();
    // Single pointers are enough for the name and message lists, because the last argument limits
    // the exchange to one access point.
    char *name = nullptr, *message = nullptr;
    std::string parameters = command, mode;
    // XPA takes the data as changeable, but only reads them.
    char* bytes = static_cast<char*>(const_cast<void*>(data));
    const int count = XPASet(zuk.handle, zuk.name.data(), parameters.data(), mode.data(), bytes,
                             length, &name, &message, 1);
    return postProcessCall(count, &name, &message);
}

int sendQueueNow() {
    // Emptied before sending, so commands that fail are dropped and not repeated with the next
    // batch. An empty queue counts as success.
    const std::string commands = std::exchange(connection().queue, {});
    return commands.empty() ? 0 : sendNow("tcl", commands.data(), commands.size());
}

bool isWidgetThere() {
    char* version = nullptr;
    std::size_t length = 0;
    const int status = sendGetCmdToZuk("version", &version, &length);
    std::free(version);
    // A widget that answers with an error (1) is there too; only -1 means that nobody answered.
    return status >= 0;
}

// The shell puts the widget in the background and returns at once, so success here doesn't show
// that it runs. openZukConnection finds that out by asking.
void startWidget() {
    // With this program's streams it would hold them open for whoever reads them.
    if (std::system("ZUKplot </dev/null >/dev/null 2>&1 &") != 0)
        std::fputs("ERROR: ZUKplot can't be started\n", stderr);
}

/// Empty where the widget does not answer.
std::string answerTo(const char* question) {
    char* reply = nullptr;
    std::size_t length = 0;
    sendGetCmdToZuk(question, &reply, &length);
    // Copied by length, so the reply needs no closing null character.
    const std::string answer = reply ? std::string(reply, length) : "";
    std::free(reply);
    return answer;
}

/// Where the widget doesn't tell, pages have the size that a new one gives them.
int pageSide(const char* question, int usual) {
    // An empty answer or one without a number reads as 0 and so falls back to the usual side.
    const int side = std::atoi(answerTo(question).c_str());
    return side > 0 ? side : usual;
}

/// values: 0, width, 0, height in pixels.
int getPageSize(float* values) {
    Driver& now = driver();
    // The widget is only asked while the size is unknown; the answer is kept until the page ends.
    if (now.pageWidth < 0) {
        now.pageWidth = pageSide("graph -name default xdimdisp", 800);
        now.pageHeight = pageSide("graph -name default ydimdisp", 600);
    }
    values[0] = values[2] = 0;
    values[1] = static_cast<float>(now.pageWidth);
    values[3] = static_cast<float>(now.pageHeight);
    return 4;
}

/// values: width and height in pixels.
void beginPicture(const float* values) {
    Driver& now = driver();
    now.pageWidth = static_cast<int>(values[0]);
    now.pageHeight = static_cast<int>(values[1]);
    // Bounds wait for the first drawing, which leaves time for opcode 27 to set the scaling.
    now.areBoundsPending = true;
    queue(
        formatted("graph -name pgPlotGraph%d GridLines No xLabelTicks {No No No No} "
                  "yLabelTicks {No No No No} xTickLength {0 0 0 0} yTickLength {0 0 0 0} "
                  "xlabel {} ylabel {} titleString {}",
                  now.graph));
    queue(formatted("create graph pgPlotGraph%d NULL NULL %d %d", now.graph, now.pageWidth,
                    now.pageHeight));
    queue("scope 0");
    startCurveObj();
}

// Makes plot coordinates the same as device pixels.
void resetScaling() {
    driver().offset = {0, 0};
    driver().scale = {1, 1};
}

// Forgets the page size, so the next question about it goes to the widget again. Collected points
// aren't sent here; opcode 16 has to come first for that.
void endPicture() {
    driver().pageWidth = driver().pageHeight = -1;
    driver().areBoundsPending = true;
    resetScaling();
}

// Has to run before points are scaled, because it closes the time in which setScaling is accepted.
void sendPendingBounds() {
    if (driver().areBoundsPending) fixScaleAndBounds();
}

void selectColour(float index) {
    // A curve gets the colour in force when it is sent, so earlier points must go out before the
    // index changes. Index 0 sends them too, but leaves the colour alone.
    startCurveObj();
    if (index > 0.5F && isColour(nearest(index))) driver().colourIndex = nearest(index);
}

void selectLineStyle(float number) {
    // Numbers count from 1: 1 gives style 0, 5 gives style 4, and 6 is refused. Choosing the
    // current style again returns early and doesn't split the curve.
    const int style = static_cast<int>(number - 0.5F);
    if (style == driver().lineStyle || style < 0 || style >= static_cast<int>(std::size(dashes)))
        return;
    startCurveObj();
    driver().lineStyle = style;
}

/// The width is in units of 0.005 inch.
void selectLineWidth(float width) {
    startCurveObj();
    // At 72 pixels per inch a width of 10 is 0.005 * 10 * 72 = 3.6, so 4 pixels. Thin lines still
    // get 1.
    driver().lineWidth = std::max(1, nearest(0.005F * width * driver().resolution));
}

/// values: index, red, green, blue; the colours run from 0 to 1.
void setColour(const float* values) {
    const int index = nearest(values[0]);
    // An index outside the table is ignored, as it would write past the end.
    if (!isColour(index)) return;
    for (int i = 0; i < 3; ++i)
        driver().colours[index][i] = std::clamp(static_cast<int>(255.9F * values[i + 1]), 0, 255);
}
int getColour(float* values) {
    const int index = nearest(values[0]);
    if (!isColour(index)) return -1;
    // Not quite the reverse of setColour: 0.5 is stored as 127 and read back as about 0.498.
    for (int i = 0; i < 3; ++i) values[i + 1] = driver().colours[index][i] / 255.0F;
    return 4;
}

char cursorKey(int code) {
    // Keys come as the negative of their character code, so -113 gives q; positive codes are
    // buttons.
    if (code < 0) return static_cast<char>(-code);
    return code == 1 ? 'A' : code == 2 ? 'D' : 'X';
}

/// values: the place in device pixels. Returns the key or button; X without an answer.
char getCursor(float* values) {
    float x = 0, y = 0;
    int code = 0;
    // All three numbers must be there; otherwise values keep the place they came with.
    if (std::sscanf(answerTo("cursor").c_str(), "%f %f %d", &x, &y, &code) != 3) return 'X';
    // The widget answers in plot coordinates, so this reverses scalePt: 2 at a scale of 10 and
    // offset 0 is pixel 20.
    values[0] = x * driver().scale.x + driver().offset.x;
    values[1] = y * driver().scale.y + driver().offset.y;
    return cursorKey(code);
}

/// values: how many, then the colour indices.
void addPixels(const float* values) {
    Image& image = driver().image;
    // Can't wrap below zero, since pixels never outgrow the size given at the start. Pixels beyond
    // that size are dropped.
    const std::size_t room = image.width * image.height - image.pixels.size();
    const std::size_t count = std::min<std::size_t>(nearest(values[0]), room);
    for (std::size_t i = 1; i <= count; ++i) {
        // Only the low 8 bits are kept, so the index always fits the colour table.
        const std::uint8_t pixel = nearest(values[i]) & 0xFF;
        image.pixels.push_back(pixel);
        image.lowest = std::min<int>(image.lowest, pixel);
        image.highest = std::max<int>(image.highest, pixel);
    }
}

/// values: 0 begins an image, a positive number counts the pixels behind it, a negative one ends
/// it.
void handleImage(const float* values) {
    // An image that comes first on a page is placed in device pixels. After other drawing the
    // bounds are already out, and it has to share their scaling.
    if (values[0] == 0 && driver().areBoundsPending) resetScaling();
    sendPendingBounds();
    if (values[0] == 0)
        startImageObj(values);
    else if (values[0] > 0)
        addPixels(values);
    else
        sendImageObj();
}

/// values: offset and scale in x, then in y.
void setScaling(const float* values) {
    // Later changes are ignored, because the widget already has bounds and points in the old
    // scaling.
    if (!driver().areBoundsPending) return;
    driver().offset = {values[0], values[2]};
    driver().scale = {values[1], values[3]};
}

int fill(float* values, std::initializer_list<float> all) {
    std::ranges::copy(all, values);
    return static_cast<int>(all.size());
}

int open(float* values) {
    values[0] = 1;
    values[1] = openZukConnection() == 0 ? 1 : 0;
    return 2;
}

void close() {
    // Commands left over must not go out with the next connection.
    sendSetCmdToZuk("", nullptr, zukDiscardQueue);
    closeZukConnection();
}

void putText(const char* value, char* text, int* length, int room) {
    cfaces::toPadded(value, text, room);
    *length = static_cast<int>(std::strlen(value));
}

// Swapped values are held as integers, since their bits no longer form the same floats. The swap
// is unconditional and gives big-endian order on a little-endian machine.
std::vector<std::uint32_t> bigEndian(const std::vector<ZukPoint>& points, float ZukPoint::* side) {
    std::vector<std::uint32_t> all;
    all.reserve(points.size());
    for (const ZukPoint& point : points)
        all.push_back(__builtin_bswap32(std::bit_cast<std::uint32_t>(point.*side)));
    return all;
}

void sendSide(const ZukCurve& curve, const char* name, char side, float ZukPoint::* value) {
    const std::vector<std::uint32_t> data = bigEndian(curve.points, value);
    // The length has to be above 0, as 0 would queue the command without its data; sendCurveObj
    // sees to that by skipping empty curves.
    sendSetCmdToZuk(formatted("array pgCurve%cData%s -32 bigEndian", side, name).c_str(),
                    data.data(), static_cast<long>(data.size() * sizeof data[0]));
}

void queueColourMap(const Image& image) {
    std::string map = formatted("colormap add pgCmap%d", image.number);
    // Only the range in use is sent, and the linear scale runs over the same range. Pixels from 3
    // to 7 thus give five colours, the first for 3.
    for (int i = image.lowest; i <= image.highest; ++i) {
        const Colour& colour = driver().colours[i];
        map += formatted(" %3d %3d %3d", colour[0], colour[1], colour[2]);
    }
    queue(map);
    queue(formatted("colormap -current scale linear %d %d", image.lowest, image.highest));
    queue(formatted("colormap -current pgCmap%d", image.number));
}

}  // namespace

int postProcessCall(int count, char** names, char** messages) {
    // No access point reached gives -1; a message from one that was reached turns 0 into 1.
    int status = count > 0 ? 0 : -1;
    for (int i = 0; i < count; ++i) {
        if (messages[i]) {
            std::fprintf(stderr, "ERROR: %s (%s)\n", messages[i], names[i] ? names[i] : "");
            status = 1;
        }
        // XPA allocates these texts and leaves them to the caller; free accepts the null ones.
        std::free(names[i]);
        std::free(messages[i]);
    }
    return status;
}

int sendSetCmdToZuk(const char* command, const void* data, long length) {
    std::string& waiting = connection().queue;
    // The special lengths are tested first, so data are only sent with a length that is none of
    // them.
    if (length == zukSendQueue) return sendQueueNow();
    if (length == zukDiscardQueue) {
        waiting.clear();
        return 0;
    }
    if (length == zukQueue) {
        // The newline separates Tcl commands, so the whole queue can run as one script.
        waiting += '\n';
        waiting += command;
        return waiting.size() > fullQueue ? sendQueueNow() : 0;
    }
    // Earlier commands go first, since the new one may depend on them. If they fail, the new
    // command isn't sent and their status is returned.
    const int status = sendQueueNow();
    return status ? status : sendNow(command, data, length);
}

int sendGetCmdToZuk(const char* command, char** reply, std::size_t* length) {
    // On failure reply stays untouched, so callers start it as null to be able to test and free
    // it.
    if (const int status = sendQueueNow()) return status;
    Connection& zuk = connection();
    char *name = nullptr, *message = nullptr;
    std::string parameters = command, mode;
    const int count = XPAGet(zuk.handle, zuk.name.data(), parameters.data(), mode.data(), reply,
                             length, &name, &message, 1);
    return postProcessCall(count, &name, &message);
}

int openZukConnection() {
    Connection& zuk = connection();
    if (zuk.name.empty()) {
        const char* name = std::getenv("ZUK_DISPLAY");
        // An empty variable counts as unset. The choice is made once and kept for later openings.
        zuk.name = name && *name ? name : "zuk";
    }
    if (!widgetaccess::restrictToUser()) return 1;
    std::string mode;
    if (!zuk.handle) zuk.handle = XPAOpen(mode.data());
    // A widget that already runs is used as it is, and no second one is started.
    if (isWidgetThere()) return 0;
    // Nobody would see it, nor end it.
    if (!std::getenv("DISPLAY")) return 1;
    startWidget();
    // Asks after 3 and after 6 seconds, then gives up.
    for (int attempt = 0; attempt < 2; ++attempt) {
        sleep(3);
        if (isWidgetThere()) return 0;
    }
    return 1;
}

void closeZukConnection() {
    if (connection().handle) XPAClose(connection().handle);
    // Lets a later opening get a new handle and keeps a second close from closing twice.
    connection().handle = nullptr;
}

void startCurveObj() {
    Driver& now = driver();
    // Without points the number stays as it is, so setting a colour twice makes no empty curve.
    if (now.dots.points.empty() && now.lines.points.empty()) return;
    sendCurveObj(&now.dots, formatted("%d_pnts", now.curveNumber).c_str());
    sendCurveObj(&now.lines, formatted("%d_line", now.curveNumber).c_str());
    ++now.curveNumber;
}

void sendCurveObj(ZukCurve* curve, const char* name) {
    if (curve->points.empty()) return;
    // The arrays go out before the curve that names them is created. sendSide sends directly, and
    // the commands after it are queued and sent together.
    sendSide(*curve, name, 'X', &ZukPoint::x);
    sendSide(*curve, name, 'Y', &ZukPoint::y);
    queue(formatted("create curve pgCurve%s pgCurveXData%s pgCurveYData%s", name, name, name));
    queue(formatted("add curve pgCurve%s", name));
    queue(formatted("select curve pgCurve%s", name));
    char colour[10];
    formColorStr(colour);
    queue(formatted("curve pDisp %s pColor %s lDisp %s lWidth %d lStyle %s lColor %s",
                    curve->isLine ? "No" : "Yes", colour, curve->isLine ? "Yes" : "No",
                    driver().lineWidth, dashes[driver().lineStyle], colour));
    sendQueue();
    // Emptied only after sending; the next line then starts a new curve and needs no gap.
    curve->points.clear();
}

void appendPt2Crv(ZukCurve* curve, ZukPoint point) { curve->points.push_back(point); }

void appendLine2Crv(ZukPoint from, ZukPoint to) {
    ZukCurve &dots = driver().dots, &lines = driver().lines;
    // A dot repeated straight after itself is kept once.
    if (from == to) {
        if (dots.points.empty() || dots.points.back() != from) appendPt2Crv(&dots, from);
        return;
    }
    const bool isNew = lines.points.empty();
    // A line that starts exactly where the last one ended adds only its end. (0, 0)-(1, 1) and
    // then (1, 1)-(3, 0) make three points; a start at (2, 2) would add a gap and both ends.
    if (isNew || lines.points.back() != from) {
        if (!isNew) appendPt2Crv(&lines, gap);
        appendPt2Crv(&lines, from);
    }
    appendPt2Crv(&lines, to);
}

void startImageObj(const float* values) {
    // The values turn device pixels into image pixels: x = v[7] X + v[9] Y + v[11] and
    // y = v[8] X + v[10] Y + v[12]. The widget wants the reverse.
    std::puts("\n");
    const Driver& now = driver();
    const float det = values[7] * values[10] - values[8] * values[9];
    // The inverse of the 2 by 2 part: the first pair is the step in device pixels for one image
    // column, the second for one row.
    const std::array<float, 4> matrix = {values[10] / det, -values[8] / det, -values[9] / det,
                                         values[7] / det};
    Image image;
    // Counts on from the previous image, so names of arrays and colour maps don't repeat.
    image.number = now.image.number + 1;
    image.width = std::max(nearest(values[1]), 0);
    image.height = std::max(nearest(values[2]), 0);
    // The device place where image x and y are both 0, found by putting the negative shift through
    // the inverse. It takes offset and scale, while the steps below are differences and take the
    // scale only.
    image.corner = scalePt({-matrix[0] * values[11] - matrix[2] * values[12],
                            -matrix[1] * values[11] - matrix[3] * values[12]});
    image.matrix = {matrix[0] / now.scale.x, matrix[1] / now.scale.y, matrix[2] / now.scale.x,
                    matrix[3] / now.scale.y};
    image.pixels.reserve(image.width * image.height);
    driver().image = std::move(image);
}

void sendImageObj() {
    Image& image = driver().image;
    // Ending an image without pixels, or ending one twice, sends nothing.
    if (image.pixels.empty()) return;
    // An image that came up short is filled with its lowest index, which keeps the colour range as
    // it is.
    image.pixels.resize(image.width * image.height, static_cast<std::uint8_t>(image.lowest));
    const int number = image.number;
    sendSetCmdToZuk(formatted("array pgImageData%d 8", number).c_str(), image.pixels.data(),
                    static_cast<long>(image.pixels.size()));
    queue(formatted("create image pgImage%d pgImageData%d %zu %zu", number, number, image.width,
                    image.height));
    const auto& matrix = image.matrix;
    queue(formatted("wcs pgImage%d {{%.9g %.9g} {0.5 0.5} {%.9g %.9g %.9g %.9g} {X Y} none}",
                    number, image.corner.x, image.corner.y, matrix[0], matrix[1], matrix[2],
                    matrix[3]));
    queue(formatted("add image pgImage%d", number));
    queue(formatted("select image pgImage%d", number));
    queueColourMap(image);
    queue("graph FixedAspect Yes");
    sendQueue();
    // Frees the memory but keeps the number, from which the next image counts on.
    image.pixels = {};
}

void fixScaleAndBounds() {
    const Driver& now = driver();
    // The bounds are two page corners in plot coordinates: 100 by 100 pixels at a scale of 10 and
    // no offset give 0 0 10 10.
    const ZukPoint low = scalePt({0, 0});
    const ZukPoint high =
        scalePt({static_cast<float>(now.pageWidth), static_cast<float>(now.pageHeight)});
    queue(formatted("bounds %.9g %.9g %.9g %.9g", low.x, low.y, high.x, high.y));
    driver().areBoundsPending = false;
}

// Offset first, then scale: pixel 70 with offset 20 and scale 10 is 5.
ZukPoint scalePt(ZukPoint device) {
    const Driver& now = driver();
    return {(device.x - now.offset.x) / now.scale.x, (device.y - now.offset.y) / now.scale.y};
}

void formColorStr(char* text) {
    const Colour& colour = driver().colours[driver().colourIndex];
    // Two quotes, the hash and six digits make 9 characters, and the closing null fills the tenth.
    // The masks hold each channel to two digits.
    std::snprintf(text, 10, "\"#%02X%02X%02X\"", colour[0] & 0xFF, colour[1] & 0xFF,
                  colour[2] & 0xFF);
}

void zkdriv_(const int* opcode, float* values, int* valueCount, char* text, int* textLength,
             int textRoom) {
    // valueCount is set only by opcodes that return values and by the failure at the end; the
    // others leave it alone.
    switch (*opcode) {
        case 1:
            return putText(deviceName, text, textLength, textRoom);
        case 2:
            *valueCount = fill(values, {0, -1, 0, -1, 0, colourCount - 1});
            return;
        case 3: {
            const float resolution = static_cast<float>(driver().resolution);
            *valueCount = fill(values, {resolution, resolution, 1});
            return;
        }
        case 4:
            return putText("IXDNTNQNYNN", text, textLength, textRoom);
        case 5:
            return putText("", text, textLength, textRoom);
        case 6:
            *valueCount = getPageSize(values);
            return;
        case 7:
            *valueCount = fill(values, {1});
            return;
        case 8:
            // Takes effect with the next page, whose graph is named after this number.
            driver().graph = static_cast<int>(values[1]);
            return;
        case 9:
            *valueCount = open(values);
            return;
        case 10:
            return close();
        case 11:
            return beginPicture(values);
        case 12:
            sendPendingBounds();
            return appendLine2Crv(scalePt({values[0], values[1]}), scalePt({values[2], values[3]}));
        case 13:
            sendPendingBounds();
            return appendPt2Crv(&driver().dots, scalePt({values[0], values[1]}));
        case 14:
            return endPicture();
        case 15:
            return selectColour(values[0]);
        case 16:
            startCurveObj();
            // Needed even after startCurveObj, which sends nothing without points, while commands
            // such as those of a new page may still wait.
            return sendQueue();
        case 17:
            if (textRoom > 0) *text = getCursor(values);
            *textLength = 1;
            return;
        case 18:
            std::fflush(stdout);
            return;
        case 19:
            return selectLineStyle(values[0]);
        case 21:
            return setColour(values);
        case 22:
            return selectLineWidth(values[0]);
        // Accepted without effect, so it isn't reported as unexpected.
        case 24:
            return;
        case 26:
            return handleImage(values);
        case 27:
            return setScaling(values);
        case 29:
            *valueCount = getColour(values);
            return;
        default:
            break;
    }
    std::fprintf(stderr, "/ZUK: Unexpected opcode=%d in driver.\n", *opcode);
    *valueCount = -1;
}
