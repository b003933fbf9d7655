/*
 * Turns keys into linked GL programs and keeps them in one table for the whole run. A caller's
 * text first gets a number; keys carry that number, so that gl_Link can find the text again, have
 * gl_WriteText wrap it and build the program when a key is first met. gl_CreateShader and
 * gl_CreateProgram compile only to test a text and to learn its parameters, and delete the GL
 * objects again. Changes are tracked by stamps of one clock: GlOwnProgram::Set stamps a value, and
 * gl_SendOwn uploads those newer than what the program holds. For that the linked program must be
 * the one in use.
 */
#include "platform/gpu/gl/shaders/glprograms.h"
#include "core/log/log.h"
#include "platform/gpu/gl/window/gldebug.h"
#include <algorithm>
#include <cstring>
#include <unordered_map>

// Hash and comparison both work on the raw bytes of a key, so equal keys hash alike, but padding
// would count too. The size of GlKey has to be a multiple of 4, or the copy would not fit the
// words.
struct KeyHash {
    size_t operator()(const GlKey& key) const {
        uint32_t words[sizeof(GlKey) / 4];
        std::memcpy(words, &key, sizeof key);
        uint64_t hash = 0;
        // A product carries bits only upwards; the shift brings high ones down again, so that each
        // word also reaches the low bits of the hash.
        for (uint32_t w : words) hash = (hash ^ w) * 0x9e3779b97f4a7c15ull, hash ^= hash >> 29;
        return hash;
    }
};
struct KeyEqual {
    bool operator()(const GlKey& a, const GlKey& b) const { return std::memcmp(&a, &b, sizeof a) == 0; }
};

static struct {
    // Slot 0 is filled from the start and NumberOf searches behind it, so callers' texts count
    // from 1. Texts are only added: removing one would shift the numbers in keys.
    std::vector<std::string> texts{""};   // of callers' shaders, by number
    // The elements of an unordered_map stay where they are when it grows, so the pointers that
    // gl_Link gives out remain good.
    std::unordered_map<GlKey, GlLinked, KeyHash, KeyEqual> linked;
    uint64_t clock = 0;
} programs;

// The first stamp is 1, which leaves 0 to mean "not yet" in sent, changed and owner.
uint64_t gl_Tick() { return ++programs.clock; }

// The same text always has the same number, so that loading it again finds what was compiled.
static uint32_t NumberOf(std::string_view text) {
    auto& texts = programs.texts;
    auto at = std::find(texts.begin() + 1, texts.end(), text);
    // insert returns the place of the new text; the old iterator is void once the vector has
    // grown.
    if (at == texts.end()) at = texts.insert(at, std::string(text));
    return static_cast<uint32_t>(at - texts.begin());
}

GlShader::GlShader(GpuShaderKind k, std::string_view text)
    : GpuShader(k), number(NumberOf(text)), coordinates(k == GpuShaderKind::Pixel ? gl_CoordinatesRead(text) : 0) {}

// Gives 0 on failure and appends the log to errors, which must not be null. The caller deletes the
// shader.
static GLuint Compile(GLenum kind, const std::string& text, std::string* errors) {
    GLuint shader = glCreateShader(kind);
    const char* source = text.c_str();
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    GLint good = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &good);
    if (good) {
        gl_KeepShader(kind, text);
        return shader;
    }
    char log[4096] = "";
    glGetShaderInfoLog(shader, sizeof log, nullptr, log);
    *errors += log;
    glDeleteShader(shader);
    return 0;
}

// Both halves are compiled even if the first one fails, so that errors tells of both. The result
// is 0 unless everything went well, and belongs to the caller.
static GLuint Build(const GlText& text, std::string* errors) {
    GLuint vertex = Compile(GL_VERTEX_SHADER, text.vertex, errors),
           pixel = Compile(GL_FRAGMENT_SHADER, text.pixel, errors);
    GLuint program = 0;
    if (vertex && pixel) {
        program = glCreateProgram();
        glAttachShader(program, vertex);
        glAttachShader(program, pixel);
        glLinkProgram(program);
        GLint good = 0;
        glGetProgramiv(program, GL_LINK_STATUS, &good);
        if (!good) {
            char log[4096] = "";
            glGetProgramInfoLog(program, sizeof log, nullptr, log);
            *errors += log;
            glDeleteProgram(program);
            program = 0;
        }
    }
    glDeleteShader(vertex);   // 0 is ignored; linked programs keep theirs
    glDeleteShader(pixel);
    return program;
}

