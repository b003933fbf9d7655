// Avatars: how people look. "Avatars.def" lists nationalities (rows) with their divisions (entries), and for each
// of these the combinations of a body, a head and camouflage that a player can choose. Profiles, peers and servers
// name a combination by its packed code. The file's grammar stands above its reader.
// The game itself does not call Parse, Write and GetDivisionName.
#pragma once
#include "core/bytes/bytes.h"
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct DCB;
struct GpmModel;
struct PersonDcb;

inline constexpr int AVATAR_ROWS = 32;
inline constexpr int AVATAR_ENTRIES = 16;
inline constexpr int AVATAR_COMBOS = 127;   // of one entry

struct ComboObj {
    std::string name1, name2;           // keys of the "Avatars" texts
    std::string body_name, head_name;   // models
    GpmModel* body = nullptr;
    GpmModel* head = nullptr;
    int32_t camo[3] = {}, camo_alt[3] = {};   // texture frames of the body and of the head
    uint8_t key = 0;                          // voice group, 0 = none
    uint8_t voice = 0;                        // the default voice of the group
    bool female = false;

    void SetCamoRegisters() const;   // "TEX_CAMO1" to "TEX_CAMO3"
    void SetCamoRegistersAlt() const;
    static void SetRegistersOf(const PersonDcb& person);   // of the body; who has no combination wears the first frames
};

struct AvatarEntry {
    std::string name;
    bool enabled = false;
    std::vector<ComboObj> combos;
};
struct AvatarRow {
    std::string name;
    int side = 0;   // 0 first side, else the second
    bool enabled = false;
    AvatarEntry entries[AVATAR_ENTRIES];
};

// A combination's code is 1 + (row * 16 + entry) * 127 + its place; 0 names none.
class AvatarTable {
public:
    bool Load(std::string_view fileName);   // keeps the old table when the file is missing
    void Parse(std::string_view text, std::string_view fileName);
    Bytes Write() const;   // as a definition file
    void Clear();

    const AvatarRow* GetDivision(int row) const;   // null outside, or when the row is not used
    const char* GetDivisionName(int row) const;    // null likewise
    bool IsDivisionEnabled(int row) const;
    const char* GetEntryName(int row, int entry) const;   // null when empty
    bool IsEntryEnabled(int row, int entry) const;

    std::vector<uint16_t> ListCombos(int row, int entry) const;
    ComboObj* FindByKey(uint16_t code);   // null: names none
    bool IsValidCode(uint16_t code) const;
    uint16_t GetDefault(int team) const;   // for a code that is not known; 1 or another
    const char* GetComboName1(uint16_t code) const;
    const char* GetComboName2(uint16_t code) const;
    int GetComboKey(uint16_t code) const;
    int GetComboFlags(uint16_t code) const;   // the default voice; 1 when the code names none

    bool LoadComboModels(uint16_t code);                 // true when it loaded any
    void BindObject(PersonDcb* person, uint16_t code);   // an unknown code gives the team's default
    void ClearBindings();                                // forgets every model

private:
    AvatarRow rows_[AVATAR_ROWS];
};
extern AvatarTable avatar_Table;
