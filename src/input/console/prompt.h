// The line that a player types during a mission: chat, the console, the name of a saved game. The overlays draw it.
// It takes every key while it is open.
#pragma once
#include <cstdint>
#include <string>

// Kinds choose the frame's colour: that in which the others read the line.
enum PromptKind {
    PROMPT_TEAM_CHAT = 100,
    PROMPT_CHAT = 101,
    PROMPT_GROUP_CHAT = 102,
    PROMPT_CONSOLE = 104,
    PROMPT_QUESTION = 105,
    PROMPT_LOAD = 109,
    PROMPT_SAVE = 110,
    PROMPT_NOTICE = 111,
};

enum PromptMode {
    PROMPT_MODE_CLOSED = 0,
    PROMPT_MODE_CONSOLE = 1,
    PROMPT_MODE_BOX = 2,
    PROMPT_MODE_ROW = 3,   // a line at Prompt::row
};

struct Prompt {
    PromptMode mode = PROMPT_MODE_CLOSED;
    PromptKind kind = PROMPT_CHAT;
    bool console = false;
    int row = 0;
    std::string title, text;
    size_t most = 100;                                 // characters
    void (*done)(const std::string& text) = nullptr;   // with Enter; Escape closes without it
    bool (*onKey)(uint32_t event) = nullptr;           // sees keys first; true: it took this one
};

const Prompt& prompt_Get();
void prompt_Open(const Prompt& prompt);
void prompt_Close();
inline int inp_IsPromptActive() { return prompt_Get().mode; }   // 0: it is closed
inline bool prompt_IsOpen() { return inp_IsPromptActive() != PROMPT_MODE_CLOSED; }

bool prompt_OnKey(uint32_t event);   // true: the key was for the prompt
