// A game for one player as their own server runs it: entering, asking, shooting, dying, coming back and leaving.
#include "cine/player.h"
#include "combat/arms/armedgame.h"
#include "combat/player/hands/select.h"
#include "combat/player/player.h"
#include "combat/weapons/states/states.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "hud/overlays/blips.h"
#include "input/input.h"
#include "net/client/client.h"
#include "net/client/players.h"
#include "net/client/requests.h"
#include "net/messages/tables.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "net/session/session.h"
#include "server/fire/shots.h"
#include "server/rules/gameover.h"
#include "server/slots/slots.h"
#include "shell/loop/gameloop.h"
#include "support/game.h"
#include "support/host.h"
#include "vexa/np/connection.h"
#include "world/env/environment.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include <algorithm>
#include <gtest/gtest.h>
#include <random>

class OwnHost : public testing::Test {
protected:
    static ServerPlayerSlot& Slot() { return *server_GetHostSlot(); }
    static bool IsDead() { return player_Local->flags & DCB_DEAD; }
    static int Shots() {
        return static_cast<int>(
            std::ranges::count(server_FiredRounds(), dcb_HandleOf(player_Local), &FiredRound::shooter));
    }
    void Fire(int ticks) {
        inp_QueueAction(ACTION_FIRE, 0, INPUT_MOUSE);
        game.Play(ticks);
        inp_QueueAction(ACTION_FIRE, 0, INPUT_RELEASED);
        game.Play(1);
    }
    void FallToDeath() {
        player_Local->pose.position.z += 40 * FIXED_ONE;
        for (int i = 0; i < 400 && !IsDead(); ++i) game.Play(1);
    }
    void Restart() {
        game_ExitReason = EXIT_RESTART;
        game.Play(1);
    }
    void RemoveRow(const VexaNPMessageRow** table, int id) {
        auto& rows = tables.emplace_back();
        for (const VexaNPMessageRow* row = *table; row->name; ++row)
            if (row->id != id) rows.push_back(*row);
        rows.push_back({});
        *table = rows.data();
        net_Manager.protocol->EnableMessageTables(true);
    }

    std::list<std::vector<VexaNPMessageRow>> tables;
    PlayedGame game{"island.bms", 0, 0};
};

TEST_F(OwnHost, EntersWithoutASocketAndLeavesTheSettingsAlone) {
    EXPECT_EQ(net_Manager.manager->Socket(), nullptr);
    EXPECT_EQ(game_Match.mpattrib, 0x3A06);
    EXPECT_EQ(cfg_Settings.mpattrib, GameSettings().mpattrib);
    EXPECT_EQ(cfg_Settings.mpmaxplayers, GameSettings().mpmaxplayers);

    MessageTrace trace;
    Restart();
    EXPECT_TRUE(trace.text.ends_with("m37 r11 m126 m66 m15 m22 m77 m97 m62 m64 m64 r34 r35 m70 m76")) << trace.text;
    ASSERT_NE(client_GetPlayer(0), nullptr);
    EXPECT_EQ(client_GetPlayer(0)->name, game_Start.player_name);
    EXPECT_EQ(client_GetPlayer(0)->object, player_Local);
    EXPECT_EQ(player_Local->connection, net_Manager.client->member);
    EXPECT_FALSE(client_State.briefing[0].empty());
    EXPECT_NE(blip_FindByObject(game.FindStatic(200)), nullptr) << "the first picture's map lacks it";
}

TEST_F(OwnHost, NothingTakesAShortCut) {
    game.Press(ACTION_CROUCH);
    EXPECT_FALSE(player_Local->control & CONTROL_CROUCH);
    game.Play(1);
    EXPECT_TRUE(player_Local->control & CONTROL_CROUCH);

    RemoveRow(&net_Manager.protocol->hostTable, 29);
    RemoveRow(&net_Manager.protocol->hostTable, 37);
    Restart();
    game.Play(10, {ACTION_CROUCH});
    EXPECT_FALSE(player_Local->control & CONTROL_CROUCH);
    Fire(500);
    EXPECT_EQ(Shots(), player_Weapon()->clipsize);
    EXPECT_EQ(wpn_GetLoaded(player_Slot(), player_Local), 0);

    RemoveRow(&net_Manager.protocol->clientTable, 97);
    Restart();
    Fire(60);
    EXPECT_EQ(Shots(), 0);
}

