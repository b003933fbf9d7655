/*
 * Writes the GLSL of both halves of a program from a key. Each half is either a caller's vertex()
 * or pixel() with a frame round it, or, if the caller's text is empty, a fixed shader put together
 * from the key's states. Varyings declares what passes between them and is called with the same
 * key for both, so that they fit. On the pixel side FixedPixel and OwnPixel both define
 * fixed_pixel(), which the main() of PixelEnd calls before the alpha test and fog. The key decides
 * the text alone; numbers that change come in as uniforms, so they need no new program.
 */
#include "platform/gpu/gl/shaders/gltext.h"
#include <algorithm>
#include <cctype>
#include <set>
#include <sstream>
#include <vector>

// Link looks up the name at the number of each GlUniform, so the order here has to be that of the
// enum. Arrays are found by their plain name, which is their first element.
const char* const gl_UniformNames[U_COUNT] = {
    "gpu_Clip",     "gpu_Fix",    "gpu_Eye",      "gpu_Normal",  "gpu_Material", "gpu_Lights", "gpu_Fog",
    "gpu_FogColor", "gpu_Factor", "gpu_AlphaRef", "gpu_VertexC", "gpu_PixelC",   "gpu_T0",     "gpu_T1",
    "gpu_T2",       "gpu_T3",     "gpu_T4",       "gpu_T5",      "gpu_T6",       "gpu_T7",     "gpu_Bump"};

static std::string N(int n) { return std::to_string(n); }

// Finds a word only where no letter, digit or underscore touches it: "tangent" is in "tangent.x"
// but not in "tangents" or "my_tangent". After a miss the search goes on one character later.
bool gl_HasWord(std::string_view text, std::string_view word) {
    // isalnum is undefined for negative values, which a plain char may have beyond ASCII.
    auto letter = [](char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; };
    for (size_t at = text.find(word); at != std::string_view::npos; at = text.find(word, at + 1)) {
        size_t end = at + word.size();
        if ((at == 0 || !letter(text[at - 1])) && (end == text.size() || !letter(text[end]))) return true;
    }
    return false;
}

// Each comment becomes one space, so that the words round it do not grow together. The newline
// that ends a // comment goes with it, so the result is for searching, not for compiling.
std::string gl_WithoutComments(std::string_view text) {
    std::string code;
    while (!text.empty()) {
        std::string_view end = text.starts_with("//") ? "\n" : text.starts_with("/*") ? "*/" : "";
        code += end.empty() ? text.front() : ' ';
        size_t at = end.empty() ? 1 : text.find(end, 2);
        text.remove_prefix(at == text.npos ? text.size() : at + end.size());
    }
    return code;
}

// The lines that #ifdef and #ifndef leave, by what the text itself defines.
static std::string LiveLines(std::string_view text) {
    std::string live;
    std::set<std::string> defined;
    std::vector<bool> taken;   // of the branches round a line
    std::istringstream lines{std::string(text)};
    for (std::string line, directive, name; std::getline(lines, line);) {
        directive.clear(), name.clear();
        std::istringstream(line) >> directive >> name;
        // Expressions are not worked out. The whole text is given back, so that a search finds
        // rather too much than too little.
        if (directive == "#if") return std::string(text);   // any of its branches may be taken
        // Each open branch has one entry, and a line counts only if none of them is false. With A
        // defined, #ifdef A pushes true and #ifndef A false; #else flips the innermost entry only.
        if (directive == "#ifdef" || directive == "#ifndef")
            taken.push_back(defined.contains(name) == (directive == "#ifdef"));
        else if (directive == "#else" && !taken.empty())
            taken.back() = !taken.back();
        else if (directive == "#endif" && !taken.empty())
            taken.pop_back();
        else if (std::ranges::find(taken, false) == taken.end()) {
            // Reached only in live lines, so a #define in a skipped branch defines nothing.
            if (directive == "#define") defined.insert(name);
            live += line + "\n";
        }
    }
    return live;
}

// Gives one bit for each coordinate that the text names: "coord[0]" and "coord[2]" make 5.
// Comments are searched too, so the result may hold more than the shader reads.
uint32_t gl_CoordinatesRead(std::string_view pixelText) {
    uint32_t read = 0;
    std::string text = LiveLines(pixelText);
    for (size_t at = text.find("coord["); at != std::string_view::npos; at = text.find("coord[", at + 1)) {
        // Only a single digit straight before the bracket is taken. "coord[i]" and "coord[10]"
        // both end in 0xff, all eight. The size is checked first, as the text may stop behind the
        // opening bracket.
        char digit = at + 7 < text.size() && text[at + 7] == ']' ? text[at + 6] : 'x';
        if (digit < '0' || digit > '7') return 0xff;   // by a variable
        read |= 1u << (digit - '0');
    }
    return read;
}

