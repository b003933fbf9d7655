// What the program opens for its user once everything of its own is closed. The last one given wins.
#pragma once
#include <string>
#include <string_view>
#include <vector>

void main_OpenAddressAtExit(std::string_view address);   // in the browser; only http and https
void main_StartProgramAtExit(const std::vector<std::string>& arguments);
void main_OpenAfterExit();   // both, at the program's very end
