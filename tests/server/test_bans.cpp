// Who may not join: addresses and accounts, their files, and the console commands.
#include "core/files/files.h"
#include "game/settings/profile.h"
#include "game/settings/settings.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "net/session/session.h"
#include "platform/files/diskfile.h"
#include "server/admin/bans.h"
#include "server/admin/commands.h"
#include "server/server.h"
#include "server/slots/admit.h"
#include "server/slots/slots.h"
#include "support/host.h"
#include "support/support.h"
#include "vexa/programs.h"
#include "world/world.h"

static std::string ReadText(const char* name) {
    Bytes data;
    file_ReadDiskAll(name, &data);
    return {data.begin(), data.end()};
}

static constexpr char TRICKY[] = "Eve\" \"x\"\r\nVERSION 2\nBAN \"Vic";

class Bans : public WorldTest {
protected:
    void SetUp() override {
        WorldTest::SetUp();
        for (const char* file : {"banned.txt", "banlist.txt", "banlist.txt.damaged"}) disk_Delete(file);
        cfg_Settings.mpipaddressstring = "127.0.0.1";
    }
    ~Bans() override {
        cfg_Settings = {};
        disk_Delete("banned.txt");
        server_LoadIpBans();
    }
    TestHost host{2};
};

TEST_F(Bans, ABannedAddressIsRefusedAlsoAfterANewStart) {
    net_SetGameType(NET_LAN);
    ASSERT_EQ(net_SetSocketMode(SOCKET_HOST), 0);
    auto join = [this](Program* guest) {
        guest->protocol->identity = net_Manager.protocol->identity;
        VexaNPConnection* line = guest->Join(net_Manager.manager->Socket()->BoundPort());
        RunUntil([&] { return line->connected || line->failure; }, *guest, host);
        return line;
    };
    Program guest, again;
    ASSERT_TRUE(join(&guest)->connected);
    ServerPlayerSlot* slot = server_NewSlotForPeer(net_GetPeer(net_Peers().back().np));
    ASSERT_NE(slot, nullptr);
    slot->connection->info.player_name = TRICKY;
    server_BanSlot(server_GetHostSlot());   // never
    server_BanSlot(slot);
    EXPECT_TRUE(net_IsPeerClosing(slot->connection));
    EXPECT_EQ(ReadText("banned.txt"), "           127.0.0.1   \"Eve' 'x'??VERSION 2?BAN 'Vic\"\n");

    server_LoadIpBans();   // as the next start does
    EXPECT_TRUE(server_IsAddressBanned(ADDRESS_SELF));
    EXPECT_FALSE(server_IsAddressBanned(ADDRESS_SELF + (1 << 24)));
    VexaNPConnection* refused = join(&again);
    EXPECT_FALSE(refused->connected);
    EXPECT_EQ(refused->failureNumber, 3);
}

TEST_F(Bans, AnAddressIsFreedWithoutARestart) {
    net_SetGameType(NET_LAN);
    server_BanAddress(ADDRESS_SELF, "Eve");
    server_BanAddress(ADDRESS_SELF, "Vic");
    std::string problem;
    EXPECT_TRUE(server_AdminCommand(nullptr, "unban 127.0.0.2", &problem));
    EXPECT_EQ(problem, "127.0.0.2 is not banned.");
    for (const char* none : {"383.0.0.1", "4294967423.0.0.1", "127.0.0", "0.0.0.0"}) {
        EXPECT_TRUE(server_AdminCommand(nullptr, std::string("unban ") + none, &problem));
        EXPECT_EQ(problem, std::string(none) + " is no address.");
    }
    ServerPlayerSlot guest;
    server_AdminCommand(&guest, "unban 127.0.0.1");
    EXPECT_TRUE(server_IsAddressBanned(ADDRESS_SELF)) << "a guest's word does not count";
    EXPECT_TRUE(server_AdminCommand(nullptr, "unban 127.0.0.1", &problem));
    EXPECT_EQ(problem, "");
    for (int start = 0; start < 2; ++start) {
        EXPECT_FALSE(server_IsAddressBanned(ADDRESS_SELF));
        EXPECT_FALSE(server_IsNameBanned("Eve"));
        server_LoadIpBans();   // as the next start does
    }
}

