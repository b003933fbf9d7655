// "game.cfg": a first line "version 1", then a key and its value on each line. Texts stand in double quotes, which
// need no escape inside: the last quote of the line ends the text. "//" begins a comment line.
#include "game/settings/settings.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/settings/loadout.h"
#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <set>
#include <variant>

GameSettings cfg_Settings;
VideoOptions cfg_RecommendedVideo;

// Keys whose present value holds for this run only, and what the file has for them.
static std::set<std::string, NameOrder> ofThisRun;
static GameSettings onFile;

static constexpr const char* FILE_NAME = "game.cfg";
static constexpr const char* WEAPON_PREFIX = "avail_wpn_";

// What a key binds, and the limits that a value is brought into.
struct TextField {
    std::string GameSettings::*member;
    size_t most;   // characters
};
struct IntField {
    int GameSettings::*member;
    int least, most;
};
struct FloatField {
    float GameSettings::*member;
    float least, most;
};
struct PortField {
    PortRange GameSettings::*range;
    int PortRange::*member;
};
struct ModeBit {
    int bit;
};
struct ClassField {
    int slot;
};
struct SizeField {};   // video_res
using Field = std::variant<IntField, FloatField, TextField, PortField, ModeBit, ClassField, SizeField>;

struct Setting {
    std::string key;
    Field field;
};

#define INT(name, least, most)                                                                                         \
    {                                                                                                                  \
#name, IntField { &GameSettings::name, least, most }                                                           \
    }
#define SWITCH(name) INT(name, 0, 1)
#define FLOAT(name, least, most)                                                                                       \
    {                                                                                                                  \
#name, FloatField { &GameSettings::name, least, most }                                                         \
    }
#define TEXT(name, most)                                                                                               \
    {                                                                                                                  \
#name, TextField { &GameSettings::name, most }                                                                 \
    }