namespace {

// Fixed locations make an attribute sit at the same place in every program. gpu_Lights has one
// entry for the end of the loop and six for each light, which leaves room for eight: 1 + 8 * 6 =
// 49.
constexpr char attributes[] = R"(
layout(location = 0) in vec4 gpu_aPosition;
layout(location = 1) in vec4 gpu_aBlendWeight;
layout(location = 2) in vec3 gpu_aNormal;
layout(location = 3) in vec4 gpu_aDiffuse;
layout(location = 4) in vec4 gpu_aSpecular;
layout(location = 5) in vec4 gpu_aBlendIndices;
layout(location = 6) in vec3 gpu_aTangent;
layout(location = 7) in vec3 gpu_aBinormal;
layout(location = 8) in vec4 gpu_aCoord0;
layout(location = 9) in vec4 gpu_aCoord1;
layout(location = 10) in vec4 gpu_aCoord2;
layout(location = 11) in vec4 gpu_aCoord3;
layout(location = 12) in vec4 gpu_aCoord4;
layout(location = 13) in vec4 gpu_aCoord5;
layout(location = 14) in vec4 gpu_aCoord6;
layout(location = 15) in vec4 gpu_aCoord7;
invariant gl_Position;   // later passes over a surface must meet its depth exactly
uniform vec4 gpu_Clip[4], gpu_Fix, gpu_Eye[4], gpu_Normal[3], gpu_Material[5], gpu_Lights[49], gpu_Fog;
uniform vec4 gpu_T0[4], gpu_T1[4], gpu_T2[4], gpu_T3[4], gpu_T4[4], gpu_T5[4], gpu_T6[4], gpu_T7[4];
)";

// What a pixel needs from its vertices, declared alike on both sides.
std::string Varyings(const GlKey& key, const char* direction) {
    // A stage with 0 numbers has no coordinate at all. The other counts must be 2, 3 or 4, since
    // they become the type: vec2, vec3 or vec4.
    std::string text;
    text += std::string(direction) + " vec4 gpu_vDiffuse;\n" + direction + " vec4 gpu_vSpecular;\n";
    if (key.vertexFog) text += std::string(direction) + " float gpu_vFog;\n";
    for (int i = 0; i < GPU_STAGES; ++i)
        if (int n = key.stage[i].numbers) text += std::string(direction) + " vec" + N(n) + " gpu_vCoord" + N(i) + ";\n";
    return text;
}

const char* Numbers(int n) { return n == 2 ? ".xy" : n == 3 ? ".xyz" : ""; }

// ---- Vertices ----

std::string MaterialColor(const GlKey& key, int which) {
    // A colour that the vertices lack falls back to the material. The same index serves
    // key.sources and gpu_Material, in the order of the colours in Lighting().
    uint8_t source = key.sources[which];
    if (source == MCS_COLOR1 && key.hasDiffuse) return "gpu_aDiffuse";
    if (source == MCS_COLOR2 && key.hasSpecular) return "gpu_aSpecular";
    return "gpu_Material[" + N(which) + "]";
}

