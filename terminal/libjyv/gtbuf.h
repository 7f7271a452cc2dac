/// Command lines for interactive programs: from the program's arguments, the terminal, scripts and
/// lines that the program loads itself. gtbuf_ gets the next line; the others hand out its words.
///
/// On the way it removes comments, which begin with "!", and carries out what isn't for the
/// program:
///     @name arguments    runs a script; "@" alone takes one line from the terminal
///     $command           runs a shell command
///     %1%                stands for the script's first argument
///     %L% name, %S% name records a log, or a script; %L% %OFF and %S% %OFF end it
///     %E% off, %E% on    whether lines of scripts are shown
///     %R% all            lists the last lines
///     %V%                shows the version
/// "/*" ends a script or the input.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// status is 0; -1 at the end of input; 1 where scripts are nested too deep, or where stwarn_ asked
/// to be told.
void gtbuf_(const char* prompt, int* status, int length);

// The next word. Without one, numbers keep their value, which for gtdble_ is an error. status is 0
// or 1. gtint_ and gtreal_ take expressions.

void gtchar_(char* word, int* wordLength, int wordRoom);
void gtint_(int* value, int* status);
void gtreal_(float* value, int* status);
void gtdble_(double* value, int* status);
/// Up to two characters of the next word, which stays.
void gtpeek_(char* characters, int* count, int room);
/// All that is left of the line; its length may be more than fits.
void gtrest_(char* rest, int* restLength, int room);

/// Loads lines to be read before all others. status is the number of those without room, of which
/// there is for 19.
void ldbuf_(const char* lines, const int* count, int* status, int lineLength);
/// The same for one line; status is 0 or 1.
void ldbuf1_(const char* line, int* status, int length);
/// From 1 on, gtbuf_ tells when the lines loaded next are used up.
void stwarn_(const int* flag);

/// How many sources lie over the terminal; negative while xnewcm_ holds them back for lines from
/// the terminal. xrmvcm_ resumes them.
void gtlev_(int* level);
void xnewcm_();
void xrmvcm_();
/// Ends all scripts; gtbufstopscript_ only those that aren't held back.
void gtdest_();
void gtbufstopscript_();

/// Exchanges the mode. Others than 0 hand out lines that begin with "!", "$" or "@".
void gtmode_(int* mode);
/// Tells that the first command is over.
void gtseco_();
/// The extension of scripts that are called without one.
void xgetin_(char* extension, int room);
void xsetin_(const char* extension, int length);
/// While standing, the program gets "!", "$" and "@" itself; once after gtbufexpandat_ the contents
/// of the file behind "@".
void gtbufstand_();
void gtbufnotstand_();
void gtbufexpandat_();
void gtbufnoexpandat_();
/// Takes the place of the program's arguments.
void gtbufsetcmdline_(const char* line, int length);
/// Length of the last line from the terminal.
void gtbufinlen_(int* length);
}
#pragma GCC visibility pop
