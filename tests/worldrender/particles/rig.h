// What the tests, pictures and benchmarks of particles share: definitions from a text, and places in metres.
#pragma once
#include "core/text/ascii.h"
#include "worldrender/particles/defs/reader.h"
#include "worldrender/particles/manager.h"

inline constexpr int CAMP_FIRE_SSN = 490, STOVE_SSN = 491;   // of the starter mission

// Adds to those that are loaded, if any are. A "|" ends a line.
inline void test_AddParticles(std::string text) {
    if (!ptl_Manager) ptl_Manager = std::make_unique<_ParticleManager>();
    std::ranges::replace(text, '|', '\n');
    ParticleReader reader(ptl_Manager->library);
    reader.BeginFile("test.ptl");
    ascii_ParseText(text, [&](const AsciiLine* line, int number) { return reader.ptl_ParseLine(line, number); });
    ptl_Manager->library.ResolveAll();
    ptl_Manager->ready = true;
}

// A particle definition without gravity, and an effect of the same name that has only it.
inline std::string test_Emitter(const std::string& name, const std::string& keys) {
    return "[particledef]|{|id = " + name + ";|gravity = 0;|" + keys + "|}|[effectdef]|{|id = " + name +
           ";|pdefs = " + name + ";|}|";
}

inline FixedVec test_Metres(double x, double y, double z) {
    return {math_ToFixed(x), math_ToFixed(y), math_ToFixed(z)};
}

inline EffectHandle test_Spawn(const char* name, FixedVec at = {}, uint32_t flags = 0) {
    return ptl_SpawnEffect({.flags = flags, .name = name, .position = at});
}

// Without the game, whose tick would set light, wind and water.
inline void test_TickParticles(int ticks) {
    for (int i = 0; i < ticks; ++i) ptl_Manager->Tick(PTL_TICK_SECONDS);
}

inline _ParticleSystem& test_System(EffectHandle effect, size_t number = 0) {
    return *ptl_Manager->Find(effect)->systems.at(number);
}
