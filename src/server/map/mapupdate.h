// The map update: what a player's map is to show. Each one brings their side's markers, the insertion points and a part
// of what moves; the static objects come once, after they have entered.
#pragma once

struct ServerPlayerSlot;

inline constexpr int MAP_UPDATE_FRAMES = 14;

void server_SendMapUpdate(ServerPlayerSlot* slot);
