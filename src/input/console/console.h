// The console, what a player types: chat lines and console commands.
#pragma once
#include <string>
#include <string_view>

void inp_SendChatLine(std::string_view text);   // to all
void inp_SendTeamChatLine(std::string_view text);
void inp_SendChannelLine(int channel, std::string_view text);   // a TextChannel; only network games have them
bool chat_HandleCommand(std::string_view text);                 // words that mission scripts know; true: it was no chat

// A command word and up to three numbers; the result is how many words there were, 0 when it cannot be read.
int console_ParseLine(std::string_view line, std::string* word, int arguments[3]);
// True: a command took it. `problem` gets why it did nothing, where the program knows.
bool console_ExecuteLine(std::string_view line, std::string* problem = nullptr);
void console_SubmitLine(std::string_view text);   // as typed
void console_SayUnknown();                        // of a line that no command took
