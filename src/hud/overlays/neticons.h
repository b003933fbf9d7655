// The icons of a network game, in the picture's upper left corner: its quality, packets that fail, the lobby.
#pragma once

struct ScreenRect;

void net_LoadNetIcons();   // with a mission's graphics; only in network games
void net_FreeNetIcons();

enum NetIconsMode { ICONS_AS_THEY_ARE, ICONS_FOR_PREVIEW };   // the second: all of them
void net_DrawNetIcons(NetIconsMode mode = ICONS_AS_THEY_ARE);
void net_DrawLevelFrame(const ScreenRect& rect, int level);   // a NetQualityLevel, opaque; others draw nothing
