// The sections of a saved game that are not objects: the player, the mission's tables and the session. For writer.cpp
// and loader.cpp.
#pragma once
#include "core/bytes/bytes.h"
#include "missions/save/format.h"

// player.cpp. Restored in this order, the last once people sit again.
void save_WritePlayer(std::span<uint8_t> record);            // 12632 bytes
void save_WriteAmmo(std::span<uint8_t> record);              // 4656
void save_WriteSlots(std::span<uint8_t> record);             // 780 slots
void save_RestoreLoadout(std::span<const uint8_t> record);   // of the player's record
void save_RestoreSlots(std::span<const uint8_t> record);
void save_RestoreAmmo(std::span<const uint8_t> record);
void save_TakeHandWeapon(std::span<const uint8_t> record, uint32_t weaponStat);   // of the player's record
void save_RestorePlayer(std::span<const uint8_t> record);
DcbHandle save_GetPlayerHandle(std::span<const uint8_t> record);

// rounds.cpp
void save_WriteRounds(ByteWriter* file, SaveEntry* entry);
void save_RestoreRounds(std::span<const uint8_t> records);

// tables.cpp
void save_WriteRelations(ByteWriter* file, SaveEntries* entries);
void save_RestoreRelations(const SaveEntries& entries, std::span<const uint8_t> file);
void save_WriteEvents(ByteWriter* file, SaveEntries* entries);
bool save_AreEventsSound(const SaveEntries& entries, std::span<const uint8_t> file);
void save_RestoreEvents(std::span<const uint8_t> events);
void save_WriteFaders(std::span<uint8_t> states);
void save_RestoreFaders(std::span<const uint8_t> states);
void save_WriteGroups(std::span<uint8_t> groups);
void save_RestoreGroups(std::span<const uint8_t> groups);
void save_WriteScore(std::span<uint8_t> block, int savesLeft);
void save_RestoreScore(std::span<const uint8_t> block);

// The first word, the checksum, is the writer's.
void save_WriteSession(ByteWriter* file);
bool save_IsSessionSound(ByteReader file);
void save_RestoreSession(ByteReader* file, int32_t ticks);
