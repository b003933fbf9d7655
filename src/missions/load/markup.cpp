/*
 * Turns a mark-up mission, plain or packed with zlib, into records and then into the running
 * world. markup_Read walks the root's children once and hands each to its reader in ELEMENTS,
 * which fills a MarkupMission. missionxml_Load creates the objects from that and leaves sky and
 * tiles in `pending`; missionxml_PlaceObjects uses them later, when ground heights and models can
 * be had, and empties it. markup_ToMission takes the same parsed data to a MissionFile without
 * creating objects, and missionxml_ReadHeader gets names and game type without parsing.
 */
#include "missions/load/markup.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/markup.h"
#include "core/text/names.h"
#include "game/ticks.h"
#include "missions/load/bms.h"
#include "missions/load/create.h"
#include "missions/wac/wac.h"
#include "platform/files/textcode.h"
#include "world/env/daytime.h"
#include "world/models/models.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/terrain/data/tiledata.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <zlib.h>

// <KELP_PROJECT>, and in it, in any order and number:
//
//     <MISSION_NAME>, <DESIGNER_NAME>, <MAP_TYPE> (a game type), <MAP_ATTRIB> (SP_RESPAWN)
//     <TERRAIN>            files, water, fog, sky: TERRAIN_KEYS
//     <TERRAIN_TILES>      <TILESET> and a <TILE> of four numbers for each
//     <STATIC> <LFP> <AI> <VEHICLE> <DYNAMIC> <MARKER> <SND_MARKER> <EFFECT>     an object: OBJECT_KEYS
//     <AREA_TRIGGER>       two markers, at (X, Y, Z) and (X2, Y2, Z2)
//     <WAYPOINT_LIST>      a route: <ID>, <MEMBERS> (SSNs of markers), <ATTRIBUTES> (LOOP)
//     <GROUP>              a script group: <NAME>, <MEMBERS>
//
// An object's <POSITION> has X, Y, Z in metres with Y up, THETA, PHI, OMEGA in degrees, and ABSOLUTE (TRUE).

static struct {
    MarkupSky sky;
    std::vector<MarkupTile> tiles;
    bool loaded = false;   // the current mission is of this kind and not placed yet
} pending;

// --- Texts and numbers

static std::string TextOf(const MarkupNode* node) {
    // A null node gives an empty text, so the result of markup_FindChild can go straight in; the
    // number readers below then make 0 of it.
    if (!node) return {};
    std::string text = text_Utf16ToAnsi(node->value);
    size_t begin = text.find_first_not_of(" \t\r\n");
    return begin == text.npos ? std::string() : text.substr(begin, text.find_last_not_of(" \t\r\n") - begin + 1);
}
static std::string ChildText(const MarkupNode* node, std::string_view name) {
    return TextOf(markup_FindChild(node, name));
}

// Text that does not begin with a number gives 0, as strtod does. Infinity and NaN become 0 too,
// since the clamps and casts that follow could not handle a NaN.
static double Real(const std::string& text) {
    double value = std::strtod(text.c_str(), nullptr);
    return std::isfinite(value) ? value : 0;
}
static int Integer(const std::string& text) {
    // Clamped while still a double, because a cast of a value outside int is undefined: 3e9
    // becomes 2147483647. Fractions are cut towards zero, so -2.7 gives -2.
    return static_cast<int>(std::clamp(Real(text), -2147483648.0, 2147483647.0));
}
// For keys written in base 16, with or without "0x": "3C" is 60. Unreadable text gives 0.
static int Hex(const std::string& text) { return static_cast<int>(std::strtoul(text.c_str(), nullptr, 16)); }
// The limit keeps the whole part within the 16 signed bits that a 16.16 number has for it.
static Fixed Metres(double value) { return math_ToFixed(std::clamp(value, -32767.0, 32767.0)); }
static Angle Degrees(double value) {
    // A full turn is 2^32, so 90 becomes 0x40000000. 270 gives 3221225472, more than a signed
    // 32-bit number holds, so the value passes through int64_t before it is narrowed.
    return static_cast<Angle>(static_cast<int64_t>(std::fmod(value, 360) * 4294967296.0 / 360));
}

// fmod keeps the sign, so -210 stays -210 and does not become 150. Results lie between -360 and
// 360.
static int16_t WholeDegrees(double value) { return static_cast<int16_t>(std::lround(std::fmod(value, 360))); }

