/*
 * Lets a player put together weapons, ammunition and grenades on a page, shows their weight, and
 * turns the choice into a packed text and back. Filling the page reads the items, fills the weapon
 * lists, then applies the packed text, which in turn fills the ammunition and grenade lists. The
 * handlers write the player's choices into one shared record, while the chosen weapon itself is
 * read from its list each time. That record serves one page at a time, and the lists' values are
 * indices into its items, so the page must be filled before anything is asked of it.
 */
#include "menu/screens/player/loadout.h"
#include "combat/weapons/defs/carryitems.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/text/gametext.h"
#include "menu/widgets/lists/combo.h"
#include "menu/widgets/text/static.h"

// Item 0 is the empty choice, and real items begin at 1. A number of clips may also be 0, so "not
// chosen" needs a value of its own.
static constexpr int NOT_CHOSEN = -1, NONE = 0;
static constexpr float NORMAL_WEIGHT = 33.3f, HEAVY_WEIGHT = 66.6f;

struct WeaponWindows {
    int weapon_class;
    const char *weapon, *ammo[2], *type, *icon;
};
static constexpr WeaponWindows HANDS[] = {
    {WC_PRIMARY, "PRIMARY", {"PRIMARY_AMMO1", "PRIMARY_AMMO2"}, "PRIMARY_AMMO1_TYPE", "PRIMARY_ICON"},
    {WC_SECONDARY, "SECONDARY", {"SECONDARY_AMMO1", "SECONDARY_AMMO2"}, "SECONDARY_AMMO1_TYPE", "SECONDARY_ICON"},
    {WC_ACCESSORY, "ACCESSORY", {"ACCESSORY_AMMO1", "ACCESSORY_AMMO2"}, "", "ACCESSORY_ICON"},
};
static constexpr int HAND_COUNT = static_cast<int>(std::size(HANDS));
static constexpr const char* GRENADES[] = {"GRENADE_AMMO1", "GRENADE_AMMO2", "GRENADE_AMMO3"};
static constexpr int GRENADE_COUNT = static_cast<int>(std::size(GRENADES));

static struct {
    ScreenWindows page{""};
    LoadoutCarrier carrier;
    std::vector<CarryItem> items;
    // Runs parallel to the items: the first number is for the weapon's own ammunition, the second
    // for its other kind. Because it is kept by weapon, changing to another one and back brings
    // the earlier number up again.
    std::vector<std::array<int, 2>> clips;   // of each item
    int grenades[GRENADE_COUNT] = {};        // the items of the three lists
    // For each hand the place in its list of ammunition types.
    int types[HAND_COUNT] = {};
} edit;

// Neither this nor Clips checks the index. Item 0 is asked for as well, when a hand is empty, so
// the items must not be empty.
static const WeaponDef& Weapon(int item) { return edit.items[static_cast<size_t>(item)].weapon; }
static std::array<int, 2>& Clips(int item) { return edit.clips[static_cast<size_t>(item)]; }
static bool IsItem(int item) { return item > NONE && item < std::ssize(edit.items); }

// Begins behind the empty item. An unknown name gives NONE, which the reader of a loadout skips.
static int FindItem(std::string_view name) {
    for (int item = 1; item < std::ssize(edit.items); ++item)
        if (name_Same(Weapon(item).name, name)) return item;
    return NONE;
}

static bool IsOffered(int item) {
    const WeaponDef& weapon = Weapon(item);
    constexpr uint32_t RED = 1, BLUE = 2;
    int c = edit.carrier.character_class;
    bool hasClass = c >= FIRST_CLASS && c <= LAST_CLASS;
    // A filter of 0 admits both sides; otherwise the bit of the carrier's side must be set.
    bool forSide = !weapon.teamfilter || weapon.teamfilter & (edit.carrier.side ? RED : BLUE);
    // Bit 0 stands for FIRST_CLASS. A carrier whose class is out of range is not held to this
    // filter.
    bool forClass = !weapon.charfilter || !hasClass || weapon.charfilter >> (c - FIRST_CLASS) & 1;
    return weapon.loadout_selectable && forSide && forClass;
}
// A carrier without such a function is allowed everything.
static bool IsAllowed(int item) { return !edit.carrier.allows || edit.carrier.allows(item); }