// One loop for all kinds of lights, so that it needs no other shader when one more is lit. Lighting() defines the four
// colours of the surface, and HIGHLIGHTS where it shines.
constexpr char LIGHT[] = R"(
void light(vec3 eye, vec3 normal) {
    vec3 ambient = gpu_Material[4].rgb, lit = vec3(0.0), shine = vec3(0.0);
    int end = int(gpu_Lights[0].x);
    for (int i = 1; i < end; i += 6) {
        vec3 toLight = gpu_Lights[i + 3].xyz - eye * gpu_Lights[i + 3].w;
        float far = length(toLight);
        toLight /= max(far, 1e-12);
        float fade = max(dot(gpu_Lights[i + 4].xyz, vec3(1.0, far, far * far)), 1e-12);
        float power = far > gpu_Lights[i + 4].w ? 0.0 : 1.0 / fade;
        if (gpu_Lights[i + 2].a > 0.0) {   // a spot: full within its inner cone, nothing outside the outer one
            float inside = -dot(toLight, gpu_Lights[i + 5].xyz) - gpu_Lights[i + 1].a;
            float width = max(gpu_Lights[i].a - gpu_Lights[i + 1].a, 1e-6);
            power *= inside <= 0.0 ? 0.0 : pow(min(inside / width, 1.0), gpu_Lights[i + 5].w);
        }
        float facing = max(dot(normal, toLight), 0.0);
        ambient += gpu_Lights[i].rgb * power;
        lit += gpu_Lights[i + 1].rgb * (power * facing);
#ifdef HIGHLIGHTS
        float glint = max(dot(normal, normalize(toLight + TO_VIEWER)), 0.0);
        if (facing > 0.0) shine += gpu_Lights[i + 2].rgb * (power * pow(glint, gpu_Material[4].a));
#endif
    }
    gpu_vDiffuse = clamp(vec4(EMISSIVE.rgb + AMBIENT.rgb * ambient + DIFFUSE.rgb * lit, DIFFUSE.a), 0.0, 1.0);
#ifdef HIGHLIGHTS
    gpu_vSpecular = clamp(vec4(SPECULAR.rgb * shine, 0.0), 0.0, 1.0);
#else
    gpu_vSpecular = vec4(0.0);
#endif
}
)";

// Each light takes six entries from i on. The first three hold its ambient, diffuse and specular
// colour, with the cosine of the inner cone, that of the outer one and the mark of a spot as their
// alphas. Then follow the place (w 1) or the direction towards it (w 0), the fading with the range
// in w, and the axis of the spot with its power in w. gpu_Lights[0].x is where the loop ends: 13
// for two lights. With cosines 0.9 and 0.7, a point at 0.8 is half way into the edge.
std::string Lighting(const GlKey& key) {
    std::string text;
    static constexpr const char* colours[] = {"DIFFUSE", "AMBIENT", "SPECULAR", "EMISSIVE"};
    for (int i = 0; i < 4; ++i) text += std::string("#define ") + colours[i] + " " + MaterialColor(key, i) + "\n";
    if (key.highlights) text += "#define HIGHLIGHTS\n";
    // The viewer is at the origin of eye space and looks along +z, so a distant one lies towards
    // -z. The line needs no end of its own, as LIGHT starts with one.
    text += std::string("#define TO_VIEWER ") + (key.localViewer ? "normalize(-eye)" : "vec3(0.0, 0.0, -1.0)");
    return text + LIGHT;
}

// Writes the line that fills one gpu_vCoord, from a set of the vertex or from the normal, position
// or reflection in eye space. Those use the eye and normal of PLACE_OBJECT, so a preTransformed
// key cannot ask for them.
std::string Coordinate(const GlKey& key, int stage) {
    const GlStageKey& s = key.stage[stage];
    std::string from, whole;   // as it is, and padded to what a matrix takes: 1 behind the last number, then 0
    int have = 3;
    if (s.source == SOURCE_NORMAL)
        from = "normal";
    else if (s.source == SOURCE_POSITION)
        from = "eye";
    else if (s.source == SOURCE_REFLECTION)
        from = "reflect(normalize(eye), normal)";
    else
        from = "gpu_aCoord" + N(s.source), have = key.setNumbers[s.source & 7];
    // Sources below 8 are the numbers of vertex sets, the others are made from three numbers. A
    // set of two, (0.25, 0.5), becomes (0.25, 0.5, 1, 0), so that row 2 of the matrix shifts it:
    // 0.1 in its x gives 0.35 under an otherwise plain matrix.
    if (s.source >= 8)
        whole = "vec4(" + from + ", 1.0)";
    else if (have <= 1)
        whole = "vec4(" + from + ".x, 1.0, 0.0, 0.0)";
    else if (have == 2)
        whole = "vec4(" + from + ".xy, 1.0, 0.0)";
    else if (have == 3)
        whole = "vec4(" + from + ".xyz, 1.0)";
    else
        whole = from;

    std::string target = "    gpu_vCoord" + N(stage) + " = ";
    if (!s.transformed) {
        if (s.source < 8)
            return target + from + Numbers(s.numbers) + ";\n";   // missing numbers are 0, 0, 1 by themselves
        return target + "vec4(" + from + ", 1.0)" + Numbers(s.numbers) + ";\n";
    }
    // The input is a row that multiplies the matrix from the left, so each number scales one entry
    // of gpu_T. The stage number in the names keeps the variables of several stages apart in one
    // main().
    std::string t = "gpu_T" + N(stage), c = "c" + N(stage);
    return "    vec4 " + c + " = " + whole + ";\n" + target + "(" + c + ".x * " + t + "[0] + " + c + ".y * " + t +
           "[1] + " + c + ".z * " + t + "[2] + " + c + ".w * " + t + "[3])" + Numbers(s.numbers) + ";\n";
}

