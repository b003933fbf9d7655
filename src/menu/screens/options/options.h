// The options: one set of windows, on the front end's screen OPTIONS and, fewer of them, in OPTIONS_WRAPPER of INGAME.
// What is stored changes only when the player accepts; until then the windows, and a copy of their bindings, are all
// that they have changed. What they hear and see at once, volume and gamma, goes back when they cancel.
//
//   values.cpp        which window shows which setting
//   controls.cpp      the bindings' table, and the capture of a key
//   displaymode.cpp   a new size of the picture, which is kept only when the player says that they can see it
//   options.cpp       the screen OPTIONS, and what it shares with INGAME
#pragma once
#include "game/settings/settings.h"
#include "menu/screens/screens.h"

enum OptionsMode {
    OPTIONS_IDLE,
    OPTIONS_CAPTURING,       // the next key or button becomes a binding
    OPTIONS_MODE_CHOSEN,     // the next tick changes the display's mode
    OPTIONS_MODE_ON_TRIAL,   // ... and the player is asked whether to keep it
};
extern OptionsMode options_Mode;
extern ScreenWindows options_Page;   // OPTIONS or INGAME, whichever was refreshed last

inline constexpr float GAMMA_STEPS = 10;   // of the slider, for 1.0

// ---- For both screens ----

void options_SetUpPage(const ScreenWindows& page);     // the handlers that both have
void options_RefreshPage(const ScreenWindows& page);   // every window from what is stored
void options_Restore();                                // what the player hears and sees already
void options_Store();                                  // all but the display's mode
void options_SaveAndLeave();                           // or first has a new display mode tried
void options_Leave();                                  // to where the page was opened from

// ---- Settings and their windows ----

void values_SetUpPage(const ScreenWindows& page);
void values_Show();
void values_ShowDetails(const VideoOptions& details);   // as if the player had chosen them
void values_ShowMouseDefaults();
bool values_WereEffectsChanged();   // what needs the effects loaded anew
void values_Store();                // only what the player has changed

// ---- The display's mode ----

void mode_SetUpPage(const ScreenWindows& page);
void mode_List();                         // fills RESOLUTION and ANTIALIAS, and forgets what was chosen
void mode_ChooseAntialiasing(int mode);   // as if the player had
bool mode_IsNew();                        // another one than the present was chosen
void mode_BeginTrial();
void mode_Tick();
void mode_EndTrial();   // nobody can answer any more: the old one comes back

// ---- Bindings ----

void ctrl_SetUpPage(const ScreenWindows& page);
void ctrl_FillTable();   // with a new copy of the profile's
void ctrl_Store();
void ctrl_TickCapture();
void ctrl_EndCapture();   // if one is going on
