// Menus over the running game: weapons, vehicles, death, statistics, options.
// Safe without a device.
#pragma once
#include <string_view>

// Opens a page ("weapon.mnu") at a menu ("WEAPON") and frees the mouse. 0: one is up already, a recording is being
// played, or it cannot be opened.
int mainmenu_OpenInGameMenu(const char* page, const char* menu, void (*setUp)() = nullptr);
void mainmenu_CloseInGameMenu();          // at once
void mainmenu_RequestCloseInGameMenu();   // at the next tick; nothing while a change of the display is being asked
                                          // about
int mainmenu_IsInGameMenuUp();
bool mainmenu_IsInGameMenu(const char* menu);   // that one is up
void mainmenu_SetGameInputWhileMenu(int on);    // the player's own commands run on
void mainmenu_TickInGameMenu();                 // in place of inp_Tick while one is up
void mainmenu_DrawInGameMenu();

// The use key at an armory or in a vehicle bay: opens this menu, or closes the one that is up. The menu passes over
// what it is told while the key is still down from that, as the key may also be the one that accepts.
void mainmenu_ToggleByUseKey(const char* page, const char* menu);
bool mainmenu_IsUseKeyHeld();

void mainmenu_OfferDeathMenu(bool wanted);   // once a death: whoever closes it is not asked again
void mainmenu_EndMission();                  // or its restart: no menu stays up

// 0 UNIFORM to 5 ZULU, from a player's slot; flags are their MuteBits
void mainmenu_AnnounceGoCode(int player, int code, int flags);

// The variables of the menus' pages. False: there is no menu engine.
bool mainmenu_HasVariable(std::string_view name);
bool mainmenu_SetVariable(std::string_view name, std::string_view value);