// The samplers that are declared for everybody sit at their stages.
static uint32_t PlaceSamplers(GLuint program) {
    // Needs the program in use, as glUniform1i writes to that one. "cube2", for example, is set to
    // unit 2 and adds bit 4 to the result.
    uint32_t read = 0;
    for (int i = 0; i < GPU_STAGES; ++i)
        for (const char* name : {"gpu_s", "s", "cube", "volume"}) {
            GLint at = glGetUniformLocation(program, (name + std::to_string(i)).c_str());
            // Names that the text does not declare, or that the linker dropped as unread, have no
            // location.
            if (at < 0) continue;
            glUniform1i(at, i);
            read |= 1u << i;
        }
    return read;
}

static GlLinked Link(const GlKey& key, GlOwnProgram* own, std::string* errors) {
    GlLinked linked;
    const std::string &vertex = programs.texts[key.vertexShader], &pixel = programs.texts[key.pixelShader];
    linked.name = Build(gl_WriteText(key, vertex, pixel), errors);
    linked.preTransformed = key.preTransformed;
    // A failed build keeps its empty lists, so no uniform is looked for in it.
    if (!linked.name) return linked;
    // Setting the sampler units below needs the program in use. It stays in use, so linking a new
    // key changes GL's current program.
    glUseProgram(linked.name);
    for (int u = 0; u < U_COUNT; ++u) {
        GLint at = glGetUniformLocation(linked.name, gl_UniformNames[u]);
        if (at >= 0) linked.uniforms.push_back({static_cast<GlUniform>(u), at});
    }
    linked.samplers = PlaceSamplers(linked.name);
    if (own)
        for (const GpuParameter& p : own->Parameters()) {
            GLint at = glGetUniformLocation(linked.name, p.name.c_str());
            // Samplers get an entry as well, always -1, so that own has the same indices as the
            // parameters and values in gl_SendOwn. Their unit is set once, here.
            linked.own.push_back(p.stage < 0 ? at : -1);
            if (p.stage < 0 || at < 0) continue;
            glUniform1i(at, p.stage);
            linked.samplers |= 1u << p.stage;
        }
    return linked;
}

// A key that does not link is stored too, with name 0: the problem is logged once and the text is
// not compiled again at each use. After the first call for a key, own is not looked at.
GlLinked* gl_Link(const GlKey& key, GlOwnProgram* own) {
    auto at = programs.linked.find(key);
    if (at == programs.linked.end()) {
        std::string errors;
        at = programs.linked.emplace(key, Link(key, own, &errors)).first;
        if (!errors.empty()) log_Problem("A shader does not compile: %s", errors.c_str());
    }
    return &at->second;
}

int gl_CreateShader(GpuShaderKind kind, std::string_view text, GpuShaderRef* out, std::string* errors) {
    *out = nullptr;
    GlKey key{};
    std::string log;
    bool vertex = kind == GpuShaderKind::Vertex;
    // All eight coordinates are declared in full, since no draw has told yet which of them it
    // supplies.
    for (int i = 0; i < GPU_STAGES; ++i) key.stage[i].numbers = 4;
    GlText whole = gl_WriteText(key, vertex ? text : "", vertex ? "" : text);
    GLuint shader =
        vertex ? Compile(GL_VERTEX_SHADER, whole.vertex, &log) : Compile(GL_FRAGMENT_SHADER, whole.pixel, &log);
    // Also set on success, when it is empty, because Compile adds a log only when it fails.
    if (errors) *errors = log;
    if (!shader) return GPU_FAILED;
    glDeleteShader(shader);
    *out = std::make_shared<GlShader>(kind, text);
    return GPU_OK;
}

