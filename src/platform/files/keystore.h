// The per-user key store: nested keys, each with named text values. One text file in the user's settings folder.
// A path begins with one of six roots ("HKEY_CURRENT_USER\Software\..."); letters are in any case.
// The game itself does not use it; VexaReg does.
#pragma once
#include <string>
#include <string_view>

bool store_IsKeyPath(std::string_view key);   // it names a key below a root, whether that is there or not
bool store_HasKey(std::string_view key);
bool store_MakeKey(std::string_view key);     // with its parents
bool store_DeleteKey(std::string_view key);   // with what is below it; false when it is not there
bool store_Read(std::string_view key, std::string_view name, std::string* text);
bool store_Write(std::string_view key, std::string_view name, std::string_view text);   // makes the key

std::string store_Folder();   // where per-user settings live; made when missing
