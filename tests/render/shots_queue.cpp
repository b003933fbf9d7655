#include "scene.h"

SHOT(queue_crate) {
    ModelScene scene;
    GpmModel* crate = modelgpm_GetModel("crate");
    scene.LookAt({0, 0.5f, 0}, 3, 30, 20);
    return scene.Draw([&] { ModelScene::Submit(crate); });
}
