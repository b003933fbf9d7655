#include "hud/overlays/radio.h"
#include "audio/voices/voices.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/weapons/slots/slots.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/text/gametext.h"
#include "hud/overlays/blips.h"
#include "hud/overlays/overlays.h"
#include "hud/subject.h"
#include "net/client/world/takeovers.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/unittypes.h"

static constexpr struct {
    std::string_view ending, replacement;
} soundNameFixes[] = {
    {"EMO_DB_3", "EMO_BT_1"},          {"EMO_DB_PASS1", "EMO_WL_PASS3"},  {"EMO_DB_PASS2", "EMO_WL_PASS1"},
    {"EMO_TN_1", "EMO_BT_2"},          {"EMO_TN_2", "EMO_BT_1"},          {"EMO_TN_50CAL1", "EMO_TN_COMM1"},
    {"EMO_TN_50CAL2", "EMO_TN_COMM2"}, {"EMO_TN_50CAL3", "EMO_TN_COMM3"}, {"EMO_TN_GUNN1", "EMO_WL_50CAL2"},
    {"EMO_TN_GUNN2", "EMO_ENG2"},      {"EMO_TN_GUNN3", "EMO_WL_50CAL3"}, {"RAD_DB_1", "RAD_WL_1"},
    {"RAD_DB_2", "RAD_WL_2"},          {"RAD_DB_PASS1", "RAD_WL_1"},      {"RAD_DB_PASS2", "RAD_WL_PASS2"},
    {"RAD_TN_2", "RAD_WL_2"},          {"RAD_TN_50CAL1", "RAD_TN_COMM1"}, {"RAD_TN_50CAL2", "RAD_TN_COMM2"},
};

static constexpr RadioMessage Nearby(const char* name) { return {name, RADIO_TO_NEARBY, 1000}; }
static constexpr int MARK_SECONDS = 30;

// Those that do more than be heard.
static constexpr RadioMessage radioMessages[] = {
    {"RAD_6", RADIO_NEEDS_RIDE, 500},
    {"RAD_MEDIC1", RADIO_MEDIC, 500},
    {"RAD_MEDIC2", RADIO_MEDIC, 8000},
    {"RAD_ENG1", RADIO_ENGINEER, 1500},
    {"RAD_ENG2", RADIO_ENGINEER, 1500},
    {"RAD_BT_2", RADIO_BOARD_CRAFT, 1000},
    {"RAD_HO_2", RADIO_BOARD_CRAFT, 1000},
    {"RAD_WL_2", RADIO_BOARD_VEHICLE, 1000},
    {"RAD_TN_1", RADIO_BOARD_VEHICLE, 1000},
    {"RAD_TN_COMM2", RADIO_BOARD_VEHICLE, 1000},
    {"RAD_BT_50CAL2", RADIO_TO_CREW},
    {"RAD_BT_M602", RADIO_TO_CREW},
    {"RAD_BT_MK192", RADIO_TO_CREW},
    {"RAD_BT_PASS2", RADIO_TO_CREW},
    {"RAD_GUNNER1", RADIO_TO_NEARBY, 1000, MARK_SECONDS, TRACKER_RADIO},
    {"RAD_GUNNER2", RADIO_TO_NEARBY, 1000, MARK_SECONDS, TRACKER_RADIO},
    Nearby("RAD_HO_MG1"),
    Nearby("RAD_TN_GUNN1"),
    Nearby("RAD_TN_GUNN2"),
    Nearby("RAD_WL_30MM1"),
    Nearby("RAD_WL_50CAL1"),
    Nearby("RAD_WL_MK191"),
    Nearby("RAD_BT_MK191"),
    Nearby("RAD_BT_50CAL1"),
    Nearby("RAD_WL_1"),
    Nearby("RAD_BT_1"),
    Nearby("RAD_BT_M601"),
    Nearby("RAD_BT_PASS1"),
    Nearby("RAD_HO_1"),
    Nearby("RAD_HO_PASS1"),
    Nearby("RAD_HO_PASS2"),
    Nearby("RAD_WL_MK192"),
    Nearby("RAD_WL_PASS1"),
    Nearby("RAD_WL_PASS2"),
    Nearby("RAD_WL_30MM2"),
    Nearby("RAD_TN_COMM1"),
    {"RAD_7", RADIO_MARK_ONLY, 0, MARK_SECONDS, TRACKER_RADIO},
    {"RAD_RIFLE1", RADIO_MARK_ONLY, 0, MARK_SECONDS, TRACKER_RADIO},
    {"RAD_RIFLE2", RADIO_MARK_ONLY, 0, MARK_SECONDS, TRACKER_RADIO},
};

