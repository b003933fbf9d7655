/*
 * Turns a parsed effect into values, programs and passes and sends them to the device. Create
 * makes the values first, because AddProgram ties programs to them by plain pointers; the effect,
 * and for shared values the pool too, keeps them alive. Drawing goes through Begin, BeginPass and
 * Commit, which compares the change counter of a value with the one its program last received. A
 * value shared through the pool thus reaches each effect that reads it at that effect's own next
 * Commit.
 */
#include "gfx/effects/effect.h"
#include "core/log/assert.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include <algorithm>
#include <cstring>

// Only a real change raises `changes`, which is what makes Commit send the value again. The
// comparison is by bits, and numbers beyond the size of the value are dropped.
void FxValue::Set(const float* values, int count) {
    size_t n = std::min(data.size(), static_cast<size_t>(count));
    if (std::memcmp(data.data(), values, n * sizeof(float)) == 0) return;
    std::copy_n(values, n, data.begin());
    ++changes;
}

static int NumbersOf(const std::string& type) {
    if (type.starts_with("sampler")) return 0;
    // The matrix is asked for before the last digit is read, which would make it 4; "vec3" gives
    // 3.
    return type == "float" ? 1 : type == "mat4" ? 16 : type.back() - '0';
}

std::unique_ptr<FxEffect> FxEffect::Create(const FxSource& source, FxPool* pool, std::string* errors) {
    auto effect = std::make_unique<FxEffect>();
    effect->info_ = source.info;
    for (const FxParameterSource& p : source.parameters) {
        std::shared_ptr<FxValue> value;
        int numbers = NumbersOf(p.type);
        size_t size = static_cast<size_t>(numbers * std::max(p.count, 1));
        if (auto known = p.shared ? pool->find(p.name) : pool->end(); known != pool->end()) value = known->second;
        // The size alone would not do: a mat4 and a vec4[4] both hold 16 floats, but 16 and 4 for
        // each element.
        if (value && (value->numbers != numbers || value->data.size() != size)) {
            *errors = "the shared parameter " + p.name + " has another type elsewhere";
            return nullptr;
        }
        if (!value) {
            value = std::make_shared<FxValue>(FxValue{p.name, numbers, p.shared, std::vector<float>(size)});
            if (p.shared) pool->emplace(p.name, value);
        }
        // One entry for each parameter, in the order of the source: AddProgram takes the sampling
        // of values_[v] from source.parameters[v].
        effect->values_.push_back(std::move(value));
    }
    for (const FxTechniqueSource& t : source.techniques) {
        Technique technique{t.name, t.annotations, {}};
        for (const FxPassSource& p : t.passes) {
            int program = effect->AddProgram(source, p, errors);
            if (program < 0) return nullptr;
            technique.passes.push_back({p.annotations, program, p.blend, p.fog});
        }
        effect->techniques_.push_back(std::move(technique));
    }
    return effect;
}

// Passes with the same shaders share a program and what it was last sent.
int FxEffect::AddProgram(const FxSource& source, const FxPassSource& pass, std::string* errors) {
    auto same = [&](const Program& p) { return p.vertex == pass.vertex && p.pixel == pass.pixel; };
    auto found = std::find_if(programs_.begin(), programs_.end(), same);
    // An index and not a pointer, since programs_ may still grow and move its elements.
    if (found != programs_.end()) return static_cast<int>(found - programs_.begin());
    Program p{pass.vertex, pass.pixel};
    GpuDevice* gpu = Ghw::GetDevice();
    if (!gpu || gpu->CreateProgram(fx_ShaderText(source, /*pixel=*/false, pass.vertex),
                                   fx_ShaderText(source, /*pixel=*/true, pass.pixel), &p.program, errors) != GPU_OK)
        return -1;
    const std::vector<GpuParameter>& parameters = p.program->Parameters();
    for (size_t i = 0; i < parameters.size(); ++i)
        for (size_t v = 0; v < values_.size(); ++v) {
            if (values_[v]->name != parameters[i].name) continue;
            // A stage below 0 marks plain numbers, the rest are samplers. Their sampling comes
            // from this effect's own declaration, so two effects can filter one shared texture
            // differently.
            if (parameters[i].stage < 0)
                p.bindings.push_back({static_cast<int>(i), values_[v].get(), 0});
            else
                p.samplers.push_back({parameters[i].stage, values_[v].get(), source.parameters[v].sampling});
        }
    programs_.push_back(std::move(p));
    return static_cast<int>(programs_.size()) - 1;
}

