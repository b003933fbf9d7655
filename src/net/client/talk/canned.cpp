// Canned notices: what happens in the game, as a code with up to three people and a place. The client has the words.
#include "audio/game/sound.h"
#include "audio/voices/voices.h"
#include "combat/player/aim/goals.h"
#include "combat/player/player.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "hud/messageline.h"
#include "hud/overlays/tips.h"
#include "net/client/client.h"
#include "net/client/handlers/handlers.h"
#include "net/client/players.h"
#include "world/objects/dcb/pools.h"
#include "world/terrain/ground.h"

// As a number, full white is what asks for the player's colour.
static constexpr uint32_t WHITE = 0xFFFEFEFE, GREY = 0xFFAFAFAF, RED = 0xFFFF0000, BLUE = 0xFF00AFFF,
                          YELLOW = 0xFFFFFF00, VIOLET = 0xFFFF027F, SKY = 0xFF008CEE, ORANGE = 0xFFFF8000;
static constexpr uint32_t PLAYERS_COLOUR = 0;   // the one that they chose for texts
static constexpr int ANNOUNCER_PERIOD = 60 * TICKS_PER_SECOND;

// --- Words

enum Audience { EVERYBODY, THE_CONCERNED };   // the others read it only while they want all messages
enum Subject { NOBODY_LOCAL, SUBJECT_A, SUBJECT_B };

struct NoticeText {
    int code;
    const char* text;
    uint32_t colour = 0;   // 0: white when it concerns the local player, else grey
    Audience audience = EVERYBODY;
    Subject victim = NOBODY_LOCAL;   // they read it in the middle of their screen, too
    bool plain = false;              // in the colour that the player chose
};

static constexpr NoticeText NOTICES[] = {
    {CANNED_SUICIDE, "STRCND01", 0, THE_CONCERNED, SUBJECT_A},
    {CANNED_SUICIDE + 1, "STRCND02", 0, THE_CONCERNED, SUBJECT_A},
    {CANNED_SUICIDE + 2, "STRCND03", 0, THE_CONCERNED, SUBJECT_A},
    {CANNED_KILL, "STRCND04", 0, THE_CONCERNED, SUBJECT_B},
    {CANNED_KILL + 1, "STRCND05", 0, THE_CONCERNED, SUBJECT_B},
    {CANNED_KILL + 2, "STRCND06", 0, THE_CONCERNED, SUBJECT_B},
    {CANNED_TEAM_KILL, "STRCND07", WHITE, EVERYBODY, SUBJECT_B},
    {CANNED_TEAM_KILL + 1, "STRCND07", WHITE, EVERYBODY, SUBJECT_B},
    {CANNED_TEAM_KILL + 2, "STRCND07", WHITE, EVERYBODY, SUBJECT_B},
    {CANNED_HEAD_SHOT, "STRCND08", 0, THE_CONCERNED, SUBJECT_B},
    {CANNED_HEAD_SHOT + 1, "STRCND08", 0, THE_CONCERNED, SUBJECT_B},
    {CANNED_HEAD_SHOT + 2, "STRCND08", 0, THE_CONCERNED, SUBJECT_B},
    {CANNED_KNIFE, "STRCND09", 0, THE_CONCERNED, SUBJECT_B},
    {CANNED_KNIFE + 1, "STRCND10", 0, THE_CONCERNED, SUBJECT_B},
    {CANNED_KNIFE + 2, "STRCND11", 0, THE_CONCERNED, SUBJECT_B},
    {CANNED_OUT_OF_GAME, "STRCND12", PLAYERS_COLOUR, EVERYBODY, SUBJECT_A, /*plain=*/true},
    {CANNED_OUT_OF_GAME + 1, "STRCND12", PLAYERS_COLOUR, EVERYBODY, SUBJECT_A, /*plain=*/true},
    {CANNED_OUT_OF_GAME + 2, "STRCND12", PLAYERS_COLOUR, EVERYBODY, SUBJECT_A, /*plain=*/true},
    {CANNED_DIED, "STRCND19", 0, EVERYBODY, SUBJECT_A},
    {CANNED_DIED + 1, "STRCND19", 0, EVERYBODY, SUBJECT_A},
    {CANNED_CARRIER_KILLED, "STRCND22", 0, EVERYBODY, SUBJECT_B},
    {CANNED_FELL, "STRCND28", 0, EVERYBODY, SUBJECT_A},
    {CANNED_DROWNED, "STRCND29", 0, EVERYBODY, SUBJECT_A},
    {CANNED_CHANGED_SIDES, "STRCND33", WHITE},
    {CANNED_CHANGED_SIDES + 1, "STRCND34", WHITE},
    {CANNED_CHANGED_SIDES + 2, "STRCND31", WHITE},
    {CANNED_CHANGED_SIDES + 3, "STRCND32", WHITE},
    {CANNED_SIDES_EVENED, "STRCND35", WHITE},
    {CANNED_MULTIPLE_KILL, "STRCND36", YELLOW, THE_CONCERNED, SUBJECT_B},
    {CANNED_MULTIPLE_KILL + 1, "STRCND37", YELLOW, THE_CONCERNED, SUBJECT_B},
    {CANNED_MULTIPLE_KILL + 2, "STRCND38", YELLOW, THE_CONCERNED, SUBJECT_B},
    {CANNED_FLAG_RETURNED, "STRCND39", WHITE},
    {CANNED_FLAG_RETURNED + 1, "STRCND40", WHITE},
    {CANNED_FLAG_RETURNED + 2, "STRCND41", WHITE},
    {CANNED_REVIVED, "STRCND42", SKY},
    {CANNED_MEDIC_COMES, "STRCND43", SKY},
    {CANNED_TEAM_KILLS, "STRCND44", RED},
    {CANNED_POINT_ATTACKED, "STRCND_PSP_BLUEWARNING", BLUE},
    {CANNED_POINT_ATTACKED + 1, "STRCND_PSP_REDWARNING", RED},
    {CANNED_POINT_TAKEN, "STRCND_PSP_BLUETAKEN", BLUE},
    {CANNED_POINT_TAKEN + 1, "STRCND_PSP_REDTAKEN", RED},
    {CANNED_HEALED, "STRCND45", SKY},
    {CANNED_TARGET_MARKED, "STRCND46", ORANGE},
    {CANNED_SPECIAL_KILL, "STRCND47", 0, EVERYBODY, SUBJECT_B},
    {CANNED_ZONE_ATTACKED, "STRCND_LFP_BLUEWARNING", BLUE},
    {CANNED_ZONE_ATTACKED + 1, "STRCND_LFP_REDWARNING", RED},
    {CANNED_ZONE_TAKEN, "STRCND_LFP_BLUETAKEN", BLUE},
    {CANNED_ZONE_TAKEN + 1, "STRCND_LFP_REDTAKEN", RED},
};

