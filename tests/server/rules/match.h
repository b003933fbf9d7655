// A server with several players in a world of the test's own.
#pragma once
#include "combat/rules/score/scoretable.h"
#include "combat/rules/spectator.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "server/rules/places/takeover.h"
#include "server/rules/places/zones.h"
#include "server/rules/spawn/spawnqueues.h"
#include "server/rules/teams.h"
#include "server/slots/slots.h"
#include "world/sim/view/camera.h"
#include "world/world.h"
#include <filesystem>

class MatchTest : public WorldTest {
protected:
    MatchTest() {
        test_LoadItems("begin \"Bunker\"\n id 7001\n type 5\n attrib: ChangeTeam SpawnPoint\nend\n"
                       "begin \"Flag\"\n id 4093\n type 6\nend\n");
        game_Start.game_type = GAMETYPE_TDM;
        game_Role.network_game = true;
        std::filesystem::remove("score.ini");
        score_Create();
        server_InitSlotTable(12);
        server_ResetTeamRecords();
    }
    ~MatchTest() override {
        spectator_SetAllowed(false);
        takeover_Free();
        spawnq_Free();
        server_Zones.Reset();
        server_ResetSlotTable();
        score_Free();
        std::filesystem::remove("score.ini");
        cam_View = {};
        game_Start = {};
        game_Match = {};
    }

    static ServerPlayerSlot* Join(int team) {
        ServerPlayerSlot* slot = server_FindFreeSlot();
        slot->inUse = true;
        slot->state = SLOT_IN_GAME;
        slot->team = static_cast<uint8_t>(team);
        slot->player = dcb_AsPerson(Make(5000));
        slot->player->flags |= DCB_PLAYER;
        slot->player->team = static_cast<int8_t>(team);
        slot->player->character_class = 8;
        stats_Init(&slot->stats);
        return slot;
    }
    static DCB* MakePoint(int team, int metresEast = 0, uint8_t zone = 0) {
        DCB* point = Make(7001);
        point->team = static_cast<int8_t>(team);
        point->zone = zone;
        if (zone) point->spawn_active = FIXED_ONE;   // as a mission's objects begin
        point->zone_radius = 10;
        point->pose.position.x = metresEast << 16;
        return point;
    }
    static int Count(const ServerPlayerSlot* slot, StatCounter counter) { return slot->stats.counters[counter]; }
    static int TeamCount(int team, StatCounter counter) { return server_GetTeamRecord(team)->stats.counters[counter]; }
};