// The result is the share of the surface's own colour: 1 is clear, 0 is all fog. For linear fog
// with gpu_Fog.x -0.025 and y 1.25, distance 30 gives 0.5. exp2 counts in halves: with z 0.1, half
// is left at distance 10. VFOG_SHADER gets no line here, because OwnVertex writes it.
std::string Fog(const GlKey& key) {
    std::string distance = key.rangeFog ? "length(eye)" : "abs(eye.z)";
    switch (key.vertexFog) {
    case VFOG_SPECULAR:
        return key.hasSpecular ? "    gpu_vFog = gpu_aSpecular.a;\n" : "    gpu_vFog = 1.0;\n";
    case VFOG_LINEAR:
        return "    gpu_vFog = clamp(" + distance + " * gpu_Fog.x + gpu_Fog.y, 0.0, 1.0);\n";
    case VFOG_EXP:
        return "    gpu_vFog = exp2(-" + distance + " * gpu_Fog.z);\n";
    case VFOG_EXP2:
        return "    float deep = " + distance + " * gpu_Fog.w;\n    gpu_vFog = exp2(-deep * deep);\n";
    default:
        return "";
    }
}

// What is given in pixels, and what in space.
constexpr char PLACE_PIXELS[] = R"(
    float w = gpu_aPosition.w > 0.0 ? 1.0 / gpu_aPosition.w : 1.0;
    gl_Position = vec4(gpu_aPosition.xy * gpu_Clip[0].xy + gpu_Clip[0].zw, gpu_aPosition.z * 2.0 - 1.0, 1.0) * w;
)";
// The position counts as a point, its w being left out. Nothing is converted afterwards, so
// gpu_Clip has to lead straight to GL's clip space. eye and normal are the locals that light(),
// Coordinate and Fog use.
constexpr char PLACE_OBJECT[] = R"(
    gl_Position = gpu_aPosition.x * gpu_Clip[0] + gpu_aPosition.y * gpu_Clip[1] + gpu_aPosition.z * gpu_Clip[2] +
                  gpu_Clip[3];
    vec3 eye = gpu_aPosition.x * gpu_Eye[0].xyz + gpu_aPosition.y * gpu_Eye[1].xyz + gpu_aPosition.z * gpu_Eye[2].xyz +
               gpu_Eye[3].xyz;
    vec3 normal = gpu_aNormal.x * gpu_Normal[0].xyz + gpu_aNormal.y * gpu_Normal[1].xyz +
                  gpu_aNormal.z * gpu_Normal[2].xyz;
)";

// Pixel positions carry 1/w: 0.25 gives w 4, and the multiplication by it is undone by GL's own
// division, which leaves the place alone but makes the interpolation right in perspective.
// PLACE_PIXELS has no eye or normal, so a preTransformed key must come without lighting and
// without fog by distance.
std::string FixedVertex(const GlKey& key) {
    std::string text = (key.lighting ? Lighting(key) : "") + "void main() {";
    text += key.preTransformed ? PLACE_PIXELS : PLACE_OBJECT;
    // A normal of length 0 stays as it is, since normalizing would divide by zero.
    if (key.normalize && !key.preTransformed)
        text += "    normal = dot(normal, normal) > 0.0 ? normalize(normal) : normal;\n";
    if (key.lighting)
        text += "    light(eye, normal);\n";
    else
        text += std::string("    gpu_vDiffuse = ") + (key.hasDiffuse ? "gpu_aDiffuse" : "vec4(1.0)") +
                ";\n    gpu_vSpecular = " + (key.hasSpecular ? "gpu_aSpecular" : "vec4(0.0)") + ";\n";
    for (int i = 0; i < GPU_STAGES; ++i)
        if (key.stage[i].numbers) text += Coordinate(key, i);
    return text + Fog(key) + "}\n";
}