// NONE too if the page lacks the list or its value is no item.
static int SelectedItem(const WeaponWindows& hand) {
    const _ListWnd* list = edit.page.FindList(hand.weapon);
    return list && IsItem(list->GetSelectedValue()) ? list->GetSelectedValue() : NONE;
}

// ---- Weight ----

// Without a choice, and with one that the weapon no longer has, a player carries all that they can.
static int ClipsOrAll(int chosen, int most) { return chosen < 1 || chosen > most ? most : chosen; }

float playerinfo_ComputeWeight() {
    // Summed in fixed point and converted once, at the end.
    Fixed weight = 0;
    for (const WeaponWindows& hand : HANDS) {
        int item = SelectedItem(hand);
        if (item == NONE) continue;
        const WeaponDef& weapon = Weapon(item);
        weight += weapon.weaponweight + weapon.clipweight * ClipsOrAll(Clips(item)[0], weapon.maxclips);
        const CarryItem* second = wpn_FindSecondAmmo(edit.items, item);
        // The second kind counts only where the page has a list for it.
        if (second && second->weapon.clipsize > 0 && edit.page.FindList(hand.ammo[1]))
            weight += second->weapon.clipweight * ClipsOrAll(Clips(item)[1], second->weapon.maxclips);
    }
    for (int i = 0; i < GRENADE_COUNT; ++i) {
        int item = edit.grenades[i];
        // A hidden list belongs to no grenade that could be carried now.
        if (item == NONE || !edit.page.IsVisible(GRENADES[i])) continue;
        int chosen = Clips(item)[0];   // none at all is a choice here
        weight += Weapon(item).clipweight * (chosen == NOT_CHOSEN ? Weapon(item).maxclips : chosen);
    }
    return static_cast<float>(weight) / FIXED_ONE;
}

static void ShowIcon(const WeaponWindows& hand) {
    _Window* icon = edit.page.Find(hand.icon);
    if (!icon) return;
    // With an empty hand this is the icon of item 0; if an item names no file, the window is
    // hidden.
    const std::string& file = Weapon(SelectedItem(hand)).loadout_menu_icon;
    icon->Show(!file.empty());
    if (!file.empty()) icon->SetStateImages(file, 1 << STATE_DEFAULT | 1 << STATE_MOUSEOVER);
}

static void playerinfo_ShowWeight() {
    for (const WeaponWindows& hand : HANDS) ShowIcon(hand);
    auto* label = edit.page.Find<_StaticWnd>("STATIC_TOTAL_WEIGHT");
    if (!label) return;
    float weight = playerinfo_ComputeWeight();
    // A weight on a limit belongs to the heavier level: 33.2 is light, 33.3 and 50 are normal,
    // 66.6 is heavy.
    const char* level = weight < NORMAL_WEIGHT  ? "LIGHT_ENCUMBRANCE"
                        : weight < HEAVY_WEIGHT ? "NORMAL_ENCUMBRANCE"
                                                : "HEAVY_ENCUMBRANCE";
    auto text = [label](const char* key) { return label->LookUpText(key); };
    label->SetText(text_Format("%s %.1f %s (%s)", text("TOTAL_WEIGHT").c_str(), double{weight}, text("LBS").c_str(),
                               text(level).c_str()));
}

// ---- Ammunition ----

static std::string RoundsText(const CarryItem& ammo, int clips) {
    // Three clips of 30 rounds begin with "90 - ".
    return text_Format("%d - %s", clips * ammo.weapon.clipsize, ammo.round_text.c_str());
}

// The list's values are the weapon; its places count the clips.
static void FillClips(const char* window, int item, const CarryItem* ammo, int chosen) {
    _ListWnd* list = edit.page.FindList(window);
    bool hasClips = ammo && ammo->weapon.clipsize > 0 && ammo->weapon.maxclips > 0;
    // Without clips the window is hidden, and its list is emptied below so that no old rounds
    // remain in it.
    edit.page.Show(window, hasClips);
    if (!list) return;
    list->DeleteItem(LIST_ALL);
    if (!hasClips) return;
    // Each line carries the weapon as its value, even for the second kind of ammunition, so that
    // OnClips knows whose number to change.
    for (int clips = 1; clips <= ammo->weapon.maxclips; ++clips) list->InsertItemValue(RoundsText(*ammo, clips), item);
    // The first line is one clip, so 3 clips are at place 2.
    list->SelectItem(ClipsOrAll(chosen, ammo->weapon.maxclips) - 1);
}

