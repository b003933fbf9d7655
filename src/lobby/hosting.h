// Hosting a listed game, and joining one: both ask the lobby first.
#pragma once
#include <string>
#include <string_view>

struct NetworkConnection;
struct ServerPlayerSlot;
class VexaVarManager;

namespace QZUClientManager {

// For lobby_Link: asks, and waits for the answer while the window stays alive. 0: go on to "PreMenu", or to hosting;
// -1: `errorKey` has the key of the player's text. Without a connection to the lobby the game goes on without it.
int StartHostingOrPlaying(bool hosts, std::string* errorKey);

void BuildHostSetup();                    // fills the lists of variables anew from the settings
int RequestHost(bool currentlyHosting);   // 0 or -1; the answer is a later state
int WaitForHostResult();                  // 0: there is one, good or bad; -1: none within a minute
int RequestPlay(bool currentlyPlaying);
int StopHosting();
int StopPlaying();

void SetHostVar(VexaVarManager* list, int group, std::string_view name, std::string_view text);
void SetHostVarInt(VexaVarManager* list, int group, std::string_view name, int number);

// While it hosts; otherwise nothing happens.
int UpdateHost(bool all);   // what has changed, or all
int HostPlayerAdded(const ServerPlayerSlot* slot);
int HostPlayerRemoved(const ServerPlayerSlot* slot);
int SendPlayerEnterRequest(const NetworkConnection* peer);   // may they come in? 0 or -1

}   // namespace QZUClientManager
