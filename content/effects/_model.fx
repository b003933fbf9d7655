// The techniques that every model needs, for rigid parts and (SKINNED) for skins over bones.
// TEX_MULTIPLE: a second texture darkens the first. SELFLUM: shines by itself. TEX_UVXFORM: the texture moves.

sampler2D TexDiffuse1 { filter = best; };
float AlphaGenValue;
#ifdef TEX_MULTIPLE
sampler2D TexDiffuse2 { filter = best; };
#endif
#ifdef TEX_UVXFORM
mat4 MatTexCoord1;
#endif
#ifdef SKINNED
mat4 SkinWorldMatrixArray[16];
#endif
mat4 MatWorld, MatWorldViewProj;
vec4 VecTexClipPlane;                               // 0.5 at the water, more above it
mat4 TexProjMatrix1;                                // places in the scene to the ground's picture
sampler2D TexCurProj { address = clamp; };

vertex {
vec3 at, n;   // in the scene

void PlaceModel() {
#ifdef SKINNED
    ivec4 bone = ivec4(blendIndices);
    float last = 1.0 - blendWeight.x - blendWeight.y - blendWeight.z;
    mat4 world = SkinWorldMatrixArray[bone.x] * blendWeight.x + SkinWorldMatrixArray[bone.y] * blendWeight.y +
                 SkinWorldMatrixArray[bone.z] * blendWeight.z + SkinWorldMatrixArray[bone.w] * last;
    at = (world * position).xyz;
    n = normalize(mat3(world) * normal);
    oPosition = MatViewProj * vec4(at, 1.0);
#else
    at = (MatWorld * position).xyz;
    n = normalize(mat3(MatWorld) * normal);
    oPosition = MatWorldViewProj * position;
#endif
}

vec4 TextureCoords() {
#ifdef TEX_UVXFORM
    return vec4((MatTexCoord1 * vec4(coord[0].xy, 1.0, 0.0)).xy, coord[1].xy);
#else
    return vec4(coord[0].xy, coord[1].xy);
#endif
}

// Lamps: all at once, where no pass of their own adds them.
void LitModel(bool lamps) {
    PlaceModel();
    oFog = SceneFog(oPosition, at);
    oCoord[0] = TextureCoords();
#ifdef SELFLUM
    oDiffuse = vec4(ColorSrcGlobalGain.rgb * 0.5, AlphaGenValue);
#else
#ifdef SHADED
    vec3 light = ShadedSkyLight(n, coord[1].x);
#else
    vec3 light = SkyLight(n);
#endif
    if (lamps) light += LampLight(at, n);
    oDiffuse = vec4(light, AlphaGenValue);
#endif
}
}

pixel {
vec4 Surface() {
    vec4 c = texture(TexDiffuse1, coord[0].xy);
#ifdef TEX_MULTIPLE
    c.rgb *= texture(TexDiffuse2, coord[0].zw).rgb;
#endif
    return vec4(c.rgb * diffuse.rgb * 2.0, c.a * diffuse.a);
}
}

#ifdef BLEND_NONE
vertex Lit { void vertex() { LitModel(false); } }
// By as many lamps, in the one pass that also draws the surface.
vertex {
void LitByLamps() {
    LitModel(false);
    oCoord[1].xyz = n;
    oCoord[2] = WayToLamp(at, PointLightCoordArray[0], PointLightAttenArray[0]);
}
}
pixel {
vec4 Lighter(vec3 lamps) {
    vec4 c = texture(TexDiffuse1, coord[0].xy);
#ifdef TEX_MULTIPLE
    c.rgb *= texture(TexDiffuse2, coord[0].zw).rgb;
#endif
    return vec4(c.rgb * (diffuse.rgb + lamps) * 2.0, c.a * diffuse.a);
}
}
vertex LitBy1 { void vertex() { LitByLamps(); } }
vertex LitBy2 {
void vertex() {
    LitByLamps();
    oCoord[3] = WayToLamp(at, PointLightCoordArray[1], PointLightAttenArray[1]);
}
}
vertex LitBy3 {
void vertex() {
    LitByLamps();
    oCoord[3] = WayToLamp(at, PointLightCoordArray[1], PointLightAttenArray[1]);
    oCoord[4] = WayToLamp(at, PointLightCoordArray[2], PointLightAttenArray[2]);
}
}
pixel LitBy1 { vec4 pixel() { return Lighter(PointLightColorArray[0].rgb * OneLamp(coord[2], coord[1].xyz)); } }
pixel LitBy2 {
vec4 pixel() {
    return Lighter(PointLightColorArray[0].rgb * OneLamp(coord[2], coord[1].xyz) +
                   PointLightColorArray[1].rgb * OneLamp(coord[3], coord[1].xyz));
}
}
pixel LitBy3 {
vec4 pixel() {
    return Lighter(PointLightColorArray[0].rgb * OneLamp(coord[2], coord[1].xyz) +
                   PointLightColorArray[1].rgb * OneLamp(coord[3], coord[1].xyz) +
                   PointLightColorArray[2].rgb * OneLamp(coord[4], coord[1].xyz));
}
}
#else
vertex Lit { void vertex() { LitModel(true); } }
#endif
pixel Lit { vec4 pixel() { return Surface(); } }

