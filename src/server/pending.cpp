// PENDING: the running host. Until it is there, nothing is sent and nobody is told.
#include "combat/wounds/things.h"
#include "net/client/client.h"
#include "net/codecs/replication.h"
#include "net/session/peers.h"
#include "net/session/send.h"
#include "server/life/death.h"
#include "server/life/notices.h"
#include "server/life/respawn.h"
#include "server/map/markers.h"
#include "server/rules/missionscore.h"
#include "server/rules/teams.h"
#include "server/senders.h"
#include "server/server.h"
#include "server/slots/loadout.h"
#include "world/objects/dcb/life.h"

ServerState server_State;
ClientState client_State;
MissionScore mission_Score;
static ServerTeamRecord teams[TEAM_RECORDS];
static ByteWriter body;

ByteWriter* net_BeginBody() {
    body.Clear();
    return &body;
}
int net_SendToServer(uint8_t, uint32_t, std::span<const uint8_t>) { return 0; }
void net_SendToSelected(const Recipients&, uint8_t, uint32_t, std::span<const uint8_t>) {}
void net_AttachLocalSlot(int) {}
void net_SetPeerState(NetworkConnection*, JoinState) {}
int net_DisconnectPeer(NetworkConnection*, std::string_view, int, std::string_view) { return 0; }
void obj_SendState(DCB*, uint8_t, uint32_t) {}

void server_SendObjectDelete(DCB* object) { dcb_KillObject(object); }
void server_SendObjectEvent(DCB*, int) {}
void server_SendExplosion(DCB* source, const FixedPose* place, int type) {
    dcb_SpawnExplosion(source, place ? place->position : FixedVec{}, type);
}
void server_SendSoundEvent(const SndTrigSet*, FixedVec) {}
void server_SendObjectDamage(DCB*) {}
void server_GivePickedWeapon(DCB*, DCB*) {}
void server_SendTakeoverProgress(const DCB*, int, int, int, int, int) {}
void server_SendTakeoverRate(const DCB*, int) {}
void server_SendMissionDialog(std::string_view, int) {}
void server_SendDirective(int, bool, int, bool) {}
void server_SendDirective(std::string_view, int) {}
void server_ReloadSlotWeapons(ServerPlayerSlot*) {}
void server_RevivePlayer(DCB*, DCB*) {}
void server_MedicHeal(DCB*, DCB*) {}
void server_RespawnSlot(ServerPlayerSlot*, DcbHandle) {}
void server_BroadcastObjectHit(DCB*, DCB*) {}
void server_RemoveObjectsByKey(const DCB*, int, int, int) {}
void server_AnnounceTakeoverStart(DCB*, int, DCB*) {}
void server_AnnounceTakeoverDone(DCB*, DCB*) {}
void server_MarkObject(DCB*, FixedVec, int, int, int) {}
ServerTeamRecord* server_GetTeamRecord(int team) { return &teams[team >= 0 && team < TEAM_RECORDS ? team : 0]; }
void server_SetPlayerTeam(DCB* object, int team) { object->team = static_cast<int8_t>(team); }
void server_ScoreZoneEvent(DCB*, DCB*) {}
void stats_RecordHit(DCB*, DCB*, float) {}
int stats_EnemiesKilled() { return 0; }
int stats_TeamLosses(int) { return 0; }
void server_ReportObjectDamage(DCB*, DCB*, DCB*, int) {}
void server_OnPlayerHurtByPlayer(DCB*, DCB*) {}
