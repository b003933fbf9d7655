// Statistics reports to the online service: one text of keys and values each, scrambled, in one datagram that nobody
// answers. Only in online games, and only when the gateway named a host for them.
#pragma once
#include <string>

struct ServerPlayerSlot;

void stats_SendServerReport();                             // when the server shuts down
void stats_SendSlotReport(const ServerPlayerSlot& slot);   // when they leave
void stats_SendIdReport();                                 // at the start of the first mission
void stats_SendServerMissionReport();                      // at the end of every mission
void stats_SendPlayerMissionReport(const ServerPlayerSlot& slot);
void stats_SendPingReport();   // by a client, from the front end
