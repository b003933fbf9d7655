// One compiled effect: its techniques, ready to draw with.
//
//     effect.Begin(technique);  effect.BeginPass(0);  set values;  effect.Commit();  draw;  effect.End();
//
// A pass sets its shaders, blending, fog switch and samplers and puts nothing back: fx_Finish when all is drawn.
#pragma once
#include "gfx/effects/fxsource.h"
#include <map>
#include <memory>

// The values that all effects share, by name.
using FxPool = std::map<std::string, std::shared_ptr<FxValue>, std::less<>>;

class FxEffect {
public:
    // Null with a text in `errors` when it cannot be compiled.
    static std::unique_ptr<FxEffect> Create(const FxSource& source, FxPool* pool, std::string* errors);

    struct Pass {
        FxAnnotations annotations;
        int program = 0;
        FxBlend blend;
        bool fog;
    };
    struct Technique {
        std::string name;
        FxAnnotations annotations;
        std::vector<Pass> passes;
    };
    const FxAnnotations& Info() const { return info_; }
    const std::vector<Technique>& Techniques() const { return techniques_; }

    FxValue* Find(std::string_view name) const;   // null: not declared
    bool Uses(const Technique& technique, const FxValue* value) const;
    bool ReadsTangents(const Pass& pass) const;

    void Begin(const Technique* technique) { current_ = technique; }
    void BeginPass(int pass);
    void Commit();   // sends the values that have changed

private:
    struct Binding {
        int parameter;
        const FxValue* value;
        uint32_t sent;
    };
    struct Sampler {
        int stage;
        const FxValue* value;
        FxSampling sampling;
    };
    struct Program {
        std::string vertex, pixel;   // names
        GpuProgramRef program;
        std::vector<Binding> bindings;
        std::vector<Sampler> samplers;
    };
    int AddProgram(const FxSource& source, const FxPassSource& pass, std::string* errors);

    FxAnnotations info_;
    std::vector<std::shared_ptr<FxValue>> values_;
    std::vector<Technique> techniques_;
    std::vector<Program> programs_;
    const Technique* current_ = nullptr;
    Program* active_ = nullptr;
};

void fx_Finish();   // gives the device back to materials
