// The island as players see it.
#include "island_scene.h"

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
