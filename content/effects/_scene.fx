// What all effects take from the scene, and how it lights and hides things. Every effect includes this file.
// Colours are half range: 0.5 is the full light of a clear day.

shared mat4 MatViewProj;                            // renderer space to the picture
shared mat4 MatCamToWorldRot, MatRotSpecular;       // the camera's axes to the scene's, and to TexCubeRotSpecular's
shared vec4 CameraPos;
shared float FogStart, FogRangeRecip;               // in the picture's depth
shared vec4 ColorSrcGlobalGain;                     // the eye's gain, for what shines by itself: all lights have it already

shared vec4 DirLightVector, DirLightColor;          // towards the sun or moon
shared vec4 HemiGroundColor, HemiSkyColor;          // light from below and from above
shared vec4 PointLightCoordArray[3];                // place, 1 / radius
shared vec4 PointLightColorArray[3];
shared vec4 PointLightAttenArray[3];                // by distance: constant, linear, squared
shared float CurNumPointLights;
shared vec4 PointLightCoord, PointLightColor, PointLightAtten;   // the one of this pass

shared samplerCube TexCubeNormalize, TexCubeEnvironment, TexCubeRotSpecular;
shared sampler2D TexPhongMap, TexClip1D, TexSpot2D, TexDepthGradWrite, TexDepthGradTest;
shared vec4 VecDepthMaskPlane;                      // 0 to 1 from the near to the far side of a shadow
shared float FloatTicks;                            // seconds
shared float TestRelay;

vertex {
vec3 SkyLight(vec3 n) {
    return mix(HemiGroundColor.rgb, HemiSkyColor.rgb, n.y * 0.5 + 0.5) + DirLightColor.rgb * max(dot(n, DirLightVector.xyz), 0.0);
}

// `shade`: how much of the sky a place sees, from the model's maker (tools/models/shade.cpp). The sun comes in at gaps.
vec3 ShadedSkyLight(vec3 n, float shade) {
    return mix(HemiGroundColor.rgb, HemiSkyColor.rgb, n.y * 0.5 + 0.5) * shade +
           DirLightColor.rgb * max(dot(n, DirLightVector.xyz), 0.0) * (0.35 + 0.65 * shade);
}

// All lamps at once, for what is blended and can have no pass for each.
vec3 LampLight(vec3 at, vec3 n) {
    vec3 light = vec3(0.0);
    for (int i = 0; i < int(CurNumPointLights); ++i) {
        vec3 way = PointLightCoordArray[i].xyz - at;
        float far2 = max(dot(way, way), 0.0001), far = sqrt(far2);
        float reach = max(1.0 - far2 * PointLightCoordArray[i].w * PointLightCoordArray[i].w, 0.0);
        light += PointLightColorArray[i].rgb * max(dot(n, way), 0.0) / far * reach
                 / dot(PointLightAttenArray[i].xyz, vec3(1.0, far, far2));
    }
    return light;
}

// 1 is clear air. By distance, not by depth, as the ground has it.
float SceneFog(vec4 picture, vec3 at) {
    float far = picture.z + distance(at, CameraPos.xyz) - picture.w;
    return 1.0 - (far - FogStart) * FogRangeRecip;
}

// For OneLamp: the way to a lamp in its radii, and how it falls off. A software renderer reads a parameter
// anew for every pixel, which costs more than handing it on from here.
vec4 WayToLamp(vec3 at, vec4 lamp, vec4 falloff) {
    return vec4((lamp.xyz - at) * lamp.w, falloff.z / (lamp.w * lamp.w));
}
}

pixel {
// The share of one lamp's light, smooth over the largest wall.
float OneLamp(vec4 way, vec3 n) {
    float far2 = max(dot(way.xyz, way.xyz), 0.000001);
    float facing = max(dot(n, way.xyz), 0.0) * inversesqrt(far2 * max(dot(n, n), 0.0001));
    return facing * max(1.0 - far2, 0.0) / (1.0 + way.w * far2);
}
}
