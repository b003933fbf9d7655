// The icons of a network game: its quality, packets that fail, the lobby.
#pragma once

struct ScreenRect;

void net_LoadNetIcons();   // with a mission's graphics; only in network games
void net_FreeNetIcons();

enum NetIconsMode { ICONS_AS_THEY_ARE, ICONS_FOR_PREVIEW };   // the second: all of them
enum NetIconPlaces { ICONS_BY_LAYOUT, ICONS_IN_CORNER };      // the HUD's own places; the upper left corner
void net_DrawNetIcon(NetIconPlaces places, NetIconsMode mode = ICONS_AS_THEY_ARE);
void net_DrawLevelFrame(const ScreenRect& rect, int level);   // a NetQualityLevel, opaque; others draw nothing
