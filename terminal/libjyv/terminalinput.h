/// Lines that the user types.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace jyv {

/// Shows a text with a blank on each side and leaves the cursor behind it.
void showPrompt(std::string_view text);

/// One line of standard input, without its end; nothing at the end of input.
std::optional<std::string> readAnswer();

/// One line with readline's editing; nothing at the end of input.
std::optional<std::string> readEditedLine(const std::string& prompt);

enum class InputStatus { good = 0, atEnd = 1, tooLong = -1 };

inline constexpr std::size_t longestCommand = 999;

/// A command line with editing and history. Longer ones than the longest are refused as a whole,
/// with an error line.
InputStatus readCommand(const std::string& prompt, std::string& line);

/// Carries out the words that switch the editing of lines on and off and bind its keys.
void controlEditing(std::string_view words);

}  // namespace jyv
