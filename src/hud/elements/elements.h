// The HUD's elements. Each draws one thing from hud_Subject and hud_Layout, and nothing when there is nothing to show;
// frame.cpp and the overlays call them in their order.
#pragma once
#include "hud/toolkit/draw.h"
#include "net/client/players.h"
#include <vector>

struct DCB;
struct TakeoverStatus;

// aim.cpp
void hud_DrawCrosshair();   // with the target's box, and the ticks that warn of a friend
void hud_DrawRangeReadout();
void hud_DrawScopeReadouts();
void hud_DrawTurretPip();
void hud_DrawRocketPip();
void hud_DrawImpactPoint();
float hud_GetCrosshairGap();   // pixels

// weapon.cpp
void hud_DrawAmmoAndWeaponName();
void hud_DrawClipIcons();
void hud_DrawWeaponIcon();
void hud_DrawWeaponSlots();
void hud_DrawStance();
void hud_DrawGear(bool aboveWeapon);   // the vehicle's icon and its gear; aircraft have a weapon below them
void hud_DrawCargoIcon();
void hud_DrawStatusIcons();
void hud_ResetFades();

// gauges.cpp
void hud_DrawHealthBar();
void hud_DrawHeatBar();
void hud_DrawPowerBar();
void hud_DrawAglScale();
void hud_DrawBreathMeter();

// lines.cpp
void hud_DrawMessageLog();
// Its two parts on dark ground of their own, over maps and pages: what happens, and what players say.
void hud_DrawNoticesOver();
void hud_DrawTalkOver(HudPoint at);
void hud_DrawOrders();
void hud_DrawSpectatorLabel();
void hud_DrawTeamStatus();
void hud_DrawClock();
void hud_DrawPlayerCount();
void hud_DrawFlagCarrier();
bool hud_DrawCarrierLine(const HudTextPlace& at);   // false: nobody carries a flag, in a game where that shows
void hud_DrawWaypointInfo();
void hud_DrawPausedLabel();
void hud_DrawConnectStatus();
void hud_DrawStartTimer();
void hud_DrawCentreNotice();

// score.cpp
struct HudScoreLine {
    std::string text;
    uint32_t colour;
};
std::vector<HudScoreLine> hud_GetScoreLines();   // with the fonts' tags; none outside network games
void hud_DrawGameInfo();                         // these, and that they stand on the hill
std::string hud_HillTime(int held);   // what is still to hold, of so many seconds; without a limit what was held

// nametags.cpp
enum FriendlyTags { TAGS_OFF, TAGS_FAR_BRIEF, TAGS_FULL, TAGS_BRIEF };
void hud_DrawNameTags();
void hud_DrawNameTag(const PersonDcb* person, const ClientPlayerEntry* entry);   // the entry may be null

// seats.cpp
void hud_DrawCrewDiagram();
void hud_DrawUsePrompts();
std::string hud_ArmoryWaitText();   // "": nobody has to wait
void hud_DrawBlipMarkers();         // over vehicle bays
void hud_DrawVehicleScreen();

// takeover.cpp
void hud_DrawTakeoverMarkers();
void hud_DrawTakeoverPanels();
void hud_DrawTakeoverDialog();
float hud_CampFraction(const TakeoverStatus& row);
enum TakeoverNotice { NOTICE_NONE, NOTICE_UNDER_ATTACK, NOTICE_READY };
struct TakeoverReport {
    TakeoverNotice notice = NOTICE_NONE;
    uint32_t colour = 0;
};
TakeoverReport hud_DrawTakeoverPanel(HudPoint corner, const TakeoverStatus& row);   // takeoverpanel.cpp

// models.cpp
void hud_DrawModels();

// --- names.cpp: what the elements and the map call things, and in which colour

std::string hud_GetObjectLabel(const DCB* object);      // as a waypoint
std::string hud_GetPersonNameText(const DCB* person);   // "": their name is not shown
std::string hud_GetPlayerNameText(const ClientPlayerEntry& entry);
std::string hud_GetOwnNameText(const DCB* person);   // of who is no player
const char* hud_ClassName(const DCB* object);
uint32_t hud_SquadColour(int index);     // of the 14 that a player may be marked with
bool hud_WantsRide(const DCB* person);   // they have called for one, and are not yet on board

inline constexpr int ITEM_ID_BAY_NEUTRAL = 4101;
bool hud_IsFlagBayItem(int id);
int hud_TeamOfFlagItem(int id);   // of flags and bays: 1, 2, or 0 for any other

ClientTeamScore hud_TeamScore(int team);
uint32_t hud_LeaderColour(int lead);   // of team 1 over team 2

int hud_ZoneNumber(const DCB* point);
bool hud_IsOwnPoint(const DCB* point);   // of the player's side; who watches has none, and so has a neutral point
std::string hud_PointLetter(const DCB* point);
std::string hud_PointName(const DCB* point);
std::vector<const DCB*> hud_ShownTakeoverPoints();   // those that are numbered and in play