static std::vector<std::string> Words(const std::string& text) {
    std::vector<std::string> words;
    static constexpr const char* BETWEEN = " \t\r\n<";
    for (size_t begin = 0; (begin = text.find_first_not_of(BETWEEN, begin)) != text.npos;) {
        // The last word has no separator after it: find_first_of then gives npos, and the minimum
        // turns that into the end of the text. The next search starts there, finds nothing and
        // ends the loop.
        size_t end = std::min(text.find_first_of(BETWEEN, begin), text.size());
        words.push_back(text.substr(begin, end - begin));
        begin = end;
    }
    return words;
}

template <size_t N> static void Store(char (&field)[N], const std::string& text) {
    // Cuts the text to N - 1 characters and ends it with a zero, so a long name cannot run past
    // its field.
    std::snprintf(field, N, "%s", text.c_str());
}

// --- Header

struct GameTypeWord {
    const char* word;
    uint32_t flag;
};
// A word may set more than one flag: FM counts as DM as well.
static constexpr GameTypeWord GAME_TYPES[] = {
    {"COOP", MAP_COOP},   {"DM", MAP_DM},   {"TDM", MAP_TDM}, {"KOTH", MAP_KOTH},
    {"TKOTH", MAP_TKOTH}, {"FB", MAP_FB},   {"CTF", MAP_CTF}, {"SD", MAP_SD},
    {"AD", MAP_AD},       {"AAS", MAP_AAS}, {"CAC", MAP_CAC}, {"FM", MAP_DM | MAP_FM},
};
uint32_t markup_GameTypeFlag(std::string_view word) {
    for (const GameTypeWord& type : GAME_TYPES)
        if (name_Same(word, type.word)) return type.flag;
    return 0;   // "SINGLE" and anything else
}

static void ReadTerrain(const MarkupNode* node, MarkupMission* mission) {
    // Keys that are absent change nothing. The header keeps its defaults, and the sky's optional
    // values stay unset, by which SetSky knows to leave the environment's own.
    MissionHeader& header = mission->header;
    // Calls `take` with the key's text when the key is there.
    auto key = [&](const char* name, auto take) {
        if (const MarkupNode* child = markup_FindChild(node, name)) take(TextOf(child));
    };
    key("TERRAIN_FILE", [&](const std::string& t) { Store(header.terrain, t); });
    key("ENVIRONMENT_FILE", [&](const std::string& t) { Store(header.environment, t); });
    key("WATER_LEVEL", [&](const std::string& t) {
        // Stored doubled, so that halves survive in a whole number: 3.5 becomes 7. A level of 0 or
        // below is kept but does not set MAP_WATER.
        header.water_level = static_cast<int>(std::clamp(2 * Real(t), -32767.0, 32767.0));
        if (header.water_level > 0) header.map_flags |= MAP_WATER;
    });
    key("WATER_COLOR", [&](const std::string& t) {
        int color = Hex(t);
        // The highest byte comes first: "204060" gives 0x20, 0x40, 0x60.
        for (int i = 0; i < 3; ++i) header.water_color[i] = static_cast<uint8_t>(color >> (16 - 8 * i));
    });
    key("WATER_MURK", [&](const std::string& t) { header.water_murk = static_cast<uint8_t>(Integer(t)); });
    key("FOG_DISTANCE", [&](const std::string& t) {
        int metres = Integer(t);
        // Shifted as unsigned, since the result may not fit a signed int. The low 16 bits of the
        // distance survive, and the test below looks at the same bits: 40000 is negative as
        // int16_t and sets no flag.
        header.fog_distance = static_cast<Fixed>(static_cast<uint32_t>(metres) << 16);
        if (static_cast<int16_t>(metres) > 0) header.map_flags |= MAP_FOG_DISTANCE;
    });
    key("FOG_COLOR", [&](const std::string& t) {
        header.fog_color = static_cast<uint32_t>(Hex(t));
        header.map_flags |= MAP_FOG_COLOR;
    });
    key("FOG_TYPE", [&](const std::string& t) { mission->sky.fog_type = Integer(t); });
    key("SKY_HEIGHT", [&](const std::string& t) { mission->sky.height = Metres(Real(t)); });
    key("SKY_SPEED", [&](const std::string& t) { mission->sky.speed = Metres(Real(t)); });
    key("SKYFOG_COLOR", [&](const std::string& t) { mission->sky.fog_color = Hex(t); });
    key("TIME_OF_DAY", [&](const std::string& t) {   // hours, 16.16
        mission->sky.time_of_day = Hex(t);
        // The header has 8 bits of fraction where the sky has 16. Half past twelve is 0C8000 in
        // the text, and 0xC80 here.
        header.time_of_day = static_cast<int16_t>(Hex(t) >> 8);
    });
    key("TIME_OF_DAY_RATE", [&](const std::string& t) {   // real minutes of a day
        mission->sky.day_length = Hex(t);
        // The header's field is 16 bits wide, so it gets a clamped value, while the sky keeps the
        // whole one.
        header.day_length = static_cast<int16_t>(std::clamp(Hex(t), 0, 32767));
    });
}