// ---- Programs with parameters of their own ----

static int NumbersOf(GLenum type) {
    // How many floats one element takes in GlOwnProgram::Value, where whole numbers and bools are
    // floats too. 0 stands for types that cannot be set this way, samplers among them.
    switch (type) {
    case GL_FLOAT:
    case GL_INT:
    case GL_BOOL:
        return 1;
    case GL_FLOAT_VEC2:
    case GL_INT_VEC2:
    case GL_BOOL_VEC2:
        return 2;
    case GL_FLOAT_VEC3:
    case GL_INT_VEC3:
    case GL_BOOL_VEC3:
        return 3;
    case GL_FLOAT_VEC4:
    case GL_INT_VEC4:
    case GL_BOOL_VEC4:
        return 4;
    case GL_FLOAT_MAT3:
        return 9;
    case GL_FLOAT_MAT4:
        return 16;
    default:
        return 0;
    }
}

// Fills the parameters from what the linker left in use.
struct GlOwnProgramBuilder : GlOwnProgram {
    void Read(GLuint program, std::string_view text) {
        GLint count = 0;
        glGetProgramiv(program, GL_ACTIVE_UNIFORMS, &count);
        int stage = 0;
        for (GLint i = 0; i < count; ++i) {
            char name[256] = "";
            GLint elements = 0;
            GLenum type = 0;
            glGetActiveUniform(program, static_cast<GLuint>(i), sizeof name, nullptr, &elements, &type, name);
            bool sampler = type == GL_SAMPLER_2D || type == GL_SAMPLER_CUBE || type == GL_SAMPLER_3D;
            // GL reports an array as "name[0]"; the part before the bracket is what callers know,
            // and it also finds the location of the first element.
            std::string plain(name, std::strcspn(name, "["));
            if (plain.starts_with("gpu_") || (sampler && IsStageSampler(plain)) || (!sampler && !NumbersOf(type)))
                continue;
            // Samplers get units in the order in which the linker lists them: the first is 0, the
            // next 1. Parameters and values must grow together, as one index serves both.
            parameters_.push_back({plain, sampler ? 0 : NumbersOf(type), elements, sampler ? stage++ : -1});
            // An array of three vec4 takes 4 * 3 = 12 floats; a sampler takes none.
            values.push_back({type, std::vector<float>(static_cast<size_t>(NumbersOf(type) * elements)), 0});
        }
        static constexpr struct {
            const char* word;
            GpuElementUsage usage;
        } inputs[] = {{"position", USE_POSITION}, {"normal", USE_NORMAL},           {"tangent", USE_TANGENT},
                      {"binormal", USE_BINORMAL}, {"diffuse", USE_COLOR},           {"specular", USE_COLOR},
                      {"coord", USE_TEXCOORD},    {"blendWeight", USE_BLENDWEIGHT}, {"blendIndices", USE_BLENDINDICES}};
        // The caller's names are ordinary globals that main() fills, so GL cannot tell which
        // inputs the text means. Its words are searched instead, without comments, where a mere
        // mention would count.
        std::string code = gl_WithoutComments(text);
        for (const auto& input : inputs)
            if (gl_HasWord(code, input.word)) inputs_ |= 1u << input.usage;
        // A shared function may name it that this shader never calls.
        if (glGetAttribLocation(program, "gpu_aTangent") < 0) inputs_ &= ~(1u << USE_TANGENT);
    }
    static bool IsStageSampler(const std::string& name) {
        // Everything but the last character, so the name must have at least one. "s3" and "cube0"
        // pass; "s8" and "shadow1" do not.
        std::string_view letters(name.data(), name.size() - 1);
        return name.back() >= '0' && name.back() <= '7' && (letters == "s" || letters == "cube" || letters == "volume");
    }
};