static std::string VehicleCode(VehicleFamily family) {
    static constexpr const char* CODES[] = {"WL_", "TN_", "HO_", "BT_", "DB_"};
    return CODES[family];
}

static std::string GunnerPart(const DCB* speaker) {
    const DCB* vehicle = speaker->mounted_on ? speaker->mounted_on->parent : nullptr;
    const ItemDef* item = vehicle ? vehicle->item : nullptr;
    VehicleFamily family = hud_FamilyOf(item);
    bool onVehicle = family != FAMILY_WHEELED || (item && item->unit_type == UNIT_CAR);
    const WeaponDef* weapon = wpn_InHand(speaker);
    return (onVehicle ? VehicleCode(family) : "") + (weapon ? weapon->vmacrotoken : "");
}

// Null: this game has no words of its own for where they stand.
static const char* GamePart(const DCB* speaker) {
    switch (game_Start.game_type) {
    case GAMETYPE_DM:
    case GAMETYPE_KOTH:
        return "MP_DM";
    case GAMETYPE_FM:
    case GAMETYPE_FB:
        return "MP_FB";
    case GAMETYPE_TDM:
        return "MP_TDM";
    case GAMETYPE_AD:
        return "MP_AD";
    case GAMETYPE_CTF:
        return "MP_CTF";
    case GAMETYPE_TKOTH:
        return overlay_GetZoneDepth(speaker) ? "MP_TKTH" : nullptr;
    case GAMETYPE_SD:
        return overlay_GetZoneDepth(speaker) ? "MP_S&D" : nullptr;
    case GAMETYPE_AAS:
        return takeover_FindNearest(speaker->pose.position, TAKEOVER_CHANGING | TAKEOVER_INSIDE | TAKEOVER_ON_MAP)
                   ? "MP_A&S"
                   : nullptr;
    }
    return nullptr;
}

static const char* ClassPart(const DCB* speaker) {
    static constexpr const char* NAMES[] = {"MEDIC", "SNIPER", "GUNNER", "RIFLE"};
    const PersonDcb* person = dcb_AsPerson(speaker);
    auto index = static_cast<size_t>(person ? person->character_class - FIRST_CLASS : -1);
    return index < std::size(NAMES) ? NAMES[index] : "ENG";
}

static std::string ContextPart(const DCB* speaker) {
    VehicleFamily family = hud_FamilyOf(speaker->mounted_on ? speaker->mounted_on->item : nullptr);
    switch (speaker->mount_kind) {
    case MOUNT_PASSENGER:
        return VehicleCode(family == FAMILY_TANK ? FAMILY_WHEELED : family) + "PASS";
    case MOUNT_DRIVER:
    case MOUNT_DRIVER_ONLY:
        return VehicleCode(family);
    case MOUNT_GUNNER:
        return GunnerPart(speaker);
    }
    const char* ofGame = GamePart(speaker);
    return ofGame ? ofGame : ClassPart(speaker);
}

std::string overlay_BuildMessageName(int number, int flags, const DCB* speaker) {
    std::string name = flags & NAME_WITH_VOICE ? std::string(snd_VoiceSetName(speaker)) + "_" : "";
    name += flags & NAME_RADIO ? "RAD_" : "EMO_";
    int fixed = flags & NAME_RADIO ? RADIO_FIXED : flags & NAME_EMOTE_NUMBERS ? EMOTES_FIXED : 0;
    if (!speaker || (fixed && number <= fixed)) return name + std::to_string(number);
    return name + ContextPart(speaker) + std::to_string(number - fixed);
}

std::string overlay_GetMessageSoundName(int number, int flags, const DCB* speaker) {
    std::string name = overlay_BuildMessageName(number, flags, speaker);
    for (const auto& [ending, replacement] : soundNameFixes) {
        size_t start = name.size() - ending.size();
        if (name.size() >= ending.size() && name_Same(std::string_view(name).substr(start), ending))
            name.replace(start, ending.size(), replacement);
    }
    return name;
}

const RadioMessage* overlay_FindRadioMessage(int number, const DCB* speaker) {
    std::string name = overlay_BuildMessageName(number, NAME_RADIO | NAME_FOR_MENU, speaker);
    for (const RadioMessage& message : radioMessages)
        if (name_Same(message.name, name)) return &message;
    return nullptr;
}

const char* overlay_GetMacroText(std::string_view key, const char* otherwise) {
    const char* text = text_GetMacroString("macrotext", key, otherwise);
    return text && *text ? text : otherwise;
}
