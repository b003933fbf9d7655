// Panes that one sees through.
EffectInfo < EffectTag = "glass_AB"; EffectName = "Glass"; >;
#define BLEND_ALPHA
#include "_gloss.fx"
