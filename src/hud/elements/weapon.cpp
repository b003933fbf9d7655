// What the player holds and how they stand: counts, names and the icons that flare after a change and fade again.
#include "combat/player/player.h"
#include "core/text/format.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/text/colours.h"
#include "game/text/gametext.h"
#include "hud/elements/elements.h"
#include "hud/subject.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <utility>

static const HudSubjectState& s = hud_Subject;
static const HudLayout& layout = hud_Layout;

// --- Fades

struct ClipLook {
    int round_type = 0, ammo_class = 0, reserve = 0;
    bool operator==(const ClipLook&) const = default;
};

static struct {
    ClipLook clip;
    int clip_tick = 0;
    int stance = 0, stance_before = 0, stance_tick = 0;
    const WeaponDef* weapon = nullptr;
    const DCB* vehicle = nullptr;
    int icon_tick = 0;   // of the weapon's or the vehicle's
} fades;

void hud_ResetFades() { fades = {}; }

// What is added to an icon's resting alpha: 255 just after the change, 0 at its very tick and after the fade time.
static int Flare(int ticksSinceChange) {
    if (layout.fade_ticks <= 0) return 0;
    int64_t part = int64_t{std::min(ticksSinceChange, layout.fade_ticks)} * FIXED_ONE / layout.fade_ticks;
    return 255 - static_cast<int>((part - 1) >> 8 & 0xFF);
}

static uint32_t RestingColour() { return layout.icon_colour | static_cast<uint32_t>(layout.fade_least) << 24; }

// --- Rounds

void hud_DrawAmmoAndWeaponName() {
    if (!s.weapon) return;
    if (!layout.ammo_count.hide && s.reserve != NO_COUNT) {
        bool oneNumber = s.loaded == NO_COUNT || s.weapon->clipsize <= 1;
        hud_DrawAligned(layout.ammo_count,
                        oneNumber ? std::to_string(s.reserve) : text_Format("%d/%d", s.loaded, s.reserve), hud_Font,
                        layout.weapon_text_colour);
    }
    HudTextPlace name = layout.weapon_name;
    if (scr_Main.width <= 640) name.x += name.align == ALIGN_LEFT ? -4 : name.align == ALIGN_RIGHT ? 4 : 0;
    if (!name.hide)
        hud_DrawAligned(name, text_GetGameString("WepDes", s.weapon->name), hud_Font, layout.weapon_text_colour);
}

void hud_DrawClipIcons() {
    constexpr int MOST_ICONS = 40;
    bool placed = layout.clip.x || layout.clip.y;
    if (!placed || !layout.fade_ticks || !s.weapon || s.reserve == NO_COUNT || s.loaded == NO_COUNT) return;
    const WeaponDef& w = *s.weapon;
    if (ClipLook now{w.round_type, w.ammoclass, s.reserve}; now != fades.clip) {
        fades.clip = now;
        fades.clip_tick = game_TickCount;
    }
    hud_DrawSpriteAt(layout.clip + HudPoint{w.clip_values[0], w.clip_values[1]}, w.clip_image, RestingColour());

    auto [x, y, stepX, stepY, roundsPerIcon] = w.round_values;
    int count = w.clipsize == 1 ? s.reserve : s.loaded;
    if (roundsPerIcon > 1) count = (count + 1) / roundsPerIcon;
    int alpha = std::min(layout.fade_most, layout.fade_least + Flare(game_TickCount - fades.clip_tick));
    hud_DrawSpriteRow(layout.clip + HudPoint{x, y}, {stepX, stepY}, std::min(count, MOST_ICONS), w.round_image,
                      hud_WithAlpha(layout.icon_colour, alpha));
}

// --- The weapon's icon, or the vehicle's

template <typename T>
static void DrawChangingIcon(const HudImage& icon, HudPoint place, const T* now, const T** before) {
    if (now != *before) fades.icon_tick = game_TickCount;
    *before = now;
    int resting = (layout.fade_most + layout.fade_least) / 2;
    int alpha = std::min(layout.fade_most, resting + Flare(std::max(game_TickCount - fades.icon_tick, 1)));
    hud_DrawSpriteAt(place, icon, hud_WithAlpha(layout.icon_colour, alpha));
}

void hud_DrawWeaponIcon() {
    if (s.weapon) DrawChangingIcon(s.weapon->hudicon, layout.weapon_icon, s.weapon, &fades.weapon);
}

