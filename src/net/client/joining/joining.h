// A mission's start on a client: they read no mission file, the server tells them what is played and sends the world.
// Sniper_Start takes the steps below in their order, each waits for its answer. server/setup/setup.h has the other end.
#pragma once
#include "net/messages/joining.h"
#include "net/messages/setup.h"
#include "net/messages/worldtables.h"

// How a wait ended, when the answer did not come.
enum StartResult { START_GOES_ON = 0, START_GAME_OVER = 1, START_LEFT = 3, START_MISSION_ENDS = 4 };

StartResult client_DownloadMissionInfo();   // the summary and the server's options
StartResult client_SendBackToSetup();       // settings, header, what may be carried
bool client_BeginWorld();                   // empties the world for what comes. False: the header was no good
StartResult client_SendWorldStateRequest();
void client_SettleWorld();     // once the objects are set up: people sit down, wrecks and the dead lie where they are
void client_WaitForEntry();    // last of all: the server says where they stand
void client_AskForChanges();   // when they have entered: for what happened since the world was sent

void client_PumpWhileLoading();   // between long steps, so that the server does not give them up

// --- Handlers

void client_OnSpectatorState(const SpectatorStateMessage& message);
void client_OnServerInfoPiece(const ServerInfoPieceMessage& message);
void client_OnSessionRecordPiece(const SessionRecordPieceMessage& message);
void client_OnMissionNames(const MissionNamesMessage& message);
void client_OnGameSettings(const GameSettingsMessage& message);
void client_OnMissionHeader(const MissionHeaderMessage& message);
void client_OnWeaponAvailability(const WeaponAvailabilityMessage& message);
void client_OnClassAvailability(const ClassAvailabilityMessage& message);
void client_OnSetupEnds(const SetupEndsMessage& message);

void client_OnWorldBegins(const WorldBeginsMessage& message);
void client_OnStaticTable(const StaticTableMessage& message);
void client_OnMovingTable(const MovingTableMessage& message);
void client_OnPeopleTable(const PeopleTableMessage& message);
void client_OnMarkerTable(const MarkerTableMessage& message);
void client_OnTileData(const TileDataMessage& message);
void client_OnWorldEnds(const WorldEndsMessage& message);

void client_OnEndedObjects(const EndedObjectsMessage& message);
void client_OnChangedSide(const ChangedSideMessage& message);
void client_OnFreePeople(const FreePeopleMessage& message);

void client_OnSessionNumber(const SessionNumberMessage& message);
void client_OnSlotCounter(const SlotCounterMessage& message);
void client_OnWeaponCheck(const WeaponCheckMessage& message);
void client_OnAmmoCheck(const AmmoCheckMessage& message);
void client_OnModelCheck(const ModelCheckMessage& message);