static void ReadTiles(const MarkupNode* node, MarkupMission* mission) {
    if (markup_FindChild(node, "TILESET")) Store(mission->header.tileset, ChildText(node, "TILESET"));
    for (const MarkupNode* child = node->firstChild; child; child = child->next) {
        if (!markup_SameName(child->name, "TILE")) continue;
        std::vector<std::string> numbers = Words(TextOf(child));
        // Missing numbers become empty texts, which Integer reads as 0, so the indices below are
        // valid for a short <TILE> too.
        numbers.resize(4);
        // The axes turn as in ReadPoint: the second number goes first, then the first one negated.
        // The last two change places as well: "10 20 1 5" is stored as 20, -10, 5, 1.
        mission->tiles.push_back({Metres(Integer(numbers[1])), Metres(-Integer(numbers[0])),
                                  static_cast<uint8_t>(Integer(numbers[3])),
                                  static_cast<uint8_t>(Integer(numbers[2]))});
    }
}

// --- Objects

enum ElementKind : unsigned { STATIC = 1, AI = 2, MARKER = 4, VEHICLE = 8, DYNAMIC = 16, AREA = 32, ALL = 63 };

// A word of <ATTRIBUTES> and the record flag it sets. The word must be spelled here as missions
// spell it, INDESTRUCTABLE included, or it is not recognised.
struct AttributeWord {
    const char* word;
    uint32_t flag;
};
static constexpr AttributeWord ATTRIBUTES[] = {
    {"BLIND", RECORD_BLIND},        {"GUARD", RECORD_GUARD},
    {"COWARD", RECORD_COWARD},      {"INDESTRUCTABLE", RECORD_INDESTRUCTIBLE},
    {"NOSHADOW", RECORD_NO_SHADOW}, {"REFLECTIVE", RECORD_REFLECTIVE},
    {"HOVER", RECORD_HOVER},        {"NORADAR", RECORD_NO_RADAR},
};

// Flags are added to those already set, and unknown words are passed over.
static void SetAttributes(MissionObjectRecord& r, const std::string& text) {
    for (const std::string& word : Words(text))
        for (const AttributeWord& attribute : ATTRIBUTES)
            if (name_Same(word, attribute.word)) r.flags |= attribute.flag;
}
static void SetProfile(MissionObjectRecord& r, const std::string& text) {
    // Without a dot rfind gives npos, and the whole text is the stem. Otherwise the last dot
    // counts: "a.b.aip" gives "a.b".
    std::string stem = text.substr(0, text.rfind('.'));
    // Copies at most the size of the field and writes no closing zero, so a stem that fills the
    // field has none.
    std::memcpy(r.profile, stem.data(), std::min(stem.size(), sizeof r.profile));
}
static int16_t Short(const std::string& text) { return static_cast<int16_t>(std::clamp(Integer(text), -32768, 32767)); }