// Round a caller's vertex(): what it may use, and what becomes of its results.
constexpr char BEFORE_VERTEX[] = R"(
#define c gpu_VertexC
vec4 position, diffuse, specular, blendWeight, blendIndices, coord[8];
vec3 normal, tangent, binormal;
vec4 oPosition, oDiffuse, oSpecular, oCoord[8];
float oFog;
vec4 transformed(vec4 v, int first) {
    return vec4(dot(v, c[first]), dot(v, c[first + 1]), dot(v, c[first + 2]), dot(v, c[first + 3]));
}
#line 1
)";
// Starts with a line end, so that #undef stands on its own line whatever the caller's text ends
// with. Outputs have defaults before vertex() runs, so one that it leaves out is still defined.
// Depth goes from 0..w to GL's -w..w: z 0 becomes -w, and z w stays w. The sign of y is turned,
// and gpu_Fix shifts x and y by a share of w.
constexpr char AFTER_VERTEX[] = R"(
#undef c
void main() {
    position = gpu_aPosition, normal = gpu_aNormal, diffuse = gpu_aDiffuse, specular = gpu_aSpecular;
    blendWeight = gpu_aBlendWeight, blendIndices = gpu_aBlendIndices, tangent = gpu_aTangent, binormal = gpu_aBinormal;
    coord[0] = gpu_aCoord0, coord[1] = gpu_aCoord1, coord[2] = gpu_aCoord2, coord[3] = gpu_aCoord3;
    coord[4] = gpu_aCoord4, coord[5] = gpu_aCoord5, coord[6] = gpu_aCoord6, coord[7] = gpu_aCoord7;
    oCoord[0] = oCoord[1] = oCoord[2] = oCoord[3] = vec4(0.0, 0.0, 0.0, 1.0);
    oCoord[4] = oCoord[5] = oCoord[6] = oCoord[7] = vec4(0.0, 0.0, 0.0, 1.0);
    oPosition = position, oDiffuse = diffuse, oSpecular = specular, oFog = 1.0;
    vertex();
    gl_Position = vec4(oPosition.x + gpu_Fix.x * oPosition.w, gpu_Fix.y * oPosition.w - oPosition.y,
                       oPosition.z * 2.0 - oPosition.w, oPosition.w);
    gpu_vDiffuse = clamp(oDiffuse, 0.0, 1.0);
    gpu_vSpecular = clamp(oSpecular, 0.0, 1.0);
)";

// AFTER_VERTEX leaves main() open, so that the lines for fog and coordinates can follow; the brace
// is closed at the end. The #line in BEFORE_VERTEX makes the compiler's messages count the
// caller's own lines.
std::string OwnVertex(const GlKey& key, std::string_view own) {
    std::string text = "uniform vec4 gpu_VertexC[" + N(GPU_VERTEX_CONSTANTS) + "];" + BEFORE_VERTEX;
    text += own;
    text += AFTER_VERTEX;
    // Any kind of vertex fog takes oFog here, which is 1, clear, unless vertex() sets it. Without
    // fog in the key, gpu_vFog is not declared and must not be written.
    if (key.vertexFog) text += "    gpu_vFog = clamp(oFog, 0.0, 1.0);\n";
    for (int i = 0; i < GPU_STAGES; ++i)
        if (int n = key.stage[i].numbers)
            text += "    gpu_vCoord" + N(i) + " = oCoord[" + N(i) + "]" + Numbers(n) + ";\n";
    return text + "}\n";
}

// ---- Pixels ----

std::string Argument(uint32_t arg, int stage, bool white, bool alpha) {
    // Gives an expression, a vec3 for colour or a float for alpha, that can stand in a product as
    // it is. In stage 1, TA_TEXTURE with TA_COMPLEMENT becomes "(1.0 - t1.rgb)", and with
    // TA_ALPHAREPLICATE as well "(1.0 - vec3(t1.a))".
    std::string from;
    switch (arg & TA_SELECTMASK) {
    case TA_DIFFUSE:
        from = "gpu_vDiffuse";
        break;
    case TA_CURRENT:
        from = "current";
        break;
    case TA_TEXTURE:
        // A white stage has no sampler and no t variable, so the constant has to stand in for it.
        from = white ? std::string("vec4(1.0)") : "t" + N(stage);
        break;
    case TA_TFACTOR:
        from = "gpu_Factor";
        break;
    case TA_SPECULAR:
        from = "gpu_vSpecular";
        break;
    case TA_TEMP:
        from = "temporary";
        break;
    default:
        from = "vec4(1.0)";
        break;
    }
    if (alpha)
        from += ".a";
    else
        from = arg & TA_ALPHAREPLICATE ? "vec3(" + from + ".a)" : from + ".rgb";
    return arg & TA_COMPLEMENT ? "(1.0 - " + from + ")" : from;
}

