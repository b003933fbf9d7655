#include "world/objects/items/itemfile.h"
#include "core/bytes/scramble.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/ascii.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/ticks.h"
#include "world/objects/debris.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <string>
#include <vector>

// The grammar of "items.def"
//
//     spawnable 1300 "Patrol car"       ; a vehicle that bays offer, at most 32
//
//     begin crate                       ; the item's name
//         id 5401                       ; what missions call it
//         type 6                        ; ItemKind
//         attrib: NoTarget Easy         ; ItemAttrib words
//         model crate.3di
//         hp 40
//     end
//
// Keywords stand in VisitItem below, in the order in which files are written; case does not count. What a file leaves
// out keeps its default. Times are seconds, angles degrees, lengths metres. "like 5401" takes over all of another item
// but its name and id. A second block with the same id changes the item that is there.

struct AttribWord {
    const char* name;
    uint32_t first, second;
};
static constexpr AttribWord ATTRIB_WORDS[] = {
    {"Movecb", ITEM_MOVECB, 0},
    {"Powerup", ITEM_POWERUP, 0},
    {"NoMoveShoot", ITEM_NO_MOVE_SHOOT, 0},
    {"NoTool", ITEM_NO_TOOL, 0},
    {"Snap", ITEM_SNAP, 0},
    {"EWeap", ITEM_EWEAP, 0},
    {"PlayerControl", ITEM_PLAYER_CONTROL, 0},
    {"Door", ITEM_DOOR, 0},
    {"NoTarget", ITEM_NO_TARGET, 0},
    {"Landable", ITEM_LANDABLE, 0},
    {"Missile", ITEM_MISSILE, 0},
    {"Tire", ITEM_TIRE, 0},
    {"FastRope", ITEM_FAST_ROPE, 0},
    {"Takeable", ITEM_TAKEABLE, 0},
    {"Easy", ITEM_EASY, 0},
    {"S&D", ITEM_SD, 0},
    {"4Team", ITEM_4TEAM, 0},
    {"ChangeTeam", ITEM_CHANGE_TEAM, 0},
    {"SpawnPoint", ITEM_SPAWN_POINT, 0},
    {"Armory", ITEM_ARMORY, 0},
    {"Aidata", ITEM_AIDATA, 0},
    {"LeaveCorpse", ITEM_LEAVE_CORPSE, 0},
    {"NoDismember", ITEM_NO_DISMEMBER, 0},
    {"NoWeapon", ITEM_NO_WEAPON, 0},
    {"Reflect", ITEM_REFLECT, 0},
    {"NoShadow", ITEM_NO_SHADOW, 0},
    {"Concave", ITEM_CONCAVE, 0},
    {"NoScar", ITEM_NO_SCAR, 0},
    {"NoHud", ITEM_NO_HUD, 0},
    {"NoDie", ITEM_NO_DIE, 0},
    {"VehicleBay", 0, ITEM2_VEHICLE_BAY},
    {"AutoInheritTeam", 0, ITEM2_AUTO_INHERIT_TEAM},
    {"VehicleSpawn", 0, ITEM2_VEHICLE_SPAWN},
    {"DynamicShadow", 0, ITEM2_DYNAMIC_SHADOW},
    {"StaticShadow", 0, ITEM2_STATIC_SHADOW},
    {"TunnelPiece", 0, ITEM2_TUNNEL_PIECE},
    {"UseVK", 0, ITEM2_USE_VK},
    {"StaticDeath", 0, ITEM2_STATIC_DEATH},
    {"OnTurret", 0, ITEM2_ON_TURRET},
    {"HasTurret", 0, ITEM2_HAS_TURRET},
    {"IsTurret", 0, ITEM2_IS_TURRET},
    {"Farp", 0, ITEM2_FARP},
    {"LandMine", 0, ITEM2_LAND_MINE},
};

