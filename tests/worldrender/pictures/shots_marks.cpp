// What rounds and explosions leave on a house of the village.
#include "core/math/random.h"
#include "peopled_scene.h"
#include "world/terrain/surfaces.h"
#include "worldrender/effects/marks/glass.h"

// A face of the model that looks along x, as the wall beside the door does.
static MarkHit FrontFace(const GpmModel& model, int surface) {
    // Takes the first face that fits. The face's number in the result counts from its part's
    // firstFace, and normals likewise count from the part's firstNormal, so both offsets are
    // needed to reach the shared arrays.
    for (size_t part = 0; part < model.collision.objects.size(); ++part) {
        const CObject& o = model.collision.objects[part];
        for (int i = 0; i < o.faceCount; ++i) {
            const CFace& face = model.collision.faces[static_cast<size_t>(o.firstFace + i)];
            if (face.surface == surface &&
                model.collision.normals[static_cast<size_t>(o.firstNormal + face.normal)].x > 16000)
                return {static_cast<int>(part), i, surface};
        }
    }
    return {};
}

SHOT(marks_house) {
    PeopledScene scene;
    if (!scene.ok) return Picture(1, 1);
    scar_StartMission();
    scar_CreateTextures();
    scene.SetHour(11);
    DCB* house = scene.Add("house", KIND_BUILDING, -60, -50, 180);
    // Points are given in the house's own axes, x = 3 being the front, and the matrix takes them
    // to the world, where the hits are reported.
    auto at = [&](float y, float z) {   // on the front wall
        FixedVec p;
        math_TransformFixed(sim_GetObjectMatrix(house), {math_ToFixed(3.0), math_ToFixed(y), math_ToFixed(z)}, &p);
        return p;
    };
    MarkHit wall = FrontFace(*house->model, TSD_STONE), pane = FrontFace(*house->model, TSD_GLASS);
    // A row of marks 11 cm apart, from y = -1.7 to 0.83, each at a random height from 0.4 m up.
    for (int i = 0; i < 24; ++i)
        glass_OnRoundHit(
            house, wall,
            at(-1.2f + 0.11f * static_cast<float>(i) - 0.5f, 0.4f + static_cast<float>(math_Random()) / 45000.0f),
            MARK_SCORCH);
    glass_OnRoundHit(house, pane, at(2.1f, 1.6f), MARK_SCORCH);
    // One bit for each part: part 5 would be 0x20.
    house->hidden_parts |= 1u << pane.part;
    scene.Show({-67.5f, -51, 1.7f, 8, -2});
    scene.Show({-67.5f, -51, 1.7f, 8, -2});
    // Taken while the marks and their textures still exist.
    Picture picture = TakePicture();
    scar_EndMission();
    scar_FreeTextures();
    return picture;
}
