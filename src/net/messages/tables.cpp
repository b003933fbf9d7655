// A row reads the body into its record and hands that on; the number comes from the record. What has no row is dropped.
#include "net/messages/tables.h"
#include "combat/rules/score/gameinfo.h"
#include "combat/weapons/mounts/explosives.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "missions/wac/wac.h"
#include "net/client/admission.h"
#include "net/client/fireteams.h"
#include "net/client/handlers/handlers.h"
#include "net/client/joining/joining.h"
#include "net/client/talk/calls.h"
#include "net/client/talk/console.h"
#include "net/session/gate.h"
#include "net/session/peers.h"
#include "server/checks/checks.h"
#include "server/requests.h"
#include "server/setup/setup.h"
#include "server/slots/admission.h"
#include "server/talk/fireteams.h"
#include "server/talk/players.h"
#include "server/talk/report.h"
#include "server/talk/talk.h"
#include <utility>

template <typename Record> Record RecordOf(void (*handler)(ServerPlayerSlot*, const Record&));
template <typename Record> Record RecordOf(void (*handler)(const Record&));

template <auto Handler, uint32_t SENDER> static void Take(VexaNPConnection* from, ByteReader& body) {
    ServerPlayerSlot* slot = server_AcceptSender(from, SENDER);
    if (slot) Handler(slot, net_ReadMessage<decltype(RecordOf(Handler))>(&body));
}
template <auto Handler, uint32_t SENDER> static constexpr VexaNPMessageRow Request(const char* name) {
    return {decltype(RecordOf(Handler))::ID, name,
            [](VexaNPConnection* from, ByteReader& body) { net_TakeRequest(from, body, Take<Handler, SENDER>); }};
}

// Of somebody who has no slot yet.
template <typename Record> Record RecordOf(void (*handler)(NetworkConnection*, const Record&));
template <auto Handler> static void TakeAdmission(VexaNPConnection* from, ByteReader& body) {
    NetworkConnection* peer = game_Role.host ? net_GetPeer(from) : nullptr;
    if (peer && !peer->slot) Handler(peer, net_ReadMessage<decltype(RecordOf(Handler))>(&body));
}
template <auto Handler> static constexpr VexaNPMessageRow Admission(const char* name) {
    return {decltype(RecordOf(Handler))::ID, name,
            [](VexaNPConnection* from, ByteReader& body) { net_TakeRequest(from, body, TakeAdmission<Handler>); }};
}

template <auto Handler> static constexpr VexaNPMessageRow Message(const char* name) {
    using Record = decltype(RecordOf(Handler));
    return {Record::ID, name, [](VexaNPConnection*, ByteReader& body) { Handler(net_ReadMessage<Record>(&body)); }};
}

static void ReceiveGameOver(VexaNPConnection*, ByteReader& body) {
    if (!game_Role.network_game || game_IsTeamGame())
        client_OnSidesGameOver(net_ReadMessage<SidesGameOverMessage>(&body));
    else
        client_OnPlayersGameOver(net_ReadMessage<PlayersGameOverMessage>(&body));
}

static void ReceiveWorldUpdate(VexaNPConnection*, ByteReader& body) {
    WorldUpdateMessage update{.for_host = game_Role.host,
                              .cooperative = (game_Start.game_type & GAMETYPE_BIT_COOP) != 0};
    MessageReader fields(&body);
    update.Describe(fields);
    client_OnWorldUpdate(update);
}

static void ReceiveGameInfo(VexaNPConnection*, ByteReader& body) { gameinfo_Parse(&game_Info, body.Take(body.Left())); }

