// The island as players see it.
#include "island_scene.h"

// Takes one picture of the island for each shot, with a new scene every time, so no shot depends
// on another. The hour is set before the drawing, and a scene that is not ok gives a single pixel
// instead.
static Picture Show(const Eye& eye, float hour) {
    IslandScene scene;
    if (!scene.ok) return Picture(1, 1);
    scene.SetHour(hour);
    scene.Draw(scene.Look(eye));
    return TakePicture();
}

SHOT(island_hill) { return Show({152, 152, 2, 215, -8}, 9.5f); }
SHOT(island_beach) { return Show({-165, -118, 1.7f, 40, 3}, 9.5f); }
SHOT(island_air) { return Show({-330, -520, 190, 55, -22}, 13); }
SHOT(island_village) { return Show({-75, -60, 1.7f, 40, 2}, 17.3f); }
SHOT(island_dawn) { return Show({-165, -118, 1.7f, 20, 6}, 6.3f); }
SHOT(island_dusk) { return Show({152, 152, 2, 200, -2}, 18.3f); }
SHOT(island_night) { return Show({-75, -60, 1.7f, 40, 8}, 23); }
SHOT(island_shore) { return Show({-178, -140, 1.7f, 55, 2}, 16.5f); }
SHOT(island_underwater) { return Show({-120, -150, -1.2f, 80, 12}, 13); }