// Holds the trigger of an automatic weapon and pulls that of any other, until the clip is empty or, without one, it
// was used once. Each round that is spent must be in the ring in the same tick, and nothing may follow the last.
static void EmptyClip(PlayedGame* game, const WeaponDef* weapon) {
    WeaponSlot* slot = player_Slot();
    auto play = [&](int ticks, bool held) {
        inp_QueueAction(ACTION_FIRE, 0, held ? INPUT_MOUSE : INPUT_RELEASED);
        server_ClearFiredRounds();
        game->Play(ticks);
        return static_cast<int>(std::ranges::count(server_FiredRounds(), wpn_IndexOfDef(weapon), &FiredRound::index));
    };
    int wanted = std::max(weapon->clipsize, 1), shots = 0;
    for (int tick = 0; tick < TICKS_PER_MINUTE && shots < wanted; ++tick) {
        bool tooHot = slot->state == WS_EMPTY;
        shots += tooHot ? play(500, /*held=*/false) : play(1, (weapon->flags1 & WF_AUTO) || tick % 2);
        if (weapon->clipsize < 1) continue;
        ASSERT_EQ(shots, weapon->clipsize - wpn_GetLoaded(slot, player_Local)) << weapon->name;
    }
    EXPECT_EQ(shots, wanted);
    EXPECT_EQ(play(300, /*held=*/false), 0);
}

TEST(OwnHostsRing, HasEveryShotOfEveryWeaponOnce) {
    ArmedGame game;
    game.player->flags |= DCB_INDESTRUCTIBLE;   // some of it explodes
    int tried = 0;
    for (int id = 0; id < WEAPONS_MOST; ++id) {
        WeaponDef* weapon = wpn_GetDef(id);
        if (!weapon || !weapon->name.starts_with("WPN_")) continue;
        SCOPED_TRACE(weapon->name);
        if (weapon->flags2 & WF2_NO_SELECT) continue;   // worn, never in the hand
        bool rides = weapon->flags1 & WF_EMPLACED && weapon != ArmedGame::Find(HEAVY_GUN)->weapon->weapon;
        if (rides) continue;   // this mission has no vehicle that carries it
        game.player->character_class = weapon->name == "WPN_MEDPACK" ? FIRST_CLASS : 8;   // only a medic may use it
        if (weapon->flags1 & WF_EMPLACED) {
            game.StandBehind(ArmedGame::Find(HEAVY_GUN));
            game.Press(ACTION_USE);
        } else {
            game.GoToOpenGround(/*pitchDegrees=*/20);
            WeaponSlot* slot = &player_State.slots[wpn_SlotNumber(weapon)];
            if (!slot->weapon)
                wpn_GiveStartRounds(wpn_InitSlotForDef(player_State.slots, weapon, game.player), game.player);
            player_SelectSlot(slot);
        }
        game.Play(150);
        ASSERT_EQ(player_Weapon(), weapon);
        EmptyClip(&game, weapon);
        ASSERT_FALSE(game.player->flags & DCB_DEAD);
        ++tried;
    }
    EXPECT_GE(tried, 18);
}

TEST_F(OwnHost, TheKindOfRoundInALoadoutReachesTheSlot) {
    Slot().loadoutBlock = loadout_Pack({{"WPN_M4AUTO", {-1, -1}, /*type=*/1}, {"WPN_PISTOL"}});
    game.Press(ACTION_RESPAWN);
    game.Play(2);
    auto gradeOf = [](const char* weapon) {
        return Slot().armourGrades[static_cast<size_t>(wpn_GetDefByName(weapon)->round_type)];
    };
    EXPECT_EQ(gradeOf("WPN_M4AUTO"), 1);
    EXPECT_EQ(gradeOf("WPN_PISTOL"), 0);
}

TEST_F(OwnHost, TheGuardsShotsAreInTheRingToo) {
    game.EndTruce();
    auto isGuard = [](const PersonDcb& person) { return person.item && person.team == 2; };
    FixedVec before = math_PointAhead(std::ranges::find_if(dcb_People(), isGuard)->pose, 6 * FIXED_ONE);
    game.Place(math_ToFloat(before.x), math_ToFloat(before.y), 0);
    for (int i = 0; i < 600 && server_FiredRounds().empty(); ++i) game.Play(1);
    ASSERT_FALSE(server_FiredRounds().empty());
    EXPECT_EQ(dcb_FromHandle(server_FiredRounds()[0].shooter)->team, 2);
}

TEST_F(OwnHost, AfterAFallAndTheWaitTheFireKeyBringsThePlayerBack) {
    const WeaponDef* rifle = player_Weapon();
    int rounds = wpn_GetRounds(player_Slot(), player_Local);
    game.Place(20, -70, 270);
    Fire(700);
    game.Play(2, {ACTION_CROUCH});
    FallToDeath();
    ASSERT_TRUE(IsDead());
    EXPECT_EQ(Slot().waits.respawn, game_Match.respawn_time);

    game_Flags |= GAME_PAUSED;
    game.Play(TICKS_PER_MINUTE);
    game_Flags &= ~GAME_PAUSED;
    EXPECT_EQ(Slot().waits.respawn, game_Match.respawn_time);
    Fire(10);
    EXPECT_TRUE(IsDead());
    EXPECT_GT(client_State.waits.respawn, 0);

    game.Play(game_Match.respawn_time * TICKS_PER_SECOND);
    Fire(1);
    game.Play(5);
    ASSERT_FALSE(IsDead());
    auto isThere = [](const DCB& marker) {
        FixedVec way = marker.pose.position - player_Local->pose.position;
        return marker.item && marker.item->id == 6001 && math_Length2D(way.x, way.y) < FIXED_ONE;
    };
    EXPECT_TRUE(std::ranges::any_of(dcb_Markers(), isThere));
    EXPECT_FALSE(player_Local->control & CONTROL_STANCE);
    EXPECT_EQ(player_Local->health, dcb_GetMaxHealth(player_Local));
    ASSERT_EQ(player_Weapon(), rifle);
    EXPECT_EQ(wpn_GetRounds(player_Slot(), player_Local), rounds);
    server_ClearFiredRounds();
    Fire(10);
    EXPECT_GT(Shots(), 0);
}