// The operation on three colour channels, or on alpha.
std::string Operation(uint32_t op, const uint8_t* args, int stage, bool white, bool alpha) {
    // args[1] and args[2] are the usual two; args[0] is the third, which only TOP_MULTIPLYADD and
    // TOP_LERP read. min, max, clamp and mix take a vec3 with plain floats as well as floats
    // alone, so one text serves colour and alpha.
    std::string a = Argument(args[1], stage, white, alpha), b = Argument(args[2], stage, white, alpha);
    auto third = [&] { return Argument(args[0], stage, white, alpha); };
    auto alphaOfA = [&] { return Argument(args[1], stage, white, /*alpha=*/true); };
    // mix(b, a, f) is a * f + b * (1 - f), so an alpha of 1 shows the first argument.
    auto blend = [&](uint32_t by) {
        return "mix(" + b + ", " + a + ", " + Argument(by, stage, white, /*alpha=*/true) + ")";
    };
    auto clamped = [](const std::string& s) { return "clamp(" + s + ", 0.0, 1.0)"; };
    // Products and mixes of numbers from 0 to 1 stay in that range, so only scaled products, sums
    // and differences are limited. TOP_MODULATE2X makes 0.8 of 0.5 and 0.8; TOP_ADDSIGNED makes
    // 0.6 of 0.7 and 0.4.
    switch (op) {
    case TOP_SELECTARG2:
        return b;
    case TOP_MODULATE:
        return a + " * " + b;
    case TOP_MODULATE2X:
        return "min(" + a + " * " + b + " * 2.0, 1.0)";
    case TOP_MODULATE4X:
        return "min(" + a + " * " + b + " * 4.0, 1.0)";
    case TOP_ADD:
        return "min(" + a + " + " + b + ", 1.0)";
    case TOP_ADDSIGNED:
        return clamped(a + " + " + b + " - 0.5");
    case TOP_ADDSIGNED2X:
        return clamped("(" + a + " + " + b + " - 0.5) * 2.0");
    case TOP_SUBTRACT:
        return "max(" + a + " - " + b + ", 0.0)";
    case TOP_ADDSMOOTH:
        return a + " + " + b + " * (1.0 - " + a + ")";
    case TOP_BLENDDIFFUSEALPHA:
        return blend(TA_DIFFUSE);
    case TOP_BLENDTEXTUREALPHA:
        return blend(TA_TEXTURE);
    case TOP_BLENDFACTORALPHA:
        return blend(TA_TFACTOR);
    case TOP_BLENDCURRENTALPHA:
        return blend(TA_CURRENT);
    // Unlike the blends above, the first argument is not multiplied by the texture's alpha, as it
    // is taken to hold that already.
    case TOP_BLENDTEXTUREALPHAPM:
        return clamped(a + " + " + b + " * (1.0 - " + Argument(TA_TEXTURE, stage, white, /*alpha=*/true) + ")");
    case TOP_MODULATEALPHA_ADDCOLOR:
        return clamped(a + " + " + alphaOfA() + " * " + b);
    case TOP_MODULATECOLOR_ADDALPHA:
        return clamped(a + " * " + b + " + " + alphaOfA());
    case TOP_MODULATEINVALPHA_ADDCOLOR:
        return clamped(a + " + (1.0 - " + alphaOfA() + ") * " + b);
    case TOP_MODULATEINVCOLOR_ADDALPHA:
        return clamped("(1.0 - " + a + ") * " + b + " + " + alphaOfA());
    case TOP_MULTIPLYADD:
        return clamped(third() + " + " + a + " * " + b);
    case TOP_LERP:
        return "mix(" + b + ", " + a + ", " + third() + ")";
    default:
        return a;   // SELECTARG1, PREMODULATE
    }
}

