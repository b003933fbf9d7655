// What the local player's commands ask of the rooms above: the input queue, the server, menus. shell/ fills it at
// start-up; every one may be missing, and then nothing happens.
#pragma once

struct DCB;

enum TipEvent {
    TIP_NIGHT_VISION_ON = 7,
    TIP_NIGHT_VISION_OFF = 8,
    TIP_BINOCULARS_ON = 9,
    TIP_BINOCULARS_OFF = 10,
    TIP_ELEVATION_ON = 11,
    TIP_ELEVATION_OFF = 12,
    TIP_DESIGNATOR_ON = 13,
    TIP_DESIGNATOR_OFF = 14,
    TIP_LASER_ON = 15,
    TIP_LASER_OFF = 16,
};

// Sound sets of the player's own.
inline constexpr const char* SOUND_NO_WEAPON = "PL_NOWEAPON";
inline constexpr const char* SOUND_ZERO = "PL_SCOPEZERO";
inline constexpr const char* SOUND_MAGNIFY = "PL_SCOPEMAG";
inline constexpr const char* SOUND_NIGHT_VISION_ON = "PL_NVGON";
inline constexpr const char* SOUND_NIGHT_VISION_OFF = "PL_NVGOFF";

struct PlayerServices {
    // The input layer.
    bool (*queue)(int command, int value, int b, int c) = nullptr;   // for the next tick
    bool (*is_held)(int command, int* kind) = nullptr;
    void (*toggle_map)() = nullptr;
    void (*show_line)(const char* text) = nullptr;   // in the chat log
    void (*play)(const char* sound) = nullptr;       // what the player's own hands sound like
    void (*tip)(int event) = nullptr;                // TipEvent

    // The client's requests. Null: this program decides for itself, as in single-player games.
    void (*send_word)(int word) = nullptr;   // request 29: a command that the server carries out
    int (*connection_id)() = nullptr;        // of this client; null: 0
};
extern PlayerServices player_Services;

inline void player_Play(const char* sound) {
    if (player_Services.play) player_Services.play(sound);
}
inline void player_Tip(int event) {
    if (player_Services.tip) player_Services.tip(event);
}