// Values are whole numbers in the file; the factor turns them into the simulation's units.
struct PhysicsWord {
    const char* name;
    int32_t ItemDef::*field;
    int32_t factor;
};
static constexpr int32_t SPEED = 293;   // km/h to 16.16 metres a tick
static constexpr PhysicsWord PHYSICS_WORDS[] = {
    {"minai", &ItemDef::minai, 1},
    {"physics", &ItemDef::physics, 1},
    {"acceleration", &ItemDef::acceleration, 4},
    {"deceleration", &ItemDef::deceleration, 4},
    {"player_speed", &ItemDef::player_speed, SPEED},
    {"water_speed", &ItemDef::water_speed, SPEED},
    {"slip_speed", &ItemDef::slip_speed, 4},
    {"max_slope", &ItemDef::max_slope, ANGLE_DEGREE},
    {"slip_slope", &ItemDef::slip_slope, ANGLE_DEGREE},
    {"spring", &ItemDef::spring, 1},
    {"spring_comp", &ItemDef::spring_comp, 1},
    {"shock", &ItemDef::shock, 1},
    {"mass", &ItemDef::mass, 1},
    {"turnroll", &ItemDef::turnroll, 1},
    {"speedpitch", &ItemDef::speedpitch, 1},
    {"weathervane", &ItemDef::weathervane, 1},
    {"top_heavy", &ItemDef::top_heavy, 1},
    {"torque", &ItemDef::torque, 1},
    {"climb_speed", &ItemDef::climb_speed, SPEED},
    {"turn_rate", &ItemDef::turn_rate, DEGREE_PER_SECOND},
    {"turn_rate2", &ItemDef::turn_rate2, DEGREE_PER_SECOND},
    {"lean", &ItemDef::lean, 1},
    {"lean_velocity", &ItemDef::lean_velocity, 1},
    {"pitch", &ItemDef::pitch, 1},
    {"pitch_velocity", &ItemDef::pitch_velocity, 1},
    {"bob", &ItemDef::bob, 1},
    {"tire_slip", &ItemDef::tire_slip, 1},
    {"hand_brake", &ItemDef::hand_brake, 1},
    {"flip", &ItemDef::flip, 1},
};

bool itm_ParsePhysicsKeyword(ItemDef* item, std::string_view keyword, int value) {
    for (const PhysicsWord& word : PHYSICS_WORDS) {
        if (!name_Same(keyword, word.name)) continue;
        item->*word.field = value * word.factor;
        if (word.field == &ItemDef::acceleration && item->deceleration == 0) item->deceleration = value * 8;
        return true;
    }
    return false;
}

