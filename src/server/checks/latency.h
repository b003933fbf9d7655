// Latency: how long a ping takes to a player and back. On a LAN both ends wait for their next packet, so that a quiet
// line measures up to 200 ms.
#pragma once

struct ServerPlayerSlot;

int server_GetLatency(const ServerPlayerSlot& slot);   // milliseconds, of their last pings