int gl_CreateProgram(std::string_view vertexText, std::string_view pixelText, GpuProgramRef* out, std::string* errors) {
    *out = nullptr;
    auto program = std::make_shared<GlOwnProgramBuilder>();
    program->coordinates = gl_CoordinatesRead(pixelText);
    GlKey key{};
    // Only coordinates that the pixels read are passed on: with coordinates 5, stages 0 and 2 get
    // four numbers and the rest none.
    for (int i = 0; i < GPU_STAGES; ++i) key.stage[i].numbers = program->coordinates >> i & 1 ? 4 : 0;
    key.vertexShader = key.pixelShader = 1;   // only so that the text is written for callers' shaders
    key.vertexFog = VFOG_SHADER;              // or the linker drops the parameters that only the fog reads
    std::string log;
    GLuint name = Build(gl_WriteText(key, vertexText, pixelText), &log);
    if (errors) *errors = log;
    if (!name) return GPU_FAILED;
    program->Read(name, vertexText);
    glDeleteProgram(name);
    for (const GpuParameter& p : program->Parameters())
        if (p.stage >= GPU_STAGES) {
            if (errors) *errors = "more than eight samplers";
            return GPU_FAILED;
        }
    // Numbers are given only after every check, so that a text that fails here takes no place in
    // the list.
    program->vertexNumber = NumberOf(vertexText);
    program->pixelNumber = NumberOf(pixelText);
    *out = program;
    return GPU_OK;
}

// An index out of range is ignored. A sampler has no numbers, so its count is 0 and it returns at
// the comparison.
void GlOwnProgram::Set(int parameter, const float* numbers, int elements) {
    if (parameter < 0 || parameter >= static_cast<int>(values.size())) return;
    Value& v = values[static_cast<size_t>(parameter)];
    size_t each = static_cast<size_t>(parameters_[static_cast<size_t>(parameter)].numbers);
    // For an array of four vec3, 12 floats, two elements copy 6 and nine are cut to 12; a negative
    // count copies nothing.
    size_t count = std::min(v.numbers.size(), each * static_cast<size_t>(std::max(0, elements)));
    if (std::memcmp(v.numbers.data(), numbers, count * sizeof(float)) == 0) return;
    std::copy_n(numbers, count, v.numbers.begin());
    // The value and the whole program get the same stamp, so the program's is that of its newest
    // value.
    v.changed = changed = gl_Tick();
}

void gl_SendOwn(GlLinked& linked, const GlOwnProgram& own) {
    // Programs of the same texts share one GlLinked. When another one drew with it last, its
    // values are in there, and all must be sent again. The stamp of birth tells the programs
    // apart.
    bool all = linked.owner != own.born;
    if (!all && linked.ownSent >= own.changed) return;
    for (size_t i = 0; i < own.values.size(); ++i) {
        const GlOwnProgram::Value& v = own.values[i];
        GLint at = linked.own[i];
        // If ownSent is 7, a value stamped 5 is there already and one stamped 9 is sent.
        if (at < 0 || (!all && v.changed <= linked.ownSent)) continue;
        const float* f = v.numbers.data();
        GLsizei count = own.Parameters()[i].count;
        switch (v.type) {
        case GL_FLOAT:
            glUniform1fv(at, count, f);
            break;
        case GL_FLOAT_VEC2:
            glUniform2fv(at, count, f);
            break;
        case GL_FLOAT_VEC3:
            glUniform3fv(at, count, f);
            break;
        case GL_FLOAT_VEC4:
            glUniform4fv(at, count, f);
            break;
        case GL_FLOAT_MAT3:
            glUniformMatrix3fv(at, count, GL_FALSE, f);
            break;
        case GL_FLOAT_MAT4:
            glUniformMatrix4fv(at, count, GL_FALSE, f);
            break;
        default: {
            // Ints and bools are kept as floats and lose their fraction here: 2.7 is sent as 2.
            std::vector<GLint> whole(v.numbers.begin(), v.numbers.end());
            int each = NumbersOf(v.type);
            if (each == 1)
                glUniform1iv(at, count, whole.data());
            else if (each == 2)
                glUniform2iv(at, count, whole.data());
            else if (each == 3)
                glUniform3iv(at, count, whole.data());
            else
                glUniform4iv(at, count, whole.data());
        }
        }
    }
    linked.owner = own.born, linked.ownSent = own.changed;
}