// `elements` is a mask of ElementKind. A key in an element outside its mask is ignored, even if
// the text has it.
struct ObjectKey {
    const char* name;
    unsigned elements;
    void (*set)(MissionObjectRecord& r, const std::string& text);
};
// ReadObject applies these in table order, whatever their order in the text. SPAWN and WAIT share
// the field `respawn`, which works because no element kind has both. IDs keep their low 16 bits,
// as route members do, so that the two can be compared; fields of one byte keep the low 8, so 256
// becomes 0.
static constexpr ObjectKey OBJECT_KEYS[] = {
    {"ID", ALL, [](MissionObjectRecord& r, const std::string& t) { r.ssn = Integer(t) & 0xFFFF; }},
    {"TYPE_ID", ALL, [](MissionObjectRecord& r, const std::string& t) { r.type = Integer(t); }},
    {"TEAM", STATIC | AI | VEHICLE | DYNAMIC | MARKER,
     [](MissionObjectRecord& r, const std::string& t) { r.team = static_cast<uint8_t>(Integer(t)); }},
    // The number of its text in the mission's "PeopleNames", or of a place's in "Locations".
    {"NAME_ID", AI | MARKER, [](MissionObjectRecord& r, const std::string& t) { r.name_id = Integer(t); }},
    {"LFP_GROUP", STATIC | DYNAMIC | MARKER,
     [](MissionObjectRecord& r, const std::string& t) { r.spawn_group = static_cast<uint8_t>(Integer(t)); }},
    {"RADIUS", STATIC | MARKER, [](MissionObjectRecord& r, const std::string& t) { r.radius = Integer(t); }},
    {"ATTRIBUTES", STATIC | AI | VEHICLE | DYNAMIC, SetAttributes},
    {"ACCURACY1", AI, [](MissionObjectRecord& r, const std::string& t) { r.miss_chance = Short(t); }},
    {"ACCURACY2", AI, [](MissionObjectRecord& r, const std::string& t) { r.second_miss_chance = Short(t); }},
    {"FIRE_TIMER", AI, [](MissionObjectRecord& r, const std::string& t) { r.fire_timer = Short(t); }},
    // In ticks already, and again when the object is created: missions are tuned to the long times this gives.
    {"SPAWN", AI,
     [](MissionObjectRecord& r, const std::string& t) {
         // The clamp comes before the multiplication so that the product fits int16_t. That holds
         // for up to 62 ticks a second: 528 * 62 is 32736, and 529 would be too much.
         r.respawn = static_cast<int16_t>(std::clamp(Integer(t), -528, 528) * TICKS_PER_SECOND);
     }},
    // Seconds for which a soldier stays at a point of his route.
    {"WAIT", MARKER, [](MissionObjectRecord& r, const std::string& t) { r.respawn = Short(t); }},
    {"VISION_RANGE", AI, [](MissionObjectRecord& r, const std::string& t) { r.vision_range = Integer(t); }},
    {"MAX_ATTACK", AI, [](MissionObjectRecord& r, const std::string& t) { r.max_attack = Integer(t); }},
    {"ALERT_STATE", AI,
     [](MissionObjectRecord& r, const std::string& t) { r.alert = static_cast<uint8_t>(Integer(t)); }},
    // The route that it follows from the start, by its number, and the point that it begins with.
    {"ROUTE", AI | VEHICLE,
     [](MissionObjectRecord& r, const std::string& t) {
         // A negative number becomes route 0, and 127 is the most that the field holds.
         r.route = static_cast<int8_t>(std::clamp(Integer(t), 0, 127));
     }},
    {"ROUTE_POINT", AI | VEHICLE, [](MissionObjectRecord& r, const std::string& t) { r.route_point = Integer(t); }},
    {"AIP", VEHICLE, SetProfile},
    {"TEAM_BUDGET", VEHICLE,
     [](MissionObjectRecord& r, const std::string& t) { r.team_budget = static_cast<uint8_t>(Integer(t)); }},
};

static FixedVec ReadPoint(const MarkupNode* position, const char* x, const char* y, const char* z) {
    // From Y up to Z up: the file's Z becomes x, its X negated becomes y, its Y becomes z. X 10, Y
    // 2, Z 30 gives (30, -10, 2). A coordinate that is absent is 0.
    return {Metres(Real(ChildText(position, z))), Metres(-Real(ChildText(position, x))),
            Metres(Real(ChildText(position, y)))};
}

static void ReadObject(const MarkupNode* node, unsigned kind, MarkupMission* mission) {
    MarkupObject object;
    // Decides the pool on its own: PoolOf puts these among the markers without looking up their
    // type.
    object.marker = kind == MARKER || kind == AREA;
    for (const ObjectKey& key : OBJECT_KEYS)
        if (const MarkupNode* child = key.elements & kind ? markup_FindChild(node, key.name) : nullptr)
            key.set(object.record, TextOf(child));
    const MarkupNode* position = markup_FindChild(node, "POSITION");
    if (position) {
        object.pose.position = ReadPoint(position, "X", "Y", "Z");
        double yaw = Real(ChildText(position, "THETA")), pitch = Real(ChildText(position, "PHI")),
               roll = Real(ChildText(position, "OMEGA"));
        // The angles are kept twice. The pose has them in full and replaces what the record gave
        // once the object is created; the record has whole degrees, as a MissionFile needs them.
        object.pose.yaw = Degrees(yaw);
        object.pose.pitch = Degrees(pitch);
        object.pose.roll = Degrees(roll);
        // The heading starts from another axis and runs the other way: a THETA of 30 is a heading
        // of 60, and one of 120 is -30.
        object.record.heading = WholeDegrees(90 - yaw);
        object.record.pitch = WholeDegrees(pitch);
        object.record.roll = WholeDegrees(roll);
        object.absolute = name_Same(ChildText(position, "ABSOLUTE"), "TRUE");
    }
    mission->objects.push_back(object);
    if (kind != AREA) return;
    // push_back has copied the first corner, so the same object can serve for the second. Both
    // markers share SSN, type and angles and differ in position; without a <POSITION> they
    // coincide.
    if (position) object.pose.position = ReadPoint(position, "X2", "Y2", "Z2");
    mission->objects.push_back(object);
}