TEST_F(OwnHost, HeldUnderWaterThePlayerDrowns) {
    player_Local->flags2 |= DCB2_HOLD;
    player_Local->pose.position.z = envState.waterLevel - 5 * FIXED_ONE;
    int ticks = 0;
    for (; ticks < TICKS_PER_MINUTE && !IsDead(); ++ticks) game.Play(1);
    EXPECT_NEAR(ticks / TICKS_PER_REAL_SECOND, 41.2, 0.6);
    EXPECT_EQ(player_Local->body_state, dcb_PickAnimation(player_Local, HIT_DROWNED, 0, 0));
    EXPECT_GT(Slot().waits.respawn, 0);
}

TEST_F(OwnHost, WithoutRespawnADeathLosesTheMission) {
    mission_Header.map_flags &= ~MAP_SP_RESPAWN;
    FallToDeath();
    for (int i = 0; i <= TICKS_PER_SECOND && !game_Session.game_over; ++i) game.Play(1);
    ASSERT_TRUE(game_Session.game_over);
    server_GameOver(1);   // too late
    game.Play(5);
    EXPECT_EQ(client_State.game_over.winner, 2);
    EXPECT_EQ(cine_Player.epilog, EPILOG_FAILED);
}

TEST_F(OwnHost, AnEndScreenThatNobodyLeavesGoesAfterFiveMinutes) {
    constexpr int SCREEN = 18600, BEFORE = 96, MOST = 10;   // ticks; how long it takes to come and to go
    server_GameOver(1);
    game.Play(SCREEN + BEFORE);
    EXPECT_EQ(client_State.game_over.winner, 1);
    EXPECT_EQ(game_ExitReason, EXIT_NONE);
    for (int i = 0; i < MOST && !game_ExitReason; ++i) game.Play(1);
    EXPECT_EQ(game_ExitReason, EXIT_LEFT);
}

TEST_F(OwnHost, RestartsAndLeavingLeaveNothingBehind) {
    Restart();
    int blocks = VexaLib::Global()->heapBlocks;
    for (int i = 0; i < 20; ++i) {
        MessageTrace trace;
        inp_QueueAction(ACTION_RESPAWN);   // as the menu does; it was meant for the mission that ends
        Restart();
        game.Play(3);
        ASSERT_TRUE(client_State.entered && Slot().IsInGame()) << i;
        EXPECT_TRUE(trace.Has("r14"));
        EXPECT_EQ(trace.text.find("m97"), trace.text.rfind("m97"));   // a respawn would start the clock once more
    }
    EXPECT_EQ(client_State.restarts, 21);
    EXPECT_LE(VexaLib::Global()->heapBlocks, blocks + 2);   // messages on their way

    Sniper_Clear();
    net_LeaveGame(EXIT_LEFT);
    EXPECT_TRUE(server_Slots().empty());
    EXPECT_TRUE(net_Peers().empty());
    EXPECT_TRUE(net_Manager.protocol->Connections().empty());
    ASSERT_TRUE(net_StartSinglePlayer());
    Sniper_Start(0);
    EXPECT_TRUE(client_State.entered);
    EXPECT_EQ(net_Manager.protocol->Connections().size(), 2u);
}

TEST_F(OwnHost, Request48RestartsTheMissionWhenNoSavedGameWaits) {
    client_SendRequest48();
    game.Play(3);
    EXPECT_EQ(client_State.restarts, 1);
}

TEST_F(OwnHost, CutAndRandomBodiesHarmNoHandler) {
    std::mt19937 dice(18);
    for (VexaNPConnection* end : {net_Peers().front().np, net_Manager.client})
        for (auto* row = end->IsHostSide() ? net_ServerTable : net_ClientTable; row->name; ++row)
            for (size_t size = 0; size < 200; ++size) {
                Bytes body(size < 64 ? size : dice() % 700);
                for (uint8_t& byte : body) byte = static_cast<uint8_t>(dice() % 2 ? dice() : dice() % 3);
                ByteReader in(body);
                row->handler(end, in);
                net_SettleLoopBack();
            }
    Restart();
    game.Play(70);
    EXPECT_TRUE(client_State.entered);
    EXPECT_TRUE(net_IsClientConnected());
}
