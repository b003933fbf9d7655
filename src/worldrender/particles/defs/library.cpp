// The library of particle definitions: finds them by name, and loads and shares their pictures.
#include "core/log/log.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "worldrender/particles/defs/definitions.h"
#include <algorithm>

_ParticleEffectDef* ParticleLibrary::Add(std::unique_ptr<_ParticleEffectDef> def) {
    return effects.emplace_back(std::move(def)).get();
}

_ParticleDef* ParticleLibrary::Add(std::unique_ptr<_ParticleDef> def) {
    for (int i = 0; i < def->params.graphic_count; ++i) LoadGraphicTextures(&def->params.graphics[i]);
    return particles.emplace_back(std::move(def)).get();
}

_ParticleTableDef* ParticleLibrary::Add(std::unique_ptr<_ParticleTableDef> def) {
    return tables.emplace_back(std::move(def)).get();
}

template <typename Def> static Def* FindFirst(const std::vector<std::unique_ptr<Def>>& list, std::string_view id) {
    for (const auto& def : list)
        if (name_Same(def->GetId(), id)) return def.get();
    return nullptr;
}

_ParticleEffectDef* ParticleLibrary::FindEffect(std::string_view id) const { return FindFirst(effects, id); }
_ParticleDef* ParticleLibrary::FindParticle(std::string_view id) const { return FindFirst(particles, id); }

// Of two tables of one name, variants are made from the last.
const _ParticleTableDef* ParticleLibrary::FindBaseTable(std::string_view id) const {
    const _ParticleTableDef* base = nullptr;
    for (const auto& table : tables)
        if (table->variant == 0 && name_Same(table->GetId(), id)) base = table.get();
    return base;
}

_ParticleTableDef* ParticleLibrary::FindTable(std::string_view id, uint32_t modifiers) {
    for (const auto& table : tables)
        if (table->variant == modifiers && name_Same(table->GetId(), id)) return table.get();
    const _ParticleTableDef* base = FindBaseTable(id);
    if (!base) return nullptr;
    auto variant = std::make_unique<_ParticleTableDef>(*this);
    variant->BuildVariant(*base, modifiers);
    return Add(std::move(variant));
}

bool ParticleLibrary::ResolveAll() {
    for (const auto& table : tables)
        if (const _ParticleTableDef* base = table->variant ? FindBaseTable(table->GetId()) : nullptr)
            table->BuildVariant(*base, table->variant);
    bool all = true;
    for (const auto& def : effects) all &= def->ResolveLinks();
    for (const auto& def : particles) all &= def->ResolveLinks();
    return all;
}

// --- Texture records

ParticleTexture* ParticleLibrary::GetTexture(std::string_view file, ParticleBlend blend) {
    for (const auto& texture : textures)
        if (texture->blend == blend && name_Same(texture->file, file)) {
            ++texture->references;
            return texture.get();
        }
    return textures.emplace_back(new ParticleTexture{.file = std::string(file), .blend = blend}).get();
}

void ParticleLibrary::ReleaseTexture(ParticleTexture* texture) {
    if (texture && --texture->references == 0)
        std::erase_if(textures, [&](const auto& held) { return held.get() == texture; });
}

// "Flame.tga" with several frames is "flame_01.tga", "flame_02.tga" ...
static std::string FrameFile(const ParticleGraphic& graphic, int frame) {
    if (graphic.flip_frames == 1) return graphic.file;
    std::string name = graphic.file;
    std::ranges::transform(name, name.begin(), name_Lower);
    return name.substr(0, name.find(".tga")) + text_Format("_%02d.tga", frame + 1);
}

void ParticleLibrary::LoadGraphicTextures(ParticleGraphic* graphic) {
    for (int frame = 0; frame < graphic->flip_frames; ++frame) {
        ReleaseTexture(graphic->textures[frame]);
        graphic->textures[frame] = GetTexture(FrameFile(*graphic, frame), graphic->blend);
    }
}

void ParticleLibrary::ReportFault(const std::string& line) {
    if (std::ranges::find(reported_, line) != reported_.end()) return;
    reported_.push_back(line);
    log_Problem("%s", text_Printable(line).c_str());
}
