// The world update: what a player in the game is told every frame. The host's own shares the server's objects, and
// needs only their waits.
#pragma once

struct ServerPlayerSlot;

void server_SendWorldUpdate(ServerPlayerSlot* slot);