// A stage's texel, as "t" and its number.
std::string Lookup(const GlKey& key, int stage) {
    const GlStageKey& s = key.stage[stage];
    std::string start = "    vec4 t" + N(stage) + " = ", sampler = "(gpu_s" + N(stage) + ", ",
                at = "gpu_vCoord" + N(stage);
    // Stage 0 has none before it; the index is held at 0 and the test for stage > 0 rules it out.
    const GlStageKey& before = key.stage[std::max(stage - 1, 0)];
    // The lookup is bent only if the stage before has a bump operation and a texel to bend by, and
    // only for a flat texture.
    bool bent = stage > 0 && gpu_IsBumpOp(before.colorOp) && before.texture != READ_WHITE && s.texture == READ_PLAIN;
    if (!bent) return start + (s.projected ? "textureProj" : "texture") + sampler + at + ");\n";

    // Each bending stage owns two entries of gpu_Bump, the matrix and then the brightness: stage 1
    // reads 0 and 1 of its predecessor, stage 3 reads 4 and 5. Red and green go from 0..1 to
    // -1..1, so 0.75 shifts by 0.5 before the matrix.
    std::string bump = "t" + N(stage - 1), matrix = "gpu_Bump[" + N(2 * stage - 2) + "]";
    std::string shine = "gpu_Bump[" + N(2 * stage - 1) + "]";
    // The shift is added after the division, so textureProj cannot be used and the division is
    // written out.
    if (s.projected) at += ".xy / " + at + (s.numbers == 3 ? ".z" : ".w");
    std::string text = start + "texture" + sampler + at + " + mat2(" + matrix + ") * (" + bump + ".rg * 2.0 - 1.0));\n";
    if (before.colorOp == TOP_BUMPENVMAPLUMINANCE)
        text += "    t" + N(stage) + ".rgb *= clamp(" + bump + ".b * " + shine + ".x + " + shine + ".y, 0.0, 1.0);\n";
    return text;
}

std::string FixedPixel(const GlKey& key) {
    static constexpr const char* samplers[] = {"", "sampler2D", "samplerCube", "sampler3D"};
    // Samplers have to be declared outside the function but are found in the same loop as its
    // lines, so the two texts grow side by side.
    std::string uniforms, text = "vec4 fixed_pixel() {\n    vec4 current = gpu_vDiffuse, temporary = vec4(0.0);\n";
    // The first stage without a colour operation ends the chain; later ones are not looked at.
    for (int i = 0; i < GPU_STAGES && key.stage[i].colorOp; ++i) {
        const GlStageKey& s = key.stage[i];
        bool white = s.texture == READ_WHITE;
        if (s.texture && !white) {
            uniforms += std::string("uniform ") + samplers[s.texture] + " gpu_s" + N(i) + ";\n";
            text += Lookup(key, i);
            // TOP_PREMODULATE has only passed on its first argument in its own stage. The
            // multiplication is made up for here, where the next texel is known, and before this
            // stage's operation reads current.
            if (i > 0 && key.stage[i - 1].colorOp == TOP_PREMODULATE) text += "    current.rgb *= t" + N(i) + ".rgb;\n";
            if (i > 0 && key.stage[i - 1].alphaOp == TOP_PREMODULATE) text += "    current.a *= t" + N(i) + ".a;\n";
        }
        if (gpu_IsBumpOp(s.colorOp)) continue;   // it only bends the next stage's lookup
        std::string result;
        // Half is taken off both arguments, and the 4 makes up for the two halved ranges: (1, 0.5,
        // 0.5) with itself gives 0.25 * 4 = 1. The one number fills alpha too, so alphaOp is not
        // used.
        if (s.colorOp == TOP_DOTPRODUCT3)
            result = "vec4(clamp(dot(" + Argument(s.colorArg[1], i, white, /*alpha=*/false) + " - 0.5, " +
                     Argument(s.colorArg[2], i, white, /*alpha=*/false) + " - 0.5) * 4.0, 0.0, 1.0))";
        else
            result =
                "vec4(" + Operation(s.colorOp, s.colorArg, i, white, /*alpha=*/false) + ", " +
                (s.alphaOp ? Operation(s.alphaOp, s.alphaArg, i, white, /*alpha=*/true) : std::string("current.a")) +
                ")";
        // The right side still reads the old current and temporary, as the whole vec4 is worked
        // out before it is stored.
        text += std::string("    ") + (s.toTemp ? "temporary" : "current") + " = " + result + ";\n";
    }
    // The highlight is added after all textures, so that they do not darken it. Alpha stays as it
    // was.
    if (key.addSpecular) text += "    current.rgb = min(current.rgb + gpu_vSpecular.rgb, 1.0);\n";
    return uniforms + text + "    return current;\n}\n";
}

// What a caller's pixel() may use.
constexpr char BEFORE_PIXEL[] = R"(
uniform sampler2D s0, s1, s2, s3, s4, s5, s6, s7;
uniform samplerCube cube0, cube1, cube2, cube3, cube4, cube5, cube6, cube7;
uniform sampler3D volume0, volume1, volume2, volume3, volume4, volume5, volume6, volume7;
vec4 diffuse, specular, coord[8];
vec4 bx2(vec4 v) { return v * 2.0 - 1.0; }
#define c gpu_PixelC
#line 1
)";