static void ReadRoute(const MarkupNode* node, MarkupMission* mission) {
    const MarkupNode* id = markup_FindChild(node, "ID");
    std::vector<std::string> members = Words(ChildText(node, "MEMBERS"));
    int number = id ? Integer(TextOf(id)) : -1;
    // A list with no ID, a number outside the table or no members is dropped without a message.
    if (number < 0 || number >= MISSION_ROUTES || members.empty()) return;
    MissionRoute& route = mission->routes[number];
    // A later list with the same ID replaces the earlier one whole, flags included.
    route = {};
    route.count = static_cast<uint32_t>(std::min<size_t>(members.size(), ROUTE_POINTS));
    // These are still SSNs. ResolveRoutes or markup_ToMission turns them into marker indices once
    // the markers exist.
    for (uint32_t i = 0; i < route.count; ++i) route.points[i] = static_cast<uint32_t>(Integer(members[i]) & 0xFFFF);
    std::vector<std::string> words = Words(ChildText(node, "ATTRIBUTES"));
    bool loops =
        std::any_of(words.begin(), words.end(), [](const std::string& word) { return name_Same(word, "LOOP"); });
    // A route of one point ends even if it says LOOP, since it has no other point to go on to.
    if (!loops || route.count == 1) route.flags |= ROUTE_ENDS;
}

static void ReadGroup(const MarkupNode* node, MarkupMission* mission) {
    ScriptGroup group = {ChildText(node, "NAME"), {}};
    // Members stay SSNs, cut to 16 bits. Two groups of the same name both go into the list.
    for (const std::string& word : Words(ChildText(node, "MEMBERS")))
        group.members.push_back(static_cast<uint16_t>(Integer(word)));
    mission->groups.push_back(group);
}

struct ElementRow {
    const char* name;
    void (*read)(const MarkupNode* node, MarkupMission* mission);
};
// Gives each kind a function with the signature that ElementRow stores, as ReadObject itself takes
// one parameter more.
template <unsigned KIND> static void ReadObjectOf(const MarkupNode* node, MarkupMission* mission) {
    ReadObject(node, KIND, mission);
}
// Several elements share a kind and so its keys: LFP is read as STATIC, SND_MARKER and EFFECT as
// MARKER. Repeated <MAP_TYPE> elements add their flags together, while a repeated name replaces
// the one before.
static constexpr ElementRow ELEMENTS[] = {
    {"STATIC", ReadObjectOf<STATIC>},
    {"LFP", ReadObjectOf<STATIC>},
    {"AI", ReadObjectOf<AI>},
    {"MARKER", ReadObjectOf<MARKER>},
    {"SND_MARKER", ReadObjectOf<MARKER>},
    {"EFFECT", ReadObjectOf<MARKER>},
    {"VEHICLE", ReadObjectOf<VEHICLE>},
    {"DYNAMIC", ReadObjectOf<DYNAMIC>},
    {"AREA_TRIGGER", ReadObjectOf<AREA>},
    {"WAYPOINT_LIST", ReadRoute},
    {"GROUP", ReadGroup},
    {"TERRAIN", ReadTerrain},
    {"TERRAIN_TILES", ReadTiles},
    {"MAP_TYPE", [](const MarkupNode* n, MarkupMission* m) { m->header.map_flags |= markup_GameTypeFlag(TextOf(n)); }},
    {"MAP_ATTRIB",
     [](const MarkupNode* n, MarkupMission* m) {
         if (strcasestr(TextOf(n).c_str(), "SP_RESPAWN")) m->header.map_flags |= MAP_SP_RESPAWN;
     }},
    {"MISSION_NAME", [](const MarkupNode* n, MarkupMission* m) { Store(m->header.name, TextOf(n)); }},
    {"DESIGNER_NAME", [](const MarkupNode* n, MarkupMission* m) { Store(m->header.designer, TextOf(n)); }},
};

int markup_Read(std::span<const uint8_t> text, MarkupMission* mission) {
    *mission = {};
    mission->header.version = MISSION_VERSION;   // clients are sent the header as if it came from a ".bms"
    MarkupTree tree;
    // Past this point nothing fails: unknown elements are skipped, and unreadable values become 0
    // or are ignored.
    if (mnu_ParseMarkup(text, &tree) != 0 || !tree.root || !markup_SameName(tree.root->name, "KELP_PROJECT"))
        return MISSION_FAILED;
    for (const MarkupNode* node = tree.root->firstChild; node; node = node->next)
        for (const ElementRow& element : ELEMENTS)
            if (markup_SameName(node->name, element.name)) element.read(node, mission);
    return 0;
}

