#include "server/admin/console/settings.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/role.h"
#include "net/session/session.h"
#include "server/admin/advertise.h"
#include "server/admin/console/commands.h"
#include "server/setup/setup.h"
#include <algorithm>

static constexpr char SET_USAGE[] =
    "USAGE -  SET [AutoBalanceOnRecycle | LevelRestrict | PuntVote | VotePercent | VoteNumPlayersReq | ChangeTeam | "
    "ChangeTeamInterval | ChangeTeamPenalty | ChangeTeamDelay | StartDelay | DoMinPingCheck | MinPing | DoMaxPingCheck "
    "| MaxPing | MaxFriendlyKills | GameTime | FriendlyFire | FriendlyTags | TeamTriggerClaymore | Tracers | KOTHLimit "
    "| KillLimit | FatBullets | OneShotKill] #";

// --- What there is to set

struct NumberSetting {
    const char* name;
    const char* key;   // in "game.cfg"
    int MatchRules::*member;
};
static constexpr NumberSetting NUMBERS[] = {
    {"AutoBalanceOnRecycle", "autobalance", &MatchRules::autobalance},
    {"PuntVote", "puntvote", &MatchRules::puntvote},
    {"VoteNumPlayersReq", "votenumplayersreq", &MatchRules::votenumplayersreq},
    {"ChangeTeam", "changeteam", &MatchRules::changeteam},
    {"ChangeTeamInterval", "changeteaminterval", &MatchRules::changeteaminterval},
    {"ChangeTeamPenalty", "changeteampenalty", &MatchRules::changeteampenalty},
    {"ChangeTeamDelay", "changeteamdelay", &MatchRules::changeteamdelay},
    {"StartDelay", "startdelay", &MatchRules::startdelay},
    {"DoMinPingCheck", "dominpingcheck", &MatchRules::dominpingcheck},
    {"MinPing", "minping", &MatchRules::minping},
    {"DoMaxPingCheck", "domaxpingcheck", &MatchRules::domaxpingcheck},
    {"MaxPing", "maxping", &MatchRules::maxping},
    {"MaxFriendlyKills", "maxfriendlykills", &MatchRules::maxfriendlykills},
    {"GameTime", "time_limit", &MatchRules::time_limit},
    {"KOTHLimit", "kothlimit", &MatchRules::kothlimit},
    {"KillLimit", "max_kills", &MatchRules::max_kills},
    {"MaxScore", "max_score", &MatchRules::max_score},
    {"FatBullets", "fatbullets", &MatchRules::fatbullets},
    {"OneShotKill", "oneshotkill", &MatchRules::oneshotkill},
    {"ArmoryTimer", "armorytimer", &MatchRules::armorytimer},
};

namespace {
struct FlagSetting {
    const char* name;
    MatchRuleBits bit;
    bool set_when_on;   // else the bit forbids
};
}   // namespace
static constexpr FlagSetting FLAGS[] = {
    {"FriendlyFire", RULE_NO_FRIENDLY_FIRE, false},
    {"FriendlyTags", RULE_NO_FRIENDLY_TAGS, false},
    {"TeamTriggerClaymore", RULE_TEAM_TRIGGERS_CLAYMORES, true},
    {"Tracers", RULE_NO_TRACERS, false},
};

struct PasswordSetting {
    const char* name;
    const char* key;
    std::string MatchRules::*member;
};
static constexpr PasswordSetting PASSWORDS[] = {
    {"ServerPassword", "mphostgamepassword", &MatchRules::mphostgamepassword},
    {"SideAPassword", "mphostsidepassworda", &MatchRules::mphostsidepassworda},
    {"SideBPassword", "mphostsidepasswordb", &MatchRules::mphostsidepasswordb},
};
static constexpr size_t PASSWORD_MOST = 16, NAME_ROOM = 30;   // characters

template <typename Row, size_t N> static const Row* Find(const Row (&table)[N], std::string_view name) {
    auto found = std::ranges::find_if(table, [&](const Row& row) { return name_Same(row.name, name); });
    return found == std::end(table) ? nullptr : &*found;
}

bool admin_IsPublicSetting(std::string_view name) {
    return Find(NUMBERS, name) || Find(FLAGS, name) || name_Same(name, "VotePercent") || name_Same(name, "ServerName");
}

// --- SET

static void SetRule(MatchRuleBits bit, bool on) {
    cfg_SetRuleBit(bit, on);
    game_Match.mpattrib = on ? game_Match.mpattrib | bit : game_Match.mpattrib & ~bit;
}

