// Three faces close by, drawn anew in every frame.
#include "render/faces/faces.h"
#include "render/scene.h"
#include "world/objects/dcb/dcb.h"
#include <benchmark/benchmark.h>

static void FacesClose(benchmark::State& state) {
    ModelScene scene;
    face_ResetInstances();
    face_CreateTargets();
    face_LoadMedia();
    DCB people[3];
    for (DCB& person : people) person.face = face_AttachToObject(&person, "soldier");
    GpuFenceRef fence;
    Ghw::GetDevice()->CreateFence(&fence);
    for (auto _ : state) {
        face_TickAll();
        face_RenderAll();
        fence->Issue();
        while (fence->Poll() == GPU_NOT_YET) {
        }
    }
    face_ReleaseTargets();
    face_ResetInstances();
}
BENCHMARK(FacesClose)->Unit(benchmark::kMicrosecond)->UseRealTime();
