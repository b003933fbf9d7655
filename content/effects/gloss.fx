// Metal, paint and closed windows.
EffectInfo < EffectTag = "gloss"; EffectName = "Glossy"; >;
#define SHADED
#define BLEND_NONE
#include "_gloss.fx"