#define PORTS(name)                                                                                                    \
    {#name "min", PortField{&GameSettings::name, &PortRange::min}},                                                    \
        {#name "max", PortField{&GameSettings::name, &PortRange::max}},                                                \
        {#name "delta", PortField{&GameSettings::name, &PortRange::delta}}, {                                          \
#name "random", PortField { &GameSettings::name, &PortRange::random }                                          \
    }

static constexpr int ANY = 0x7FFFFFFF;

static std::vector<Setting> Table() {
    std::vector<Setting> table = {
        {"video_res", SizeField{}},
        INT(hw3d_deviceno, 0, 64),
        FLOAT(gamma, 0.5f, 2.0f),
        SWITCH(force_vsync),
        SWITCH(reduce_mouselag),
        INT(terrain_polydetail, 0, 3),
        INT(terrain_texdetail, 0, 4),
        INT(object_polydetail, 0, 3),
        INT(object_texdetail, 0, 3),
        INT(water_quality, 0, 3),
        INT(shadow_quality, 0, 5),
        INT(particle_density, 0, 3),
        INT(antialias_mode, 0, 128),
        INT(display_16x9, 0, 4),
        INT(texfilter_level, 0, 4),
        INT(fbeffects_level, 0, 3),
        INT(shader_usage_level, 0, 3),
        INT(texcompression_level, 0, 3),
        INT(texture_usage_level, 0, 2),
        TEXT(screenshot_format, 7),

        INT(SFXLevel, 0, 255),
        INT(DialogueLevel, 0, 255),
        INT(music_volume, 0, 255),
        INT(audio_channels, 2, 8),
        INT(audio_rate, 22050, 44100),
        SWITCH(enable_slotmachine),

        INT(hud_detail, 0, 3),
        INT(showgun, 0, 3),
        INT(xhair_appearance, 0, 98),
        INT(xhair_color, 0, 0xFFFFFF),
        SWITCH(xhair_spread),
        SWITCH(map_turns),
        SWITCH(enable_keyboardtips),
        SWITCH(enable_gameplaytips),
        INT(player_index, 0, 4),
        TEXT(expansion, 31),

        TEXT(game_name, 31),
        TEXT(servermsg, 127),
        TEXT(country, 3),
        TEXT(mphostgamepassword, 16),
        TEXT(mphostsidepassworda, 16),
        TEXT(mphostsidepasswordb, 16),
        TEXT(mphostspectatorpassword, 63),
        TEXT(mpaccesscodelist, 127),
        SWITCH(dedicated),
        INT(qzisptype, 0, 18),
        SWITCH(enable_ai),
        INT(mpmaxplayers, 1, 250),
        INT(mpnumspectatorsmax, -1, 250),
        INT(mp_gametype, 0, ANY),
        INT(mpattrib, -ANY - 1, ANY),
        INT(mp_numteams, 2, 4),
        INT(nodefaultspawnpoints, 0, 1),
        INT(deathmessages, 0, 1),
        INT(flag_carry_time, 0, 9999),
        SWITCH(no_drops),
        SWITCH(unlimited_vehicles),
        INT(spawnregulator_psp, 0, 600),
        INT(spawnregulator_lfp, 0, 600),
        INT(time_limit, 0, 9999),
        INT(startdelay, 0, 9999),
        INT(respawn_time, 0, 9999),
        INT(max_kills, 0, ANY),
        INT(max_score, 0, ANY),
        INT(kothlimit, 0, 9999),
        SWITCH(replay),
        INT(autobalance, 0, ANY),
        SWITCH(puntvote),
        FLOAT(votepercent, 0.0f, 100.0f),
        INT(votenumplayersreq, 0, 250),
        INT(changeteam, 0, ANY),
        INT(changeteaminterval, 0, ANY),
        INT(changeteampenalty, 0, ANY),
        INT(changeteamdelay, 0, ANY),
        INT(teamchange_time, 0, 9999),
        INT(maxfriendlykills, -1, ANY),   // -1: nobody is sent away for them
        SWITCH(dominpingcheck),
        INT(minping, 0, 99999),
        SWITCH(domaxpingcheck),
        INT(maxping, 0, 99999),
        SWITCH(fatbullets),
        SWITCH(oneshotkill),
        SWITCH(destroybuild),
        INT(flare_effectiveness, 1, 4),
        INT(armorytimer, 0, 9999),
        INT(farp_reuse_time, 0, 9999),
        INT(mp_lfp_takeoverspeed, 0, 2),
        SWITCH(mp_permanent_death),
        SWITCH(mp_allowsniperscopezoom),
        SWITCH(mp_gpsicons),
        SWITCH(enemy_tags),
        SWITCH(mptodcontinuity),
        SWITCH(mphostpuntplayerswithsamepcids),
        SWITCH(balance_join),
        FLOAT(balance_join_percent, 0.0f, 1.0f),
        INT(remote_admin_port, 0, 65535),

        INT(networkconnecttype, 0, 2),
        INT(lanmode, 0, 4),
        SWITCH(rememberlogin),
        TEXT(rememberloginkey, 63),
        TEXT(internet_address, 63),
        TEXT(mpipaddressstring, 63),
        INT(mpmaxpacketsize, 128, 16384),
        INT(mpreset, -ANY - 1, ANY),
        SWITCH(mpextractextendedmetricinformation),
        SWITCH(mpskyharborhostlanonly),
        PORTS(mpskyharborport),
        PORTS(mpskyharborlanenumsessionport),
        PORTS(mplanserverport),
        PORTS(mplanclientport),
        PORTS(mplanservertojoinport),
        PORTS(mpgateserverlocalport),
        TEXT(mpgateaccessword, 31),
    };
    for (int c = FIRST_CLASS; c <= LAST_CLASS; ++c)
        table.push_back({std::string("avail_class_") + CLASS_NAMES[c - FIRST_CLASS], ClassField{c}});
    for (int i = 0; i < static_cast<int>(std::size(MODE_KEYS)); ++i) table.push_back({MODE_KEYS[i], ModeBit{i}});
    return table;
}

static const std::vector<Setting>& Settings() {
    static const std::vector<Setting> table = Table();
    return table;
}

std::string cfg_FormatResolution(int width, int height) { return text_Format("%ux%u", width, height); }

// Writing

static std::string Quoted(const std::string& text) { return '"' + text_Printable(text) + '"'; }

static std::string Value(const GameSettings& s, const Field& field) {
    struct {
        const GameSettings& s;
        std::string operator()(const IntField& f) { return std::to_string(s.*f.member); }
        std::string operator()(const FloatField& f) { return text_Format("%g", static_cast<double>(s.*f.member)); }
        std::string operator()(const TextField& f) { return Quoted(s.*f.member); }
        std::string operator()(const PortField& f) { return std::to_string(s.*f.range.*f.member); }
        std::string operator()(const ModeBit& f) { return s.hw3d_modes >> f.bit & 1 ? "1" : "0"; }
        std::string operator()(const ClassField& f) { return std::to_string(s.avail_class[f.slot]); }
        std::string operator()(const SizeField&) { return cfg_FormatResolution(s.video_width, s.video_height); }
    } visitor{s};
    return std::visit(visitor, field);
}

std::string cfg_WriteSettings(const GameSettings& settings) {
    std::string text = "version 1\n";
    for (const Setting& row : Settings()) text += row.key + " " + Value(settings, row.field) + "\n";
    for (const auto& [weapon, value] : settings.avail_wpn)
        text += WEAPON_PREFIX + weapon + " " + std::to_string(value) + "\n";
    return text;
}

// Reading

template <typename T> static bool Number(std::string_view text, T* out) {
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), *out);
    return error == std::errc() && end == text.data() + text.size();
}