static DCB* Person(int subject) { return subject == NOBODY ? nullptr : dcb_GetObjectChecked(POOL_PEOPLE, subject); }

static std::string NameOf(int subject) {
    const DCB* person = Person(subject);
    if (const ClientPlayerEntry* entry = client_FindPlayer(person)) return text_Literal(entry->DisplayName());
    return person && person->name[0] ? person->name : text_GetGameString("Client", "STRCLI01");
}

static bool IsLocal(int subject) { return player_Local && Person(subject) == player_Local; }

static std::string Fill(const CannedMessage& notice, std::string_view key) {
    std::string text = text_GetGameString("Canned Msg", key);
    if (!text.empty() && IsLocal(notice.c))
        text = txt_Fill(text_GetGameString("Canned Msg", "STRCND48"), {text, NameOf(notice.c)});
    return main_ExpandPlaceholders(text, NameOf(notice.a), NameOf(notice.b).c_str());
}

static void Show(const std::string& text, uint32_t colour) {
    int chosen = colour == PLAYERS_COLOUR ? -1 : static_cast<int>(colour);
    if (!text.empty()) hud_AddChatMessage(text, chosen, LOG_TICKS);
}

static void ShowNotice(const NoticeText& row, const CannedMessage& notice) {
    bool concerned = IsLocal(notice.a) || IsLocal(notice.b) || IsLocal(notice.c);
    if (row.audience == THE_CONCERNED && !concerned && !game_Session.verbose) return;
    std::string text = Fill(notice, row.text);
    uint32_t colour = row.colour || row.plain ? row.colour : concerned ? WHITE : GREY;
    Show(text, colour);
    bool aboutHim = (row.victim == SUBJECT_A && IsLocal(notice.a)) || (row.victim == SUBJECT_B && IsLocal(notice.b));
    if (!aboutHim) return;
    hud_SetMessageLine(text);
    client_State.last_notice = text;
}