// Every keyword with its field, once for reading and writing.
template <typename Visitor> static void VisitItem(Visitor& v, ItemDef& item) {
    v.Number("id", item.id);
    v.Number("type", item.kind);
    v.Attributes("attrib:", item.attrib, item.attrib2);
    v.Number("unit_type", item.unit_type);
    v.Number("person_type", item.person_type);
    v.Number("points", item.points);

    v.Text("class", item.class_tag);
    v.Text("move_function", item.move_function);
    v.Text("render_function", item.render_function);
    v.Text("category", item.category);

    v.Number("hp", item.hp);
    v.Number("armor", item.armor);
    v.Number("criticalhp", item.criticalhp);
    v.Number("criticaldrain", item.criticaldrain);
    v.Number("impact_armor", item.impact_armor);
    v.Number("blast_armor", item.blast_armor);
    v.Real("occupant_share", item.occupant_share);
    v.Real("occupant_cap", item.occupant_cap);
    v.Number("destruction_kind", item.destruction_kind);
    v.Real("kz", item.kz);
    v.Metres("explosion_radius", item.explosion_radius);
    v.Number("respawns", item.respawns);
    v.Number("heat", item.heat);
    v.Number("radar", item.radar);
    v.Number("view_range", item.view_range);
    v.Number("radar_range", item.radar_range);

    v.Text("model", item.model_names[0]);
    v.Text("model_husk", item.model_names[1]);
    v.Text("model_husk2", item.model_names[2]);
    v.Text("model_others", item.model_names[3]);
    v.Metres("scale", item.scale);
    v.Text("animation", item.animation_map);
    v.Text("face", item.face);
    v.Seconds("husk_swap_at_sec", item.husk_swap_at_sec);
    v.Real("husk_swap_at", item.husk_swap_at);
    v.Numbers("destroy_timing", item.destroy_timing);
    v.Real("light_transfer", item.light_transfer);
    v.Number("first_door", item.first_door);
    v.Number("first_subobject", item.first_subobject);
    v.Text("shadow", item.shadow_name);
    v.Reals("shadow_extent", item.shadow_extent);
    v.Reals("shadow_offset", item.shadow_offset);

    v.Number("doors", item.door_count);
    v.Ramp("door_time", item.door_rate);
    v.Ramp("door_time2", item.door_rate2);

    v.Real("debris_scale", item.debris_scale);
    v.DebrisParts("husk_sub_part_types", item.husk_sub_part_types);
    v.Effect("particledeath", item.particledeath);
    v.Effect("particleh2odeath", item.particleh2odeath);
    v.Effect("particlefire", item.particlefire);
    v.Effect("particleother", item.particleother);
    v.Effect("particlefinale", item.particlefinale);
    v.Effect("particlefxs", item.emitters[0]);
    v.Effect("particlefxw1", item.emitters[1]);
    v.Effect("particlefxw2", item.emitters[2]);
    v.Effect("particlefxw3", item.emitters[3]);
    v.Effect("particlefxw4", item.emitters[4]);
    v.Effect("particleidle", item.idle);

    v.Text("sound_profile", item.sound_profile);
    v.Text("sound_profileFemale", item.sound_profile_female);
    static constexpr const char* LOOPS[] = {"Soundloop_1", "Soundloop_2", "Soundloop_3", "Soundloop_4",
                                            "Soundloop_5", "Soundloop_6", "Soundloop_7"};
    for (int i = 0; i < ITEM_LOOPS; ++i) v.Text(LOOPS[i], item.loop_names[i]);
    v.Text("sounddeath", item.death_name);
    v.Text("door_open_sound_id", item.door_open_name);
    v.Text("door_close_sound_id", item.door_close_name);
    v.Text("soundbreak", item.break_name);
    v.Number("music", item.music);
    v.Number("reverb", item.reverb);
    v.Number("location", item.location);

    v.Text("weapon", item.gun_weapon);
    static constexpr const char* POINTS[] = {"weaprbup",  "weaprmup",  "weaprcup",  "weaplbup",
                                             "weaplmup",  "weaplcup",  "weaprbup2", "weaprmup2",
                                             "weaprcup2", "weaplbup2", "weaplmup2", "weaplcup2"};
    for (int i = 0; i < 12; ++i) v.Text(POINTS[i], item.weapon_points[i]);
    v.Seats("seat", item);
    v.Numbers("rotor_parts", item.rotor_parts);
    v.Numbers("aux_parts", item.aux_parts);
    v.Text("ai_profile", item.ai_profile);
    v.Number("carries_turrets", item.carries_turrets);
    v.Attachments("attach", item.attachments);
    v.Text("powerup", item.powerup);
    v.Vehicles("vehicles", item.vehicles);
}

// --- Reading: the visitor that finds the line's keyword stores its values.

struct ItemReader {
    const AsciiLine& line;
    std::string_view fileName;
    int number;
    bool* attached;   // the block has named an attachment
    bool known = false;

    bool Is(const char* keyword) { return name_Same(line.token[0], keyword) && (known = true); }
    const char* Token(int i) const { return i < line.count ? line.token[static_cast<size_t>(i)] : ""; }
    void Complain(const char* what, const char* word) const {
        log_Problem("%.*s:%i: %s: %s", static_cast<int>(fileName.size()), fileName.data(), number, what,
                    text_Printable(word).c_str());
    }

    double Value(int i) const {
        double value = std::strtod(Token(i), nullptr);
        return std::isfinite(value) ? value : 0;
    }
    template <typename T> static void Store(T& field, double value) {
        using Limits = std::numeric_limits<T>;
        if constexpr (std::is_floating_point_v<T>)
            field = static_cast<T>(value);
        else
            field = static_cast<T>(std::clamp(std::round(value), double(Limits::min()), double(Limits::max())));
    }
    template <size_t N> void StoreText(char (&field)[N], const char* text) {
        if (std::strlen(text) >= N) Complain("too long", text);
        std::snprintf(field, N, "%s", text);
    }