// The inputs are globals that are filled before pixel() is called. Only stages with numbers in the
// key fill their coord.
std::string OwnPixel(const GlKey& key, std::string_view own) {
    std::string text = "uniform vec4 gpu_PixelC[" + N(GPU_PIXEL_CONSTANTS) + "];" + BEFORE_PIXEL;
    text += own;
    text += "\n#undef c\nvec4 fixed_pixel() {\n    diffuse = gpu_vDiffuse, specular = gpu_vSpecular;\n";
    for (int i = 0; i < GPU_STAGES; ++i) {
        int n = key.stage[i].numbers;
        if (n == 0) continue;
        std::string v = "gpu_vCoord" + N(i), to = "    coord[" + N(i) + "] = ";
        // The division is done beforehand, so that pixel() can use a plain lookup: of three
        // numbers, (2, 4, 8) arrives as (0.25, 0.5, 0, 1). A projected stage needs three or four
        // numbers, as the divisor is the last of them.
        if (key.stage[i].projected)
            text += to + "vec4(" + v + (n == 3 ? ".xy / " + v + ".z, 0.0, 1.0);\n" : ".xyz / " + v + ".w, 1.0);\n");
        else
            text += to + (n == 4 ? v : n == 3 ? "vec4(" + v + ", 1.0)" : "vec4(" + v + ", 0.0, 1.0)") + ";\n";
    }
    return text + "    return pixel();\n}\n";
}

std::string PixelEnd(const GlKey& key) {
    std::string text = "out vec4 gpu_Out;\nvoid main() {\n    vec4 color = fixed_pixel();\n";
    if (key.alphaTest) {
        // These are the opposites of the tests, because the line throws away what fails: a test
        // for >= is written as "<".
        static constexpr const char* fails[] = {"", "true", ">=", "!=", ">", "<=", "==", "<", "false"};
        // Alpha is rounded to steps of 1/255, so that tests for equality can hold: 0.2 becomes 51.
        // gpu_AlphaRef therefore counts from 0 to 255.
        std::string test = key.alphaTest == CMP_NEVER
                               ? "true"
                               : std::string("floor(color.a * 255.0 + 0.5) ") + fails[key.alphaTest] + " gpu_AlphaRef";
        text += "    if (" + test + ") discard;\n";
    }
    // Fog by pixel goes before fog by vertex if the key has both. The formulas are those of Fog(),
    // with the depth of the pixel as the distance.
    if (key.tableFog) {
        text += "    float depth = 1.0 / gl_FragCoord.w;\n";   // the camera's, not the stored one
        if (key.tableFog == FOG_LINEAR)
            text += "    float clear = clamp(depth * gpu_Fog.x + gpu_Fog.y, 0.0, 1.0);\n";
        else if (key.tableFog == FOG_EXP)
            text += "    float clear = exp2(-depth * gpu_Fog.z);\n";
        else
            text += "    float deep = depth * gpu_Fog.w, clear = exp2(-deep * deep);\n";
    } else if (key.vertexFog) {
        text += "    float clear = gpu_vFog;\n";
    }
    // A caller's shader may give more than 1, which would shine through the fog: 3.0 at half fog
    // would leave 1.5 of it instead of 0.5. FixedPixel limits its own sums. Alpha takes no fog.
    if (key.tableFog || key.vertexFog)
        text += std::string("    color.rgb = mix(gpu_FogColor.rgb, ") +
                (key.pixelShader || key.program ? "clamp(color.rgb, 0.0, 1.0)" : "color.rgb") + ", clear);\n";
    return text + "    gpu_Out = color;\n}\n";
}

}   // namespace

GlText gl_WriteText(const GlKey& key, std::string_view ownVertex, std::string_view ownPixel) {
    GlText text;
    // GLSL wants #version before everything else, so all declarations and the caller's text come
    // behind it.
    text.vertex = std::string("#version 330 core\n") + attributes + Varyings(key, "out") +
                  (ownVertex.empty() ? FixedVertex(key) : OwnVertex(key, ownVertex));
    // gpu_Fog is declared in both halves. In a linked program that is one uniform, so its type has
    // to be the same in each.
    text.pixel = "#version 330 core\nuniform vec4 gpu_Fog, gpu_FogColor, gpu_Factor, gpu_Bump[16];\nuniform float "
                 "gpu_AlphaRef;\n" +
                 Varyings(key, "in") + (ownPixel.empty() ? FixedPixel(key) : OwnPixel(key, ownPixel)) + PixelEnd(key);
    return text;
}
