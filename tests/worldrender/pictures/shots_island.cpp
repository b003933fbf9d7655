// The island as players see it.
#include "island_scene.h"
#include "worldrender/terrain/draw/map.h"

// Draws the island from fixed eyes at fixed hours, each shot with a scene of its own. Show sets
// the hour before it draws and takes the picture last, and a scene that is not ok gives a picture
// of one pixel. The map shot skips Show and opens and closes the device's scene itself.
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
SHOT(island_gut) { return Show({108, -190, 2, 285, -9}, 12); }
SHOT(island_village) { return Show({-75, -60, 1.7f, 40, 2}, 17.3f); }
SHOT(island_dawn) { return Show({-165, -118, 1.7f, 20, 6}, 6.3f); }
SHOT(island_dusk) { return Show({152, 152, 2, 200, -2}, 18.3f); }
SHOT(island_night) { return Show({-75, -60, 1.7f, 40, 8}, 23); }
SHOT(island_shore) { return Show({-178, -140, 1.7f, 55, 2}, 16.5f); }
SHOT(island_underwater) { return Show({-120, -150, -1.2f, 80, 12}, 13); }

// The overhead map: a kilometre and a half, north up, then turned and close by.
SHOT(island_map) {
    // Room for two maps of 496 pixels side by side, from 8 to 504 and from 520 to 1016.
    IslandScene scene(1024, 512);
    if (!scene.ok) return Picture(1, 1);
    scene.SetHour(12);
    Ghw::SetClearColor(0xff202020);
    Ghw::BeginScene();
    Ghw::Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
    MapTerrain map;
    map.screen = {8, 8, 504, 504};
    // Metres to a pixel: 496 * 3 is 1488 m across, and 0.8 below gives about 397 m.
    map.scale = 3;
    polytrn_DrawMapTerrain(map);
    map.screen = {520, 8, 1016, 504};
    map.scale = 0.8f;
    map.centre = {-40 << 16, -20 << 16, 0};
    // A full turn is 2^32, so this is 3/16 of it, or 67.5 degrees.
    map.heading = 0x30000000;
    polytrn_DrawMapTerrain(map);
    Ghw::EndScene();
    return TakePicture();
}
SHOT(island_meadow) { return Show({20, -70, 1.5f, 130, -4}, 12); }
SHOT(island_wood) { return Show({-215, 20, 1.6f, 150, -6}, 10.5f); }
