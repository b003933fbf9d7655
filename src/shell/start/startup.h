// The program's life, as main() walks through it.
#pragma once
#include "game/settings/hostfile.h"
#include <string>
#include <string_view>
#include <vector>

inline constexpr const char* PRODUCT_NAME = "QUILLMARK TARNWATCH";

extern HostFile main_HostFile;   // of "/HOST"; without missions: none was given

// Switches, the instance's number, the network. False: there is nothing more to do, and `status` is what to exit with.
bool main_StartUp(const std::vector<std::string>& arguments, int* status);
bool main_OpenWindow();   // false: there is no display, and this program needs one
int main_Run();           // the modules opened, the states run, the settings saved, the modules closed; the exit status
void main_OpenModules();   // settings, archives, texts, graphics, definitions
void main_ReloadData();    // of another expansion; no menu and no mission may be open
void main_CloseModules();
void main_Shutdown();

// Files of the program folder.
std::string main_ReadCountryCode();   // two letters of "CC.BIN", or none
