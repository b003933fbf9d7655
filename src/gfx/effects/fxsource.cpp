/*
 * Reads effect files in two stages. Preprocessor resolves includes, conditions and macros into one
 * text, with marks that tell where the line numbers jump; Parser then walks that text and fills an
 * FxSource with parameters, shaders and techniques. Both keep only their first error, with its
 * line, and return false up through all callers. GLSL is not parsed, only copied between its
 * braces, and fx_ShaderText later puts together the text of one shader with the uniforms it
 * mentions.
 */
#include "gfx/effects/fxsource.h"
#include <algorithm>
#include <cctype>
#include <map>
#include <utility>

// "false" and other words without a leading number give 0.
int FxAnnotation::Number() const { return text == "true" ? 1 : atoi(text.c_str()); }

namespace {

// The main text has depth 0, so includes can nest eight deep. This also ends a file that includes
// itself.
constexpr int DEEPEST_INCLUDE = 8;
// Macros can multiply a short text, so the size is checked while it grows.
constexpr size_t LONGEST_TEXT = 1 << 20;

bool IsWord(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; }

// Finds whole words only: "color" is not found in "color2", and the search goes on behind it.
bool HasWord(std::string_view text, std::string_view word) {
    for (size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1)) {
        size_t end = at + word.size();
        if ((at == 0 || !IsWord(text[at - 1])) && (end == text.size() || !IsWord(text[end]))) return true;
    }
    return false;
}

// Resolves includes and conditions. Lines keep the numbers of their own file; "\1number\n" tells where they jump.
struct Preprocessor {
    std::map<std::string, std::string, std::less<>> macros;   // with their values
    // Only a reference: the caller's function has to outlive the preprocessor.
    const FxInclude& include;
    std::string out, error;

