// PENDING: the gateway's query and the lobby client. Whoever asks is told that there is no online service.
#include "lobby/client.h"
#include "lobby/gate.h"
#include "lobby/hosting.h"

QZUClientGateManager lobby_GateManager;
// The one client object that replies.cpp and statements.cpp read and write. Its connection, mode
// and session outlast a single message, so they live here.
LobbyClient lobby_Client;

void QZUClientManager::LoadGateTag() {}
// The answer comes at once and nothing is left running, so StopGateQuery has nothing to end.
int QZUClientManager::StartGateQuery() { return GATE_NOT_STARTED; }
void QZUClientManager::ParseGateReply() {}
void QZUClientManager::StopGateQuery() {}
int QZUClientManager::RunGateQuery() { return -1; }
bool QZUClientManager::HasGateInfo() { return false; }
void QZUClientManager::SetStartUrlTemplate(const std::string&) {}
void QZUClientManager::UpdateWebUrls() {}
// Gives the text back as it came: placeholders in it stay unfilled.
std::string QZUClientManager::BuildWebUrl(std::string text) { return text; }

void QZUClientManager::Init() {}
void QZUClientManager::Shutdown() {}
void QZUClientManager::Stop() {}
void QZUClientManager::Pump() {}
int QZUClientManager::Connect() { return -2; }
int QZUClientManager::WaitConnected() { return 0; }
int QZUClientManager::FinishConnectWait() { return -20; }
int QZUClientManager::WaitValidated() { return 0; }
int QZUClientManager::FinishValidateWait() { return -23; }
int QZUClientManager::ConnectAndJoin() { return -2; }
// Changes nothing in lobby_Client, so a caller that reads the state afterwards finds the one from
// before the call.
int QZUClientManager::SetState(LobbyState) { return -1; }
void QZUClientManager::SetMode(LobbyMode) {}
void QZUClientManager::DropConnection() {}
int QZUClientManager::ReportStats(bool) { return -1; }

// Gives the same answer for hosting and for playing. The key is written before the return, because
// a caller that gets -1 shows the text that it names; `errorKey` must point to a string.
int QZUClientManager::StartHostingOrPlaying(bool, std::string* errorKey) {
    *errorKey = "QZEC49";
    return -1;
}
void QZUClientManager::BuildHostSetup() {}
int QZUClientManager::RequestHost(bool) { return -1; }
int QZUClientManager::RequestPlay(bool) { return -1; }
int QZUClientManager::StopHosting() { return -1; }
int QZUClientManager::StopPlaying() { return -1; }
// This one does its work: the variable goes into the caller's list, whether or not a lobby is
// there to receive it.
void QZUClientManager::SetHostVar(VexaVarManager* list, int group, std::string_view name, std::string_view text) {
    list->Set(group, name, text);
}
void QZUClientManager::SetHostVarInt(VexaVarManager* list, int group, std::string_view name, int number) {
    list->SetInt(group, name, number);
}
int QZUClientManager::UpdateHost(bool) { return -1; }
int QZUClientManager::HostPlayerAdded(const ServerPlayerSlot*) { return -1; }
int QZUClientManager::HostPlayerRemoved(const ServerPlayerSlot*) { return -1; }
int QZUClientManager::SendPlayerEnterRequest(const NetworkConnection*) { return -1; }
