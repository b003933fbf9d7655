// People's faces. TexNormal1 is the fine structure of their skin: creases, pores and bristles as a normal map, and in
// its alpha where it is oily or wet and shines. Needs tangents.
EffectInfo < EffectTag = "face"; EffectName = "Face"; >;
#define SHADED
#define BLEND_NONE

// The first technique of a type counts: otherwise the plain one serves.
technique Skin < ttype = 0; useps = true; > {
    pass { vertex = Skin; pixel = Skin; }
    pass < light_opp = true; zmode = 1; fogmode = 2; > { vertex = Lamp; pixel = Lamp; blend = add; }
}

#include "_scene.fx"
#include "_model.fx"

sampler2D TexNormal1 { filter = best; };

// All ways in the axes of the normal map.
vertex Skin {
void vertex() {
    LitModel(false);
    mat3 surface = mat3(normalize(mat3(MatWorld) * tangent), normalize(mat3(MatWorld) * binormal), n);
    float shade = coord[1].x;
    oCoord[1].xyz = DirLightVector.xyz * surface;
    oCoord[2].xyz = normalize(CameraPos.xyz - at) * surface;
    oCoord[3].xyz = vec3(0.0, 1.0, 0.0) * surface;
    oCoord[4].rgb = HemiSkyColor.rgb * shade;
    oDiffuse.rgb = HemiGroundColor.rgb * shade;
    oSpecular.rgb = DirLightColor.rgb * (0.35 + 0.65 * shade);
}
}

pixel Skin {
vec4 pixel() {
    vec2 place = coord[0].xy;
    vec4 fine = texture(TexNormal1, place);
    // A face that fills few pixels would glitter: its picture has no smaller levels.
    vec2 pixels = fwidth(place);
    float near = clamp(1.5 - 64.0 * max(pixels.x, pixels.y), 0.0, 1.0);
    vec3 n = normalize(vec3(bx2(fine).xy * near, 1.0));
    vec3 sun = coord[1].xyz, eye = normalize(coord[2].xyz);
    // Light comes out of skin again a little beside where it went in, the red furthest.
    const vec3 SPREAD = vec3(0.22, 0.12, 0.09);
    vec3 day = specular.rgb * max((dot(n, sun) + SPREAD) / (1.0 + SPREAD), 0.0);
    vec3 sky = mix(diffuse.rgb, coord[4].rgb, dot(n, coord[3].xyz) * 0.5 + 0.5) * n.z * n.z;   // less in creases
    vec3 halfway = normalize(sun + eye + vec3(0.0, 0.0, 0.0001));   // they may cancel each other out
    float highlight = pow(max(dot(n, halfway), 0.0), 8.0 + 60.0 * fine.a * fine.a) * step(0.0, sun.z);
    float grazing = 1.0 - max(dot(n, eye), 0.0);
    vec3 shine = fine.a * (specular.rgb * highlight + coord[4].rgb * (0.04 + 0.5 * grazing * grazing * grazing));
    vec4 c = texture(TexDiffuse1, place);
    return vec4((c.rgb * (sky + day) + 0.33 * shine) * 2.0, c.a * diffuse.a);
}
}
