#include "game/settings/profile.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "net/client/talk/console.h"
#include "platform/files/textcode.h"
#include "world/objects/avatars.h"
#include <algorithm>
#include <cctype>

ProfileStore profile_Store;

static constexpr const char* PLAYER_FILE = "player.sav";

static std::string LoadoutFile() {
    return game_Start.expansion.empty() ? "weapon.sav" : "expansion/" + game_Start.expansion + "/weapon.sav";
}

PlayerProfile* profile_Current() {
    int index = profile_Store.current;
    return index >= 0 && index < PROFILES ? &profile_Store.profiles[static_cast<size_t>(index)] : nullptr;
}
LoadoutRecord* profile_CurrentLoadout() {
    return profile_Current() ? &profile_Store.loadouts[static_cast<size_t>(profile_Store.current)] : nullptr;
}
void profile_Select(int index) { profile_Store.current = index >= 0 && index < PROFILES ? index : -1; }

std::string profile_SpellInName(char typed) {
    static constexpr struct {
        std::u16string_view letters;
        const char* spelled;
    } ACCENTED[] = {{u"ÀÁÂÃÅ", "A"}, {u"ÄÆ", "Ae"},  {u"Ç", "C"},    {u"Ð", "D"},     {u"ÈÉÊË", "E"}, {u"ÌÍÎÏ", "I"},
                    {u"Ñ", "N"},     {u"ÒÓÔÕ", "O"}, {u"ÖØŒ", "Oe"}, {u"Š", "S"},     {u"Þ", "Th"},   {u"ÙÚÛ", "U"},
                    {u"Ü", "Ue"},    {u"ÝŸ", "Y"},   {u"Ž", "Z"},    {u"àáâãå", "a"}, {u"äæ", "ae"},  {u"ç", "c"},
                    {u"ð", "d"},     {u"èéêë", "e"}, {u"ìíîï", "i"}, {u"ñ", "n"},     {u"òóôõ", "o"}, {u"öøœ", "oe"},
                    {u"š", "s"},     {u"ß", "ss"},   {u"þ", "th"},   {u"ùúû", "u"},   {u"ü", "ue"},   {u"ýÿ", "y"},
                    {u"ž", "z"}};
    auto letter = static_cast<char16_t>(text_AnsiToUnicode(static_cast<uint8_t>(typed)));
    for (const auto& row : ACCENTED)
        if (row.letters.find(letter) != row.letters.npos) return row.spelled;
    bool stands = letter < 0x80 && (std::isalnum(letter) || letter == ' ' || letter == '-' || letter == '.');
    return stands ? std::string(1, typed) : "";
}

bool profile_SetName(PlayerProfile* profile, std::string_view name) {
    static constexpr size_t LENGTH = 16;
    auto isBlank = [](char c) { return c == ' ' || c == '\t'; };
    name = name.substr(0, LENGTH);
    profile->noName = name.empty() || isBlank(name.front()) || isBlank(name.back());
    profile->name = profile->noName ? "" : name;
    return !profile->noName;
}

// Key bindings

static bool IsBindable(const InputAction& action) { return action.flags & (AF_BINDABLE | AF_BINDABLE_SPECTATOR); }

static ProfileBinding DefaultBinding(const InputAction& action) {
    ProfileBinding binding;
    binding.id = binding.action = action.command;
    binding.flags = action.flags;
    binding.section = action.group;
    std::copy_n(action.key, 2, binding.key);
    std::copy_n(action.modifier, 2, binding.modifier);
    binding.mouse = action.mouse;
    binding.joystick = action.joystick;
    binding.mouseModifier = action.modifier[2];
    binding.description = action.name;
    return binding;
}

// The program's list decides what can be bound; the player's, with which keys. An action that the player's list does
// not know yet comes with its own.
static std::vector<ProfileBinding> MergedBindings(const std::vector<ProfileBinding>& own) {
    std::vector<ProfileBinding> merged;
    for (int command = 1; command < INPUT_ACTIONS && merged.size() < PROFILE_BINDINGS; ++command) {
        const InputAction& action = inp_GetDefaultAction(command);
        if (!IsBindable(action)) continue;
        ProfileBinding binding = DefaultBinding(action);
        auto found = std::find_if(own.begin(), own.end(), [&](const auto& b) { return b.id == command; });
        if (found != own.end()) {
            ProfileBinding fresh = binding;
            binding = *found;
            binding.action = fresh.action;
            binding.flags = fresh.flags;
            binding.section = fresh.section;
            binding.description = fresh.description;
        }
        merged.push_back(binding);
    }
    return merged;
}