template <typename T> static bool Limited(std::string_view text, T least, T most, T* out) {
    T value{};
    if (!Number(text, &value) || !std::isfinite(value)) return false;
    *out = std::clamp(value, least, most);
    return true;
}

static bool Assign(GameSettings& s, const Field& field, std::string_view text) {
    struct {
        GameSettings& s;
        std::string_view text;
        bool operator()(const IntField& f) { return Limited(text, f.least, f.most, &(s.*f.member)); }
        bool operator()(const FloatField& f) { return Limited(text, f.least, f.most, &(s.*f.member)); }
        bool operator()(const TextField& f) {
            if (text.size() < 2 || text.front() != '"' || text.back() != '"') return false;
            s.*f.member = text.substr(1, std::min(text.size() - 2, f.most));
            return true;
        }
        bool operator()(const PortField& f) { return Limited(text, 0, 65536, &(s.*f.range.*f.member)); }
        bool operator()(const ModeBit& f) {
            int on = 0;
            if (!Number(text, &on)) return false;
            s.hw3d_modes = (s.hw3d_modes & ~(1u << f.bit)) | (on == 1 ? 1u << f.bit : 0);
            return true;
        }
        bool operator()(const ClassField& f) { return Limited(text, 0, 2, &s.avail_class[f.slot]); }
        bool operator()(const SizeField&) {
            size_t x = text.find('x');
            return x != text.npos && Limited(text.substr(0, x), 320, 16384, &s.video_width) &&
                   Limited(text.substr(x + 1), 240, 16384, &s.video_height);
        }
    } visitor{s, text};
    return std::visit(visitor, field);
}

static const Setting* FindSetting(std::string_view key) {
    if (name_Same(key, "waterquality")) key = "water_quality";   // its other spelling, which is only read
    auto found = std::ranges::find_if(Settings(), [&](const Setting& row) { return name_Same(row.key, key); });
    return found == Settings().end() ? nullptr : &*found;
}

AssignResult cfg_Assign(GameSettings* settings, std::string_view key, std::string_view value) {
    size_t prefix = std::strlen(WEAPON_PREFIX);
    int available = 0;
    if (const Setting* row = FindSetting(key))
        return Assign(*settings, row->field, value) ? ASSIGNED : UNREADABLE_VALUE;
    if (key.size() <= prefix || !name_Begins(key, WEAPON_PREFIX)) return UNKNOWN_KEY;
    if (!Limited(value, -1, 3, &available)) return UNREADABLE_VALUE;
    settings->avail_wpn[std::string(key.substr(prefix))] = available;
    return ASSIGNED;
}

