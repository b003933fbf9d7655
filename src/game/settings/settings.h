// The settings of "game.cfg": what players and hosts choose and the program keeps.
// Read once at start-up, before anything uses them; written when the program ends and whenever a menu or the
// administration console changed one.
//
// A member has the name of its key, and its first value is the default. A new one also needs its row in settings.cpp.
#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>

// Levels from 0 (least) up; the graphics manager's presets fill them on the first start.
struct VideoOptions {
    int terrain_polydetail = 2;
    int terrain_texdetail = 2;
    int object_polydetail = 2;
    int object_texdetail = 2;
    int water_quality = 1;
    int shadow_quality = 1;
    int particle_density = 1;
    int antialias_mode = 0;
    int display_16x9 = 0;
    int texfilter_level = 1;
    int fbeffects_level = 1;
    int shader_usage_level = 1;
    int texcompression_level = 0;
};

// What a host rules. The match runs on a copy (game_Match), so that the console can change one without the other.
struct MatchRules {
    int mpattrib = 0x3A02;   // rule bits, RULE_...
    std::string game_name = "Tarnwatch";
    std::string mphostgamepassword, mphostsidepassworda, mphostsidepasswordb;
    int autobalance = 0;
    int puntvote = 1;   // players may vote others out
    float votepercent = 0.5f;
    int votenumplayersreq = 3;
    int changeteam = 1;                                 // players may choose and change their side
    int changeteaminterval = 60, changeteamdelay = 0;   // seconds between two changes; until they come back
    int changeteampenalty = 0;                          // points that it costs
    int startdelay = 10;                                // seconds
    int dominpingcheck = 0, minping = 0;
    int domaxpingcheck = 0, maxping = 500;   // milliseconds
    int maxfriendlykills = 5;
    int time_limit = 20;                // minutes; 0: none
    int respawn_time = 5;               // seconds
    int kothlimit = 5;                  // minutes on the hill
    int max_kills = 0, max_score = 0;   // 0: no limit
    int fatbullets = 0, oneshotkill = 0;
    int armorytimer = 30;   // seconds
    int replay = 1;         // the mission cycle starts over after its last entry
    int mp_lfp_takeoverspeed = 0;
    int teamchange_time = 12;
    int spawnregulator_psp = 0,
        spawnregulator_lfp = 0;   // seconds between two players at a spawn point; at an ordered one
    int mp_permanent_death = 0;
    int mp_allowsniperscopezoom = 0;
    int mp_gpsicons = 1;   // maps show who and what moves
    int enemy_tags = 0;    // players read the names of their enemies, too, and see them on the map
    int mp_numteams = 2;
    int destroybuild = 1;           // blasts damage buildings in network games
    int flare_effectiveness = 3;    // 1 to 4: how often the flares of computer pilots fool a player's missile
    int nodefaultspawnpoints = 0;   // who has an insertion point must come back there
    int deathmessages = 1;          // everybody is told of each kill
    int no_drops = 0;               // who dies leaves no weapon behind
    int unlimited_vehicles = 0;     // vehicle bays give as many as are asked for
    int flag_carry_time = 0;        // seconds until a carrier loses their flag and their life; 0: they may keep it
};

enum MatchRuleBits {
    RULE_NO_TRACERS = 0x1,
    RULE_MAY_CHANGE_TEAM = 0x4,   // of a hosted game as its "changeteam" says
    RULE_NO_FRIENDLY_FIRE_WARNING = 0x8,
    RULE_NO_SINGLE_PLAYER_START = 0x20,
    RULE_OWN_EYES = 0x40,   // nobody sees themselves from outside, not even in a vehicle
    RULE_NO_FRIENDLY_FIRE = 0x200,
    RULE_NO_FRIENDLY_TAGS = 0x400,
    RULE_NETWORK_DISPERSION = 0x2000,
    RULE_SINGLE_DISPERSION = 0x4000,
    RULE_TEAM_TRIGGERS_CLAYMORES = 0x8000,
};

// Ports of one use: tried from min to max in steps of delta, from a random one when random is set.
struct PortRange {
    int min = 32768, max = 65535, delta = 1, random = 0;
};

struct GameSettings : VideoOptions, MatchRules {
    // Display
    int video_width = 1024, video_height = 768;   // key "video_res"
    int hw3d_deviceno = 0;
    uint32_t hw3d_modes = 0;   // bit n: the key of MODE_KEYS[n] is 1
    float gamma = 1.0f;
    int force_vsync = 1;
    int reduce_mouselag = 1;
    int texture_usage_level = 2;   // to see what old adapters show: 1 two textures at once, 0 and no dot product
    std::string screenshot_format = "png";