static void FillHand(int index) {
    const WeaponWindows& hand = HANDS[index];
    int item = SelectedItem(hand);
    // For an empty hand this refers to item 0, but no ammunition is then passed on and both clip
    // lists are hidden.
    const CarryItem& own = edit.items[static_cast<size_t>(item)];
    FillClips(hand.ammo[0], item, item ? &own : nullptr, Clips(item)[0]);
    FillClips(hand.ammo[1], item, item ? wpn_FindSecondAmmo(edit.items, item) : nullptr, Clips(item)[1]);
    _ListWnd* types = edit.page.FindList(hand.type);
    if (!types) return;
    bool hasTypes = !(own.weapon.flags2 & WF2_NO_AMMO_TYPES);
    // The old choice belonged to another weapon and would otherwise be packed with this one.
    if (!hasTypes) edit.types[index] = 0;
    edit.page.Show(hand.type, item && own.weapon.clipsize > 0);
    edit.page.Enable(hand.type, hasTypes);
    types->SelectItem(std::max(edit.types[index], 0));
}

// A list for each kind, up to three. What the mission has not can only be left behind.
static void FillGrenades() {
    int next = 0;
    // In the order of the items; once the three lists are taken, further kinds are not shown.
    for (int item = 1; item < std::ssize(edit.items) && next < GRENADE_COUNT; ++item) {
        if (Weapon(item).weapon_class != WC_GRENADE || !IsOffered(item)) continue;
        edit.grenades[next] = item;
        edit.page.Show(GRENADES[next]);
        _ListWnd* list = edit.page.FindList(GRENADES[next++]);
        if (!list) continue;
        list->DeleteItem(LIST_ALL);
        // Set to 0 outright, because "not chosen" would count as all of them in the weight.
        if (!IsAllowed(item)) Clips(item)[0] = 0;
        int most = IsAllowed(item) ? Weapon(item).maxclips : 0, chosen = Clips(item)[0];
        for (int clips = 0; clips <= most; ++clips)
            list->InsertItemValue(RoundsText(edit.items[static_cast<size_t>(item)], clips), item);
        // Unlike with weapons, 0 is a valid choice and also the first line, so number and place
        // are the same. Only a missing or too large number becomes the most.
        list->SelectItem(chosen < 0 || chosen > most ? most : chosen);
    }
    // Lists left over from an earlier filling must lose their item, or it would be packed again.
    for (; next < GRENADE_COUNT; ++next) {
        edit.grenades[next] = NONE;
        edit.page.Hide(GRENADES[next]);
    }
}

// ---- The player's choices ----

static void OnWeapon(MenuEvent event, const WindowEvent&, int hand) {
    if (event != EVENT_ITEM_SELECTED) return;
    // The new weapon has other ammunition, so its lists are filled before the weight is computed
    // from them.
    FillHand(hand);
    playerinfo_ShowWeight();
}

static void OnClips(MenuEvent event, const WindowEvent& data, int which) {
    const auto& chosen = data.As<ListItemEvent>();
    if (event != EVENT_ITEM_SELECTED || !IsItem(chosen.value)) return;
    // Weapons' lists begin with one clip: place 0 is 1 clip.
    Clips(chosen.value)[static_cast<size_t>(which)] = chosen.index + 1;
    playerinfo_ShowWeight();
}

static void OnType(MenuEvent event, const WindowEvent& data, int hand) {
    if (event == EVENT_ITEM_SELECTED) edit.types[hand] = data.As<ListItemEvent>().index;
}

static void OnGrenades(MenuEvent event, const WindowEvent& data, int) {
    const auto& chosen = data.As<ListItemEvent>();
    if (event != EVENT_ITEM_SELECTED || !IsItem(chosen.value)) return;
    // Grenades' lists begin with none, so the place is the number itself.
    Clips(chosen.value)[0] = chosen.index;
    playerinfo_ShowWeight();
}

