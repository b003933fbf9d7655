// What travels and what is kept of an AI vehicle: its state for the clients, which do not run its mind, and its part of
// a saved game.
#pragma once
#include <cstddef>
#include <cstdint>
#include <span>

struct NetSyncRecord;
struct VehicleDcb;

int ai_NetPack(NetSyncRecord* record);   // the net_sync of the vehicles' classes

// The block lies at byte 328 of the object's record in a saved game.
inline constexpr size_t AI_SAVE_OFFSET = 328, AI_SAVE_SIZE = 844;
using AiSaveBlock = std::span<uint8_t, AI_SAVE_SIZE>;
void ai_SaveRecord(AiSaveBlock block, const VehicleDcb* vehicle);
// The vehicle has its record from its class's initialiser. False: the block is damaged, and nothing has changed.
bool ai_LoadRecord(VehicleDcb* vehicle, std::span<const uint8_t, AI_SAVE_SIZE> block);