TEST_F(Bans, ANamesakeWhoPlaysMayComeBack) {
    net_SetGameType(NET_LAN);
    NetworkConnection peers[] = {{.address = ADDRESS_SELF}, {.address = ADDRESS_SELF + (1 << 24)}};
    for (NetworkConnection& peer : peers) peer.info.player_name = "Eve";
    for (int i : {0, 1}) {
        ServerPlayerSlot& slot = server_Slots()[static_cast<size_t>(i)];
        slot.inUse = true;
        slot.isHostSlot = false;
        slot.name = i ? "Eve (2)" : "Eve";
        slot.connection = &peers[i];
    }
    EXPECT_TRUE(server_BanSlot(&server_Slots()[0]));
    EXPECT_TRUE(server_IsAddressBanned(ADDRESS_SELF));
    EXPECT_FALSE(server_IsNameBanned("Eve"));
    server_Slots()[0].inUse = false;
    EXPECT_TRUE(server_BanSlot(&server_Slots()[1]));
    EXPECT_TRUE(server_IsNameBanned("Eve")) << "she was the last";
    for (ServerPlayerSlot& slot : server_Slots()) server_ClearSlot(&slot);
}

// Every fresh install has the same one.
TEST_F(Bans, TheNameOfWhoHasNoneIsNotBanned) {
    for (const char* name : {profile_DefaultName(), NET_NO_NAME, "Eve"}) {
        server_BanAddress(ADDRESS_SELF, name);
        EXPECT_EQ(server_IsNameBanned(name), std::string_view(name) == "Eve") << name;
    }
}

TEST_F(Bans, WhatDoesNothingSaysWhy) {
    net_SetGameType(NET_LAN);
    for (const char* line : {"ban_player", "ban_player 99", "ban_player 0", "ban_player Eve", "punt 99",
                             "bandwidth many", "ban 1", "unban 1", "network_delay 101"}) {
        std::string problem;
        EXPECT_TRUE(server_AdminCommand(nullptr, line, &problem)) << line;
        EXPECT_NE(problem, "") << line;
    }
}

TEST_F(Bans, TheOldestOf513AddressesGivesWay) {
    for (uint32_t i = 1; i <= 513; ++i) server_BanAddress(10 | i << 8, "somebody");
    EXPECT_FALSE(server_IsAddressBanned(10 | 1 << 8));
    EXPECT_TRUE(server_IsAddressBanned(10 | 2 << 8));
    EXPECT_TRUE(server_IsAddressBanned(10 | 513 << 8));
}

TEST_F(Bans, AccountsCountOnlineAndSurviveInTheirFile) {
    net_Manager.game_type = NET_LAN;
    banlist_Reload();
    EXPECT_EQ(banlist_Add("PC1", "Eve"), nullptr);
    net_Manager.game_type = NET_ONLINE;
    banlist_Reload();
    EXPECT_TRUE(ReadText("banlist.txt").starts_with("//----"));
    banlist_Add("PC1", TRICKY);
    banlist_Add("PC2", "");
    ASSERT_TRUE(banlist_Save());
    banlist_Reload();
    ASSERT_NE(banlist_Get(), nullptr);
    EXPECT_EQ(banlist_Get()->size(), 2u);
    EXPECT_NE(banlist_Find("pc1"), nullptr);
    EXPECT_TRUE(banlist_Remove("PC1"));
    EXPECT_EQ(banlist_Find("pc1"), nullptr);

    ProblemLog problems;
    std::string newer = "VERSION 2\r\nBAN \"PC9\"\r\n";
    ASSERT_TRUE(file_Replace("banlist.txt", newer));
    banlist_Reload();
    EXPECT_TRUE(banlist_Get()->empty());
    EXPECT_EQ(ReadText("banlist.txt.damaged"), newer);
    EXPECT_TRUE(problems.Mentions("banlist.txt"));
    banlist_FreeAll();
}

TEST_F(Bans, TheConsolesCommandsCheckTheirNumbers) {
    struct Case {
        const char* line;
        bool taken;
        int budget;
    };
    for (auto [line, taken, budget] : std::initializer_list<Case>{{"bandwidth 10000", true, 1600},
                                                                  {"BANDWIDTH 100", true, 100},
                                                                  {"BANDWIDTH many", true, 100},
                                                                  {"bandwidth", true, 600},
                                                                  {"PUNT 0", true, 600},
                                                                  {"PUNT 99", true, 600},
                                                                  {"PUNT -1", true, 600},
                                                                  {"PUNT", false, 600},
                                                                  {"BAN 99", true, 600},
                                                                  {"BAN somebody", true, 600},
                                                                  {"hello", false, 600},
                                                                  {"", false, 600}}) {
        EXPECT_EQ(server_AdminCommand(nullptr, line), taken) << line;
        EXPECT_EQ(server_State.update_budget, budget) << line;
    }
    ServerPlayerSlot guest;
    EXPECT_FALSE(server_AdminCommand(&guest, "BANDWIDTH 10000"));
    EXPECT_EQ(server_State.update_budget, 600);
}
