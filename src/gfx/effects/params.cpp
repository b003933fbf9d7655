/*
 * Holds a constant table that turns the number of an effect parameter into its name, for textures,
 * matrices, vectors and single numbers alike.
 */
#include "gfx/effects/params.h"

// The place in the list is the number, so a name put in or taken out in the middle shifts those
// behind it: CameraPos stands at 61 and AlphaTestFlag at 86. Numbers without a name hold null, so
// a reader has to test the pointer before using it as text.
const char* const fx_ParamNames[EFFECT_PARAMS] = {
    nullptr, "TexDiffuse1", "TexDiffuse2", nullptr, nullptr, nullptr, nullptr, nullptr,
    "TexNormal1", "TexNormal2", "TexHorizon", "TexOcclusion", "TexSpecularCtrl", nullptr, nullptr, nullptr,
    nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
    nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
    "TexCubeNormalize", "TexCubeEnvironment", "TexCubeRotSpecular", "TexPhongMap",
    "TexClip1D", "TexSpot2D", "TexDepthGradWrite", "TexDepthGradTest",
    "TexAngleMap", "TexCurProj", "TexCookie", "MatWorldViewProj",
    "MatWorld", "MatWorldView", "MatViewProj", "MatWorldInvTrans",
    "MatCamToWorldRot", "MatRotSpecular", "MatTexClipPlane", "VecTexClipPlane",
    "MatTexCoord1", "VecDepthMaskPlane", "FogStart", "FogRangeRecip",
    nullptr, "ReflectColor", "SelfLumColor", "AlphaGenValue",
    nullptr, "CameraPos", "DirLightVector", "DirLightColor",
    "HemiGroundColor", "HemiSkyColor", "AmbientColor", nullptr,
    "ColorSrcGlobalGain", "PointLightCoord", "PointLightColor", "PointLightAtten",
    "PointLightRangeRecip", "PointLightCoordArray", "PointLightColorArray", "PointLightAttenArray",
    "CurNumPointLights", "ShadowProjCenter", "ShadowProjRangeRecip", "SpotLightProjMatrix",
    "TexProjMatrix1", "ReflectBumpDepth", "SkinWorldMatrixArray", "SkinModelLightArray",
    "DisplaceAmount", "FloatTicks", "AlphaTestFlag",
};