// --- ".npz"
//
//     0  tag          "0ZPN", or "1ZPN" for the long header
//     4  length of the text
//     8  map flags
//     12 long header only: mission name (255 bytes), designer (257)
//     12 or 524       the text, as a zlib stream

static constexpr uint32_t TAG_SHORT = 0x4E505A30, TAG_LONG = 0x4E505A31;
// The long header adds 255 + 257 = 512 bytes to the 12 of the short one.
static constexpr size_t SHORT_HEADER = 12, LONG_HEADER = 524;
// Limits the length that a file may state, because markup_Unpack allocates that much before it has
// unpacked a byte.
static constexpr uint32_t TEXT_MOST = 16u << 20;

static bool ReadPackedHeader(ByteReader* file, MissionHeader* header, uint32_t* length) {
    // Numbers have their low byte first, so the characters "0ZPN" read as 0x4E505A30, which is
    // TAG_SHORT.
    uint32_t tag = file->U32();
    *length = file->U32();
    header->map_flags = file->U32();
    if (tag == TAG_LONG) {
        Store(header->name, file->Text(255));
        Store(header->designer, file->Text(LONG_HEADER - SHORT_HEADER - 255));
    }
    // Tag and reader are checked once, after all fields are read, so the outputs count only if
    // this returns true. The reader then stands at the start of the zlib stream.
    return (tag == TAG_SHORT || tag == TAG_LONG) && !file->Failed();
}

Bytes markup_Unpack(std::span<const uint8_t> npz) {
    ByteReader file(npz);
    MissionHeader unused;
    uint32_t stated = 0;
    // An empty result stands for each kind of failure here: a wrong tag, a cut header, a stated
    // length over the limit, or a stream that does not unpack.
    if (!ReadPackedHeader(&file, &unused, &stated) || stated > TEXT_MOST) return {};
    std::span<const uint8_t> packed = file.Take(file.Left());
    Bytes text(stated);
    // uncompress takes the room in `length` and leaves the real size there. A text longer than
    // stated fails for lack of room; a shorter one is cut to size below.
    uLongf length = stated;
    if (uncompress(text.data(), &length, packed.data(), static_cast<uLong>(packed.size())) != Z_OK) return {};
    text.resize(length);
    return text;
}

// --- Reading headers for lists

static bool ReadWhole(std::string_view fileName, bool fromDisk, Bytes* data) {
    return fromDisk ? file_ReadDiskAll(fileName, data) : file_ReadAll(fileName, data);
}

// The text between an element's start and the next "<".
static std::string ElementText(std::string_view text, std::string_view tag) {
    // A plain search for the first match, so `tag` must include its brackets, and an element with
    // attributes is not found.
    size_t begin = text.find(tag);
    if (begin == text.npos) return {};
    text.remove_prefix(begin + tag.size());
    return std::string(text.substr(0, text.find('<')));
}

int missionxml_ReadHeader(std::string_view fileName, bool fromDisk, MissionHeader* header) {
    Bytes data;
    if (!ReadWhole(fileName, fromDisk, &data)) return MISSION_FAILED;
    if (file_HasExtension(fileName, ".npz")) {
        // The packed header has what a list needs, so the text stays packed.
        ByteReader file(data);
        uint32_t length;
        return ReadPackedHeader(&file, header, &length) ? 0 : MISSION_FAILED;
    }
    *header = {};
    std::string_view text(reinterpret_cast<const char*>(data.data()), data.size());
    std::vector<std::string> type = Words(ElementText(text, "<MAP_TYPE>"));
    // Takes one word of the first <MAP_TYPE>, where markup_Read would combine several elements.
    if (!type.empty()) header->map_flags = markup_GameTypeFlag(type[0]);
    Store(header->name, ElementText(text, "<MISSION_NAME>"));
    Store(header->designer, ElementText(text, "<DESIGNER_NAME>"));
    return 0;
}

// --- Mission start

// -1: its kind of item makes no objects.
static int PoolOf(const MarkupObject& object) {
    if (object.marker) return POOL_MARKERS;
    const ItemDef* item = itm_Get(itm_FindById(object.record.type));
    return item ? obj_PoolOfKind(item->kind) : POOL_MOVING;   // mission_CreateObject says that there is no such type
}

