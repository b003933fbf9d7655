// Metal, paint and closed windows.
EffectInfo < EffectTag = "gloss"; EffectName = "Glossy"; >;
#define BLEND_NONE
#include "_gloss.fx"
