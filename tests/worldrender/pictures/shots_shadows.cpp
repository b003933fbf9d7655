// Things on the island and their shadows.
#include "peopled_scene.h"

// Sets people, a crate, a truck and a pine in a small yard and draws them nine times from one eye,
// then takes the picture, so that noon and evening differ by the hour alone.
static Picture Yard(float hour) {
    PeopledScene scene(2);
    if (!scene.ok) return Picture(1, 1);
    scene.SetHour(hour);
    scene.Add("soldier", KIND_PERSON, -70, -58, 0);
    scene.Add("soldier", KIND_PERSON, -69, -55, 120);
    scene.Add("crate", KIND_OBJECT, -68, -60, 20);
    scene.Add("truck", KIND_VEHICLE, -62, -56, 60);
    scene.Add("pine", KIND_DECORATION, -60, -48, 0);
    Eye eye{-76, -62, 2.2f, 30, -12};
    for (int i = 0; i < 9; ++i) scene.Show(eye);
    return TakePicture();
}

SHOT(shadows_noon) { return Yard(12.5f); }
SHOT(shadows_evening) { return Yard(17.3f); }