// A rejected object uses no slot: the next one takes it. False: its pool is full.
static bool Create(const MarkupObject& from) {
    int pool = PoolOf(from);
    // Counts as success, as the caller takes false for a full pool and reports a surplus.
    if (pool < 0) return true;
    // The slot just past the last used one. It becomes part of the pool when the count is raised
    // at the end, after the object has proved valid.
    DCB* object = dcb_GetObjectChecked(pool, dcb_GetCount(pool));
    if (!object) return false;
    MissionObjectRecord record = from.record;
    record.position = from.pose.position;
    if (!mission_CreateObject(object, record, /*texts=*/true)) {
        // mission_CreateObject may have filled some fields before it refused, and the next object
        // gets this same slot.
        dcb_Clear(object);
        return true;
    }
    // After the creation, so that the exact angles win over the whole degrees of the record. The
    // height may still be relative to the ground, until Settle has run.
    object->pose = from.pose;
    if (from.absolute) object->flags2 |= DCB2_ABSOLUTE;
    dcb_SetCount(pool, dcb_GetCount(pool) + 1);
    return true;
}

void missionxml_Reset() { pending = {}; }

// The mission's string table must be loaded before, since Create has the objects take their names
// from it.
int missionxml_Load(std::string_view fileName, bool fromDisk) {
    Bytes data;
    MarkupMission mission;
    if (!ReadWhole(fileName, fromDisk, &data)) return MISSION_FAILED;
    // Taken from the bytes as they are in the file, so it must come before a packed mission is
    // unpacked.
    mission_ComputeStamp(data);
    if (file_HasExtension(fileName, ".npz")) data = markup_Unpack(data);
    // The parse comes before all the resets below, so a damaged file returns here with the current
    // objects and routes not yet cleared.
    if (int result = markup_Read(data, &mission)) {
        log_Problem("%.*s: not a mark-up mission, or damaged", static_cast<int>(fileName.size()), fileName.data());
        return result;
    }
    missionxml_Reset();
    wac_InitGroups();
    mission_Reset();
    evt_Reset();
    mission_Header = mission.header;
    int surplus = 0;
    for (const MarkupObject& object : mission.objects) surplus += !Create(object);
    if (surplus)
        log_Problem("%.*s: %i objects too many for their pools", static_cast<int>(fileName.size()), fileName.data(),
                    surplus);
    // Counted before mission_SpawnAllAttachments, so that the header states the objects which the
    // mission itself lists.
    mission_Header.item_count = dcb_GetCount(POOL_MOVING);
    mission_Header.decoration_count = dcb_GetCount(POOL_STATIC);
    mission_Header.marker_count = dcb_GetCount(POOL_MARKERS);
    mission_Header.organic_count = dcb_GetCount(POOL_PEOPLE);
    // The points are SSNs until missionxml_PlaceObjects has run; no one may use them as indices
    // before that.
    std::copy(std::begin(mission.routes), std::end(mission.routes), mission_Routes);
    mission_SpawnAllAttachments();
    mission_ReportFaults(fileName);
    for (const ScriptGroup& group : mission.groups) wac_AddGroup(group.name, group.members);
    pending = {mission.sky, mission.tiles, true};
    return 0;
}

// Overwrites each SSN with the index of its marker. A second run would take the indices for SSNs,
// which missionxml_PlaceObjects prevents by clearing `pending`.
static void ResolveRoutes() {
    for (MissionRoute& route : mission_Routes)
        for (uint32_t i = 0; i < route.count; ++i) {
            static constexpr uint32_t NOWHERE = 0xFFF;
            const DCB* marker = obj_FindBySsn(POOL_MARKERS, static_cast<int>(route.points[i]));
            if (!marker)
                log_Problem("mission: route %i: no marker has the SSN %u", static_cast<int>(&route - mission_Routes),
                            route.points[i]);
            // A point without a marker stays in the route as NOWHERE, so the count and the places
            // of the other points do not shift.
            route.points[i] = marker ? static_cast<uint32_t>(dcb_GetIndex(POOL_MARKERS, marker)) : NOWHERE;
        }
}

static void Settle(DCB* object) {
    // A slot without an item has no object to place.
    if (!object->item) return;
    FixedVec& position = object->pose.position;
    // Without ABSOLUTE the file's height is above the ground: 2 over terrain at 30 ends at 32.
    // This adds to the position, so it may run once for each object.
    if (!(object->flags2 & DCB2_ABSOLUTE)) position.z += polytrn_GetGroundHeight(position.x, position.y);
    if (dcb_AsMarker(object)) return;
    // Moves the object so that the model's "Ground" point, not its origin, lies at the position:
    // with that point 1 below the origin, the object rises by 1. It needs the object's model, so
    // mission_LoadModels must have run. Absolute objects are shifted too.
    if (const GpmUserpoint* ground = modelgpm_FindUserpointByName(object->model, "Ground"))
        position = position - ground->position;
}

