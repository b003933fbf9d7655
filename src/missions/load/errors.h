// What a mission lacks. The loading screen shows the list before it gives the mission up.
#pragma once
#include <string>
#include <string_view>
#include <vector>

struct MissionError {
    int code;
    std::string module, item;
};
inline constexpr size_t MISSION_ERRORS = 64;
void main_AddMissionError(int code, std::string_view module, std::string_view item);
const std::vector<MissionError>& main_MissionErrors();
void main_ClearMissionErrors();
