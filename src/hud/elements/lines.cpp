// The HUD's lines of text: logs, orders, the game's clock and sides, the waypoint, and notices.
#include "combat/rules/spectator.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/text/colours.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "hud/elements/elements.h"
#include "hud/feed.h"
#include "hud/messageline.h"
#include "hud/overlays/overlays.h"
#include "hud/subject.h"
#include "input/recording.h"
#include "menu/screens/screens.h"
#include "net/client/client.h"
#include "net/session/session.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"

// Draws the text of the HUD, one function for each element, out of the client's state, the
// session, the subject and the message logs. A function returns early when its element has nothing
// to say or is switched off; otherwise it builds a string and places it by hud_Layout. Places are
// copied before they are moved down or up a line, because the layout is shared and constant. While
// a recording plays, the timers show a fixed sample instead of real values.
static constexpr int LEAST_LINE_STEP = 18;    // in small pictures letters are higher than that
static constexpr int PLAYBACK_SAMPLE = 999;   // while a recording plays, timers show this, for who lays them out

static const HudSubjectState& s = hud_Subject;
static const HudLayout& layout = hud_Layout;

// The step is shared by the logs, their dark ground and the orders, so that lines and grounds stay
// in register.
static int LineStep() { return std::max(LEAST_LINE_STEP, hud_LineHeight(text_Fonts.plain)); }

static const char* ClientText(const char* key) { return text_GetGameString("Client", key); }

// The logs, the orders and the spectator's label ask this. It takes a visible display, a game that
// allows HUD text, and a detail setting below DECLUTTER_NO_TEXT.
static bool ShowsText() {
    return hud_GetDisplayFlags() && !(game_Flags & GAME_NO_HUD_TEXT) && game_Options.hud_detail < DECLUTTER_NO_TEXT;
}

// --- Logs and orders

enum LogLook { LOG_FADES, LOG_STAYS, LOG_ON_GROUND };

// So that it can be read over whatever lies there.
static void DrawGround(HudPoint at, const std::string& text) {
    constexpr uint32_t DARK = 0xD0000000;
    constexpr int MARGIN = 6;
    int right = at.x + hud_MeasureText(text, text_Fonts.plain).x + MARGIN;
    // The ground is exactly one line step high, as far as DrawLog moves down, so the grounds of
    // neighbouring lines meet. The margin is added at the sides only.
    ScreenRect pixels = hud_ToPixels(ScreenRect{at.x - MARGIN, at.y, right, at.y + LineStep()});
    auto f = [](int value) { return static_cast<float>(value); };
    hud_FillRect({f(pixels.left), f(pixels.top), f(pixels.right), f(pixels.bottom)}, DARK);
}

static void DrawLog(const MessageLog& log, HudPoint at, LogLook look) {
    constexpr size_t LINES = 3;
    // The test comes before the decrement, so the unsigned n runs 2, 1, 0 and ends without
    // wrapping round.
    for (size_t n = LINES; n-- > 0;) {
        const MessageLine& line = log.lines[n];
        int alpha = hud_FadeAlpha(line.life);
        // A line that is left out takes no room, since at.y moves only after a line is drawn. The
        // fade decides this for all three looks: a line that stays keeps its full colour until its
        // alpha reaches 0, then goes at once.
        if (alpha == 0 || deathscr_Says(line.text)) continue;
        if (look == LOG_ON_GROUND) DrawGround(at, line.text);
        scr_DrawTextAlpha(scr_Main, at.x, at.y, line.text.c_str(), text_Fonts.plain,
                          look == LOG_FADES ? hud_WithAlpha(line.colour, alpha) : line.colour, ALIGN_LEFT);
        at.y += LineStep();
    }
}

void hud_DrawMessageLog() {
    if (!ShowsText() || !hud_IsGroupShown(HUDDECLUT_CHAT)) return;
    DrawLog(hud_ChatLog, layout.chat, LOG_FADES);
    DrawLog(hud_SystemLog, layout.system_log, LOG_STAYS);
}

// Repeats the chat in its usual place, but on dark ground and without fading. The system log is
// not part of it.
void hud_DrawNoticesOver() {
    if (ShowsText() && hud_IsGroupShown(HUDDECLUT_CHAT)) DrawLog(hud_ChatLog, layout.chat, LOG_ON_GROUND);
}