// --- Sounds

static int OwnTeam() { return player_Local ? player_Local->team : 0; }

static void Announce(SndTrigSet* line) {
    if (!line || !player_Local) return;
    uint32_t key = 0x414E0000 + static_cast<uint32_t>(snd_GetSetNumber(line));
    if (snd_StartCooldown(key, ANNOUNCER_PERIOD)) snd_Play3D(line, player_Local->pose.position, player_Local);
}

struct FlagSounds {
    SndTrigSet *own, *own_voice, *team, *team_voice, *others, *others_voice;
};

static FlagSounds SoundsOf(int code) {
    const NamedSounds& s = snd_Named;
    if (code == CANNED_FLAG_CAPTURED)
        return {s.flag_win_p, s.flag_vwin_p, s.flag_win_t, s.flag_vwin_t, s.flag_win_ot, s.flag_vwin_ot};
    if (code == CANNED_FLAG_DROPPED)
        return {s.flag_do_p, s.flag_vxdo_p, s.flag_do_t, s.flag_vxdo_t, s.flag_do_ot, s.flag_vxdo_ot};
    if (code == CANNED_FLAG_TAKEN)
        return {s.flag_pu_p, s.flag_vxpu_p, s.flag_pu_t, s.flag_vxpu_t, s.flag_pu_ot, s.flag_vxpu_ot};
    return {s.flag_sv_p, s.flag_vxsv_p, s.flag_sv_t, s.flag_vxsv_t, s.flag_sv_ot, s.flag_vxsv_ot};
}

static void SoundFlag(const CannedMessage& notice) {
    int type = game_Start.game_type;
    bool ofFlags = gametype_HasFlags(type);
    bool captured = notice.code == CANNED_FLAG_CAPTURED, taken = notice.code == CANNED_FLAG_TAKEN;
    bool announced = !taken || type == GAMETYPE_CTF;
    FlagSounds sounds = SoundsOf(notice.code);
    Fixed x = notice.x * FIXED_ONE, y = notice.y * FIXED_ONE;
    FixedVec place = {x, y, polytrn_GetGroundHeight(x, y)};
    const DCB* player = Person(notice.a);
    int side = notice.code == CANNED_FLAG_DROPPED ? notice.c : player ? player->team : -1;
    if (IsLocal(notice.a)) {
        if (!captured || ofFlags) {
            snd_Play2D(sounds.own);
            if (announced) Announce(sounds.own_voice);
        }
        if (captured) player_UpdateNearestGoal();
    } else if (game_IsTeamGame() && side == OwnTeam()) {
        snd_Play3DAt(sounds.team, place);
        if (announced && (!captured || (ofFlags && type != GAMETYPE_FM))) Announce(sounds.team_voice);
    } else if (!captured || ofFlags) {
        snd_Play3DAt(sounds.others, place);
        if (announced) Announce(sounds.others_voice);
    }
}

static void SoundPoint(int code) {
    bool ofPoints = code <= CANNED_POINT_TAKEN + 1;
    int taken = ofPoints ? CANNED_POINT_TAKEN : CANNED_ZONE_TAKEN;
    int team = (code - (ofPoints ? CANNED_POINT_ATTACKED : CANNED_ZONE_ATTACKED)) % 2 + 1;
    const NamedSounds& s = snd_Named;
    if (team == OwnTeam()) {
        snd_Play2D(code >= taken ? s.psp_win : s.psp_threat_t);
    } else {
        snd_Play2D(code >= taken ? s.psp_lost : s.psp_threat_ot);
        Announce(code >= taken ? s.psp_lostvx : s.psp_threatvx_ot);
    }
}

// --- Notices with rules of their own

