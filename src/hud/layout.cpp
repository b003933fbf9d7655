// "hudpos.def": a keyword and its values on each line, in any letter case. Numbers may have a fraction, which is cut
// off. Between VEHICLE_HUD and VEHICLE_END stands the crew diagram of the items with the name that "sid" gives.
#include "hud/layout.h"
#include "core/bytes/scramble.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/ascii.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/ticks.h"
#include "hud/toolkit/textures.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cmath>
#include <map>
#include <variant>

HudLayout hud_Layout;

TextAlignment hud_ParseAlign(std::string_view word) {
    return name_Same(word, "right") ? ALIGN_RIGHT : name_Same(word, "center") ? ALIGN_CENTRED : ALIGN_LEFT;
}

namespace {

constexpr const char* LAYOUT_FILE = "hudpos.def";

struct VehicleHudBlock {
    bool open = false;
    std::string sid;
    VehicleHudInfo info;
} block;
std::map<int, VehicleHudInfo> vehicleInfos;   // by item index; ItemDef::hud points here

struct Argb {
    uint32_t* colour;
};
struct Rgb {
    uint32_t* colour;
    uint32_t alpha = 0;
};

// The values of one line, from left to right. Of its faults only the first is reported.
class Values {
public:
    Values(const AsciiLine& line, int number) : line_(line), number_(number) {}

    void Fault(const std::string& what) {
        if (!faulty_) log_Problem("%s, line %d: %s: %s", LAYOUT_FILE, number_, line_.token[0], what.c_str());
        faulty_ = true;
    }
    double Real() {
        const char* word = Word();
        char* end = nullptr;
        double value = std::strtod(word, &end);
        if (*end || !std::isfinite(value)) Fault(text_Format("\"%s\" is no number", word));
        return std::isfinite(value) ? std::clamp(value, -1e6, 1e6) : 0;
    }
    int Int() { return static_cast<int>(Real()); }
    bool Index(int* index, int first, int last) {
        *index = Int();
        if (*index < first || *index > last) Fault(text_Format("%d is not from %d to %d", *index, first, last));
        return *index >= first && *index <= last;
    }

    void Read(std::monostate) {}
    void Read(int* number) { *number = Int(); }
    void Read(std::string* name) { *name = Word(); }
    void Read(HudPoint* p) { *p = {Int(), Int()}; }
    void Read(HudBox* box) { *box = {Int(), Int(), Int(), Int()}; }
    void Read(ScreenRect* rect) { *rect = {Int(), Int(), Int(), Int()}; }
    void Read(TextAlignment* align) { *align = hud_ParseAlign(next_ < line_.count ? Word() : ""); }
    void Read(HudTextPlace* place) {
        *place = {Int(), Int(), Int()};
        Read(&place->align);
    }
    void Read(Argb to) { *to.colour = Colour(4); }
    void Read(Rgb to) { *to.colour = Colour(3) | to.alpha; }
    void Read(HudImage* picture) {   // what is loaded stays: a restart loads nothing
        picture->file = Word();
        if (!file_ExistsAny(hud_PictureFile(picture->file))) Fault("there is no picture " + picture->file);
    }
    void Read(HudPlacedPicture* placed) {
        Read(&placed->picture);
        Read(&placed->at);
    }

private:
    const char* Word() {
        if (next_ < line_.count) return line_.token[static_cast<size_t>(next_++)];
        Fault("a value is missing");
        return "";
    }
    uint32_t Colour(int parts) {   // a part above 255 spills into the next
        uint32_t colour = 0;
        for (int shift = 8 * (parts - 1); shift >= 0; shift -= 8) colour |= static_cast<uint32_t>(Int()) << shift;
        return colour;
    }

