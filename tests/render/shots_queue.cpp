#include "scene.h"

SHOT(queue_crate) {
    ModelScene scene;
    GpmModel* crate = modelgpm_GetModel("crate");
    scene.LookAt({0, 0.5f, 0}, 3, 30, 20);
    return scene.Draw([&] { ModelScene::Submit(crate); });
}

// By night, between a warm lamp and a cold one.
SHOT(queue_lamps) {
    ModelScene scene;
    GpmModel *crate = modelgpm_GetModel("crate"), *soldier = modelgpm_GetModel("soldier");
    FixedVec warm = math_FloatToFixedVec({-1.6f, 1.4f, -1.2f}), cold = math_FloatToFixedVec({1.5f, 1.3f, -0.8f});
    light_Create(warm, 4 << 16, 0xffb060, LIGHT_STEADY, -1);
    light_Create(cold, 3 << 16, 0x6090ff, LIGHT_STEADY, -1);
    scene.LookAt({0, 0.8f, 0}, 4.2f, 10, 12);
    SceneLighting night = ModelScene::Day();
    for (int i = 0; i < 3; ++i) night.sun[i] = 0, night.sky[i] *= 0.2f, night.ambient[i] *= 0.2f;
    return scene.Draw(
        [&] {
            light_FindInBox({-10 << 16, -10 << 16, -10 << 16}, {10 << 16, 10 << 16, 10 << 16}, 8);
            ModelScene::Submit(crate, math_FloatTranslation(-0.9f, 0, 0.3f));
            ModelScene::Submit(soldier, math_MulFloatMatrix(math_FloatRotationY(2.6f), math_FloatTranslation(0.7f, 0, 0)));
        },
        0xff101620, night);
}
