// Objects in saved games. Each has a record of the format's size, and a tail with what that has no place for.
#pragma once
#include "missions/save/fields.h"
#include "missions/save/format.h"
#include <vector>

size_t save_TailSize(int pool);
void save_WriteObject(DCB* object, std::span<uint8_t> record, std::span<uint8_t> tail);

struct SavedObject {
    DcbHandle handle = DCB_NONE;
    int item_index = 0;   // 0: there is none any more
    int32_t ssn = 0, reuse_key = 0;
    std::span<const uint8_t> record, tail;
};
// False: damaged. Nothing has changed then.
bool save_ReadObject(int pool, std::span<const uint8_t> record, std::span<const uint8_t> tail, SavedObject* object);

// In this order: what is not among them goes, what is missing is made; then each gets its values, then people sit down.
void save_MatchObjects(std::span<const SavedObject> objects);
void save_RestoreObjects(std::span<const SavedObject> objects);
void save_RestoreSeats();
void save_SettleObjects();   // matrices, lists, animations, minds

// A weapon in somebody's hands, 100 bytes.
void save_WriteSlot(WeaponSlot* slot, std::span<uint8_t> record);
void save_RestoreSlot(std::span<const uint8_t> record, WeaponSlot* slot, DCB* owner);