std::vector<ProfileBinding> profile_DefaultBindings() { return MergedBindings({}); }

// Only these are stored: who has never touched a key has those of the keyboard that lies before them today.
static std::vector<ProfileBinding> ChosenBindings(std::vector<ProfileBinding> bindings) {
    std::erase_if(bindings, [](const auto& b) { return b == DefaultBinding(inp_GetDefaultAction(b.id)); });
    return bindings;
}

// Earlier versions stored all keys, and gave everybody those of a US keyboard: where these were never changed, the ones
// of the keyboard that lies here hold. But who has given something else one of the keys that change places keeps all as
// they were, or that key would do two things.
static std::vector<ProfileBinding> ReadBindings(const std::vector<ProfileBinding>& stored) {
    std::vector<ProfileBinding> merged = MergedBindings(stored), moved = merged;
    if (stored.size() < merged.size() / 2) return merged;
    for (ProfileBinding& binding : moved) {
        const ProfileBinding before = binding, fresh = DefaultBinding(inp_GetDefaultAction(binding.id));
        if (before == fresh) continue;
        for (uint16_t& key : binding.key) key = inp_KeyHere(key);
        if (binding != fresh && binding != before) return merged;
    }
    return moved;
}

void profile_FollowKeyboard() {
    if (!inp_IsKeyboardNew()) return;
    for (PlayerProfile& profile : profile_Store.profiles) profile.bindings = ChosenBindings(profile.bindings);
    inp_ResetActions();
    for (PlayerProfile& profile : profile_Store.profiles) profile.bindings = MergedBindings(profile.bindings);
    profile_ApplyBindings();
}

void profile_ApplyBindings() {
    const PlayerProfile* profile = profile_Current();
    if (!profile) return;
    for (const ProfileBinding& binding : profile->bindings) {
        InputAction& action = inp_GetAction(binding.action);
        if (!IsBindable(action)) continue;
        std::copy_n(binding.key, 2, action.key);
        std::copy_n(binding.modifier, 2, action.modifier);
        action.modifier[2] = binding.mouseModifier;
        action.mouse = binding.mouse;
        action.joystick = binding.joystick;
    }
    inp_BuildBindLists();
}

// Defaults

static std::vector<LoadoutItem> DefaultItems(int side, int characterClass) {
    std::vector<LoadoutItem> items = {{side == 0 ? "WPN_KNIFE" : "WPN_KNIFE2"}};
    if (characterClass == FIRST_CLASS) items.push_back({"WPN_MEDPACK"});
    items.push_back({"WPN_M4AUTO"});
    items.push_back({"WPN_FRAG"});
    return items;
}

// Who has never chosen may have the defaults of earlier versions, which had no grenades: the pages showed three.
static void AddGrenades(LoadoutRecord* loadout) {
    for (int side = 0; side < 2; ++side)
        for (int c = FIRST_CLASS; c <= LAST_CLASS; ++c) {
            std::string& text = loadout->side[side].texts[static_cast<size_t>(c - FIRST_CLASS)];
            std::vector<LoadoutItem> items = DefaultItems(side, c), before(items.begin(), items.end() - 1);
            if (text == loadout_Pack(before)) text = loadout_Pack(items);
        }
}

static void SetDefaultAppearance(LoadoutSide* side, int team) {
    side->combination = avatar_Table.GetDefault(team);
    if (!side->combination) return;
    int division = (side->combination - 1) / AVATAR_COMBOS;
    side->nationality = static_cast<uint8_t>(division / AVATAR_ENTRIES);
    side->division = static_cast<uint8_t>(division % AVATAR_ENTRIES);
}

void profile_SetDefaults(int index, const char* singlePlayerWeapon) {
    if (index < 0 || index >= PROFILES) return;
    PlayerProfile& profile = profile_Store.profiles[static_cast<size_t>(index)];
    profile = {};
    profile.bindings = MergedBindings({});
    LoadoutRecord& loadout = profile_Store.loadouts[static_cast<size_t>(index)];
    loadout = {};
    for (int side = 0; side < 2; ++side) {
        SetDefaultAppearance(&loadout.side[side], /*team=*/side + 1);
        for (int c = FIRST_CLASS; c <= LAST_CLASS; ++c)
            loadout.side[side].texts[static_cast<size_t>(c - FIRST_CLASS)] = loadout_Pack(DefaultItems(side, c));
    }
    loadout.singlePlayer = loadout_Pack({{singlePlayerWeapon}});
}

