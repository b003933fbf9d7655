// Bodies whose skin bends over up to 16 bones.
EffectInfo < EffectTag = "skin"; EffectName = "Skin over bones"; >;
#define SKINNED
#define BLEND_NONE
#include "_scene.fx"
#include "_model.fx"
