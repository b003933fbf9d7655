// A map on a screen, as the player moves it: the left button drags it, the right one and the wheel zoom.
// Mouse events come in grid units, of which a wide screen has fewer pixels down than across; a map's scale is the same
// in both directions. So all distances are reckoned in pixels.
#pragma once
#include "core/math/fixed.h"
#include "menu/widgets/base/window.h"

struct MapView {
    static constexpr float LEAST_ZOOM = 0.1f, MOST_ZOOM = 10;

    float zoom = 4;                 // 1.0 shows 328 m from side to side
    int32_t pan_x = 0, pan_y = 0;   // from the player, 16.16 metres
    bool panning = false, zooming = false;
    MenuPoint last_mouse;

    void SetZoom(float wanted);
    void StepZoom(int direction);            // 1 nearer, -1 farther
    bool ShowGameArea(const _Window& map);   // all of it; false: there is none, and nothing changes
    void OnMouse(MenuEvent event, const MouseEventData& mouse);

    FixedVec Centre() const;                                 // of the map, in the world
    FixedVec WorldAt(const _Window& map, MenuPoint) const;   // what is seen there; a point of the screen's grid
    float MetresPerPixel(const _Window& map) const;
};
