// The world update: what a player in the game is told every frame. The host's own shares the server's objects, and
// needs only their waits.
#pragma once

struct ServerPlayerSlot;

// The first one goes before the message of their entry, and is not lost: it says whether they play or watch.
void server_SendWorldUpdate(ServerPlayerSlot* slot, bool isFirst = false);
