// The host's join queue: who was admitted waits in it for a player slot. Also what else a server tick looks after
// between a peer's connection and their slot.
#pragma once
#include <cstdint>

struct NetworkConnection;

void net_SendBandwidthProbe(NetworkConnection* peer, uint16_t value);
void net_ApplyPeerProtocolMode(NetworkConnection* peer);   // how often both ends send

void net_QueuePeer(NetworkConnection* peer);              // at the end, unless they are in it
int net_PeerChainLength(const NetworkConnection* peer);   // their place, from 1; 0: they are not in it
void net_SendQueuePosition(const NetworkConnection* peer);

// Once a second.
void net_CheckLobbyPendingPeers();
void net_AdmitQueuedPeers();
void net_DropSilentPeers();      // who was told to go and did not
void net_PuntDuplicatePcIds();   // every five seconds