constexpr VexaNPMessageRow net_ServerTable[] = {
    Admission<server_OnClientHello>("hello"),
    Admission<server_OnReady>("ready"),
    Admission<server_OnProbeAnswer>("probe answer"),
    Request<server_OnMedicSetting, FROM_ANY_SLOT>("medic setting"),
    Request<server_OnMissionStart, FROM_ANY_SLOT>("mission start"),
    Request<server_OnServerInfoPiece, FROM_ANY_SLOT>("server information"),
    Request<server_OnSessionRecordPiece, FROM_ANY_SLOT>("session record"),
    Request<server_OnSetup, FROM_ANY_SLOT>("set-up"),
    Request<server_OnWorld, FROM_ANY_SLOT>("world"),
    Request<server_OnLoadout, WITH_OBJECT | NO_SPECTATOR>("loadout"),
    Request<server_OnEnter, WITH_OBJECT>("enter"),
    Request<server_OnEndedObjects, FROM_GAME>("ended objects"),
    Request<server_OnChangedSide, FROM_GAME>("changed side"),
    Request<server_OnGameInfo, FROM_GAME>("game information"),
    Request<server_OnFreePeople, FROM_GAME>("free people"),
    Request<server_OnSlotCounter, FROM_GAME>("slot counter"),
    Request<server_OnAttributeCheck, FROM_GAME>("attribute check"),
    Request<server_OnWeaponCheck, FROM_GAME>("weapon check"),
    Request<server_OnAmmoCheck, FROM_GAME>("ammunition check"),
    Request<server_OnModelCheck, FROM_GAME>("model check"),
    Request<server_OnPlayerState, FROM_GAME | WITH_OBJECT>("player state"),
    Request<server_OnRespawn, FROM_GAME | WITH_OBJECT>("respawn"),
    Request<server_OnSeatWeapon, FROM_FIGHTER>("seat weapon"),
    Request<server_OnDrop, FROM_FIGHTER>("drop"),
    Request<server_OnPickUp, FROM_FIGHTER>("pick up"),
    Request<server_OnStance, FROM_GAME | WITH_OBJECT>("stance"),
    Request<server_OnPlayerInfo, FROM_ANY_SLOT>("player information"),
    Request<server_OnRoster, FROM_ANY_SLOT>("roster"),
    Request<server_OnReload, FROM_FIGHTER>("reload"),
    Request<server_OnBoardSeat, FROM_FIGHTER>("board seat"),
    Request<server_OnLeaveSeat, FROM_FIGHTER>("leave seat"),
    Request<server_OnLoadPoint, FROM_GAME>("load point"),
    Request<server_OnFireClock, FROM_GAME>("fire clock"),
    Request<server_OnShot, FROM_FIGHTER>("shot"),
    Request<server_OnUnknownObject, FROM_GAME>("unknown object"),
    Request<server_OnDoor, FROM_FIGHTER>("door"),
    Request<server_OnPing, FROM_GAME>("ping"),
    Request<server_OnVehicle, FROM_FIGHTER>("vehicle"),
    Request<server_OnVehicleLimits, FROM_PLAYER>("vehicle limits"),
    Request<server_OnSpectate, FROM_PLAYER>("spectate"),

    Request<server_OnConsoleLine, FROM_ANY_SLOT>("console line"),
    Request<server_OnAdminLine, FROM_ANY_SLOT>("administration"),
    Request<server_OnChat, FROM_GAME>("chat"),
    Request<server_OnRadio, FROM_PLAYER>("radio"),
    Request<server_OnEmote, FROM_PLAYER>("emote"),
    Request<server_OnMedicCall, FROM_PLAYER>("medic"),
    Request<server_OnSwitchSides, FROM_PLAYER>("switch sides"),
    Request<server_OnClass, FROM_PLAYER>("class"),
    Request<server_OnSuicide, FROM_FIGHTER>("suicide"),
    Request<server_OnVote, FROM_PLAYER>("vote"),
    Request<server_OnNextSquad, FROM_ANY_SLOT>("next squad"),
    Request<server_OnListQuality, FROM_ANY_SLOT>("quality"),
    Request<server_OnQualityReport, FROM_ANY_SLOT>("quality report"),
    Request<server_OnReport, FROM_GAME>("game-over report"),
    Request<server_OnFireTeam, FROM_PLAYER>("fire team"),
    Request<server_OnRecruit, FROM_PLAYER>("recruit"),
    Request<server_OnAssign, FROM_PLAYER>("fire-team assignment"),
    Request<server_OnOrders, FROM_PLAYER>("orders"),
    Request<server_OnGoCode, FROM_PLAYER>("go code"),
    Request<server_OnWaypoint, FROM_PLAYER>("waypoint"),
    Request<server_OnDeleteWaypoint, FROM_PLAYER>("delete waypoint"),
    {},
};