bool cfg_SetValue(std::string_view key, std::string_view value, CfgLife life) {
    GameSettings changed = cfg_Settings;
    if (cfg_Assign(&changed, key, value) != ASSIGNED) return false;
    if (life == CfgLife::KEPT) {
        ofThisRun.erase(std::string(key));
    } else if (!ofThisRun.contains(std::string(key))) {
        if (ofThisRun.empty()) onFile = cfg_Settings;
        if (const Setting* row = FindSetting(key)) Assign(onFile, row->field, Value(cfg_Settings, row->field));
        ofThisRun.emplace(key);
    }
    cfg_Settings = std::move(changed);
    return true;
}

void cfg_SetRuleBit(MatchRuleBits bit, bool on) {
    for (GameSettings* settings : {&cfg_Settings, &onFile})
        settings->mpattrib = on ? settings->mpattrib | bit : settings->mpattrib & ~bit;
}

uint32_t cfg_GetHostedRules() {
    auto others = static_cast<uint32_t>(cfg_Settings.mpattrib) & ~uint32_t{RULE_MAY_CHANGE_TEAM};
    return cfg_Settings.changeteam ? others | RULE_MAY_CHANGE_TEAM : others;
}

static std::string_view Trimmed(std::string_view text) {
    size_t first = text.find_first_not_of(" \t\r"), last = text.find_last_not_of(" \t\r");
    return first == text.npos ? std::string_view() : text.substr(first, last - first + 1);
}

bool cfg_ForEachLine(std::string_view text, const CfgLineTaker& take) {
    for (int number = 1; !text.empty(); ++number) {
        size_t end = text.find('\n');
        std::string_view line = Trimmed(text.substr(0, end));
        text = end == text.npos ? std::string_view() : text.substr(end + 1);
        if (line.empty() || line.starts_with("//")) continue;
        size_t gap = line.find_first_of(" \t");
        std::string_view value = gap == line.npos ? std::string_view() : Trimmed(line.substr(gap));
        if (!take(number, line.substr(0, gap), value)) return false;
    }
    return true;
}

// A key that nobody knows is left out: another version may have written it.
bool cfg_ReadSettings(std::string_view text, GameSettings* settings, std::string* problem) {
    GameSettings read;
    bool versioned = false;
    bool sound = cfg_ForEachLine(text, [&](int number, std::string_view key, std::string_view value) {
        if (!versioned) {
            int version = 0;
            versioned = name_Same(key, "version") && Number(value, &version);
            if (!versioned) *problem = "it does not begin with its version";
            return versioned;
        }
        if (cfg_Assign(&read, key, value) != UNREADABLE_VALUE) return true;
        *problem =
            text_Format("line %d: \"%s\" has no readable value", number, text_Printable(key.substr(0, 40)).c_str());
        return false;
    });
    if (sound && !versioned) *problem = "it is empty";
    if (!sound || !versioned) return false;
    *settings = read;
    return true;
}

bool cfg_LoadGameCfg() {
    Bytes data;
    cfg_Settings = {};
    ofThisRun.clear();
    if (!file_ReadDiskAll(FILE_NAME, &data)) return false;
    std::string problem;
    if (cfg_ReadSettings({reinterpret_cast<const char*>(data.data()), data.size()}, &cfg_Settings, &problem))
        return true;
    std::string kept = std::string(FILE_NAME) + ".damaged";
    bool saved = file_Replace(kept, data, /*ownerOnly=*/true);
    log_Problem("%s is damaged (%s): the defaults hold%s", FILE_NAME, problem.c_str(),
                saved ? ", the old file is now game.cfg.damaged" : "");
    return false;
}

static GameSettings WithoutThisRun() {
    GameSettings kept = cfg_Settings;
    for (const std::string& key : ofThisRun) {
        if (const Setting* row = FindSetting(key)) {
            Assign(kept, row->field, Value(onFile, row->field));
            continue;
        }
        std::string weapon = key.substr(std::strlen(WEAPON_PREFIX));
        auto old = onFile.avail_wpn.find(weapon);
        kept.avail_wpn.erase(weapon);
        if (old != onFile.avail_wpn.end()) kept.avail_wpn.insert(*old);
    }
    return kept;
}

void cfg_SaveGameCfg() {
    if (!file_Replace(FILE_NAME, cfg_WriteSettings(WithoutThisRun()), /*ownerOnly=*/true))
        log_Problem("%s could not be written", FILE_NAME);
}
