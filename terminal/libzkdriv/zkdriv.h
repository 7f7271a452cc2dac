/// Driver of the plot device "/ZUK": instead of drawing, it sends lines, dots and images as objects
/// to the plot widget, a program of its own that is reached by XPA messages and started if need be.
#pragma once

#include <cstddef>
#include <vector>

#pragma GCC visibility push(default)

struct ZukPoint {
    float x, y;
    bool operator==(const ZukPoint&) const = default;
};

/// Dots, or a line with gaps.
struct ZukCurve {
    bool isLine;
    std::vector<ZukPoint> points;
};

extern "C" {

/// One call of the plot package. What the opcode takes and returns in values stands at its function
/// in zkdriv.cpp; valueCount is -1 for an unknown one.
void zkdriv_(const int* opcode, float* values, int* valueCount, char* text, int* textLength,
             int textRoom);

/// 0 when the widget answers, which may take 6 seconds, else 1. It is only started on a display.
int openZukConnection();
void closeZukConnection();

/// What the length tells sendSetCmdToZuk when there are no data.
enum { zukQueue = 0, zukSendQueue = -1, zukDiscardQueue = -2 };

/// Queues a command, sends or discards the queue, or sends a command with so many bytes of data,
/// the queue before it. 0, 1 when the widget reported an error, or -1 when it didn't answer.
int sendSetCmdToZuk(const char* command, const void* data, long length);
/// Sends the queue, then asks. The caller frees the reply.
int sendGetCmdToZuk(const char* command, char** reply, std::size_t* length);
/// Reports the errors of an exchange with count access points and frees the texts. 1 if there were
/// any, else 0.
int postProcessCall(int count, char** names, char** messages);

/// Sends what was drawn since the last time.
void startCurveObj();
void sendCurveObj(ZukCurve* curve, const char* name);
void appendPt2Crv(ZukCurve* curve, ZukPoint point);
/// Adds a line from one point to another, both in plot coordinates; a dot where they are the same.
void appendLine2Crv(ZukPoint from, ZukPoint to);
/// Takes the 13 values that begin an image.
void startImageObj(const float* values);
void sendImageObj();
/// Tells the widget what part of the plot coordinates the page shows.
void fixScaleAndBounds();
/// The plot coordinates of a place in device pixels.
ZukPoint scalePt(ZukPoint device);
/// The current colour as "#RRGGBB", in double quotes; room for 10 characters.
void formColorStr(char* text);
}
#pragma GCC visibility pop
