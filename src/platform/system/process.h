// This program among the others: instance locks, being asked to come to the front or to end, and what is opened
// after it.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// A lock by name, held until this process ends, however it ends. False: another process of this user has it. Where
// no lock can be kept at all, everyone gets it.
bool process_Lock(std::string_view name);
// Asks the holder of the lock to raise its window; win_Pump of that process does it.
bool process_AskToRaise(std::string_view name);
bool process_RaiseAsked();   // true once for each time

// From here on SIGTERM, Ctrl-C and the end of the terminal mean the window's close button. A second Ctrl-C ends the
// program at once.
void process_CatchTerminate();
bool process_TerminateAsked();   // true once for each time

// For what a library does in a copy of this process: should it call exit() there, nothing runs that atexit() has been
// given up to now. That would wait for threads which the copy does not have, and close what is ours.
void process_GuardFromCopies();

std::string process_ProgramFolder();   // without a slash at its end
std::string process_ProgramName();     // the file's name alone
uint32_t process_Id();
bool process_IsMainThread();   // for ASSERT, where a module belongs to that one alone

// The arguments are a list and reach the program as they are: no shell reads them. What it prints goes into the file,
// which is emptied first.
bool process_Start(const std::vector<std::string>& arguments, const std::string& outputFile = {});
// In the user's browser; only http and https.
bool process_OpenAddress(const std::string& url);
