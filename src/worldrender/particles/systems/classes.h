// The classes of particle systems, and which of them runs a definition.
#pragma once
#include <cstdint>
#include <memory>

class _ParticleDef;
class _ParticleManager;
class _ParticleSystem;

struct ParticleSystemClass {
    const char* name;
    std::unique_ptr<_ParticleSystem> (*create)(_ParticleDef& def, _ParticleManager& manager);
    uint32_t flags, moves;   // that it supports
    uint32_t needed_flags;   // it takes no definition without them
};

// The simplest class that supports all of these; null: none does.
const ParticleSystemClass* ptl_ChooseSystemClass(uint32_t flags, uint32_t moves);