static const char* FlagText(int code, int type, int team) {
    static constexpr const char* CAPTURED[] = {"", "STRCND14", "STRCND13", "STRCND25", "STRCND26"};
    static constexpr const char* TAKEN[] = {"", "STRCND16", "STRCND15"};
    static constexpr const char* SAVED[] = {"", "STRCND18", "STRCND17"};
    bool ofTwo = team == 1 || team == 2;
    if (code == CANNED_FLAG_CAPTURED)
        return type == GAMETYPE_FM ? "STRCND49" : team >= 1 && team <= 4 ? CAPTURED[team] : "";
    if (code == CANNED_FLAG_TAKEN) return gametype_HasNeutralFlag(type) ? "STRCND27" : ofTwo ? TAKEN[team] : "";
    return type == GAMETYPE_FM ? "STRCND50" : ofTwo ? SAVED[team] : "";
}

static void ShowFlagNotice(const CannedMessage& notice) {
    static constexpr uint32_t TEAM_COLOURS[] = {PLAYERS_COLOUR, BLUE, RED, YELLOW, VIOLET};
    const DCB* player = Person(notice.a);
    int type = game_Start.game_type, team = player ? std::clamp<int>(player->team, 0, 4) : 0;
    bool coloured = type == GAMETYPE_FB && notice.code == CANNED_FLAG_TAKEN;
    const char* key = FlagText(notice.code, type, team);
    if (*key) Show(Fill(notice, key), coloured ? TEAM_COLOURS[team] : PLAYERS_COLOUR);
    SoundFlag(notice);
}

static void ShowLongShot(const CannedMessage& notice) {
    int points = notice.x;
    std::string number = std::to_string(points);
    if (notice.code == CANNED_LONG_SHOT)
        Show(main_ExpandPlaceholders(text_GetGameString("Canned Msg", points < 2 ? "STRCND_SSKB1" : "STRCND_SSKBX"),
                                     NameOf(notice.a), number.c_str()),
             SKY);
    else
        Show(main_ExpandPlaceholders(text_GetGameString("Canned Msg", points < 2 ? "STRCND_YRSSKB1" : "STRCND_YRSSKBX"),
                                     number),
             SKY);
}

static void ShowCamp(const CannedMessage& notice) {
    bool secured = notice.code == CANNED_ZONE_SECURED, own = notice.c == OwnTeam();
    if (notice.c != 1 && notice.c != 2) return;
    std::string key = text_Format("STRWPNAME%03i", notice.a + 1);
    const char* name = text_GetMissionString("WPNames", key);
    const char* text = secured         ? notice.c == 1 ? "STRCND_FULLYCAMPED_BLUE" : "STRCND_FULLYCAMPED_RED"
                       : notice.c == 1 ? "STRCND_LOSTCAMP_BLUE"
                                       : "STRCND_LOSTCAMP_RED";
    Show(main_ExpandPlaceholders(text_GetGameString("Canned Msg", text),
                                 *name ? name : text_GetGameString("WPNames", key)),
         notice.c == 1 ? BLUE : RED);
    snd_Play2D(own == secured ? snd_Named.psp_win : snd_Named.psp_lost);
    mrclippy_OnEvent(secured ? own ? TIP_CAMP_WON : TIP_ENEMY_CAMP_WON : own ? TIP_CAMP_LOST : TIP_ENEMY_CAMP_LOST);
}

void client_OnCanned(const CannedMessage& notice) {
    int code = notice.code;
    if (!game_Role.network_game && code != CANNED_TARGET_MARKED) return;
    if (code >= CANNED_FLAG_CAPTURED && code <= CANNED_FLAG_SAVED) return ShowFlagNotice(notice);
    if (code == CANNED_FLAG_DROPPED) return SoundFlag(notice);
    if (code == CANNED_LONG_SHOT || code == CANNED_OWN_LONG_SHOT) return ShowLongShot(notice);
    if (code == CANNED_ZONE_SECURED || code == CANNED_ZONE_WEAKENED) return ShowCamp(notice);
    if (code == CANNED_NEXT_ZONE) return mrclippy_OnEvent(TIP_ZONES);
    auto row = std::ranges::find(NOTICES, code, &NoticeText::code);
    if (row == std::end(NOTICES)) return;
    ShowNotice(*row, notice);
    if (code == CANNED_TARGET_MARKED) snd_Play2D(snd_Named.mortar_req);
    bool ofPoint = (code >= CANNED_POINT_ATTACKED && code <= CANNED_POINT_TAKEN + 1) ||
                   (code >= CANNED_ZONE_ATTACKED && code <= CANNED_ZONE_TAKEN + 1);
    if (ofPoint) SoundPoint(code);
}
