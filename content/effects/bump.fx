// Stones and tiles in relief. TexNormal1 turns each pixel to or from the sun, TexHorizon says how high the sun must
// stand, for each of 16 directions, to reach it, and TexOcclusion how much of the sky it sees. Needs tangents.
EffectInfo < EffectTag = "bump"; EffectName = "Relief"; >;
#define SHADED
#define BLEND_NONE

// Relief glitters without a filter between the textures' levels, and the machines that go without one are the slow ones.
// The first technique of a type counts: otherwise the plain one serves.
#if defined(TRILINEAR) || defined(ANISO)
technique Relief < ttype = 0; useps = true; > {
    pass { vertex = Relief; pixel = Relief; }
    pass < light_opp = true; zmode = 1; fogmode = 2; > { vertex = Lamp; pixel = Lamp; blend = add; }
}
#endif

#include "_scene.fx"
#include "_model.fx"

sampler2D TexNormal1 { filter = best; };
sampler2D TexOcclusion { filter = best; };
sampler3D TexHorizon { filter = linear; };

vertex Relief {
void vertex() {
    LitModel(false);
    vec3 along = normalize(mat3(MatWorld) * tangent), down = normalize(mat3(MatWorld) * binormal);
    mat3 surface = mat3(along, down, n);
    vec3 sun = DirLightVector.xyz * surface;
    oCoord[1] = vec4(sun, atan(sun.y, sun.x + 0.0001) / 6.2832 + 1.0 / 32.0);
    oCoord[2].xyz = vec3(along.y, down.y, n.y);   // up
    oCoord[3].rgb = HemiSkyColor.rgb * coord[1].x;
    oDiffuse.rgb = HemiGroundColor.rgb * coord[1].x;
    oSpecular.rgb = DirLightColor.rgb * (0.35 + 0.65 * coord[1].x);
}
}

pixel Relief {
vec4 pixel() {
    vec2 place = coord[0].xy;
    vec3 n = bx2(texture(TexNormal1, place)).xyz;
    float horizon = texture(TexHorizon, vec3(place, coord[1].w)).a;
    float sun = max(dot(n, coord[1].xyz), 0.0) * clamp((coord[1].z - horizon) * 5.0 + 0.8, 0.0, 1.0);
    vec3 sky = mix(diffuse.rgb, coord[3].rgb, dot(n, coord[2].xyz) * 0.5 + 0.5) * texture(TexOcclusion, place).a;
    vec4 c = texture(TexDiffuse1, place);
    return vec4(c.rgb * (sky + specular.rgb * sun) * 2.0, c.a * diffuse.a);
}
}
