// What the local player's commands ask of the rooms above: the input queue, the server, menus. shell/ fills it at
// start-up; every one may be missing, and then nothing happens.
#pragma once

struct DCB;

struct PlayerServices {
    // The input layer.
    bool (*queue)(int command, int value, int b, int c) = nullptr;   // for the next tick
    bool (*is_held)(int command, int* kind) = nullptr;
    void (*show_line)(const char* text) = nullptr;   // in the chat log

    // The client's requests. Null: this program decides for itself, as in single-player games.
    void (*send_word)(int word) = nullptr;                  // request 29: a command that the server carries out
    void (*report_command)(const char* name) = nullptr;     // message 13: the use of a watched command
    int (*connection_id)() = nullptr;                       // of this client; null: 0
};
extern PlayerServices player_Services;
