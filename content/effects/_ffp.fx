// The plain effects: things of one or two textures, in all the variants that effects.cpp asks for by macros.
// Their records are called FF_ST_OP (single texture, opaque), FF_MT_AB_LUM#UV and so on.
EffectInfo < EffectTag = "_ffp"; EffectName = "Plain"; EffectAlt_UV = true; >;
#include "_scene.fx"
#include "_model.fx"