// The counterpart of hud_DrawNoticesOver for the system log; here the caller chooses the place.
void hud_DrawTalkOver(HudPoint at) {
    if (ShowsText() && hud_IsGroupShown(HUDDECLUT_CHAT)) DrawLog(hud_SystemLog, at, LOG_ON_GROUND);
}

void hud_DrawOrders() {
    for (int line = 0; ShowsText() && line < ORDERS_LINES; ++line)
        hud_DrawText(layout.orders + HudPoint{0, line * LineStep()}, hud_GetOrdersLine(line), text_Fonts.plain,
                     COLOUR_YELLOW, ALIGN_RIGHT, FONT_TAGS_OFF);
}

void hud_DrawSpectatorLabel() {
    // The spectator's mode is the index, so this order has to match the values of the mode, 0 to
    // 2.
    static constexpr const char* KEYS[] = {"HUD_SPECMODE_FREE", "HUD_SPECMODE_CHASE", "HUD_SPECMODE_1STP"};
    int ticks = client_State.spectator_notice;
    if (!hud_IsSpectating() || !ShowsText() || ticks <= 0) return;
    scr_DrawTextAlpha(scr_Main, layout.spectator_label.x, layout.spectator_label.y,
                      text_GetGameString("HUD", KEYS[spectator_State.mode]), text_Fonts.bold,
                      hud_WithAlpha(COLOUR_YELLOW, hud_FadeAlpha(ticks) - 1), ALIGN_CENTRED);
}

// --- The game

static std::string NameOf(const DCB* person) {
    // A person without a client entry goes by the name in the object itself. Either name passes
    // through text_Literal, because callers join it to text that may carry colour tags.
    const ClientPlayerEntry* entry = client_FindPlayer(person);
    return text_Literal(entry ? entry->DisplayName() : person->name);
}

void hud_DrawTeamStatus() {
    if (layout.team.hide || !game_Role.network_game || !game_IsTeamGame()) return;
    const struct {
        const char* key;
        uint32_t colour;
    } sides[] = {{"strcli19", game_TextColour()}, {"strcli05", COLOUR_TEAM_1}, {"strcli06", COLOUR_TEAM_2},
                 {"strcli17", 0xFFFFFF00},        {"strcli18", 0xFFFF027F},    {"strcli01", hud_GetTextColour()}};
    // The last entry serves a team that has none of its own: team 5 or 9 ends there, and so does a
    // negative one, which the cast makes huge.
    auto [key, colour] = sides[std::min(static_cast<size_t>(s.team), std::size(sides) - 1)];
    std::string text = ClientText(key);
    // The role is added only when the feed has one; 0 leaves the side's name alone.
    if (game_Start.game_type == GAMETYPE_AD && hud_Feed.role)
        text += ClientText(hud_Feed.role & ROLE_ATTACKS ? "strcli20" : "strcli21");

    HudTextPlace at = layout.team;
    // A spectator sees two lines above the health bar: the side, and one line higher the name of
    // the person watched.
    if (hud_IsSpectating()) at.y = layout.health.top - 20;
    hud_DrawAligned(at, text, text_Fonts.plain, colour);
    at.y -= hud_LineHeight(text_Fonts.plain);
    if (hud_IsSpectating()) hud_DrawAligned(at, NameOf(s.person), text_Fonts.plain, colour);
}

void hud_DrawClock() {
    // A negative time_left hides the clock, while 0 still shows as 0:00:00. During the countdown
    // to the start it is hidden too.
    bool runs = game_Session.time_left >= 0 && !client_State.waits.start_countdown;
    if (!game_Role.network_game || !runs) return;
    int seconds = game_Session.time_left / TICKS_PER_SECOND;
    hud_DrawText(layout.clock,
                 text_Format("%s %i:%02i:%02i", hud_Text("STROVER50"), seconds / 3600, seconds / 60 % 60, seconds % 60),
                 text_Fonts.plain, hud_GetTextColour(), ALIGN_RIGHT);
}