// Files

template <typename Records>
static void LoadFile(const std::string& name, bool (*read)(const std::vector<uint8_t>&, Records*), Records* records) {
    Bytes data;
    if (!file_ReadDiskAll(name, &data) || read(data, records)) return;
    bool kept = file_Replace(name + ".damaged", data);
    log_Problem("%s is damaged: the defaults hold%s", name.c_str(),
                kept ? ", the old file is kept with .damaged behind its name" : "");
}

void profile_Load() {
    for (int i = 0; i < PROFILES; ++i) profile_SetDefaults(i);
    LoadFile(PLAYER_FILE, profile_ReadPlayers, &profile_Store.profiles);
    LoadFile(LoadoutFile(), profile_ReadLoadouts, &profile_Store.loadouts);
    for (LoadoutRecord& loadout : profile_Store.loadouts) AddGrenades(&loadout);
    for (PlayerProfile& profile : profile_Store.profiles) profile.bindings = ReadBindings(profile.bindings);
    profile_Select(cfg_Settings.player_index);
}

void profile_Save() {
    std::array<PlayerProfile, PROFILES> stored = profile_Store.profiles;
    for (PlayerProfile& profile : stored) profile.bindings = ChosenBindings(profile.bindings);
    if (!file_Replace(PLAYER_FILE, profile_WritePlayers(stored))) log_Problem("%s could not be written", PLAYER_FILE);
    if (!file_Replace(LoadoutFile(), profile_WriteLoadouts(profile_Store.loadouts)))
        log_Problem("%s could not be written", LoadoutFile().c_str());
}

// Into a mission

const char* profile_DefaultName() { return text_GetGameStringOr("Menu", "CS_NONAME", "New Player"); }

bool profile_ApplySessionOptions() {
    const PlayerProfile* profile = profile_Current();
    if (!profile) return false;
    const LoadoutRecord& loadout = *profile_CurrentLoadout();
    game_Start.player_name = profile->noName ? profile_DefaultName() : profile->name;
    for (int side = 0; side < 2; ++side) {
        game_Start.combination[side] = loadout.side[side].combination;
        game_Start.character_class[side] = loadout.side[side].characterClass;
        game_Start.voice[side] = static_cast<uint8_t>(profile->voice[side]);
    }
    game_Start.loadout = loadout.singlePlayer;
    game_Start.gps_icons = profile->gpsIcons;
    game_Start.difficulty = profile->difficulty;
    std::copy_n(profile->characterSwitches, 4, game_Start.character_switches);
    profile_ApplyBindings();
    return true;
}

void profile_ApplyOptions() {
    const PlayerProfile* profile = profile_Current();
    if (!profile) return;
    GameOptions& options = game_Options;
    options.mouse_sensitivity = profile->mouseSensitivity;
    options.invert_mouse = profile->invertMouse;
    options.mouse_smoothing = profile->mouseSmoothing;
    options.joystick = profile->joystick;
    options.invert_joystick = profile->invertJoystick;
    options.force_feedback = profile->forceFeedback;
    options.auto_reload = profile->autoReload;
    options.keep_weapons = profile->keepWeapons;
    options.no_zeroing = profile->noZeroing;
    client_Console.upstream_level = std::clamp(profile->upstreamLevel, 0, UPSTREAM_MOST);
    client_Console.upstream_mode = profile->upstreamMode ? UPSTREAM_POST : UPSTREAM_PRE;
}

void profile_ApplyToGame() {
    game_Video = cfg_Settings;
    game_Match = cfg_Settings;
    GameOptions& options = game_Options;
    options.show_gun = cfg_Settings.showgun;
    options.hud_detail = cfg_Settings.hud_detail;
    profile_ApplyOptions();
    if (game_Role.network_game) game_Start.gps_icons = game_Match.mp_gpsicons;
    options.gps_icons = game_Start.gps_icons;
    options.free_sniper_zoom = cfg_Settings.mp_allowsniperscopezoom;
}