    // Cuts the next word off the front of `rest`; empty when nothing but blanks is left.
    static std::string_view Word(std::string_view* rest) {
        while (!rest->empty() && std::isspace(static_cast<unsigned char>(rest->front()))) rest->remove_prefix(1);
        size_t n = 0;
        while (n < rest->size() && !std::isspace(static_cast<unsigned char>((*rest)[n]))) ++n;
        std::string_view word = rest->substr(0, n);
        rest->remove_prefix(n);
        return word;
    }
    // The first error stays, as later ones may only follow from it. Returning false lets callers
    // fail in one statement, but in a condition it looks like a plain "no", which is why Run also
    // checks `error` at its end.
    bool Fail(int line, std::string_view what) {
        if (error.empty()) error = std::to_string(line) + ": " + std::string(what);
        return false;
    }
    bool Include(std::string_view name, int line, int depth) {
        if (name.size() < 3 || name.front() != '"' || name.back() != '"')
            return Fail(line, "#include wants \"a name\"");
        name = name.substr(1, name.size() - 2);
        std::string text;
        if (depth >= DEEPEST_INCLUDE || !include || !include(name, &text))
            return Fail(line, "cannot include " + std::string(name));
        // Runs with the same macros and output, so definitions made in the included text hold
        // afterwards.
        return Run(text, depth + 1);
    }
    // The row with every macro that has a value replaced by it.
    std::string Expand(std::string_view row) const {
        std::string expanded;
        bool quoted = false;
        while (!row.empty()) {
            auto length = static_cast<size_t>(std::find_if_not(row.begin(), row.end(), IsWord) - row.begin());
            // A whole word at a time, or a single character that belongs to none. With N defined
            // as 4, "a[N]" becomes "a[4]" while "aN" stays.
            std::string_view word = row.substr(0, std::max<size_t>(length, 1));
            quoted ^= word == "\"";
            auto macro = quoted ? macros.end() : macros.find(word);
            // A macro without a value is only a switch for conditions and its name is left
            // standing. An inserted value is not searched again, so a macro cannot expand without
            // end.
            expanded += macro == macros.end() || macro->second.empty() ? word : macro->second;
            row.remove_prefix(word.size());
            if (expanded.size() > LONGEST_TEXT) break;   // Run refuses it
        }
        return expanded;
    }
    bool Define(std::string_view rest, int line) {
        std::string_view name = Word(&rest);
        if (name.empty() || !std::all_of(name.begin(), name.end(), IsWord))
            return Fail(line, "#define wants a name, without arguments");
        rest = rest.substr(0, rest.find("//"));
        std::string value;
        for (std::string_view word; !(word = Word(&rest)).empty();) {
            // Expanded now and not where it is used: with A as 2, "#define B A + 1" stores "2 +
            // 1", and a later change of A does not touch B. Blanks between words shrink to one.
            value += (value.empty() ? "" : " ") + Expand(word);
            if (value.size() > LONGEST_TEXT) return Fail(line, "too long");
        }
        macros[std::string(name)] = value;
        return true;
    }
    // A number, a macro or defined(NAME), with or without "!".
    bool Term(std::string_view word, int line) {
        bool negated = word.starts_with('!');
        word.remove_prefix(negated);
        constexpr std::string_view DEFINED = "defined(";
        if (word.starts_with(DEFINED) && word.ends_with(')'))
            return macros.contains(word.substr(DEFINED.size(), word.size() - DEFINED.size() - 1)) != negated;
        if (word.empty() || !std::all_of(word.begin(), word.end(), IsWord))
            return Fail(line, "#if does not understand \"" + std::string(word) + "\"");
        // An unknown name counts as 0, and so does a macro without a value, because Expand leaves
        // its name. "#if" on such a macro is false where "#ifdef" is true.
        return (atoi(Expand(word).c_str()) != 0) != negated;
    }
    // Terms between "||" and "&&", with blanks round those.
    bool Holds(std::string_view rest, int line) {
        rest = rest.substr(0, rest.find("//"));
        bool any = false, all = Term(Word(&rest), line);
        for (std::string_view joint; !(joint = Word(&rest)).empty();) {
            if (joint != "||" && joint != "&&")
                return Fail(line, "#if does not understand \"" + std::string(joint) + "\"");
            // "&&" binds closer than "||": `all` is the group being read, `any` the groups that
            // are done. For "1 || 0 && 1" the first group puts 1 into `any`, the second ends as 0,
            // and the result is true.
            if (joint == "||") any |= std::exchange(all, true);
            all &= Term(Word(&rest), line);
        }
        return any || all;
    }
    bool Run(std::string_view text, int depth) {
        // `taken` tells that a branch of this condition has already been used, `outer` whether the
        // text around it counts.
        struct Condition {
            bool taken, outer;
        };
        // Kept for each text, so a condition cannot begin in one file and end in another.
        std::vector<Condition> conditions;
        bool live = true;
        int line = 0;
        Jump(1);
        while (!text.empty()) {
            size_t end = std::min(text.find('\n'), text.size());
            std::string_view row = text.substr(0, end), rest = row;
            text.remove_prefix(std::min(end + 1, text.size()));
            ++line;
            std::string_view word = Word(&rest);
            if (out.size() > LONGEST_TEXT) return Fail(line, "too long");
            if (word == "#if" || word == "#ifdef" || word == "#ifndef") {
                // "#if" is not evaluated in skipped text, so terms that would be errors do no harm
                // there. The condition is still entered, to match its "#endif".
                bool holds =
                    word == "#if" ? live && Holds(rest, line) : macros.contains(Word(&rest)) == (word == "#ifdef");
                conditions.push_back({holds, live});
                live = live && holds;
            } else if (word == "#elif") {
                if (conditions.empty()) return Fail(line, "#elif without #if");
                Condition& c = conditions.back();
                // With "#if 0", "#elif 1", "#else" this branch goes live and sets `taken`, which
                // keeps the "#else" out.
                live = c.outer && !c.taken && Holds(rest, line);
                c.taken |= live;
            } else if (word == "#else" || word == "#endif") {
                if (conditions.empty()) return Fail(line, std::string(word) + " without #ifdef");
                Condition& c = conditions.back();
                live = c.outer && !c.taken;
                c.taken = true;
                // Reads `c` before the pop, which ends the life of what it refers to.
                if (word == "#endif") live = c.outer, conditions.pop_back();
            } else if (!live) {
            } else if (word == "#define") {
                if (!Define(rest, line)) return false;
            } else if (word == "#undef") {
                macros.erase(std::string(Word(&rest)));
            } else if (word == "#include") {
                if (!Include(Word(&rest), line, depth)) return false;
                Jump(line + 1);
                continue;
            } else {
                out += Expand(row);
            }
            // Directives and skipped rows leave an empty line behind, so that the numbers of the
            // rows after them still fit.
            out += '\n';
        }
        return (conditions.empty() || Fail(line, "#endif is missing")) && error.empty();
    }
    void Jump(int line) { out += '\1' + std::to_string(line) + '\n'; }
};

// The declarations, word by word.
struct Parser {
    // A view into the preprocessor's output, which has to live as long as the parser. Step also
    // needs the zero behind it for atoi.
    std::string_view text;
    bool best, anisotropic;
    size_t at = 0;
    int line = 1;
    std::string error;