    const AsciiLine& line_;
    int number_, next_ = 1;
    bool faulty_ = false;
};

// --- Keys with a rule of their own

void ReadFade(Values& v) {
    hud_Layout.fade_most = static_cast<int>(v.Real() * 255 / 100);
    hud_Layout.fade_least = static_cast<int>(v.Real() * 255 / 100);
    hud_Layout.fade_ticks = static_cast<int>(v.Real() * TICKS_PER_SECOND);
}

void ReadMoreMark(Values& v) {
    HudPlacedPicture& more = hud_Layout.slot_more;
    v.Read(&more);
    more.at = {static_cast<int8_t>(more.at.x), static_cast<int8_t>(more.at.y)};
}

void ReadSlot(Values& v) {
    if (int n; v.Index(&n, 1, WEAPON_SLOT_PLACES)) v.Read(&hud_Layout.slots[n - 1]);
}

void ReadStance(Values& v) {
    int n;
    if (!v.Index(&n, 0, STANCE_PICTURES - 1)) return;
    v.Read(&hud_Layout.stances[n].at);
    v.Read(&hud_Layout.stances[n].picture);
}

void ReadPoints(Values& v, std::span<HudPoint> points) {
    int count = std::clamp(v.Int(), 0, static_cast<int>(points.size()));
    for (HudPoint& point : points.first(static_cast<size_t>(count))) v.Read(&point);
}

void ApplyBlock(ItemDef* item, int index) {
    if (!item->hud) item->hud = &(vehicleInfos[index] = {});
    VehicleHudInfo& info = *item->hud;
    info.icon.file = block.info.icon.file;
    info.diagram.file = block.info.diagram.file;
    info.screen.file = block.info.screen.file;
    info.driver = block.info.driver;
    std::ranges::copy(block.info.guns, info.guns);
    std::ranges::copy(block.info.seats, info.seats);
}

void EndBlock(Values&) {
    if (!block.open) return;
    for (int index = 1; ItemDef* item = itm_Get(index); ++index)
        if (name_Same(item->name, block.sid)) ApplyBlock(item, index);
    block = {};
}

// --- The keys

using Target = std::variant<std::monostate, int*, std::string*, HudPoint*, HudBox*, ScreenRect*, TextAlignment*,
                            HudTextPlace*, HudImage*, HudPlacedPicture*, Argb, Rgb>;
struct Key {
    const char* word;
    Target targets[3];
    void (*read)(Values&) = nullptr;
};

constexpr HudLayout& L = hud_Layout;
constexpr Key KEYS[] = {
    {"VEHICLE_HUD", {}, [](Values&) { block = {.open = true}; }},
    {"VEHICLE_END", {}, EndBlock},
    {"sid", {&block.sid}},
    {"icon", {&block.info.icon}},
    {"interface", {&block.info.diagram}},
    {"statictexture", {&block.info.screen}},
    {"driver", {&block.info.driver}},
    {"emplace", {}, [](Values& v) { ReadPoints(v, block.info.guns); }},
    {"seats", {}, [](Values& v) { ReadPoints(v, block.info.seats); }},

    {"AMMOCOUNTPOS", {&L.ammo_count}},
    {"HUDWEAPONNAME", {&L.weapon_name}},
    {"HUDCLIP", {&L.clip}},
    {"HUDWPNICON", {&L.weapon_icon}},
    {"HUDGeartext", {&L.gear_text}},
    {"cargopos", {&L.cargo}},
    {"HUDSTANCEPOS", {&L.stance}},
    {"HUDVEHSTANCEPOS", {&L.crew_diagram}},
    {"HUDSTANCE", {}, ReadStance},
    {"STATICFRAME", {&L.static_frame}},
    {"ParachuteIcon", {&L.parachute}},
    {"ArmorIcon", {&L.armor}},
    {"HUDHEALTH", {&L.health}},
    {"HUDHEAT", {&L.heat}},
    {"HUDPOWERBAR", {&L.power_bar}},
    {"HUDLS_SYSTEM", {&L.slots_shown}},
    {"HUDLS_SLOT", {}, ReadSlot},
    {"HUDLS_KEYOFST", {&L.slot_key}},
    {"HUDLS_BRACKET", {&L.slot_bracket}},
    {"HUDLS_MOREAV", {}, ReadMoreMark},
    {"alphafade", {}, ReadFade},

    {"HUDSPINMAPX1", {&L.corner_map.left}},
    {"HUDSPINMAPX2", {&L.corner_map.right}},
    {"HUDSPINMAPY1", {&L.corner_map.top}},
    {"HUDSPINMAPY2", {&L.corner_map.bottom}},
    {"SPINMAPWPDISTOFF", {&L.hide_map_distance}},
    {"mapcoords", {&L.map_reference.x, &L.map_reference.y, &L.map_reference.hide}},
    {"HUDWPDINFO", {&L.waypoint}},
    {"HUDSCOPERANGEXY", {&L.scope_range}},
    {"HUDSCOPEZEROXY", {&L.scope_zero}},
    {"HUDSCOPEMAGXY", {&L.scope_magnification}},
    {"ShowImpactDistPos", {&L.impact_distance}},
    {"HUDAGLTLRX", {&L.height_left, &L.height_right}},
    {"HUDAGLYLEN", {&L.height_top, &L.height_length}},
    {"HUDAGLRADIUS", {&L.height_pointer}},

    {"HUDCHATTEXT", {&L.chat}},
    {"HUDSYSTEXT", {&L.system_log}},
    {"HUDORDERS", {&L.orders}},
    {"SPECMODE_LABEL", {&L.spectator_label}},
    {"HUDTIMECLOCK", {&L.clock}},
    {"PAUSEDPOS", {&L.paused}},
    {"HUDTEAMXY", {&L.team}},
    {"HUDPLAYERCOUNT", {&L.player_count}},
    {"HUDFLAGCARRIER", {&L.flag_carrier}},
    {"GAMEINFO", {&L.game_info}},
    {"ZONEINFO", {&L.zone_info.x, &L.zone_info.y, &L.zone_info.align}},
    {"CONNECTSTATUS", {&L.connect_status.x, &L.connect_status.y, &L.connect_status.align}},
    {"BREATHTIME", {&L.breath.x, &L.breath.y, &L.breath.align}},
    {"STARTTIMER", {&L.start_timer}},
    {"MRCLIPPYNORMAL", {&L.tips}},
    {"MRCLIPPYALTERNATE", {&L.tips_over_map}},
    {"LFP_FLAGS", {&L.takeover_panels}},
    {"LFP_TAKEOVERDLG", {&L.takeover_dialog}},
    {"NETWORKINDICATOR", {&L.network_icons[0], &L.network_icons[1], &L.network_icons[2]}},
    {"fonthud1_lo", {&L.font_low}},
    {"fonthud1_hi", {&L.font_high}},

    {"hud_textcolor", {Rgb{&L.text_colour, 0xFF000000}}},
    {"weapon_textcolor", {Rgb{&L.weapon_text_colour}}},
    {"stanceicon_color", {Argb{&L.icon_colour}}},
    {"AGLCOLOR", {Argb{&L.height_colour}}},
    {"HUDHEALTHBORDER", {Argb{&L.health_border}}},
    {"HUDHEATBORDER", {Argb{&L.heat_border}}},
    {"stancecolor_bad", {Argb{&L.health_colours[0]}}},
    {"stancecolor_middle", {Argb{&L.health_colours[1]}}},
    {"stancecolor_good", {Argb{&L.health_colours[2]}}},
    {"tagcolor_bad", {Rgb{&L.tag_health_colours[0]}}},
    {"tagcolor_middle", {Rgb{&L.tag_health_colours[1]}}},
    {"tagcolor_good", {Rgb{&L.tag_health_colours[2]}}},
    {"tagcolor_blueteam", {Rgb{&L.tag_team_1}}},
    {"tagcolor_redteam", {Rgb{&L.tag_team_2}}},
};

// Files may have these, but no element reads them.
constexpr const char* UNUSED_KEYS[] = {
    "HUDTARGETCAM", "HUDCHLINE",       "HUDTMODEX",       "HUDTMODEY", "HUDLMODEX", "HUDLMODEY",    "destaglcolor",
    "HUDROCLEN",    "HUDVECTOR",       "HUDLANDWIDTH",    "HUDLANDX",  "HUDLANDY",  "HUDFARPINFOX", "HUDFARPINFOY",
    "EXPPOINTS",    "1STPTARGETNAMEX", "1STPTARGETNAMEY", "HUDCTR",    "HUDHDTY1",  "HUDHDTY2",     "HUDHDTFOV",
    "HUDWPC",       "HUDTI",           "HUDTITY",         "HUDTIBY",   "HUDGSXPOS", "HUDGSYPOS",    "roomtktxtpos",
    "roomtkpos",    "AHZFRONT",        "AHZBACK",
};

// After "HUDDECLUT_", by HudGroup.
constexpr const char* GROUP_NAMES[HUD_GROUPS] = {
    "MSNTITLE",    "FARPINFO",  "BREATHTIME", "WAYPOINT", "ALTGRP", "SPEED",  "CKPTCOND", "DMGBAR",
    "WPNGRP",      "EXPPOINTS", "QZSTAT",     "CFGDISP",  "LOLLIS", "XHAIRS", "VELVECT",  "FARPIND",
    "TARGDMGDISP", "SPINMAP",   "TRGTCNT",    "TEAMID",   "PWRBAR", "CLOCK",  "HUDLS",    "CHAT",
};

bool ReadDeclutterKey(std::string_view word, Values& v) {
    for (int group = 0; group < HUD_GROUPS; ++group) {
        if (!name_Same(word, std::string("HUDDECLUT_") + GROUP_NAMES[group])) continue;
        int mask = 0;
        for (int level = 0; level <= DECLUTTER_ALL; ++level) mask |= (v.Int() != 0) << level;
        hud_Layout.declutter[group] = static_cast<uint8_t>(mask);
        return true;
    }
    return false;
}

}   // namespace

