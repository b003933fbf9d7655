// The menu library's log, "_mnulib2.txt": every request, answer and page. Nothing is written until it is opened.
// It holds no values of forms and cookies: whoever logs them puts "*" in their place.
#pragma once
#include <string>
#include <string_view>

enum LogStamp { WITHOUT_STAMP, WITH_STAMP };   // the time first, UTC

void mnu_OpenLog();   // replaces the last one
void mnu_CloseLog();
bool mnu_IsLogOpen();
void mnu_Log(std::string_view text, LogStamp stamp = WITHOUT_STAMP);   // no line end is added
void mnu_LogHex(std::string_view bytes);                               // 16 a line, as numbers and as characters

// For a secret that stands in addresses. All logs that show addresses ask for them without it.
void mnu_HideInLogs(std::string_view secret);
std::string mnu_WithoutSecret(std::string_view text);