FxValue* FxEffect::Find(std::string_view name) const {
    for (const auto& value : values_)
        if (value->name == name) return value.get();
    return nullptr;
}

// Goes by what the linked programs report, not by what is declared; a null value is used by none.
bool FxEffect::Uses(const Technique& technique, const FxValue* value) const {
    auto reads = [value](const auto& item) { return item.value == value; };
    return std::any_of(technique.passes.begin(), technique.passes.end(), [&](const Pass& pass) {
        const Program& p = programs_[static_cast<size_t>(pass.program)];
        return std::any_of(p.bindings.begin(), p.bindings.end(), reads) ||
               std::any_of(p.samplers.begin(), p.samplers.end(), reads);
    });
}

bool FxEffect::ReadsTangents(const Pass& pass) const {
    return programs_[static_cast<size_t>(pass.program)].program->Reads(USE_TANGENT);
}

void FxEffect::BeginPass(int number) {
    ASSERT(current_ && number >= 0 && number < std::ssize(current_->passes));
    // Rows are indexed by FxBlend, source factor first. The last one multiplies: 0.5 drawn over
    // 0.8 leaves 0.5 * 0.8 + 0.8 * 0 = 0.4.
    static constexpr uint32_t FACTORS[4][2] = {{BLEND_ONE, BLEND_ZERO},
                                               {BLEND_SRCALPHA, BLEND_INVSRCALPHA},
                                               {BLEND_SRCALPHA, BLEND_ONE},
                                               {BLEND_DESTCOLOR, BLEND_ZERO}};
    GpuDevice& gpu = *Ghw::GetDevice();
    const Pass& pass = current_->passes[static_cast<size_t>(number)];
    active_ = &programs_[static_cast<size_t>(pass.program)];
    gpu.SetProgram(active_->program);
    gpu.SetRenderState(RS_FOGENABLE, pass.fog);
    gpu.SetRenderState(RS_ALPHABLENDENABLE, pass.blend != FxBlend::None);
    if (pass.blend != FxBlend::None) {
        gpu.SetRenderState(RS_SRCBLEND, FACTORS[static_cast<int>(pass.blend)][0]);
        gpu.SetRenderState(RS_DESTBLEND, FACTORS[static_cast<int>(pass.blend)][1]);
    }
    for (const Sampler& s : active_->samplers) {
        gpu.SetSamplerState(s.stage, SAMP_MINFILTER, s.sampling.filter);
        gpu.SetSamplerState(s.stage, SAMP_MAGFILTER, std::min<uint32_t>(s.sampling.filter, TEXF_LINEAR));
        gpu.SetSamplerState(s.stage, SAMP_MIPFILTER, s.sampling.mipFilter);
        if (s.sampling.filter == TEXF_ANISOTROPIC)
            gpu.SetSamplerState(s.stage, SAMP_MAXANISOTROPY,
                                static_cast<uint32_t>(std::clamp(Ghw::device.maxAnisotropy, 1, 4)));
        for (uint32_t state : {SAMP_ADDRESSU, SAMP_ADDRESSV, SAMP_ADDRESSW})
            gpu.SetSamplerState(s.stage, state, s.sampling.address);
    }
}

void FxEffect::Commit() {
    ASSERT(active_);
    GpuDevice& gpu = *Ghw::GetDevice();
    for (Binding& b : active_->bindings) {
        // `sent` belongs to the program. This relies on a program keeping its numbers while others
        // are in use, so an unchanged value does not go out again after a switch.
        if (b.sent == b.value->changes) continue;
        b.sent = b.value->changes;
        // The count is in elements: vec4[8] holds 32 floats, 32 / 4 = 8. The max avoids a division
        // by 0.
        active_->program->Set(b.parameter, b.value->data.data(),
                              static_cast<int>(b.value->data.size()) / std::max(b.value->numbers, 1));
    }
    // Textures go out every time, as the stages belong to the device and another program may have
    // filled them since.
    for (const Sampler& s : active_->samplers) gpu.SetTexture(s.stage, s.value->texture);
}

void fx_Finish() {
    if (GpuDevice* gpu = Ghw::GetDevice()) gpu->SetProgram(nullptr);
    Ghw::ResetStateCache();
}
