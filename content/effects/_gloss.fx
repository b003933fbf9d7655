// What shines: the sky is mirrored in it, the more the flatter one looks at it, and the sun leaves a highlight.
// TexSpecularCtrl says where, ReflectColor how much. SelfLumColor shines from the same places: a lit window.
// The first technique of a type counts, so these stand before the plain ones, which serve without pixel shaders.
#ifdef BLEND_ALPHA
technique Glossy < ttype = 0; useps = true; blending = true; > {
    pass < light_plv = true; zmode = 1; > { vertex = Glossy; pixel = Glossy; blend = alpha; }
}
#else
technique Glossy < ttype = 0; useps = true; > {
    pass { vertex = Glossy; pixel = Glossy; }
    pass < light_opp = true; zmode = 1; fogmode = 2; > { vertex = Lamp; pixel = Lamp; blend = add; }
}
#endif
technique Glint < ttype = 4; > { pass < zmode = 1; fogmode = 2; > { vertex = Glossy; pixel = Glint; blend = add; } }

#include "_scene.fx"
#include "_model.fx"

sampler2D TexSpecularCtrl { filter = linear; };
vec4 ReflectColor, SelfLumColor;

vertex Glossy {
void vertex() {
#ifdef BLEND_ALPHA
    LitModel(true);
#else
    LitModel(false);
#endif
    vec3 view = normalize(at - CameraPos.xyz), mirrored = reflect(view, n);
    float grazing = 1.0 - abs(dot(view, n));
    // The environment cube holds the sky alone: what looks down mirrors the dark ground.
    float sky = clamp(1.0 + 2.0 * mirrored.y, 0.25, 1.0) * (0.2 + 0.9 * grazing * grazing * grazing);
    oCoord[1].xyz = mirrored;
    oCoord[2].xyz = mat3(MatRotSpecular) * (mirrored * mat3(MatCamToWorldRot));   // by way of the camera's axes
    oCoord[3].rgb = ReflectColor.rgb * sky * min(0.4 + 2.0 * DirLightColor.g, 1.0);   // less of it indoors
    oCoord[4].rgb = ReflectColor.rgb * DirLightColor.rgb * 4.0;
    oSpecular = SelfLumColor;
}
}

pixel {
vec3 Highlight() { return texture(TexCubeRotSpecular, coord[2].xyz).rgb * coord[4].rgb + specular.rgb; }
}

pixel Glossy {
vec4 pixel() {
    vec4 c = Surface();
    vec3 shine = (texture(TexCubeEnvironment, coord[1].xyz).rgb * coord[3].rgb + Highlight()) *
                 texture(TexSpecularCtrl, coord[0].xy).rgb;
    return vec4(c.rgb + shine, c.a + shine.g);   // glass hides what is behind it where it mirrors
}
}

// For the glow of bright things.
pixel Glint { vec4 pixel() { return vec4(Highlight() * texture(TexSpecularCtrl, coord[0].xy).rgb, 1.0); } }
