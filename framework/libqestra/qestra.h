/// Routes the messages of the world-coordinate library to the terminal library of the program.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Called by the world-coordinate library for each line of its error reports.
void astPutErr_(int status, const char* message);

/// The chatter level from which the messages are shown; 10 at first.
void setastchat(int level);
int getastchat();
}
#pragma GCC visibility pop
