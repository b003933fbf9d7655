// What the lobby client asks of the menus. A program without menus has no cookies and shows nothing.
// Safe without a device.
#pragma once
#include <string>
#include <string_view>
#include <utility>
#include <vector>

std::vector<std::pair<std::string, std::string>> mnu_GetOnlineCookies(std::string_view pattern);   // names and values
std::string mnu_GetOnlineCookie(std::string_view name);                                            // "": there is none
void mnu_SetOnlineCookie(std::string_view name, std::string_view value);
void mnu_SetOnlineDomain(std::string_view address);   // the base of the service's relative addresses; "": none

void qzscr_ShowActiveCharacter();           // the cookies tell more of them
bool qzscr_ShowSentAway(int messageCode);   // the service has ended the player's visit. False: there are no menus
