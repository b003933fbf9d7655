#include "worldrender/particles/defs/definitions.h"
#include "core/text/format.h"
#include "worldrender/particles/manager.h"
#include "worldrender/particles/services.h"
#include "worldrender/particles/systems/classes.h"
#include <algorithm>

void _DefInterface::SetSourceName(std::string_view file, int line) {
    source_ = file;
    line_ = line;
}

void _DefInterface::ReportFault(std::string_view fault) const {
    if (ptl_Manager) ptl_Manager->Message(std::string(fault));
    library_.ReportFault(text_Format("%s:%d: ", source_.c_str(), line_).append(fault));
}

// --- Tables

void _ParticleTableDef::BuildVariant(const _ParticleTableDef& base, uint32_t modifiers) {
    id_ = base.id_;
    SetSourceName(base.source_, base.line_);
    variant = modifiers;
    entries = base.entries;
    if (modifiers & CURVE_INVERT)
        for (uint8_t& entry : entries) entry = static_cast<uint8_t>(255 - entry);
    if (modifiers & CURVE_REVERSE) std::ranges::reverse(entries);
}

_ParticleTableDef* _ParticleTableDef::Clone(std::string_view id) const {
    auto copy = std::make_unique<_ParticleTableDef>(library_);
    copy->BuildVariant(*this, /*modifiers=*/0);
    copy->SetId(id);
    return library_.Add(std::move(copy));
}

// --- Particles

void _ParticleDef::SetParams(const ParticleParams& block) {
    params = block;
    for (ParticleGraphic& graphic : params.graphics) std::ranges::fill(graphic.textures, nullptr);   // not ours
    system_class = ptl_ChooseSystemClass(params.flags, params.move);
}

void _ParticleDef::ResolveChild() {
    if (!params.has_child) child_resolved_ = true;
    if (child_resolved_) return;
    child = library_.FindParticle(params.child_id);
    if (!child)
        return ReportFault(
            text_Format("UNRESOLVED: PARDEF %s missing child %s", GetId().c_str(), params.child_id.c_str()));
    child_resolved_ = true;

    // No circle exists before this link, so the walk ends.
    const _ParticleDef* descendant = child;
    while (descendant && descendant != this) descendant = descendant->child;
    if (!descendant) return;
    child = nullptr;
    ReportFault(text_Format("%s is its own descendant; it gets no child", GetId().c_str()));
}

bool _ParticleDef::ResolveCurve(ParticleFunc* func) {
    func->entries = nullptr;
    func->peak = CURVE_UNIT;
    if (func->table.empty()) return true;
    const _ParticleTableDef* table = library_.FindTable(func->table, func->modifiers);
    if (!table) {
        ReportFault(text_Format("UNRESOLVED: missing TBLDEF %s", func->table.c_str()));
        return false;
    }
    func->entries = table->entries.data();
    func->peak = std::ranges::max(table->entries);
    return true;
}

bool _ParticleDef::ResolveCurves(ParticleLook* look) {
    return ResolveCurve(&look->alpha_func) && ResolveCurve(&look->red_func) && ResolveCurve(&look->green_func) &&
           ResolveCurve(&look->blue_func) && ResolveCurve(&look->scale_func);
}

bool _ParticleDef::ResolveLinks() {
    ResolveChild();
    tables_resolved_ = ResolveCurve(&params.emit_rate_func) && ResolveCurves(&params);
    for (int i = 0; i < params.graphic_count && tables_resolved_; ++i)
        tables_resolved_ = ResolveCurves(&params.graphics[i]);
    for (int i = 0; i < PTL_COLLIDE_SOUNDS; ++i)
        if (!params.collide_sound[i].empty()) params.collide_sound_id[i] = ptl_FindSound(params.collide_sound[i]);
    return child_resolved_ && tables_resolved_;
}

bool _ParticleDef::IsResolved() const {
    return (child_resolved_ || !params.has_child) && tables_resolved_ && system_class;
}

_ParticleDef* _ParticleDef::Clone(std::string_view id) const {
    auto copy = std::make_unique<_ParticleDef>(library_);
    copy->SetParams(params);
    copy->SetId(id);
    copy->SetSourceName(source_, line_);
    return library_.Add(std::move(copy));
}

// --- Effects

void _ParticleEffectDef::SetMemberNames(std::vector<std::string> names) {
    names_ = std::move(names);
    members_.clear();
    resolved_ = false;
}

bool _ParticleEffectDef::ResolveLinks() {
    members_.clear();
    resolved_ = false;
    for (const std::string& name : names_) {
        _ParticleDef* member = library_.FindParticle(name);
        if (!member) ReportFault(text_Format("UNRESOLVED: EFFDEF %s missing PARDEF %s", id_.c_str(), name.c_str()));
        if (!member || !member->ResolveLinks()) {
            members_.clear();
            return false;
        }
        members_.push_back(member);
    }
    resolved_ = true;
    return true;
}

_ParticleEffectDef* _ParticleEffectDef::Clone(std::string_view id) const {
    auto copy = std::make_unique<_ParticleEffectDef>(*this);
    copy->SetId(id);
    return library_.Add(std::move(copy));
}