void loadout_SetUpPage(const ScreenWindows& page) {
    for (int hand = 0; hand < HAND_COUNT; ++hand) {
        page.On(HANDS[hand].weapon, HEAR_ITEMS, OnWeapon, hand);
        // The number tells the handler which kind of ammunition it is; the weapon comes with the
        // item's value.
        for (int which : {0, 1}) page.On(HANDS[hand].ammo[which], HEAR_ITEMS, OnClips, which);
        if (*HANDS[hand].type) page.On(HANDS[hand].type, HEAR_ITEMS, OnType, hand);
    }
    for (const char* window : GRENADES) page.On(window, HEAR_ITEMS, OnGrenades);
}

// ---- Loadout texts ----

static void playerinfo_ParseLoadoutString(const std::string& packed) {
    // Needs the items to have been read already, as it gives each of them an entry. Whatever the
    // text does not mention stays "not chosen".
    edit.clips.assign(edit.items.size(), {NOT_CHOSEN, NOT_CHOSEN});
    std::ranges::fill(edit.types, 0);
    for (const LoadoutItem& carried : loadout_Unpack(packed)) {
        int item = FindItem(carried.name);
        if (item == NONE) continue;
        Clips(item)[0] = carried.amount[0];
        // A weapon without a second kind keeps "not chosen", whatever the text says.
        if (wpn_FindSecondAmmo(edit.items, item)) Clips(item)[1] = carried.amount[1];
        for (int hand = 0; hand < HAND_COUNT; ++hand) {
            bool isOffered = IsOffered(item) && IsAllowed(item);
            // A weapon that this carrier may not have is not selected, but its number of clips is
            // kept. Grenades match no hand and leave only their number here, for FillGrenades.
            if (HANDS[hand].weapon_class != Weapon(item).weapon_class || !isOffered) continue;
            if (_ListWnd* list = edit.page.FindList(HANDS[hand].weapon)) list->SelectItemByValue(item);
            edit.types[hand] = std::max(carried.type, 0);
        }
    }
    // After all selections are made, since these functions read them.
    for (int hand = 0; hand < HAND_COUNT; ++hand) FillHand(hand);
    FillGrenades();
}

void playerinfo_FillWeaponLists(const ScreenWindows& page, const LoadoutCarrier& carrier, const std::string& packed) {
    // Page, carrier and items come first, because every helper below works on them.
    edit.page = page;
    edit.carrier = carrier;
    edit.items = wpn_ReadCarryItems();
    for (const WeaponWindows& hand : HANDS) {
        _ListWnd* list = edit.page.FindList(hand.weapon);
        if (!list) continue;
        list->DeleteItem(LIST_ALL);
        for (int item = 1; item < std::ssize(edit.items); ++item) {
            const WeaponDef& weapon = Weapon(item);
            if (weapon.weapon_class != hand.weapon_class || !IsOffered(item) || !IsAllowed(item)) continue;
            list->InsertItemValue(weapon.loadout_text.empty() ? weapon.name : weapon.loadout_text, item);
        }
        // Sorted before the empty choice is put in, so that this one stays at the top, where it is
        // then selected.
        list->Sort(LIST_SORT_TEXT, /*ascending=*/true);
        list->InsertItemValue(text_GetGameStringOr("Menu", "NONE", "None"), NONE, /*flags=*/0, /*index=*/0);
        list->SelectItem(0);
    }
    // The weapon lists must be full by now, for the text selects items in them.
    playerinfo_ParseLoadoutString(packed);
    playerinfo_ShowWeight();
}

std::string playerinfo_BuildLoadoutString() {
    // The knife depends on the side alone and has no list; the same holds for the medpack of the
    // first class.
    std::vector<LoadoutItem> carried = {{edit.carrier.side ? "WPN_KNIFE2" : "WPN_KNIFE"}};
    if (edit.carrier.character_class == FIRST_CLASS) carried.push_back({"WPN_MEDPACK"});
    for (int hand = 0; hand < HAND_COUNT; ++hand) {
        int item = SelectedItem(HANDS[hand]);
        if (item == NONE) continue;
        int type = *HANDS[hand].type ? edit.types[hand] : NOT_CHOSEN;
        carried.push_back({Weapon(item).name, {Clips(item)[0], Clips(item)[1]}, type});
    }
    for (int item : edit.grenades)
        if (item != NONE) carried.push_back({Weapon(item).name, {Clips(item)[0], NOT_CHOSEN}});
    return loadout_Pack(carried);
}