    bool Fail(std::string_view what) {
        if (error.empty()) error = std::to_string(line) + ": " + std::string(what);
        return false;
    }
    // The only way past a newline that keeps `line` right. For a mark it takes over the number and
    // goes to the newline that ends it, which is then passed without counting. `at` must be within
    // the text.
    void Step() {
        if (text[at] == '\n') ++line;
        if (text[at] == '\1') {
            line = atoi(text.data() + at + 1);
            at = text.find('\n', at);
        }
        ++at;
    }
    void SkipBlanks() {
        while (at < text.size()) {
            if (text.substr(at, 2) == "//") {
                while (at < text.size() && text[at] != '\n') ++at;
            } else if (text.substr(at, 2) == "/*") {
                while (at < text.size() && text.substr(at, 2) != "*/") Step();
                // A comment that is never closed runs to the end of the text, and the min keeps
                // `at` from going past it.
                at = std::min(at + 2, text.size());
            } else if (text[at] == '\1' || std::isspace(static_cast<unsigned char>(text[at]))) {
                Step();
            } else {
                return;
            }
        }
    }
    std::string_view Peek() {
        SkipBlanks();
        size_t end = at;
        while (end < text.size() && (IsWord(text[end]) || text[end] == '-' || text[end] == '.')) ++end;
        // A word may hold "-" and ".", so "-1.5" is one. Anything else comes as a single
        // character, and empty means the end of the text. Blanks before the word are used up, the
        // word itself is not.
        return text.substr(at, std::max<size_t>(end - at, at < text.size()));
    }
    std::string_view Take() {
        std::string_view word = Peek();
        at += word.size();
        return word;
    }
    bool Try(std::string_view word) {
        if (Peek() != word) return false;
        at += word.size();
        return true;
    }
    bool Want(std::string_view word) {
        return Try(word) || Fail("\"" + std::string(word) + "\" is missing before \"" + std::string(Peek()) + "\"");
    }
    bool Name(std::string* out) {
        *out = Take();
        // A word that begins with "-" is no name. As Setting reads unquoted values this way too, a
        // value of -1 needs quotes.
        return (!out->empty() && IsWord(out->front())) || Fail("a name is missing before \"" + *out + "\"");
    }
    // name = value; with a value in quotes or a single word
    bool Setting(std::string* name, std::string* value) {
        if (!Name(name) || !Want("=")) return false;
        if (!Try("\"")) return Name(value) && Want(";");
        // Taken as it stands, blanks included, and it has to end in the same line.
        size_t end = text.find_first_of("\"\n", at);
        if (end == text.npos || text[end] == '\n') return Fail("a text has no end");
        *value = text.substr(at, end - at);
        at = end + 1;
        return Want(";");
    }
    bool Annotations(FxAnnotations* out) {
        if (!Try("<")) return true;
        // At the end of the text Setting fails for want of a name, which ends the loop; the other
        // lists up to a closing mark rely on the same.
        while (!Try(">")) {
            FxAnnotation a;
            if (!Setting(&a.name, &a.text)) return false;
            out->push_back(std::move(a));
        }
        return true;
    }
    // GLSL up to the brace that closes it.
    bool Shader(bool pixel, FxSource* out) {
        FxShaderSource s{pixel};
        // The name may be missing: fx_ShaderText puts such a text into every shader of its kind.
        if (Peek() != "{" && !Name(&s.name)) return false;
        if (!Want("{")) return false;
        // Lets the GLSL compiler count from the line of the opening brace, so that its messages
        // fit the effect file.
        s.text = "#line " + std::to_string(line) + "\n";
        size_t from = at;
        for (int depth = 1; depth > 0;) {
            if (at >= text.size()) return Fail("a shader has no end");
            if (text.substr(at, 2) == "//")
                while (at + 1 < text.size() && text[at + 1] != '\n') ++at;
            else if (text[at] == '\1')
                return Fail("#include does not work within a shader");
            depth += text[at] == '{' ? 1 : text[at] == '}' ? -1 : 0;
            Step();
        }
        // `at` is one past the closing brace, which is left out.
        s.text += text.substr(from, at - 1 - from);
        s.text += '\n';
        out->shaders.push_back(std::move(s));
        return true;
    }
    bool Sampling(FxSampling* out) {
        if (!Try("{")) return true;
        while (!Try("}")) {
            std::string name, value;
            if (!Setting(&name, &value)) return false;
            if (name == "filter" && value == "point")
                out->filter = TEXF_POINT;
            else if (name == "filter" && value == "linear")
                out->filter = TEXF_LINEAR;
            else if (name == "filter" && value == "best") {
                // "best" follows the player's setting: linear with point mipmaps when plain,
                // linear with linear ones for TRILINEAR, anisotropic with linear ones for ANISO.
                out->filter = anisotropic ? TEXF_ANISOTROPIC : TEXF_LINEAR;
                out->mipFilter = best ? TEXF_LINEAR : TEXF_POINT;
            } else if (name == "address" && value == "wrap")
                out->address = ADDRESS_WRAP;
            else if (name == "address" && value == "clamp")
                out->address = ADDRESS_CLAMP;
            else
                return Fail(name + " = " + value + " is unknown");
        }
        return true;
    }
    bool Parameters(FxSource* out) {
        bool shared = Try("shared");
        std::string type;
        if (!Name(&type)) return false;
        static constexpr const char* TYPES[] = {"float", "vec2",      "vec3",        "vec4",
                                                "mat4",  "sampler2D", "samplerCube", "sampler3D"};
        if (std::find(std::begin(TYPES), std::end(TYPES), type) == std::end(TYPES)) return Fail("unknown: " + type);
        // One type may declare several names, as in "shared vec4 a, b[4];", and "shared" holds for
        // all of them.
        do {
            FxParameterSource p;
            p.type = type, p.shared = shared;
            if (!Name(&p.name)) return false;
            if (Try("[")) {
                // Whatever stands in the brackets ends up between 1 and 256: "[0]" gives 1 and
                // "[400]" gives 256.
                p.count = std::clamp(atoi(std::string(Take()).c_str()), 1, 256);
                if (!Want("]")) return false;
            }
            if (!Sampling(&p.sampling)) return false;
            out->parameters.push_back(std::move(p));
        } while (Try(","));
        return Want(";");
    }
    bool Pass(FxTechniqueSource* technique) {
        FxPassSource p;
        if (!Want("pass") || !Annotations(&p.annotations) || !Want("{")) return false;
        while (!Try("}")) {
            std::string name, value;
            if (!Setting(&name, &value)) return false;
            // The place in this list is cast to FxBlend and later picks the row of factors in
            // FxEffect::BeginPass, so all three must keep the same order.
            static constexpr const char* BLENDS[] = {"none", "alpha", "add", "multiply"};
            auto blend = std::find(std::begin(BLENDS), std::end(BLENDS), value);
            if (name == "vertex")
                p.vertex = value;
            else if (name == "pixel")
                p.pixel = value;
            else if (name == "fog")
                p.fog = value == "on";
            else if (name == "blend" && blend != std::end(BLENDS))
                p.blend = static_cast<FxBlend>(blend - BLENDS);
            else
                return Fail(name + " = " + value + " is unknown");
        }
        technique->passes.push_back(std::move(p));
        return true;
    }
    bool Technique(FxSource* out) {
        FxTechniqueSource t;
        if (!Name(&t.name) || !Annotations(&t.annotations) || !Want("{")) return false;
        while (!Try("}"))
            if (!Pass(&t)) return false;
        out->techniques.push_back(std::move(t));
        return true;
    }
    bool All(FxSource* out) {
        while (!Peek().empty()) {
            // Parameters comes last because it takes any word as a type; what nothing else knows
            // is reported there as unknown.
            bool good = Try(";")            ? true
                        : Try("EffectInfo") ? Annotations(&out->info)
                        : Try("vertex")     ? Shader(/*pixel=*/false, out)
                            : Try("pixel") ? Shader(/*pixel=*/true, out)
                            : Try("technique") ? Technique(out)
                                            : Parameters(out);
            if (!good) return false;
        }
        return true;
    }
};

}   // namespace

