// Particles by themselves: no game, no device.
#pragma once
#include "rig.h"
#include "support/support.h"
#include "world/env/environment.h"
#include <gtest/gtest.h>

// Gives each test particles without a game: Start turns a few keys into a definition and an
// effect, spawns it and returns the handle that Live and First take. TearDown shuts the particles
// down and clears envState, so that nothing reaches the next test.
class ParticleTest : public testing::Test {
protected:
    void SetUp() override { math_Init(); }
    void TearDown() override {
        ptl_Shutdown();
        envState = {};
    }

    static _ParticleDef& Def(const char* id) { return *ptl_Manager->library.FindParticle(id); }
    static EffectHandle Start(const std::string& keys, uint32_t flags = 0) {
        // The number of effects so far makes the name new: p0, then p1. Before the first call
        // there is no manager, as test_AddParticles creates it.
        std::string name = "p" + std::to_string(ptl_Manager ? ptl_Manager->library.effects.size() : 0);
        test_AddParticles(test_Emitter(name, keys));
        return test_Spawn(name.c_str(), {}, flags);
    }
    static int Live(EffectHandle effect, size_t system = 0) { return test_System(effect, system).GetCounts().live; }
    // A copy of the first particle, so there has to be one.
    static Particle First(EffectHandle effect, size_t system = 0) { return test_System(effect, system).Particles()[0]; }

    // One whose entry i is `entry(i)`.
    static std::string Table(const std::string& id, int (*entry)(int)) {
        std::string text = "[tabledef]|{|id = " + id + ";|";
        // Eight entries to a line: i = 0 opens it with "tl = " and i = 7 closes it.
        for (int i = 0; i < CURVE_ENTRIES; ++i)
            text += (i % 8 == 0 ? "tl = " : "") + std::to_string(entry(i)) + (i % 8 == 7 ? ";|" : ", ");
        return text + "}|";
    }

    inline static const std::string ONCE = "emit_dur = 1;|emit_rate = 1;|";
    ProblemLog log;
};