void hud_DrawPlayerCount() {
    HudTextPlace at = layout.player_count;
    if (!game_Role.network_game || at.hide) return;
    // The lambda holds the place by reference, so a second call lands one line below the first.
    auto line = [&at](const char* key, int count) {
        hud_DrawAligned(at, text_Format("%s %i", ClientText(key), count), text_Fonts.plain, hud_GetTextColour());
        at.y += hud_LineHeight(text_Fonts.plain);
    };
    const ClientScoreboard& board = client_Players.scoreboard;
    // With permanent death the living are counted. Otherwise it is the players less the
    // spectators: 10 with 2 spectators give 8, and a second line gives the 2.
    if (game_Match.mp_permanent_death)
        line("STRCLI25", board.living);
    else
        line("STRCLI04", board.players - board.spectators);
    if (board.spectators) line("STRCLI23", board.spectators);
}

static const DCB* FindFlagCarrier() {
    bool testing = game_Flags & GAME_SINGLE_CARRIER;
    if (!testing && !gametype_HasNeutralFlag(game_Start.game_type)) return nullptr;
    // The first person found with a flag item in carried is the answer, even if others hold one
    // too.
    for (const PersonDcb& person : dcb_People())
        if (person.item && person.carried && person.carried->item && gametype_IsFlagItem(person.carried->item->id))
            return &person;
    // With GAME_SINGLE_CARRIER set, the local player stands in when nobody has a flag, so that the
    // line can be seen in any type of game.
    return testing ? player_Local : nullptr;
}

void hud_DrawFlagCarrier() {
    if (!layout.flag_carrier.hide) hud_DrawCarrierLine(layout.flag_carrier);
}

// Returns whether there was a carrier, so that a caller knows if the line has been used.
bool hud_DrawCarrierLine(const HudTextPlace& at) {
    const DCB* carrier = FindFlagCarrier();
    if (!carrier) return false;
    const FontHandle& font = text_Fonts.plain;
    std::string label = hud_Text("STROVER_FLAGCARRIER", "!FlagCarrier:"), name = NameOf(carrier);
    int joint = at.x;   // where the label ends and the name begins
    // Label and name are drawn from the joint in opposite directions. Aligned right at 600 with a
    // name 80 wide, the joint is 520 and the name ends at 600. Centred, the joint itself lies on
    // at.x.
    if (at.align == ALIGN_RIGHT) joint -= hud_MeasureText(name, font).x;
    if (at.align == ALIGN_LEFT) joint += hud_MeasureText(label, font).x;
    bool ofSide = carrier->team == 1 || carrier->team == 2;
    hud_DrawText({joint, at.y}, label, font, hud_GetTextColour(), ALIGN_RIGHT);
    hud_DrawText({joint, at.y}, name, font, ofSide ? hud_TeamColour(carrier->team) : hud_GetTextColour(), ALIGN_LEFT);
    return true;
}

// --- The waypoint

static std::string WaypointLine(const DCB* waypoint) {
    std::string to = text_GetGameString("hud", "mto"), label = hud_GetObjectLabel(waypoint);
    const ItemDef* item = waypoint->item;
    if (item && (item->attrib & ITEM_SPAWN_POINT) && waypoint->zone)
        return text_Format("%s %s %c-%d", to.c_str(), hud_Text("LFP"), hud_ZoneNumber(waypoint) | 0x40,
                           waypoint->zone >> 5);
    // Without a label the line is empty, and hud_DrawWaypointInfo then shows the distance alone.
    if (label.empty()) return {};
    int team = item && game_Start.game_type == GAMETYPE_CTF ? hud_TeamOfFlagItem(item->id) : 0;
    return team ? to + (team == 1 ? " <c4050FF>" : " <cFF3535>") + label + "<co>" : to + " " + label;
}