bool fx_ParseSource(std::string_view text, const std::vector<std::string>& macros, const FxInclude& include,
                    FxSource* out, std::string* errors) {
    Preprocessor first{{}, include, {}, {}};
    for (const std::string& name : macros) first.macros[name];
    // Looked up before Run, so a "#define" or "#undef" in the file cannot change the filtering.
    bool trilinear = first.macros.count("TRILINEAR"), anisotropic = first.macros.count("ANISO");
    std::string clean(text);
    // '\1' has to go because it begins the preprocessor's own line marks, and '\0' because it
    // would end the text early for C functions.
    std::erase_if(clean, [](char c) { return c == '\r' || c == '\1' || c == '\0'; });
    if (!first.Run(clean, 0)) {
        *errors = first.error;
        return false;
    }
    Parser parser{first.out, trilinear || anisotropic, anisotropic};
    *out = {};
    bool good = parser.All(out);
    *errors = parser.error;
    return good;
}

std::string fx_ShaderText(const FxSource& source, bool pixel, std::string_view name) {
    std::string own, text;
    // Nameless texts and the one asked for are joined in the order of the file, so shared
    // functions must stand before the shader that calls them.
    for (const FxShaderSource& s : source.shaders)
        if (s.pixel == pixel && (s.name.empty() || s.name == name)) own += s.text;
    // Only uniforms whose name occurs in the text are declared, with the size of an array where
    // there is one: "uniform vec4 a[8];". They go in front, as GLSL wants a name declared before
    // its use.
    for (const FxParameterSource& p : source.parameters)
        if (HasWord(own, p.name))
            text += "uniform " + p.type + " " + p.name + (p.count ? "[" + std::to_string(p.count) + "]" : "") + ";\n";
    return text + own;
}
