// "player.sav" and "weapon.sav". All integers are little-endian, texts end in a NUL within their width.
#include "core/bytes/bytes.h"
#include "core/bytes/crc.h"
#include "game/settings/profile.h"
#include <algorithm>

// player.sav: header of 16 bytes (mark, version, record size, number of records), the records, and a trailer of 8
// (checksum of all before it, mark). A record of 15480 bytes:
//      0   20  name                     132  384  three hello texts of 128
//     20    4  1: has no name           516    4  number of bindings
//     24  108  27 numbers, as below     520       190 bindings of 72, then zeros
// A binding:
//      0  2  command        20  8  two keys, their two modifiers
//      2  2  action's row   28  4  mouse button and its modifier
//      4  4  flags          32  2  joystick button and its modifier
//      8 12  three values   34 38  key of the description
static constexpr uint32_t PLAYER_MARK = 0x4C505754;   // "TWPL"
static constexpr size_t PROFILE_SIZE = 15480, TEXT = 128, DESCRIPTION = 38, NUMBERS = 27;

// weapon.sav: header of 16 bytes (mark, version, record size, checksum of the records), then the records of 67596
// bytes: two sides of 32774 and the single player's loadout text. A side: class, nationality, division, a zero, the
// appearance's code in 2 bytes, 16 loadout texts of 2048.
static constexpr uint32_t WEAPON_MARK = 0x50575754;   // "TWWP"
static constexpr size_t LOADOUT_SIZE = 67596;

static constexpr uint32_t VERSION = 1;

// The numbers of a profile, in the order of the file.
template <typename Profile> static auto Numbers(Profile& p) {
    return std::array{&p.autoReload,
                      &p.noAutoMedic,
                      &p.gpsIcons,
                      &p.voice[0],
                      &p.voice[1],
                      &p.mouseSensitivity,
                      &p.invertMouse,
                      &p.mouseSmoothing,
                      &p.joystick,
                      &p.invertJoystick,
                      &p.forceFeedback,
                      &p.keepWeapons,
                      &p.noZeroing,
                      &p.difficulty,
                      &p.campaign,
                      &p.characterSwitches[0],
                      &p.characterSwitches[1],
                      &p.characterSwitches[2],
                      &p.characterSwitches[3],
                      &p.upstreamLevel,
                      &p.upstreamMode,
                      &p.tipsSeen,
                      &p.tipsKnown};
}

static void WriteBinding(ByteWriter& out, const ProfileBinding& b) {
    out.U16(b.id);
    out.U16(b.action);
    for (uint32_t v : {b.flags, b.value, b.section, b.order}) out.U32(v);
    for (uint16_t v : {b.key[0], b.key[1], b.modifier[0], b.modifier[1], b.mouse, b.mouseModifier}) out.U16(v);
    out.U8(b.joystick);
    out.U8(b.joystickModifier);
    out.Text(b.description, DESCRIPTION);
}

static ProfileBinding ReadBinding(ByteReader& in) {
    ProfileBinding b;
    b.id = in.U16();
    b.action = in.U16();
    for (uint32_t* v : {&b.flags, &b.value, &b.section, &b.order}) *v = in.U32();
    for (uint16_t* v : {&b.key[0], &b.key[1], &b.modifier[0], &b.modifier[1], &b.mouse, &b.mouseModifier})
        *v = in.U16();
    b.joystick = in.U8();
    b.joystickModifier = in.U8();
    b.description = in.Text(DESCRIPTION);
    return b;
}

std::vector<uint8_t> profile_WritePlayers(const std::array<PlayerProfile, PROFILES>& profiles) {
    ByteWriter out;
    for (uint32_t v : {PLAYER_MARK, VERSION, uint32_t{PROFILE_SIZE}, uint32_t{PROFILES}}) out.U32(v);
    for (const PlayerProfile& profile : profiles) {
        size_t start = out.Position();
        out.Text(profile.name, 20);
        out.U32(profile.noName);
        auto numbers = Numbers(profile);
        for (const int* number : numbers) out.I32(*number);
        out.Zeros(4 * (NUMBERS - numbers.size()));
        for (const std::string& text : profile.hello) out.Text(text, TEXT);
        size_t count = std::min(profile.bindings.size(), PROFILE_BINDINGS);
        out.U32(static_cast<uint32_t>(count));
        for (size_t i = 0; i < count; ++i) WriteBinding(out, profile.bindings[i]);
        out.Zeros(start + PROFILE_SIZE - out.Position());
    }
    uint32_t crc = crc_Compute(out.Data().data(), out.Position());
    out.U32(crc);
    out.U32(PLAYER_MARK);
    return out.Release();
}