static bool SetNumber(const NumberSetting& setting, const std::string& value) {
    bool runningOnly = setting.member == &MatchRules::autobalance;
    bool savedOnly = setting.member == &MatchRules::armorytimer;   // it counts from the next mission on
    if (!cfg_SetValue(setting.key, value, runningOnly ? CfgLife::THIS_RUN : CfgLife::KEPT)) return false;
    int now = cfg_Settings.*setting.member;
    if (!savedOnly) game_Match.*setting.member = now;
    if (setting.member == &MatchRules::changeteam) SetRule(RULE_MAY_CHANGE_TEAM, now != 0);
    if (setting.member == &MatchRules::time_limit) game_Session.time_left = game_GetTimeLimit();
    return true;
}

static bool SetText(const char* key, std::string MatchRules::*member, const std::string& value) {
    if (!cfg_SetValue(key, '"' + text_Printable(value) + '"', CfgLife::KEPT)) return false;
    game_Match.*member = cfg_Settings.*member;
    return true;
}

static std::string JoinName(AdminWords words) {
    std::string name;
    for (const std::string& word : words)
        if (name.size() + word.size() < NAME_ROOM) name += word + " ";
    return name;
}

enum class SetResult { DONE, UNREADABLE, UNKNOWN };

static SetResult Set(const std::string& name, AdminWords values) {
    auto result = [](bool done) { return done ? SetResult::DONE : SetResult::UNREADABLE; };
    if (const PasswordSetting* password = Find(PASSWORDS, name))
        return result(SetText(password->key, password->member,
                              values.empty() ? std::string() : values[0].substr(0, PASSWORD_MOST)));
    if (const NumberSetting* number = Find(NUMBERS, name)) return result(SetNumber(*number, values[0]));
    if (const FlagSetting* flag = Find(FLAGS, name)) {
        int value = 0;
        if (!admin_ReadNumber(values[0], &value)) return SetResult::UNREADABLE;
        SetRule(flag->bit, (value != 0) == flag->set_when_on);
        return SetResult::DONE;
    }
    if (name_Same(name, "VotePercent")) {
        if (!cfg_SetValue("votepercent", values[0], CfgLife::KEPT)) return SetResult::UNREADABLE;
        game_Match.votepercent = cfg_Settings.votepercent;
        return SetResult::DONE;
    }
    if (name_Same(name, "ServerName")) return result(SetText("game_name", &MatchRules::game_name, JoinName(values)));
    return SetResult::UNKNOWN;
}

AdminReplies admin_Set(AdminWords words) {
    if (words.empty() || (words.size() == 1 && !Find(PASSWORDS, words[0]))) return {SET_USAGE};
    switch (Set(words[0], words.subspan(1))) {
    case SetResult::UNKNOWN:
        return {SET_USAGE, "ERROR - Setting Not Found."};
    case SetResult::UNREADABLE:
        return {"ERROR - Value Not Readable."};
    case SetResult::DONE:
        break;
    }
    net_RepublishSession();
    server_SendRules();
    server_PublishInfo();
    cfg_SaveGameCfg();
    return {"OK - Setting Changed."};
}

// --- GET

static std::string ListSettings() {
    const MatchRules& rules = game_Match;
    std::string text;
    auto line = [&text](const char* name, const std::string& value) {
        text += text_Format("%-21s= %s\n", name, value.c_str());
    };
    auto number = [&](const char* name) { line(name, std::to_string(rules.*Find(NUMBERS, name)->member)); };
    number("AutoBalanceOnRecycle");
    number("PuntVote");
    line("VotePercent", text_Format("%f", static_cast<double>(rules.votepercent)));
    for (const char* name :
         {"VoteNumPlayersReq", "ChangeTeam", "ChangeTeamInterval", "ChangeTeamPenalty", "ChangeTeamDelay", "StartDelay",
          "DoMinPingCheck", "MinPing", "DoMaxPingCheck", "MaxPing", "MaxFriendlyKills"})
        number(name);
    int minutesLeft = std::max(game_Session.time_left, 0) / TICKS_PER_MINUTE;
    line("GameTime", text_Format("%d/%d", minutesLeft, rules.time_limit));
    for (const FlagSetting& flag : FLAGS)
        line(flag.name, ((rules.mpattrib & flag.bit) != 0) == flag.set_when_on ? "1" : "0");
    for (const char* name : {"KOTHLimit", "KillLimit", "MaxScore", "FatBullets", "OneShotKill"}) number(name);
    line("ArmoryTimer", std::to_string(cfg_Settings.armorytimer));
    line("ServerName", rules.game_name);
    for (const PasswordSetting& password : PASSWORDS) line(password.name, rules.*password.member);
    return text;
}

AdminReplies admin_Get(AdminWords words) {
    static constexpr size_t PAGE = 8191;
    if (!words.empty() && name_Same(words[0], "GAMESETTINGS")) return {ListSettings().substr(0, PAGE)};
    if (words.empty() || !name_Same(words[0], "GAMESTATE")) return {"USAGE -  GET [GAMESTATE] [GAMESETTINGS]"};
    return {std::string("OK - Current State = ") + (admin_InMenus() ? "Menus" : admin_InGame() ? "Game" : "Unknown")};
}