    template <typename T> void Number(const char* keyword, T& field) {
        if (Is(keyword)) Store(field, Value(1));
    }
    void Real(const char* keyword, float& field) { Number(keyword, field); }
    void Metres(const char* keyword, Fixed& field) {
        if (Is(keyword)) Store(field, Value(1) * 65536.0);
    }
    void Seconds(const char* keyword, int32_t& ticks) {
        if (Is(keyword)) Store(ticks, Value(1) * double{TICKS_PER_SECOND});
    }
    // A time from closed to open, as the change a tick.
    void Ramp(const char* keyword, Fixed& rate) {
        if (!Is(keyword)) return;
        double seconds = Value(1);
        rate = seconds > 0 ? std::max(1, math_ToFixed(std::min(1.0 / (seconds * double{TICKS_PER_SECOND}), 1.0)))
                           : FIXED_ONE;
    }
    template <typename T, size_t N> void Numbers(const char* keyword, T (&fields)[N]) {
        if (!Is(keyword)) return;
        for (size_t i = 0; i < N; ++i) Store(fields[i], Value(static_cast<int>(i) + 1));
    }
    template <size_t N> void Reals(const char* keyword, float (&fields)[N]) { Numbers(keyword, fields); }
    template <size_t N> void Text(const char* keyword, char (&field)[N]) {
        if (Is(keyword)) StoreText(field, Token(1));
    }

    void Attributes(const char* keyword, uint32_t& first, uint32_t& second) {
        if (!Is(keyword)) return;
        for (int i = 1; i < line.count; ++i) {
            auto word = std::find_if(std::begin(ATTRIB_WORDS), std::end(ATTRIB_WORDS),
                                     [&](const AttribWord& w) { return name_Same(w.name, Token(i)); });
            if (word == std::end(ATTRIB_WORDS)) {
                Complain("no such attribute", Token(i));
                continue;
            }
            first |= word->first;
            second |= word->second;
        }
    }
    // EFFECT POINT [EFFECT2]
    void Effect(const char* keyword, ItemEffect& field) {
        if (!Is(keyword)) return;
        StoreText(field.effect, Token(1));
        StoreText(field.point, Token(2));
        StoreText(field.effect2, Token(3));
    }
    // PART_TYPE ..., parts counted from 1
    void DebrisParts(const char* keyword, uint8_t (&parts)[17]) {
        if (!Is(keyword)) return;
        for (int i = 1; i < line.count; ++i) {
            char* name = nullptr;
            long part = std::strtol(Token(i), &name, 10);
            int type = *name == '_' ? dcb_FindDebrisType(name + 1) : -1;
            if (part < 1 || part > 16 || type < 0)
                Complain("no such part of debris", Token(i));
            else
                parts[part - 1] = static_cast<uint8_t>(type);
        }
    }
    // SLOT GUN YAW_UP YAW_DOWN PITCH_UP PITCH_DOWN
    void Seats(const char* keyword, ItemDef& item) {
        if (!Is(keyword)) return;
        int slot = std::atoi(Token(1));
        if (slot < 0 || slot >= SEATS) return Complain("no such seat", Token(1));
        SeatLimits& limits = item.seat_limits[slot];
        Store(item.seat_guns[slot], Value(2));
        Angle* angles[] = {&limits.yaw_up, &limits.yaw_down, &limits.pitch_up, &limits.pitch_down};
        for (int i = 0; i < 4; ++i) Store(*angles[i], Value(i + 3) * ANGLE_DEGREE);
    }
    // ITEM_ID POINT. A block's own take the place of all that it took over.
    void Attachments(const char* keyword, ItemAttachment (&slots)[ITEM_ATTACHMENTS]) {
        if (!Is(keyword)) return;
        if (!*attached) std::fill(std::begin(slots), std::end(slots), ItemAttachment{});
        *attached = true;
        for (ItemAttachment& slot : slots) {
            if (slot.item_id) continue;
            Store(slot.item_id, Value(1));
            StoreText(slot.point, Token(2));
            return;
        }
        Complain("more than four attachments", Token(1));
    }
    void Vehicles(const char* keyword, uint32_t& mask) {
        if (!Is(keyword)) return;
        for (int i = 1; i < line.count; ++i) {
            int id = std::atoi(Token(i)), row = 0;
            while (row < SPAWNABLES_MOST && (id == 0 || itm_Spawnables[row].item_id != id)) ++row;
            if (row == SPAWNABLES_MOST)
                Complain("not a spawnable vehicle", Token(i));
            else
                mask |= 1u << row;
        }
    }
};

