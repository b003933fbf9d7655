// The plain effect for what the content's own models are made of: opaque, with one texture, darker in corners. Its name
// stands before the other effects': walls are to be drawn first, as they hide the rest.
EffectInfo < EffectTag = "ambient"; EffectName = "Shaded"; EffectAlt_UV = true; >;
#define SHADED
#define BLEND_NONE
#include "_scene.fx"
#include "_model.fx"
