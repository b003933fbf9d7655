// An author's mission beside the program: the starter mission changed, with texts of its own.
#pragma once
#include "core/files/files.h"
#include "core/text/textres.h"
#include "game/game.h"
#include "missions/load/bms.h"
#include "support/game.h"
#include "support/support.h"
#include <filesystem>

// The two files lie in the working directory as long as this object lives, so it has to be made
// before a PlayedOwnMission and outlive it. The change gets the mission already parsed and edits
// it in place.
struct OwnMission {
    template <typename Change> explicit OwnMission(Change change) {
        test_UseContent();
        Bytes island;
        MissionFile mission;
        file_ReadAll("island.bms", &island);
        bms_Read(island, "island.bms", &mission);
        change(mission);
        file_Replace("aown.bms", bms_Write(mission));
        file_Replace("aown.bin", txt_Build({{"Info", "TITLE", "A grey morning"}}));
    }
    ~OwnMission() {
        for (const char* name : {"aown.bms", "aown.bin"}) std::filesystem::remove(name);
    }
};

// Plays it, without a window.
struct OwnMissionIsLoose {
    OwnMissionIsLoose() { game_Start.loose_file = true; }
    ~OwnMissionIsLoose() { game_Start.loose_file = false; }
};
// The loose base comes first, so the flag is set before PlayedGame's constructor runs and cleared
// after its destructor.
struct PlayedOwnMission : OwnMissionIsLoose, PlayedGame {
    PlayedOwnMission() : PlayedGame("aown.bms", /*width=*/0) {}
};

inline void test_MakeFoggy(MissionFile& mission) {
    MissionHeader& header = mission.header;
    // Or-ed in, so the other flags of the starter mission stay.
    header.map_flags |= MAP_FOG_DISTANCE | MAP_FOG_COLOR;
    header.fog_distance = 60 * FIXED_ONE;
    header.fog_color = 0x586058;
}