static void AddSpawnable(ItemReader& reader) {
    int id = std::atoi(reader.Token(1));
    for (Spawnable& row : itm_Spawnables) {
        if (row.item_id != 0 && row.item_id != id) continue;
        row.item_id = id;
        reader.StoreText(row.name, reader.Token(2));
        return;
    }
    reader.Complain("more than 32 spawnable vehicles", reader.Token(1));
}

// An item is built aside and takes its place at its "end", so that a file that stops inside a block changes nothing.
static void Finish(const ItemDef& item, ItemReader& reader) {
    if (item.id <= 0 || item.id > 0xFFFF) return reader.Complain("an item needs an id from 1 to 65535", item.name);
    int index = itm_FindById(item.id);
    if (!index) index = itm_NewDef(item.id);
    itm_Defs[static_cast<size_t>(index)] = item;
    itm_BindHandlers(itm_Get(index));
}

static bool TakeOver(ItemDef* item, int id) {
    const ItemDef* from = itm_Get(itm_FindById(id));
    if (!from) return false;
    ItemDef copy = *from;
    std::memcpy(copy.name, item->name, sizeof copy.name);
    copy.id = item->id;
    *item = copy;
    return true;
}

struct ItemFileState {
    ItemDef item;
    bool open = false;
    bool attached = false;
};

static int ParseDefLine(ItemFileState* state, const AsciiLine* line, std::string_view fileName, int number) {
    if (!line) {
        if (state->open)
            log_Problem("%.*s: the last item has no \"end\"", static_cast<int>(fileName.size()), fileName.data());
        return 0;
    }
    ItemReader reader{*line, fileName, number, &state->attached};
    if (reader.Is("begin")) {
        if (state->open) reader.Complain("the item before has no \"end\"", state->item.name);
        *state = {.open = true};
        reader.StoreText(state->item.name, reader.Token(1));
    } else if (reader.Is("end")) {
        if (state->open) Finish(state->item, reader);
        state->open = false;
    } else if (!state->open) {
        if (reader.Is("spawnable"))
            AddSpawnable(reader);
        else
            reader.Complain("outside an item", line->token[0]);
    } else {
        // A known id: the block changes what is there.
        if (reader.Is("id") && !state->item.id) TakeOver(&state->item, std::atoi(reader.Token(1)));
        if (reader.Is("like")) {
            if (!TakeOver(&state->item, std::atoi(reader.Token(1)))) reader.Complain("no such item", reader.Token(1));
            return 0;
        }
        if (itm_ParsePhysicsKeyword(&state->item, line->token[0], std::atoi(reader.Token(1)))) return 0;
        VisitItem(reader, state->item);
        if (!reader.known) reader.Complain("no such keyword", line->token[0]);
    }
    return 0;
}

bool itm_LoadFile(std::string_view fileName) {
    ItemFileState state;
    auto handler = [&](const AsciiLine* line, int number) { return ParseDefLine(&state, line, fileName, number); };
    return ParseASCIIFile(fileName, handler, KEY_DEFINITIONS) == 0;
}

void itm_LoadAddOns() {
    std::vector<std::string> names;
    for (const FoundFile& file : file_FindAll("items_*.def")) names.push_back(file.name);
    std::sort(names.begin(), names.end(), name_Before);
    names.erase(std::unique(names.begin(), names.end(), name_Same), names.end());
    DiskFirst beside;
    for (const std::string& name : names) itm_LoadFile(name);
}

void itm_ParseText(std::string_view text, std::string_view fileName) {
    ItemFileState state;
    ascii_ParseText(text,
                    [&](const AsciiLine* line, int number) { return ParseDefLine(&state, line, fileName, number); });
}

// --- Writing: the same visits, each keyword as a line. What an item without anything set gives too is left out.

struct ItemWriter {
    std::vector<std::string> lines;

    void Line(const char* keyword, const std::string& values) {
        if (!values.empty()) lines.push_back(text_Format("    %s %s\r\n", keyword, values.c_str()));
    }
    static std::string Print(double value) { return text_Format("%.12g", value); }
    static std::string Quoted(const char* text) { return text_Format("\"%s\"", text); }