void hud_DrawWaypointInfo() {
    if (!s.waypoint) return;
    int gap = static_cast<int>(hud_SignPixels(4));
    const FontHandle& font = text_Fonts.plain;
    const HudTextPlace& place = layout.waypoint;
    std::string metres = std::to_string(hud_MetresBetween(s.pose.position, s.waypoint->pose.position));
    std::string line = WaypointLine(s.waypoint);
    auto [x, y] = hud_ToPixels(HudPoint{place.x, place.y});
    int width = font_TextWidth(metres.c_str(), font), lineWidth = font_TextWidth(line.c_str(), font);

    // The number's box stands left of the line. By the alignment x is the box's beginning, the line's, or its end.
    int lineLeft = place.align == ALIGN_LEFT ? x + width + 3 * gap : place.align == ALIGN_RIGHT ? x - lineWidth : x;
    // Aligned left with x = 100, a gap of 4 and a number 30 wide, the line starts at 142, the
    // number ends at 134, and its box reaches from 100 to 138.
    int numberRight = lineLeft - 2 * gap;
    font_DrawText(font, lineLeft, y, line.c_str(), hud_GetTextColour());
    // For the waypoint, hide takes away only the box; the texts remain.
    if (!place.hide)
        hud_DrawOutline({numberRight - width - gap, y - 2, numberRight + gap, y + font_CharHeight('0', font) - 1},
                        hud_GetTextColour());
    font_DrawTextRight(font, numberRight, y, metres.c_str(), hud_GetTextColour());
}

// --- Notices

void hud_DrawPausedLabel() {
    // If either coordinate is 0 the layout's place is not used, and the label ends at 1000, 4.
    HudPoint at = layout.paused.x && layout.paused.y ? layout.paused : HudPoint{1000, 4};
    hud_DrawText(at, hud_Text("STROVER7"), text_Fonts.title, hud_GetTextColour(), ALIGN_RIGHT);
}

void hud_DrawConnectStatus() {
    constexpr int WORRYING_SECONDS = 3;
    bool guest = !game_Role.host && !game_Session.disconnected && !game_Session.game_over;
    // A host, or a guest whose session has ended, gets 0 and so no warning. A guest gets one from
    // the third second without contact.
    int seconds = rec_IsPlaying() ? PLAYBACK_SAMPLE : guest ? net_SecondsSinceConnect() : 0;
    if (seconds >= WORRYING_SECONDS)
        hud_DrawAligned(layout.connect_status, text_Format("%s (%i)", hud_Text("STROVER54"), seconds), text_Fonts.bold,
                        COLOUR_WHITE);
}

void hud_DrawStartTimer() {
    int seconds = rec_IsPlaying() ? PLAYBACK_SAMPLE : client_State.waits.start_countdown;
    // A countdown of 0 means that none runs. The playback sample of 999 shows as 16:39.
    if (seconds == 0) return;
    const HudBox& box = layout.start_timer;
    const FontHandle& font = text_Fonts.title;
    text_DrawStdBox({box.x, box.y, box.x + box.width, box.y + box.height});
    HudPoint middle = {box.x + box.width / 2, box.y + box.height / 2};
    // One line ends at the middle and the other begins there, which centres the pair in the box.
    hud_DrawText(middle + HudPoint{0, -hud_LineHeight(font)},
                 text_Format("%s %i:%02i", hud_Text("STROVER59"), seconds / 60, seconds % 60), font, game_TextColour(),
                 ALIGN_CENTRED);
    hud_DrawText(middle, hud_Text("STROVER63"), font, game_TextColour(), ALIGN_CENTRED);
}

void hud_DrawCentreNotice() {
    const std::string& text = hud_GetMessageLine();
    // ShowsText is not asked: these notices appear even with the HUD's other text turned off, as
    // long as the display has any flags.
    if (text.empty() || !hud_GetDisplayFlags() || deathscr_Says(text)) return;
    auto [width, height] = hud_MeasureText(text, text_Fonts.title);
    // The box leaves 28 at either side of the text. Its bottom is fixed at HUD_HEIGHT, so taller
    // text pushes the top up; the text itself begins 40 below that top, whatever its height.
    int boxWidth = width + 56, left = (HUD_WIDTH - boxWidth) / 2, top = 688 - height;
    text_DrawStdBox({left, top, left + boxWidth, HUD_HEIGHT});
    hud_DrawText({HUD_MIDDLE.x, top + (height + 80) / 2 - height / 2}, text, text_Fonts.title, COLOUR_WHITE,
                 ALIGN_CENTRED);
}