    // Sound: volumes 0 to 255
    int SFXLevel = 192, DialogueLevel = 255, music_volume = 192;
    int audio_channels = 2, audio_rate = 44100;
    int enable_slotmachine = 0;

    // Play
    int hud_detail = 0;   // 0 shows all, 3 nothing
    int showgun = 3;
    int xhair_appearance = 0, xhair_color = 0xFFFFFF, xhair_spread = 1;
    int map_turns = 0;   // the map key's first view turns with the player
    int enable_keyboardtips = 1, enable_gameplaytips = 1;
    int player_index = 0;    // which of the five profiles
    std::string expansion;   // its folder, see game/settings/expansions.h; empty: none

    // Hosting, beside the rules above
    std::string servermsg, country, mphostspectatorpassword, mpaccesscodelist;
    int dedicated = 0;
    int qzisptype = 18;   // connection speed, 0 to 18
    int enable_ai = 1;
    int mpmaxplayers = 64, mpnumspectatorsmax = 0;   // -1: as many as come
    int mptodcontinuity = 0;
    int mphostpuntplayerswithsamepcids = 1;
    int balance_join = 0;
    float balance_join_percent = 0.1f;
    int mp_gametype = 0x10020;
    int remote_admin_port = 0;   // 0: no console
    int farp_reuse_time = 60;    // seconds
    // Keys "avail_class_medic" ...: 0 never, 1 always, 2 as the mission says.
    int avail_class[10] = {0, 0, 0, 0, 0, 2, 2, 2, 2, 2};
    // Keys "avail_wpn_" and the weapon's name: 0 never, 1 always, 2 from the armory, 3 as the mission says.
    std::map<std::string, int> avail_wpn;

    // Network
    int networkconnecttype = 2;   // 1 online, 2 LAN
    int lanmode = 0;
    int rememberlogin = 0;
    std::string rememberloginkey;   // of the online service; empty: VEXA_LOGIN_KEY
    std::string internet_address, mpipaddressstring = "0.0.0.0";
    int mpmaxpacketsize = 1300;
    int mpreset = 0;
    int mpextractextendedmetricinformation = 1;
    int mpskyharborhostlanonly = 0;
    PortRange mpskyharborport, mpskyharborlanenumsessionport, mplanclientport;
    PortRange mplanserverport{32768, 32787, 1, 0}, mplanservertojoinport{32768, 32787, 1, 0};
    PortRange mpgateserverlocalport{49152, 65536, 1, 0};
    std::string mpgateaccessword = "k9wd";   // with which the online service's gateway is asked
};

extern GameSettings cfg_Settings;
extern VideoOptions cfg_RecommendedVideo;   // the most that this hardware should be asked for

inline constexpr const char* MODE_KEYS[] = {
    "hw3d_res640x480",   "hw3d_res800x600",   "hw3d_res1024x768",  "hw3d_res1280x720",  "hw3d_res1280x768",
    "hw3d_res1280x960",  "hw3d_res1280x1024", "hw3d_res1440x900",  "hw3d_res1680x1050", "hw3d_res1600x1200",
    "hw3d_res1920x1080", "hw3d_res1920x1200", "hw3d_res1920x1440", "hw3d_res2048x1536"};

// False: there was no usable file, so the defaults hold and the graphics presets are due. A damaged file is kept
// beside as "game.cfg.damaged".
bool cfg_LoadGameCfg();
void cfg_SaveGameCfg();   // readable only by its owner: it holds passwords

// One key with its value as a line of the file has it (texts in double quotes), brought into the key's limits. What
// holds for this run only, as a host file does, never gets into "game.cfg". False: no such key, or no readable value.
enum class CfgLife { KEPT, THIS_RUN };
bool cfg_SetValue(std::string_view key, std::string_view value, CfgLife life);
void cfg_SetRuleBit(MatchRuleBits bit, bool on);   // kept, also beside bits that hold for this run only

uint32_t cfg_GetHostedRules();   // the rule bits of a game that is hosted with these settings

// The same for any settings; and the lines of such a file, without the empty ones and comments. False ends them.
enum AssignResult { ASSIGNED, UNKNOWN_KEY, UNREADABLE_VALUE };
AssignResult cfg_Assign(GameSettings* settings, std::string_view key, std::string_view value);
using CfgLineTaker = std::function<bool(int number, std::string_view key, std::string_view value)>;
bool cfg_ForEachLine(std::string_view text, const CfgLineTaker& take);

std::string cfg_FormatResolution(int width, int height);

// The file's text, for the two above and for tests. A text that cannot be read whole leaves `settings` alone and
// says where and why, never what stands there.
std::string cfg_WriteSettings(const GameSettings& settings);
bool cfg_ReadSettings(std::string_view text, GameSettings* settings, std::string* problem);
