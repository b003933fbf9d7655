// Server senders: what the host tells its clients about the world. Anybody may call them: without the server role they
// do nothing, unless they say otherwise. The bytes of each message stand in net/messages/.
#pragma once
#include "core/math/fixed.h"
#include <string>
#include <string_view>

struct DCB;
struct NetworkConnection;
struct ScriptMessage;
struct ServerPlayerSlot;
struct SndTrigSet;
struct WeaponSlot;

// --- Objects

void server_SendNewObject(const DCB* object);            // it and its guns have joined the running mission
void server_NoteNewObject(const DCB* object);            // for those who still load and could not place it yet
void server_NoteAction(ScriptMessage action);            // likewise: it changes an object that they may have already
void server_SendMissedObjects(ServerPlayerSlot* slot);   // as they enter: what was noted for them
void server_SendObjectDelete(DCB* object);               // and removes it here, also without the server role
void server_SendObjectEvent(DCB* object, int value);
void server_SendObjectStateIndex(DCB* object,
                                 int part);   // a door begins to move or has come to rest; parts count from 1
void server_SendExplosion(DCB* source, const FixedPose* place, int type);                 // and makes it here
void server_SendBrokenParts(const DCB* object, const ServerPlayerSlot* slot = nullptr);   // null: to everybody
void server_SendGunRounds(const WeaponSlot* gun);   // to the player who has taken it: others may have fired it
void server_SendPlacedEffect(FixedVec position, int stockEffect, const SndTrigSet* sound);   // either may be missing
void server_SendSoundEvent(const SndTrigSet* sound, FixedVec position);   // the host's own player hears it too
void server_SendSpecialItemState(const DCB* item);                        // of a flag

// Something has died or was destroyed: call it once, when its killer is set. A player's death starts their waits.
void server_SendObjectDamage(DCB* object);

void server_GivePickedWeapon(DCB* giver, DCB* taker);   // the taker gets the giver's weapons
void server_ClearBox(FixedVec low, FixedVec high);      // what is inside loses its health; not buildings

// --- Takeovers

void server_SendTakeoverProgress(const DCB* point, int holder, int taker, int progress, int target, int rate);
void server_SendTakeoverRate(const DCB* point, int rate);

// --- The mission

std::string server_GetMissionTitle();
void server_SendMissionInfo();   // at mission start
void server_SendMissionInfo(const NetworkConnection& peer);
void server_SendMissionDialog(std::string_view key, int value);
void server_SendDirective(int place, bool win, int shown, bool sound);   // one of the mission's list
void server_SendDirective(std::string_view key, int value);              // a text of the mission

// --- Texts. Empty ones are not sent.

void server_SendText(ServerPlayerSlot* slot, int channel, std::string_view text);   // TextChannel
void server_BroadcastText(std::string_view text);

// --- To one player

void server_SendSessionNumber(ServerPlayerSlot* slot);   // and the switches of the character attributes
void server_SendAttributeSwitches(ServerPlayerSlot* slot);
void server_SendAttributeOptions(ServerPlayerSlot* slot);
void server_SendSlotCounter(ServerPlayerSlot* slot);
void server_SendScoreCounter(ServerPlayerSlot* slot);   // when their points have changed
void server_SendDefinitionChecks();                     // of the weapons and of the ammunition, by turns

void server_PuntSlot(ServerPlayerSlot* slot, int code, std::string_view text, std::string_view reason);
