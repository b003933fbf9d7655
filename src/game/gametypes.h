// Game types: the 32-bit codes that settings, missions, peers and the lobby use for the kinds of game, and what several
// modules ask about one. The type of the next or running game is game_Start.game_type.
#pragma once

enum GameType : int {
    GAMETYPE_DM = 0,
    GAMETYPE_KOTH = 0x1,
    GAMETYPE_FM = 0x8,   // flagball without teams, with its score rules
    GAMETYPE_TDM = 0x10000,
    GAMETYPE_TKOTH = 0x10001,
    GAMETYPE_AD = 0x10002,
    GAMETYPE_CTF = 0x10004,
    GAMETYPE_FB = 0x10008,
    GAMETYPE_AAS = 0x10010,
    GAMETYPE_SINGLE = 0x10020,   // a mission for one player; its code reads "COOP" too
    GAMETYPE_COOP = 0x30020,
    GAMETYPE_CAC = 0x50010,
    GAMETYPE_SD = 0x90002,
};
// All of them, each at the number that mission files and the host's menu have for it.
inline constexpr GameType GAMETYPES[] = {GAMETYPE_SINGLE, GAMETYPE_TDM, GAMETYPE_COOP, GAMETYPE_TKOTH, GAMETYPE_KOTH,
                                         GAMETYPE_SD,     GAMETYPE_AD,  GAMETYPE_CTF,  GAMETYPE_FB,    GAMETYPE_AAS,
                                         GAMETYPE_CAC,    GAMETYPE_DM,  GAMETYPE_FM};
inline constexpr int GAMETYPE_BIT_TEAMS = 0x10000;
inline constexpr int GAMETYPE_BIT_COOP = 0x20000;   // not of GAMETYPE_SINGLE, which a server may play, too

constexpr bool gametype_IsCoop(int type) { return type == GAMETYPE_SINGLE || type == GAMETYPE_COOP; }
constexpr bool gametype_HasSides(int type) { return (type & GAMETYPE_BIT_TEAMS) && !gametype_IsCoop(type); }
constexpr bool gametype_MayHaveFourSides(int type) {   // where the host wants so many
    return type == GAMETYPE_TDM || type == GAMETYPE_TKOTH || type == GAMETYPE_FB;
}

constexpr bool gametype_HasTargets(int type) { return type == GAMETYPE_AD || type == GAMETYPE_SD; }
constexpr bool gametype_HasHill(int type) { return type == GAMETYPE_KOTH || type == GAMETYPE_TKOTH; }
constexpr bool gametype_HasZones(int type) { return type == GAMETYPE_AAS || type == GAMETYPE_CAC; }
constexpr bool gametype_HasNeutralFlag(int type) { return type == GAMETYPE_FB || type == GAMETYPE_FM; }
constexpr bool gametype_HasFlags(int type) { return type == GAMETYPE_CTF || gametype_HasNeutralFlag(type); }

// The items that are carried in the flag games.
enum FlagItem : int {
    ITEM_ID_FLAG_TEAM_1 = 4091,
    ITEM_ID_FLAG_TEAM_2 = 4093,
    ITEM_ID_FLAG_NEUTRAL = 4095,
    ITEM_ID_FLAG_TEAM_3 = 4096,   // these two are only shown and guarded
    ITEM_ID_FLAG_TEAM_4 = 4097,
};
// Where flags are brought. The ids after the second side's are its other bay, then those of sides 4 and 3.
enum FlagBayItem : int { ITEM_ID_BAY_TEAM_1 = 4098, ITEM_ID_BAY_TEAM_2 = 4100, ITEM_ID_BAY_LAST = 4103 };
constexpr bool gametype_IsFlagItem(int id) {
    return id == ITEM_ID_FLAG_TEAM_1 || id == ITEM_ID_FLAG_TEAM_2 || id == ITEM_ID_FLAG_NEUTRAL;
}