// The menus keep to these limits; a file need not.
static void Limit(PlayerProfile& profile) {
    profile.name.resize(std::min<size_t>(profile.name.size(), 16));
    profile.noName |= profile.name.empty();
    profile.mouseSensitivity = std::clamp(profile.mouseSensitivity, 4, 511);
    profile.difficulty = std::clamp(profile.difficulty, 0, 2);
}

bool profile_ReadPlayers(const std::vector<uint8_t>& data, std::array<PlayerProfile, PROFILES>* profiles) {
    ByteReader in(data);
    bool known = in.U32() == PLAYER_MARK && in.U32() == VERSION && in.U32() == PROFILE_SIZE && in.U32() == PROFILES;
    if (!known || in.Left() != PROFILES * PROFILE_SIZE + 8) return false;
    std::array<PlayerProfile, PROFILES> read;
    for (PlayerProfile& profile : read) {
        ByteReader record = in.Part(PROFILE_SIZE);
        profile.name = record.Text(20);
        profile.noName = record.U32() & 1;
        auto numbers = Numbers(profile);
        for (int* number : numbers) *number = record.I32();
        record.Skip(4 * (NUMBERS - numbers.size()));
        for (std::string& text : profile.hello) text = record.Text(TEXT);
        size_t count = record.U32();
        if (count > PROFILE_BINDINGS) return false;
        for (size_t i = 0; i < count; ++i) profile.bindings.push_back(ReadBinding(record));
        Limit(profile);
    }
    if (in.U32() != crc_Compute(data.data(), data.size() - 8)) return false;
    *profiles = std::move(read);
    return true;
}

static void WriteLoadout(ByteWriter& out, const std::string& packed) {
    size_t length = std::min(packed.size(), LOADOUT_TEXT - 1);
    out.Put(packed.data(), length);
    out.Zeros(LOADOUT_TEXT - length);
}

// Up to the empty field, and that.
static std::string ReadLoadout(ByteReader& in) {
    auto field = in.Take(LOADOUT_TEXT);
    std::string text(field.begin(), field.end());
    if (text.empty() || !text.front()) return {};
    size_t end = text.find(std::string(2, '\0'));
    if (end == text.npos) return {};
    text.resize(end + 2);
    return text;
}

std::vector<uint8_t> profile_WriteLoadouts(const std::array<LoadoutRecord, PROFILES>& loadouts) {
    ByteWriter out;
    for (uint32_t v : {WEAPON_MARK, VERSION, uint32_t{LOADOUT_SIZE}, 0u}) out.U32(v);
    for (const LoadoutRecord& record : loadouts) {
        for (const LoadoutSide& side : record.side) {
            for (uint8_t v : {side.characterClass, side.nationality, side.division, uint8_t{0}}) out.U8(v);
            out.U16(side.combination);
            for (const std::string& text : side.texts) WriteLoadout(out, text);
        }
        WriteLoadout(out, record.singlePlayer);
    }
    out.Patch32(12, crc_Compute(out.Data().data() + 16, out.Position() - 16));
    return out.Release();
}

bool profile_ReadLoadouts(const std::vector<uint8_t>& data, std::array<LoadoutRecord, PROFILES>* loadouts) {
    ByteReader in(data);
    bool known = in.U32() == WEAPON_MARK && in.U32() == VERSION && in.U32() == LOADOUT_SIZE;
    uint32_t crc = in.U32();
    if (!known || in.Left() != PROFILES * LOADOUT_SIZE || crc != crc_Compute(data.data() + 16, in.Left())) return false;
    for (LoadoutRecord& record : *loadouts) {
        for (LoadoutSide& side : record.side) {
            side.characterClass = std::clamp<uint8_t>(in.U8(), FIRST_CLASS, FIRST_CLASS + 4);
            side.nationality = in.U8();
            side.division = in.U8();
            in.Skip(1);
            side.combination = in.U16();
            for (std::string& text : side.texts) text = ReadLoadout(in);
        }
        record.singlePlayer = ReadLoadout(in);
    }
    return true;
}
