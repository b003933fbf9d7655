/*
 * Keeps up to MISSION_ERRORS entries with copies of both texts; when full, further ones are
 * dropped until a clear.
 */
#include "missions/load/errors.h"

static std::vector<MissionError> missionErrors;

void main_AddMissionError(int code, std::string_view module, std::string_view item) {
    if (missionErrors.size() < MISSION_ERRORS) missionErrors.push_back({code, std::string(module), std::string(item)});
}
const std::vector<MissionError>& main_MissionErrors() { return missionErrors; }
void main_ClearMissionErrors() { missionErrors.clear(); }
