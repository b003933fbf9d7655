// Message handlers: what a client does with what its server tells it. Each is given a record that was read whole, and
// checks every number in it before it acts. net/messages/tables.cpp lists them.
#pragma once
#include "net/messages/combat.h"
#include "net/messages/joining.h"
#include "net/messages/mission.h"
#include "net/messages/players.h"
#include "net/messages/report.h"
#include "net/messages/talk.h"
#include "net/messages/worldupdate.h"

// mission.cpp
void client_OnBriefing(const BriefingMessage& message);
void client_OnAttributeOff(const AttributeOffMessage& message);
void client_OnAttributeSwitches(const AttributeSwitchesMessage& message);
void client_OnEntry(const EntryMessage& message);
void client_OnEntryComplete(const EntryCompleteMessage& message);
void client_OnQuality(const QualityMessage& message);
void client_OnSidesGameOver(const SidesGameOverMessage& message);
void client_OnPlayersGameOver(const PlayersGameOverMessage& message);
void client_OnLoadPoint(const LoadPointMessage& message);
void client_OnBackToJoining(const BackToJoiningMessage& message);

// life.cpp
void client_OnFireClock(const FireClockMessage& message);
void client_OnReload(const ReloadMessage& message);
void client_OnLoadout(const LoadoutMessage& message);
void client_OnDropDone(const DropDoneMessage& message);
void client_OnDeathView(const DeathViewMessage& message);
void client_OnSpawnGroups(const SpawnGroupsMessage& message);
void client_OnRevived(const RevivedMessage& message);

// world/update.cpp
void client_OnPing(const PingMessage& message);
void client_OnWorldUpdate(const WorldUpdateMessage& message);

// world/players.cpp
void client_OnTeamChange(const TeamChangeMessage& message);
void client_OnWounded(const WoundedMessage& message);

// world/newobjects.cpp
void client_OnFullObject(const FullObjectMessage& message);
void client_OnObjectDropped(const ObjectDroppedMessage& message);

// world/objects.cpp
void client_OnObjectDeleted(const ObjectDeletedMessage& message);
void client_OnObjectDied(const ObjectDiedMessage& message);
void client_OnObjectEvent(const ObjectEventMessage& message);
void client_OnObjectState(const ObjectStateMessage& message);
void client_OnObjectRecord(const ObjectRecordMessage& message);
void client_OnExplosion(const ExplosionMessage& message);
void client_OnPlacedEffect(const PlacedEffectMessage& message);
void client_OnDoor(const DoorMessage& message);
void client_OnFlagState(const FlagStateMessage& message);
void client_OnHandover(const HandoverMessage& message);
void client_OnPlayerNotice(const PlayerNoticeMessage& message);

// map.cpp
void client_OnBlips(const BlipsMessage& message);
void client_OnTeamMarkers(const TeamMarkersMessage& message);
void client_OnTakeoverProgress(const TakeoverProgressMessage& message);
void client_OnTakeoverRate(const TakeoverRateMessage& message);
void client_OnCaptureProgress(const CaptureProgressMessage& message);
void client_OnVehicleLimits(const VehicleLimitsMessage& message);

// playerlist.cpp
void client_OnPlayerEntered(const PlayerEnteredMessage& message);
void client_OnPlayerInfo(const PlayerInfoMessage& message);
void client_OnRoster(const RosterMessage& message);
void client_OnScoreboard(const ScoreboardMessage& message);
void client_OnScoreCounter(const ScoreCounterMessage& message);

// players/lists.cpp
void client_OnSquad(const SquadMessage& message);
void client_OnStatistics(const StatisticsMessage& message);
void client_OnPlayerValues(const PlayerValuesMessage& message);
void client_OnPersonTeam(const PersonTeamMessage& message);
void client_OnExperienceKey(const ExperienceKeyMessage& message);
void client_OnExperience(const ExperienceMessage& message);
void client_OnPlayerRecord(const PlayerRecordMessage& message);

// players/report.cpp
void client_BeginReport();   // the game is over: asks for its first piece
void client_OnReport(const ReportMessage& message);

// players/orders.cpp
void client_OnLeaveMission(const LeaveMissionMessage& message);
void client_OnTimeLeft(const TimeLeftMessage& message);
void client_OnDirective(const DirectiveMessage& message);
void client_OnMenuVariable(const MenuVariableMessage& message);
void client_OnNetworkDelay(const NetworkDelayMessage& message);
void client_OnQualityReport(const QualityReportMessage& message);
void client_OnSpawnMarkers(const SpawnMarkersMessage& message);
void client_OnVanish(const VanishMessage& message);
void client_OnTeleport(const TeleportMessage& message);

// talk.cpp
void client_OnText(const TextMessage& message);
void client_OnListChange(const ListChangeMessage& message);
void client_OnCanned(const CannedMessage& message);
void client_OnSound(const SoundMessage& message);
void client_OnDialog(const DialogMessage& message);
void client_ShowChannelMessage(int sender, int channel, std::string_view text);

void client_WelcomeSpectator();   // their tip, and the notice on the HUD
