// The settings and their file.
#include "core/files/files.h"
#include "game/settings/hostfile.h"
#include "game/settings/settings.h"
#include "support/support.h"
#include <filesystem>
#include <gtest/gtest.h>

namespace fs = std::filesystem;

static void Write(const char* name, std::string_view text) { ASSERT_TRUE(file_Replace(name, text)); }

TEST(Settings, AChangedValueSurvivesTheNextStart) {
    cfg_Settings = {};
    cfg_Settings.gamma = 1.3f;
    cfg_Settings.video_width = 1920;
    cfg_Settings.video_height = 1080;
    cfg_Settings.game_name = "Ann \"the owl\" // 5";
    cfg_Settings.hw3d_modes = 0x2005;
    cfg_Settings.mplanserverport.delta = 7;
    cfg_Settings.avail_class[6] = 0;
    cfg_Settings.avail_wpn["WPN_KNIFE"] = 0;
    cfg_SaveGameCfg();
    GameSettings saved = cfg_Settings;
    EXPECT_TRUE(cfg_LoadGameCfg());
    EXPECT_EQ(cfg_WriteSettings(cfg_Settings), cfg_WriteSettings(saved));
    EXPECT_FLOAT_EQ(cfg_Settings.gamma, 1.3f);
    EXPECT_EQ(cfg_Settings.game_name, "Ann \"the owl\" // 5");
    EXPECT_EQ(fs::status("game.cfg").permissions(), fs::perms::owner_read | fs::perms::owner_write);
}

TEST(Settings, WhatHoldsForOneRunStaysOutOfTheFile) {
    Write("game.cfg", "version 1\ntime_limit 30\nmpattrib 0\navail_wpn_WPN_KNIFE 2\n");
    EXPECT_TRUE(cfg_LoadGameCfg());
    for (auto [key, value] : {std::pair("time_limit", "5"),
                              {"max_kills", "7"},
                              {"max_score", "8"},
                              {"MPATTRIB", "1"},
                              {"avail_wpn_WPN_KNIFE", "0"},
                              {"avail_wpn_WPN_FRAG", "0"}})
        EXPECT_TRUE(cfg_SetValue(key, value, CfgLife::THIS_RUN)) << key;
    EXPECT_FALSE(cfg_SetValue("no_such_key", "1", CfgLife::THIS_RUN));
    EXPECT_FALSE(cfg_SetValue("time_limit", "long", CfgLife::THIS_RUN));
    EXPECT_TRUE(cfg_SetValue("max_score", "9", CfgLife::KEPT));
    cfg_SetRuleBit(RULE_NO_FRIENDLY_FIRE, true);
    EXPECT_EQ(cfg_Settings.time_limit, 5);
    EXPECT_EQ(cfg_Settings.mpattrib, RULE_NO_TRACERS | RULE_NO_FRIENDLY_FIRE);

    cfg_SaveGameCfg();
    EXPECT_TRUE(cfg_LoadGameCfg());
    GameSettings kept;
    kept.time_limit = 30;
    kept.max_score = 9;
    kept.mpattrib = RULE_NO_FRIENDLY_FIRE;
    kept.avail_wpn["WPN_KNIFE"] = 2;
    EXPECT_EQ(cfg_WriteSettings(cfg_Settings), cfg_WriteSettings(kept));
}

TEST(Settings, ADamagedFileIsKeptAndTheDefaultsHold) {
    for (std::string_view text : {"gamma 1.2\n", "version 1\ngamma much\n", "version 1\ngame_name \"cut",
                                  "\x7F"
                                  "ELF\0\0",
                                  ""}) {
        SCOPED_TRACE(text);
        Write("game.cfg", text);
        cfg_Settings.gamma = 2;
        ProblemLog problems;
        EXPECT_FALSE(cfg_LoadGameCfg());
        EXPECT_EQ(problems.Lines().size(), 1u);
        EXPECT_EQ(cfg_WriteSettings(cfg_Settings), cfg_WriteSettings({}));
        Bytes kept;
        EXPECT_TRUE(file_ReadDiskAll("game.cfg.damaged", &kept));
        EXPECT_EQ(std::string(kept.begin(), kept.end()), text);
    }
}

TEST(Settings, APasswordIsNeverInTheLog) {
    Write("game.cfg", "version 1\nmphostgamepassword \"swordfish\nremote_admin_port x\n");
    ProblemLog problems;
    cfg_LoadGameCfg();
    EXPECT_FALSE(problems.Mentions("swordfish"));
}

TEST(Settings, ValuesAreBroughtIntoTheirLimits) {
    GameSettings settings;
    std::string problem;
    EXPECT_TRUE(cfg_ReadSettings("version 1\r\nGAMMA 99\r\nmusic_volume -4\r\ncountry \"abcdef\"\r\nnew_key 5\r\n",
                                 &settings, &problem));
    EXPECT_EQ(settings.gamma, 2.0f);
    EXPECT_EQ(settings.music_volume, 0);
    EXPECT_EQ(settings.country, "abc");
}

TEST(Settings, AHostFileMayBeginAsACopyOfAnOlderGameCfg) {
    Write("host.cfg", "version 1\ntips_seen 5\ntips_known 1\ntime_limit 30\nmission \"arena_dm.bms\"\n");
    HostFile file;
    std::string problem;
    EXPECT_TRUE(host_ReadFile("host.cfg", &file, &problem)) << problem;
    EXPECT_EQ(file.values.size(), 1u);
    EXPECT_EQ(file.settings.time_limit, 30);
    Write("host.cfg", "time_limt 30\nmission \"arena_dm.bms\"\n");
    EXPECT_FALSE(host_ReadFile("host.cfg", &file, &problem));
}
