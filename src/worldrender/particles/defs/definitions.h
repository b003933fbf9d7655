// Particle definitions and the library that holds them. An effect definition names particle definitions, one for each
// of its emitters; those name table definitions, their curves. Names are compared in any letter case, and the first
// of a name wins. Nothing is removed while the library lives, so pointers to definitions stay good.
// The game itself does not call GetSourceName and GetTypeName.
#pragma once
#include "worldrender/particles/defs/params.h"
#include <array>
#include <cstdio>
#include <memory>
#include <string_view>
#include <vector>

class ParticleLibrary;
struct ParticleSystemClass;

class _DefInterface {
public:
    explicit _DefInterface(ParticleLibrary& library) : library_(library) {}
    virtual ~_DefInterface() = default;

    virtual const std::string& GetId() const = 0;
    virtual void SetId(std::string_view id) = 0;
    virtual bool ResolveLinks() = 0;   // looks up what it names; false when something is missing
    virtual bool IsResolved() const = 0;
    virtual bool WriteText(std::FILE* file) const = 0;
    virtual _DefInterface* Clone(std::string_view id) const = 0;   // the copy joins the library
    virtual const char* GetTypeName() const = 0;

    void SetSourceName(std::string_view file, int line = 0);
    const std::string& GetSourceName() const { return source_; }
    void ReportFault(std::string_view fault) const;   // with its file and line

protected:
    ParticleLibrary& library_;
    std::string source_;
    int line_ = 0;
};

class _ParticleTableDef final : public _DefInterface {
public:
    using _DefInterface::_DefInterface;
    const std::string& GetId() const override { return id_; }
    void SetId(std::string_view id) override { id_ = id; }
    bool ResolveLinks() override { return true; }
    bool IsResolved() const override { return true; }
    bool WriteText(std::FILE* file) const override;
    _ParticleTableDef* Clone(std::string_view id) const override;
    const char* GetTypeName() const override { return "TableDef"; }

    void BuildVariant(const _ParticleTableDef& base, uint32_t modifiers);

    std::array<uint8_t, CURVE_ENTRIES> entries = {};
    uint32_t variant = 0;   // CurveModifier; 0: as it was read

private:
    std::string id_;
};

class _ParticleDef final : public _DefInterface {
public:
    using _DefInterface::_DefInterface;
    const std::string& GetId() const override { return params.id; }
    void SetId(std::string_view id) override { params.id = id; }
    bool ResolveLinks() override;
    bool IsResolved() const override;
    bool WriteText(std::FILE* file) const override;
    _ParticleDef* Clone(std::string_view id) const override;
    const char* GetTypeName() const override { return "ParticleDef"; }

    void SetParams(const ParticleParams& block);   // and chooses the system class

    ParticleParams params;
    const ParticleSystemClass* system_class = nullptr;   // null: none fits, and it never spawns
    _ParticleDef* child = nullptr;

private:
    void ResolveChild();
    bool ResolveCurve(ParticleFunc* func);
    bool ResolveCurves(ParticleLook* look);
    bool child_resolved_ = false, tables_resolved_ = false;
};

class _ParticleEffectDef final : public _DefInterface {
public:
    _ParticleEffectDef(std::string_view id, ParticleLibrary& library) : _DefInterface(library), id_(id) {}
    const std::string& GetId() const override { return id_; }
    void SetId(std::string_view id) override { id_ = id; }
    bool ResolveLinks() override;
    bool IsResolved() const override { return resolved_; }
    bool WriteText(std::FILE* file) const override;
    _ParticleEffectDef* Clone(std::string_view id) const override;
    const char* GetTypeName() const override { return "EffectDef"; }

    void SetMemberNames(std::vector<std::string> names);   // it is unresolved afterwards
    size_t GetMemberCount() const { return names_.size(); }
    const std::string& GetMemberName(size_t i) const { return resolved_ ? members_[i]->GetId() : names_[i]; }
    const std::vector<_ParticleDef*>& GetMembers() const { return members_; }   // empty while unresolved

private:
    std::string id_;
    bool resolved_ = true;
    std::vector<std::string> names_;
    std::vector<_ParticleDef*> members_;
};

struct ParticleTexturePage;

// One picture file in one blend mode, shared by the graphics that name it.
struct ParticleTexture {
    std::string file;
    ParticleBlend blend = PTL_BLEND;
    int references = 1;
    int width = 0, height = 0;                   // 0 until the file was looked at
    const ParticleTexturePage* page = nullptr;   // null: drawn without a texture
    float u0 = 0, v0 = 0, u1 = 0, v1 = 0;        // its place on the page
    float inset = 0;                             // left out on each side, so that neighbours do not bleed in
};

class ParticleLibrary {
public:
    _ParticleEffectDef* Add(std::unique_ptr<_ParticleEffectDef> def);
    _ParticleDef* Add(std::unique_ptr<_ParticleDef> def);   // and makes the records of its textures
    _ParticleTableDef* Add(std::unique_ptr<_ParticleTableDef> def);

    _ParticleEffectDef* FindEffect(std::string_view id) const;   // null: none
    _ParticleDef* FindParticle(std::string_view id) const;
    _ParticleTableDef* FindTable(std::string_view id, uint32_t modifiers);   // makes the variant when it is new
    bool ResolveAll();

    ParticleTexture* GetTexture(std::string_view file, ParticleBlend blend);
    void ReleaseTexture(ParticleTexture* texture);

    // To the log, once for each text: links are resolved again for every mission.
    void ReportFault(const std::string& line);

    std::vector<std::unique_ptr<_ParticleEffectDef>> effects;
    std::vector<std::unique_ptr<_ParticleDef>> particles;
    std::vector<std::unique_ptr<_ParticleTableDef>> tables;
    std::vector<std::unique_ptr<ParticleTexture>> textures;

private:
    const _ParticleTableDef* FindBaseTable(std::string_view id) const;
    void LoadGraphicTextures(ParticleGraphic* graphic);
    std::vector<std::string> reported_;
};
