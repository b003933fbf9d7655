// PLAYER_INFO: the player's profiles, and for each side their look, their voice and what each class carries.
// Everything is edited in profile_Store, where it stays; the files are written when a game starts or the program ends.
//
//   player.cpp    the screen
//   loadout.cpp   the weapons, which WEAPON has as well
//   preview.cpp   the figure that wears the chosen look
#pragma once
#include "menu/screens/screens.h"

inline constexpr ScreenWindows PLAYER_INFO{"PLAYER_INFO"};

uint16_t playerinfo_Combination();   // of the side that is shown; 0: there is no profile
int playerinfo_EditedSide();

// ---- The figure ----

void playerinfo_InitPreview();
void playerinfo_ReleasePreview();   // all that it has loaded
void playerinfo_DrawPreview(MenuEvent event, const WindowEvent& data, int key);
