// The functions behind the keywords that need more than a line, and that nobody else calls. Their parameters are those
// of the keyword; call.h says how they are passed. Numbers come from files, variables and peers: whoever takes one as a
// place in a table checks it, and leaves the world alone when there is no such place.
#pragma once
#include "core/math/fixed.h"
#include "world/env/environment.h"
#include "world/objects/mission/airecord.h"
#include <string_view>

struct DCB;

// --- timing.cpp: what the IF under way, and the one before it, have done. Seconds are runs.
bool wac_HasElapsed(int32_t seconds);
bool wac_HasNeverFired();
bool wac_FollowsPrevious();
bool wac_Chains(int32_t seconds);
int32_t wac_ResetIf(int32_t number);
bool wac_MatchSquadEvent(int32_t key);
int32_t wac_ClearSquadEvent();
bool wac_DrawsFirst(int32_t count);   // "random"

// --- conditions.cpp
bool wac_IsGroupAlive(int32_t group);
bool wac_IsGroupDead(int32_t group);
bool wac_IsGroupsDoorOpen(int32_t group);
bool wac_HasEventFired(int32_t event);
bool wac_Leads(const DCB* a, const DCB* b, const DCB* target, Fixed distance);
bool wac_IsWounded(const DCB* object);
bool wac_IsCritical(const DCB* object);
bool wac_IsRidden(const DCB* object);
bool wac_IsInArea(const DCB* object, int32_t area);
bool wac_IsInArea3D(const DCB* object, int32_t area);
int32_t wac_GetLocation(const DCB* object);
bool wac_HasPlayed(int32_t seconds);   // the player of the loop
bool wac_AreAllInsertionPointsOf(int32_t team);
bool wac_HasFired(int32_t category);   // the local player, since the last run

// --- objects.cpp. "Group" functions take a mission group, "Members" functions a script's.
int32_t wac_SetHealth(DCB* object, int32_t health);
int32_t wac_SetGroupHealth(int32_t group, int32_t health);
int32_t wac_AddHealth(DCB* object, int32_t health);
int32_t wac_KillMembers(int32_t group);
int32_t wac_RemoveMembers(int32_t group);
int32_t wac_SetAccuracy(DCB* object, int32_t missesPlayers, int32_t missesOthers);   // percent
int32_t wac_SetGroupAccuracy(int32_t group, int32_t missesPlayers, int32_t missesOthers);
using AiRange = Fixed MissionAiRecord::*;
int32_t wac_SetAiRange(DCB* object, AiRange range, Fixed distance);
int32_t wac_SetGroupAiRange(int32_t group, AiRange range, Fixed distance);
template <AiRange RANGE> int32_t wac_SetRange(DCB* object, Fixed d) { return wac_SetAiRange(object, RANGE, d); }
template <AiRange RANGE> int32_t wac_SetGroupRange(int32_t n, Fixed d) { return wac_SetGroupAiRange(n, RANGE, d); }
int32_t wac_SetSpawns(DCB* object, int32_t count);
int32_t wac_SetGroupSpawns(int32_t group, int32_t count);
int32_t wac_DropFlares(DCB* object);
int32_t wac_SetGuard(DCB* object, int32_t on);
int32_t wac_SetName(DCB* object, int32_t text);
int32_t wac_Turn(DCB* object, int32_t compass);
int32_t wac_MakeFace(DCB* object, int32_t expression);
int32_t wac_Animate(DCB* object, int32_t state);
int32_t wac_ForceAnimation(int32_t state);
int32_t wac_PutPlayerOn(DCB* object);
int32_t wac_LiftPlayer();   // so that they fall
int32_t wac_AddExperience(DCB* player, int32_t points);
int32_t wac_BlockFire(int32_t category, int32_t blocked);

// --- effects.cpp
int32_t wac_FireAt(int32_t ammo, DCB* shooter, DCB* target);
int32_t wac_LaunchAtTarget(int32_t ammo, int32_t target);
int32_t wac_LaunchAboveArea(int32_t ammo, int32_t area);
int32_t wac_LaunchAbovePlayer(int32_t ammo);
int32_t wac_ShowAtTarget(int32_t effect, int32_t target);
int32_t wac_ShowAbovePlayer(int32_t effect);

// --- messages.cpp
int32_t wac_PlayAtTarget(int32_t sound, int32_t target);
int32_t wac_PlayWave(std::string_view fileName);
int32_t wac_SpeakTo(DCB* listener, std::string_view fileName);
bool wac_IsWaveOver();
int32_t wac_ShowNumber(std::string_view text, int32_t number);
int32_t wac_ShowInChat(std::string_view text);
int32_t wac_ShowNumberInChat(std::string_view text, int32_t number);
int32_t wac_EndMission(int32_t result);
int32_t wac_Lose(int32_t victim);

// --- environment.cpp. Shares are percent.
int32_t wac_FadeColourTo(EnvColour* colour, int32_t red, int32_t green, int32_t blue);
template <EnvColour EnvState::*COLOUR> int32_t wac_FadeColour(int32_t r, int32_t g, int32_t b) {
    return wac_FadeColourTo(&(envState.*COLOUR), r, g, b);
}
int32_t wac_SetLightning(int32_t red, int32_t green, int32_t blue);
int32_t wac_SetViewAngle(int32_t degrees);
int32_t wac_SetFogDistance(Fixed distance);
int32_t wac_MoveFog(Fixed distance, int32_t seconds);
int32_t wac_Rain(int32_t share, int32_t seconds);
int32_t wac_Snow(int32_t share, int32_t seconds);
int32_t wac_SetOvercast(int32_t share, int32_t seconds);
int32_t wac_FadeSun(int32_t share, int32_t seconds);