int hud_ParseLayoutLine(const AsciiLine* line, int lineNumber) {
    if (!line) return 0;
    Values values(*line, lineNumber);
    auto isWord = [line](const char* word) { return name_Same(word, line->token[0]); };
    if (auto key = std::ranges::find_if(KEYS, isWord, &Key::word); key != std::end(KEYS)) {
        for (const Target& target : key->targets) std::visit([&](auto to) { values.Read(to); }, target);
        if (key->read) key->read(values);
    } else if (!ReadDeclutterKey(line->token[0], values) && std::ranges::none_of(UNUSED_KEYS, isWord)) {
        values.Fault("unknown keyword");
    }
    return 0;
}

int hud_ParseHudFxLine(const AsciiLine* line, int) {
    for (int slot = 0; line && slot <= POWER_MODELS; ++slot)
        if (name_Same(line->token[0], slot == 0 ? "3DIHud" : text_Format("3DIPower%d", slot)))
            hud_Layout.model_names[slot] = line->token[1];
    return 0;
}

void hud_ReadLayoutFiles() {
    ParseASCIIFile("hudfx.def", hud_ParseHudFxLine, KEY_DEFINITIONS);
    block = {};
    ParseASCIIFile(LAYOUT_FILE, hud_ParseLayoutLine, KEY_DEFINITIONS);
}