// A lamp's light, added to what is there.
vertex Lamp {
void vertex() {
    PlaceModel();
    oFog = SceneFog(oPosition, at);
    oCoord[0] = TextureCoords();
    oCoord[1] = WayToLamp(at, PointLightCoord, PointLightAtten);
    oCoord[2].xyz = n;
    oDiffuse = vec4(PointLightColor.rgb * 0.0625, AlphaGenValue);
}
}
pixel Lamp {
vec4 pixel() {
    vec4 c = Surface();
    return vec4(c.rgb * 16.0 * OneLamp(coord[1], coord[2].xyz), c.a);
}
}

vertex Clipped {
void vertex() {
    LitModel(true);
    oCoord[1].x = VecTexClipPlane.w + at.y - MatWorld[3].y;   // from the model's origin to where its bones have put it
}
}
pixel Clipped {
vec4 pixel() {
    vec4 surface = Surface();   // read before the discard: behind it a graphics card does not know how fine
    if (coord[1].x < 0.5) discard;
    return surface;
}
}

// Black where it stands in the light; lamps also want to know how far off, in alpha.
vertex Shadow {
void vertex() {
    PlaceModel();
    oCoord[0] = TextureCoords();
    oCoord[0].z = dot(vec4(at, 1.0), VecDepthMaskPlane);
}
}
pixel SunShadow { vec4 pixel() { return vec4(0.0, 0.0, 0.0, texture(TexDiffuse1, coord[0].xy).a); } }
pixel LightShadow {
vec4 pixel() {
    if (texture(TexDiffuse1, coord[0].xy).a < 0.5) discard;
    return vec4(0.0, 0.0, 0.0, clamp(coord[0].z, 0.0, 1.0));
}
}

// People who lie low take on the colour of what they lie on.
vertex OnGround {
void vertex() {
    LitModel(true);
    oCoord[1] = TexProjMatrix1 * vec4(at, 1.0);
}
}
pixel OnGround {
vec4 pixel() {
    vec4 c = Surface();
    vec3 ground = texture(TexCurProj, coord[1].xy).rgb;
    return vec4(mix(c.rgb, ground * diffuse.rgb * 2.0, 0.5), c.a);
}
}

#ifdef BLEND_NONE
technique Normal < ttype = 0; > {
#ifdef SELFLUM
    pass { vertex = Lit; pixel = Lit; }
#else
    pass < lamps = 0; > { vertex = Lit; pixel = Lit; }
    pass < lamps = 1; light_plv = true; > { vertex = LitBy1; pixel = LitBy1; }
    pass < lamps = 2; light_plv = true; > { vertex = LitBy2; pixel = LitBy2; }
    pass < lamps = 3; light_plv = true; > { vertex = LitBy3; pixel = LitBy3; }
#endif
}
technique Clipped < ttype = 3; > { pass < light_plv = true; > { vertex = Clipped; pixel = Clipped; } }
// Only for what is opaque: the ordinary draw follows, and would blend everything else a second time.
technique OnGround < ttype = 5; > { pass < light_plv = true; > { vertex = OnGround; pixel = OnGround; } }
#endif
#ifdef BLEND_ALPHA
technique Normal < ttype = 0; blending = true; > { pass < light_plv = true; > { vertex = Lit; pixel = Lit; blend = alpha; } }
technique Clipped < ttype = 3; blending = true; > { pass < light_plv = true; > { vertex = Clipped; pixel = Clipped; blend = alpha; } }
#endif
#ifdef BLEND_ADD
technique Normal < ttype = 0; blending = true; > { pass < light_plv = true; fogmode = 2; > { vertex = Lit; pixel = Lit; blend = add; } }
technique Clipped < ttype = 3; blending = true; > { pass < light_plv = true; fogmode = 2; > { vertex = Clipped; pixel = Clipped; blend = add; } }
#else
technique SunShadow < ttype = 1; > { pass { vertex = Shadow; pixel = SunShadow; fog = off; } }
technique LightShadow < ttype = 2; > { pass { vertex = Shadow; pixel = LightShadow; fog = off; } }
#endif
