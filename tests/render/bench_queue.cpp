// What a crowd costs: our own code for each frame, and the whole frame with the software renderer's drawing.
#include "render/scene.h"
#include "world/models/files/bones.h"
#include <benchmark/benchmark.h>

static void Crowd(benchmark::State& state, bool waits) {
    ModelScene scene(1024, 768);
    GpmModel *soldier = modelgpm_GetModel("soldier"), *crate = modelgpm_GetModel("crate");
    if (!soldier || !crate) return state.SkipWithError("no models");
    std::unique_ptr<BoneAnimation> idle(bonefile_LoadBonesFile("s_idle.bad"));
    Mat4 pose[MODEL_SUB_OBJECTS];
    BonePlayer player;
    player.skeleton = idle.get();
    bone_StartAnimation(&player, &player.current, idle.get(), PLAY_DEFAULTS, 0);
    std::vector<PosedPart> parts;
    for (const RModelSubObj& part : soldier->levels[0].subObjects) parts.push_back({part.pivot, part.bone});
    bone_PoseSubObjects(player, parts.data(), static_cast<int>(parts.size()), pose);
    scene.LookAt({0, 1, 10}, 18, 10, 10, 60);
    auto submit = [&] {
        for (int i = 0; i < 100; ++i) {
            Mat4 place =
                math_FloatTranslation(static_cast<float>(i % 10) * 1.6f - 7, 0, static_cast<float>(i / 10) * 3);
            if (i % 2)
                ModelScene::Submit(crate, place);
            else
                render_QueueModel(&soldier->levels[0], pose, &place, 0);
        }
    };
    for (auto _ : state) {
        scene.Render(submit);
        if (!waits) continue;
        Ghw::Present();
        GpuFenceRef fence;
        Ghw::GetDevice()->CreateFence(&fence);
        fence->Issue();
        while (fence->Poll() == GPU_NOT_YET) {
        }
    }
    state.counters["draws"] = RenderQueue::GetStat(2);
    state.counters["triangles"] = RenderQueue::GetStat(1);
}
static void QueueOurCode(benchmark::State& state) { Crowd(state, false); }
static void QueueWholeFrame(benchmark::State& state) { Crowd(state, true); }
BENCHMARK(QueueOurCode)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(QueueWholeFrame)->Unit(benchmark::kMillisecond)->UseRealTime();

// One wall over the whole picture: what each pixel costs. CPU time is that of all threads.
static void QueueWall(benchmark::State& state) {
    ModelScene scene(1024, 768);
    GpmModel* crate = modelgpm_GetModel("crate");
    if (!crate) return state.SkipWithError("no model");
    scene.LookAt({0, 0.5f, -0.5f}, 0.25f, 0, 0, 60);
    GpuFenceRef fence;
    Ghw::GetDevice()->CreateFence(&fence);
    for (auto _ : state) {
        scene.Render([&] { ModelScene::Submit(crate); });
        fence->Issue();
        while (fence->Poll() == GPU_NOT_YET) {
        }
    }
}
BENCHMARK(QueueWall)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