void hud_DrawGear(bool aboveWeapon) {
    HudPoint raised = {0, aboveWeapon ? -42 : 0};
    const ItemDef* item = s.vehicle->item;
    if (item && item->hud)
        DrawChangingIcon<DCB>(item->hud->icon, layout.weapon_icon + raised, s.vehicle, &fades.vehicle);
    const char* text = s.gear == GEAR_LOW      ? hud_Text("STROVER_LOWGEAR", "!Low")
                       : s.gear == GEAR_MEDIUM ? hud_Text("STROVER_MEDGEAR", "!Med")
                                               : hud_Text("STROVER_HIGEAR", "!High");
    hud_DrawText(layout.gear_text + HudPoint{0, -50} + raised, text, text_Fonts.bold, game_TextColour());
}

// --- Grenades and tools

struct CategoryStock {
    const WeaponDef* first = nullptr;
    int count = 0;
};

static CategoryStock StockOf(int category) {
    CategoryStock stock;
    for (int rank = 0; player_State.slots && rank < RANKS; ++rank) {
        const WeaponDef* weapon = player_State.slots[wpn_SlotNumber(category, rank)].weapon;
        if (!weapon || ++stock.count > 1) continue;
        stock.first = weapon;
        rank += std::max(weapon->loadout_subclasses, 0);   // those come with it
    }
    if (!stock.first && (game_Flags & GAME_SINGLE_CARRIER)) stock.first = s.weapon;
    return stock;
}

void hud_DrawWeaponSlots() {
    if (!layout.slots_shown || hud_IsSpectating()) return;
    const HudPoint* place = layout.slots;
    for (int category : {6, 7, 8, 9, 10, 0}) {   // as their keys lie, with 10 on the 0
        CategoryStock stock = StockOf(category);
        if (!stock.first || (!place->x && !place->y)) continue;
        hud_DrawSpriteAt(*place, layout.slot_bracket, RestingColour());
        if (stock.count > 1) hud_DrawSpriteAt(*place + layout.slot_more.at, layout.slot_more.picture, RestingColour());
        hud_DrawSpriteAt(*place, stock.first->loadout_select, RestingColour());
        hud_DrawText(*place + layout.slot_key, inp_FormatBinding(ACTION_WEAPONS + category), text_Fonts.plain,
                     game_TextColour());
        ++place;
    }
}

// --- The body

// All are scaled alike: so that the standing one just fills a square.
static void DrawStancePicture(int number, uint32_t colour) {
    constexpr int SQUARE = 128;
    const HudImage& first = layout.stances[0].picture;
    Fixed scale = SQUARE * FIXED_ONE / std::max(first.width, first.height);
    const HudPlacedPicture& icon = layout.stances[number];
    int width = math_Mul(icon.picture.width, scale), height = math_Mul(icon.picture.height, scale);
    if (width > SQUARE || height > SQUARE) return;
    HudPoint inset = {(SQUARE - width) / 2, (SQUARE - height) / 2};
    hud_DrawSpriteAt(layout.stance + icon.at + inset, width, height, icon.picture, colour);
}

void hud_DrawStance() {
    auto isMissing = [](const HudPlacedPicture& icon) { return !icon.picture.material; };
    if (!layout.fade_ticks || std::any_of(layout.stances, layout.stances + STANCE_BADGE_TEAM_1, isMissing)) return;
    if (s.stance != fades.stance) {
        fades.stance_before = std::exchange(fades.stance, s.stance);
        fades.stance_tick = game_TickCount;
    }
    int flare = Flare(game_TickCount - fades.stance_tick);
    bool competing = game_Role.network_game && game_IsTeamGame() && !(game_Start.game_type & GAMETYPE_BIT_COOP);
    if (competing && (s.team == 1 || s.team == 2)) DrawStancePicture(STANCE_BADGE_TEAM_1 + s.team - 1, PICTURE_WHITE);
    DrawStancePicture(s.stance, hud_WithAlpha(layout.icon_colour, layout.fade_least + flare));
    if (flare > 0) DrawStancePicture(fades.stance_before, hud_WithAlpha(layout.icon_colour, flare / 4));
}

void hud_DrawCargoIcon() {
    const ItemDef* item = s.person->carried ? s.person->carried->item : nullptr;
    if (!item) return;
    const HudImage& icon = gametype_IsFlagItem(item->id)           ? hud_Textures.flag
                           : item->hud && item->hud->icon.material ? item->hud->icon
                                                                   : hud_Textures.document;
    hud_DrawSpriteAt(layout.cargo, icon, game_TextColour());
}

void hud_DrawStatusIcons() {
    if (s.person->flags2 & DCB2_PARACHUTE) hud_DrawSpriteAt(layout.parachute.at, layout.parachute.picture, COLOUR_GREY);
    if (s.person->flags2 & DCB2_ARMOR) hud_DrawSpriteAt(layout.armor.at, layout.armor.picture, COLOUR_GREY);
}