static void SetSky(const MarkupSky& sky) {
    auto set = [](EnvParam* param, const std::optional<int>& value) {
        // All three are set, so that the value holds at once and no change towards an older target
        // goes on.
        if (value) param->current = param->target = param->base = *value;
    };
    set(&envState.SkyHeight, sky.height);
    set(&envState.SkySpeed, sky.speed);
    if (sky.fog_type) envState.fogType = *sky.fog_type;
    if (sky.fog_color) {
        envState.SkyFog.base = envState.SkyFog.target = static_cast<uint32_t>(*sky.fog_color);
        env_FixKeyColour(KEY_SKY_FOG, envState.SkyFog.base);
        env_RampColour(&envState.SkyFog, 1);
    }
    // From 16 bits of fraction to the 24 that this call is given: 0x0C8000 becomes 0x0C800000.
    if (sky.time_of_day) env_SetTimeOfDay(*sky.time_of_day << 8);
    if (sky.day_length) env_SetDayLength(*sky.day_length);
}

// As the terrain takes them: "0lit", their number, 8 bytes unused, then 12 bytes for each.
static Bytes PackTiles(const std::vector<MarkupTile>& tiles) {
    ByteWriter block;
    block.Put("0lit", 4);
    block.U32(static_cast<uint32_t>(tiles.size()));
    // Fills the head up to 16 bytes, after 4 for the tag and 4 for the number.
    block.Zeros(8);
    for (const MarkupTile& tile : tiles) {
        block.I32(tile.x);
        block.I32(tile.y);
        block.U8(tile.type);
        block.U8(tile.orientation);
        // Two bytes of padding bring the entry to 12: 4 + 4 + 1 + 1 + 2.
        block.U16(0);
    }
    return block.Release();
}

void missionxml_PlaceObjects() {
    // Nothing to do for a mission of the other kind, or when this has run already since the load.
    if (!pending.loaded) return;
    ResolveRoutes();
    for (DCB& object : dcb_Moving()) Settle(&object);
    for (DCB& object : dcb_Static()) Settle(&object);
    for (DCB& object : dcb_People()) Settle(&object);
    for (DCB& object : dcb_Markers()) Settle(&object);
    SetSky(pending.sky);
    if (!pending.tiles.empty()) polytrn_SetTileData(PackTiles(pending.tiles));
    // Clears `loaded` as well, so that another call cannot raise the objects by the ground height
    // again.
    pending = {};
}

// --- As a ".bms"

MissionFile markup_ToMission(const MarkupMission& mission, Fixed (*groundHeight)(Fixed x, Fixed y)) {
    MissionFile out;
    // Header, objects and routes go over; sky, tiles and script groups stay behind.
    out.header = mission.header;
    for (const MarkupObject& object : mission.objects) {
        MissionObjectRecord record = object.record;
        record.position = object.pose.position;
        // The caller supplies the ground, so this works without the running terrain. The shift by
        // a model's "Ground" point is not made here.
        if (!object.absolute) record.position.z += groundHeight(record.position.x, record.position.y);
        // An object whose pool is -1 matches no case and is left out. One of unknown type goes to
        // the items, as PoolOf says.
        switch (PoolOf(object)) {
        case POOL_MOVING:
            out.items.push_back(record);
            break;
        case POOL_STATIC:
            out.decorations.push_back(record);
            break;
        case POOL_MARKERS:
            out.markers.push_back(record);
            break;
        case POOL_PEOPLE:
            out.organics.push_back(record);
            break;
        }
    }
    std::copy(std::begin(mission.routes), std::end(mission.routes), out.routes);
    for (MissionRoute& route : out.routes)
        for (uint32_t i = 0; i < route.count; ++i) {
            // Runs after all objects are sorted, since the index is the place in the finished
            // marker list. The first match counts, so for an area it is the first corner. An SSN
            // without a marker becomes the size of the list, one past its last index.
            auto marker = std::find_if(out.markers.begin(), out.markers.end(), [&](const MissionObjectRecord& r) {
                return static_cast<uint32_t>(r.ssn) == route.points[i];
            });
            route.points[i] = static_cast<uint32_t>(marker - out.markers.begin());
        }
    return out;
}
