// Ranking: which objects matter most to a player. The server tells them of those first, as many as fit into their
// update; a client ranks the world around its own player, and names the best four to the server, which then never
// forgets them.
#pragma once
#include "world/objects/dcb/dcb.h"
#include <span>

struct ServerPlayerSlot;

inline constexpr size_t WATCHED_MOST = 4;

struct RankedHandle {
    DcbHandle handle = DCB_NONE;
    uint16_t priority = 0;
};
// The best first; what is left over names nothing.
void server_RankObjectsFor(const DCB* viewer, std::span<RankedHandle> out);

// The objects that a player should hear of now, the best first. Good until the next call. All players of one frame
// share a look at the world, which server_BeginUpdates takes.
void server_BeginUpdates();
std::span<DCB* const> server_RankForUpdate(ServerPlayerSlot* slot, size_t most);
void server_NoteSent(ServerPlayerSlot* slot, const DCB* object);   // its state is on its way to them