    template <typename T> void Number(const char* keyword, const T& field) { Line(keyword, Print(double(field))); }
    void Real(const char* keyword, float field) { Line(keyword, text_Format("%.9g", double{field})); }
    void Metres(const char* keyword, Fixed field) { Line(keyword, Print(field / 65536.0)); }
    void Seconds(const char* keyword, int32_t ticks) { Line(keyword, Print(ticks / double{TICKS_PER_SECOND})); }
    void Ramp(const char* keyword, Fixed rate) {   // half a unit more, since reading truncates
        Line(keyword, Print(rate ? 65536.0 / (TICKS_PER_SECOND * (rate + 0.5)) : 0));
    }
    template <typename T, size_t N> void Numbers(const char* keyword, const T (&fields)[N]) {
        std::string values;
        for (T value : fields) values += text_Format("%.9g ", double(value));
        Line(keyword, values);
    }
    template <size_t N> void Reals(const char* keyword, const float (&fields)[N]) { Numbers(keyword, fields); }
    void Text(const char* keyword, const char* field) { Line(keyword, Quoted(field)); }
    void Attributes(const char* keyword, uint32_t first, uint32_t second) {
        std::string words;
        for (const AttribWord& word : ATTRIB_WORDS)
            if (first & word.first || second & word.second) words += std::string(word.name) + " ";
        Line(keyword, words);
    }
    void Effect(const char* keyword, const ItemEffect& field) {
        Line(keyword, Quoted(field.effect) + " " + Quoted(field.point) + " " + Quoted(field.effect2));
    }
    void DebrisParts(const char* keyword, const uint8_t (&parts)[17]) {
        std::string words;
        for (int i = 0; i < 16; ++i)
            if (parts[i]) words += text_Format("%i_%s ", i + 1, dcb_GetDebrisType(parts[i])->name);
        Line(keyword, words);
    }
    void Seats(const char* keyword, const ItemDef& item) {
        for (int slot = 0; slot < SEATS; ++slot) {
            const SeatLimits& l = item.seat_limits[slot];
            std::string values = text_Format("%i %i", slot, item.seat_guns[slot]);
            for (Angle angle : {l.yaw_up, l.yaw_down, l.pitch_up, l.pitch_down})
                values += " " + Print(double(angle) / ANGLE_DEGREE);
            Line(keyword, values);
        }
    }
    void Attachments(const char* keyword, const ItemAttachment (&slots)[ITEM_ATTACHMENTS]) {
        for (const ItemAttachment& slot : slots)
            if (slot.item_id) Line(keyword, text_Format("%i \"%s\"", slot.item_id, slot.point));
    }
    void Vehicles(const char* keyword, uint32_t mask) {
        std::string ids;
        for (int row = 0; row < SPAWNABLES_MOST; ++row)
            if (mask >> row & 1) ids += text_Format("%i ", itm_Spawnables[row].item_id);
        Line(keyword, ids);
    }
};

static std::vector<std::string> LinesOf(ItemDef& item) {
    ItemWriter writer;
    VisitItem(writer, item);
    for (const PhysicsWord& word : PHYSICS_WORDS) {
        bool plain = item.*word.field == ItemDef{}.*word.field;
        // An acceleration sets the deceleration too, so that one always follows it.
        if (plain && !(word.field == &ItemDef::deceleration && item.acceleration)) continue;
        writer.Line(word.name, text_Format("%i", item.*word.field / word.factor));
    }
    return writer.lines;
}

Bytes itm_WriteFile() {
    ItemDef plain;
    const std::vector<std::string> defaults = LinesOf(plain);
    std::string out;
    for (const Spawnable& row : itm_Spawnables)
        if (row.item_id) out += text_Format("spawnable %i \"%s\"\r\n", row.item_id, row.name);
    for (int i = 1; ItemDef* item = itm_Get(i); ++i) {
        out += text_Format("\r\nbegin \"%s\"\r\n", item->name);
        for (const std::string& line : LinesOf(*item))
            if (std::find(defaults.begin(), defaults.end(), line) == defaults.end()) out += line;
        out += "end\r\n";
    }
    return {out.begin(), out.end()};
}