constexpr VexaNPMessageRow net_ClientTable[] = {
    Message<client_OnHelloAccepted>("hello accepted"),
    Message<client_OnVerdict>("verdict"),
    Message<client_OnProbe>("bandwidth probe"),
    Message<client_OnQueue>("place in the queue"),
    Message<client_OnOwnSlot>("own slot"),
    Message<client_OnQueueLeft>("queue left"),
    Message<client_OnAnswer>("answer please"),
    Message<client_OnConnectionName>("connection name"),
    Message<client_OnServerInfo>("server"),
    Message<client_OnSpectatorState>("spectator state"),
    Message<client_OnServerInfoPiece>("server information"),
    Message<client_OnSessionRecordPiece>("session record"),
    Message<client_OnMissionNames>("mission names"),
    Message<client_OnGameSettings>("game settings"),
    {SetupBeginsMessage::ID, "set-up begins", [](VexaNPConnection*, ByteReader&) {}},
    Message<client_OnMissionHeader>("mission header"),
    Message<client_OnWeaponAvailability>("weapon availability"),
    Message<client_OnClassAvailability>("class availability"),
    Message<client_OnSetupEnds>("set-up ends"),
    Message<client_OnWorldBegins>("world begins"),
    Message<client_OnStaticTable>("buildings"),
    Message<client_OnMovingTable>("moving things"),
    Message<client_OnPeopleTable>("people"),
    Message<client_OnMarkerTable>("markers"),
    Message<client_OnTileData>("tile data"),
    Message<client_OnWorldEnds>("world ends"),
    Message<client_OnEndedObjects>("ended objects"),
    Message<client_OnChangedSide>("changed side"),
    Message<client_OnFreePeople>("free people"),
    Message<client_OnSessionNumber>("session number"),
    Message<client_OnSlotCounter>("slot counter"),
    Message<client_OnWeaponCheck>("weapon check"),
    Message<client_OnAmmoCheck>("ammunition check"),
    Message<client_OnModelCheck>("model check"),
    {WorldUpdateMessage::ID, "world update", ReceiveWorldUpdate},
    Message<client_OnFullObject>("full object"),
    Message<client_OnObjectDropped>("object dropped"),
    Message<client_OnObjectDeleted>("object deleted"),
    Message<client_OnObjectDied>("object died"),
    Message<client_OnObjectEvent>("object event"),
    Message<client_OnObjectState>("object state"),
    Message<client_OnObjectRecord>("object record"),
    Message<client_OnTeamChange>("team change"),
    Message<client_OnWounded>("wounded"),
    Message<client_OnExplosion>("explosion"),
    Message<client_OnPlacedEffect>("placed effect"),
    Message<client_OnDoor>("door"),
    Message<client_OnFlagState>("flag state"),
    Message<client_OnHandover>("handover"),
    Message<client_OnPlayerNotice>("player notice"),
    Message<client_OnPing>("ping"),
    Message<client_OnEntry>("entry"),
    Message<client_OnText>("text"),
    Message<client_OnScoreboard>("scoreboard"),
    {SidesGameOverMessage::ID, "game over", ReceiveGameOver},
    Message<client_OnCanned>("canned notice"),
    Message<client_OnBackToJoining>("back to joining"),
    Message<client_OnSound>("sound"),
    Message<client_OnDialog>("dialogue"),
    Message<client_OnDropDone>("drop done"),
    Message<client_OnRevived>("revived"),
    Message<client_OnEntryComplete>("entry complete"),
    Message<client_OnBlips>("blips"),
    Message<client_OnAttributeOff>("attribute off"),
    Message<client_OnAttributeSwitches>("attribute switches"),
    Message<client_OnPlayerInfo>("player information"),
    Message<client_OnReload>("reload"),
    Message<client_OnRoster>("roster"),
    Message<client_OnPlayerEntered>("player entered"),
    Message<client_OnDeathView>("death view"),
    Message<client_OnTakeoverProgress>("takeover progress"),
    {GAME_INFO_MESSAGE, "game information", ReceiveGameInfo},
    Message<client_OnOrdnancePlaced>("ordnance placed"),
    Message<client_OnLoadout>("loadout"),
    Message<client_OnLoadPoint>("load point"),
    Message<client_OnFireClock>("fire clock"),
    Message<client_OnTeamMarkers>("team markers"),
    Message<client_OnTakeoverRate>("takeover rate"),
    Message<client_OnSpawnGroups>("spawn groups"),
    Message<client_OnCaptureProgress>("capture progress"),
    Message<client_OnVehicleLimits>("vehicle limits"),
    Message<client_OnQuality>("quality"),
    Message<client_OnBriefing>("briefing"),
    Message<client_OnScoreCounter>("score counter"),

    Message<client_OnListChange>("player list change"),
    Message<client_OnRadioCall>("radio call"),
    Message<client_OnEmote>("emote"),
    Message<client_OnConsoleLine>("console line"),
    Message<client_OnCommand>("command"),
    Message<client_StoreCommandWord>("command word"),
    Message<client_OnSquad>("squad"),
    Message<client_OnStatistics>("statistics"),
    Message<client_OnPlayerValues>("player values"),
    Message<client_OnPersonTeam>("person's team"),
    Message<client_OnExperienceKey>("experience key"),
    Message<client_OnExperience>("experience"),
    Message<client_OnPlayerRecord>("player record"),
    Message<client_OnReport>("game-over report"),
    Message<client_OnLeaveMission>("leave the mission"),
    {LeaveMissionMessage::OTHER_ID, "leave", [](VexaNPConnection*, ByteReader&) { client_OnLeaveMission({}); }},
    Message<client_OnTimeLeft>("time left"),
    Message<client_OnDirective>("directive"),
    Message<client_OnMenuVariable>("menu variable"),
    Message<client_OnNetworkDelay>("network delay"),
    Message<client_OnQualityReport>("quality report"),
    Message<client_OnSpawnMarkers>("spawn markers"),
    Message<client_OnVanish>("vanish"),
    Message<client_OnTeleport>("teleport"),
    Message<client_OnFireTeam>("fire team"),
    Message<client_OnRecruit>("recruit"),
    Message<client_OnAssign>("fire-team assignment"),
    Message<client_OnOrders>("orders"),
    Message<client_OnGoCode>("go code"),
    Message<client_OnWaypoint>("waypoint"),
    Message<client_OnDeleteWaypoint>("delete waypoint"),
    Message<wac_ExecRemote>("script keyword"),
    {},
};

template <size_t ROWS> static consteval bool HasTwins(const VexaNPMessageRow (&table)[ROWS]) {
    bool taken[256] = {};
    for (const VexaNPMessageRow& row : table)
        if (row.name && std::exchange(taken[row.id], true)) return true;
    return false;
}
static_assert(!HasTwins(net_ServerTable), "two requests have the same ID");
static_assert(!HasTwins(net_ClientTable), "two messages have the same ID");
