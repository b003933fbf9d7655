// A mission's way to a client who comes in, from their slot on. They ask, and once a frame server_JoinStep sends them
// one step: first what is played (steps.cpp), then the objects (world.cpp). What changed meanwhile they ask for when
// they have entered (changes.cpp).
//
//     they ask        they get
//     71, 51, 55     117, the mission's summary and the server's options in pieces
//     9              44, 8, 42, 28, 11, 102, 118, 17
//     10             25, 16, 13, 12, 32, 69, 126, 26
//     47, 11         90, and the messages of entering: slots/enter.h
//     40, 41, 45, 50 78, 81, 88, 93
#pragma once
#include "net/messages/combat.h"
#include "net/messages/setup.h"
#include "net/messages/worldtables.h"
#include "net/session/send.h"

struct ServerPlayerSlot;
enum SlotState : int32_t;

void server_BuildDownloads();   // at mission start, before anybody is answered

// Nobody sees them from here on until they enter.
void server_BeginStep(ServerPlayerSlot* slot, SlotState state);
void server_SetupStep(ServerPlayerSlot* slot);
void server_WorldStep(ServerPlayerSlot* slot);
uint16_t server_AllowedClasses();   // bit n: class n
void server_SendBriefing(const ServerPlayerSlot* slot);
void server_SendWeaponAvailability(const Recipients& to);   // whenever it has changed
void server_SendRules();                                    // likewise: to who plays, and for who comes later
void server_SendOptions();                                  // which have them as bits
void server_SendGameInfo(const Recipients& to);             // what ends the game

// The requests
void server_OnMissionStart(ServerPlayerSlot* slot, const MissionStartRequest& request);
void server_OnServerInfoPiece(ServerPlayerSlot* slot, const ServerInfoPieceRequest& request);
void server_OnSessionRecordPiece(ServerPlayerSlot* slot, const SessionRecordPieceRequest& request);
void server_OnSetup(ServerPlayerSlot* slot, const SetupRequest& request);
void server_OnWorld(ServerPlayerSlot* slot, const WorldRequest& request);
void server_OnLoadout(ServerPlayerSlot* slot, const LoadoutRequest& request);
void server_OnEndedObjects(ServerPlayerSlot* slot, const EndedObjectsRequest& request);
void server_OnChangedSide(ServerPlayerSlot* slot, const ChangedSideRequest& request);
void server_OnGameInfo(ServerPlayerSlot* slot, const GameInfoRequest& request);
void server_OnFreePeople(ServerPlayerSlot* slot, const FreePeopleRequest& request);
