// Textures are painted from recipes: content/textures/*.paint, in the language of lines that script.h tells. The
// colours of palette.paint serve them all.
//
//   colour NAME RRGGBB
//   piece NAME ... end                        lines to `use` again
//   texture FILE.tga WIDTH HEIGHT [relief] ... end      FILE.pcx keeps only the blue, as greys; with "relief" its
//                                             heights also make the maps of relief.h. FILE.mdt is a skin's
//                                             fine structure: its heights as a normal map, and its
//                                             brightness as the alpha, where it shines
//
// In a texture, lengths are pixels from the upper left corner; a colour is a name or RRGGBB, brightened by "*1.2":
//   colour NAME COLOUR                        for the rest of this texture
//   area x y width height ... end             what stands in it counts from its corner and stays inside
//   fill COLOUR                               also makes it opaque
//   clear COLOUR                              fully transparent; the colour shows at the edges of what comes upon it
//   patches COLOUR across down cover [soft]   blotches that cover a part (0 to 1), so many across the area
//   grain AMOUNT across down                  brighter and darker, in so many bumps: "grain 0.2 2 40" is wood
//   speckle AMOUNT                            every pixel for itself
//   weave AMOUNT across down                  threads
//   bumps HEIGHT across down                  uneven ground for the light
//   bricks across down GAP DEPTH VARY [shift PART] [round HEIGHT]   a grid of stones, tiles or boards; the gaps lie
//                                             deeper, each stone has a brightness of its own, each row is shifted
//   rect x y width height, disc x y RADIUS, oval x y a b [turn t], line x y  x y WIDTH, leaf x y LENGTH WIDTH TURN
//   poly x y  x y  x y ...                    convex, clockwise; like the five above it is
//                                             followed by any of: COLOUR, strength s, soft PIXELS, raise HEIGHT,
//                                             hollow WIDTH (only its edge), alpha a
//   halo WIDTH ALPHA                          a black rim under all that is not transparent
//   light AMOUNT                              from the upper left, over all heights so far
//   shade TOP BOTTOM                          brightness from the upper to the lower edge
//   edges WIDTH AMOUNT                        darker towards the edges
//   wear COLOUR across down cover             where it stands out
//   cloud COLOUR ragged relief                a billow of smoke; both from 0 to about 1
//   flame CORE RIM phase                      one frame of a fire, upside down and premultiplied; phase 0 to 1
//   premultiply KEPT                          colours times alpha, and so much of the alpha stays
#include "../script.h"
#include "canvas.h"
#include "pictures/pictures.h"
#include "relief.h"
#include "vapour.h"
#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numbers>

namespace {

const std::set<std::string> BLOCKS = {"piece", "texture", "area"};

struct Shared {
    std::map<std::string, Colour> colours;
};

Colour operator*(Colour c, float s) { return {c.r * s, c.g * s, c.b * s}; }

class Painter {
public:
    Painter(Script& script, const Shared& shared, std::map<std::string, size_t>& pieces, int width, int height)
        : script_(script), shared_(shared), pieces_(pieces), canvas_(width, height) {}
    Canvas Run(size_t line) {
        Block(line);
        return std::move(canvas_);
    }

private:
    Script& script_;
    Shared shared_;
    std::map<std::string, size_t>& pieces_;
    Canvas canvas_;
    uint32_t seed_ = 0;

    void Block(size_t line) {
        script_.RunBlock(line, [this](const std::string& what, Words& w) { Statement(what, w); });
    }

    Colour TakeColour(Words& w) {
        std::string word = w.Name(), name = word.substr(0, word.find('*'));
        float bright = word.size() > name.size() ? std::strtof(word.c_str() + name.size() + 1, nullptr) : 1;
        auto found = shared_.colours.find(name);
        if (found != shared_.colours.end()) return found->second * bright;
        if (name.size() != 6 || name.find_first_not_of("0123456789abcdef") != name.npos)
            w.Fail("\"%s\" is no colour", word.c_str());
        unsigned long v = std::strtoul(name.c_str(), nullptr, 16);
        auto part = [&](int shift) { return static_cast<float>(v >> shift & 255) / 255; };
        return Colour{part(16), part(8), part(0)} * bright;
    }

    // Calls for every pixel of the area, with its place in it.
    template <typename Change> void Each(Change change) {
        const Area& a = canvas_.area;
        for (int y = std::max(0, a.y); y < std::min(canvas_.height, a.y + a.height); ++y)
            for (int x = std::max(0, a.x); x < std::min(canvas_.width, a.x + a.width); ++x)
                change(canvas_.At(x, y), x - a.x, y - a.y);
    }
    struct Bumps {
        int across, down;
        uint32_t seed;
        float width, height;
        float operator()(int x, int y) const {   // two layers
            float u = (static_cast<float>(x) + 0.5f) / width, v = (static_cast<float>(y) + 0.5f) / height;
            auto a = static_cast<float>(across), d = static_cast<float>(down);
            return paint_Noise(u * a, v * d, across, down, seed) * 0.7f +
                   paint_Noise(u * a * 2, v * d * 2, across * 2, down * 2, seed + 1) * 0.3f;
        }
    };
    Bumps TakeBumps(Words& w) {
        int across = std::max(1, static_cast<int>(w.Number())), down = std::max(1, static_cast<int>(w.Number()));
        return {across, down, seed_ += 7, static_cast<float>(canvas_.area.width),
                static_cast<float>(canvas_.area.height)};
    }
    static void Brighten(Pixel& p, float by) { p.colour = p.colour * by; }

    void Statement(const std::string& what, Words& w) {
        seed_ = seed_ * 31 + static_cast<uint32_t>(w.Line());
        if (what == "colour") {
            std::string name = w.Name();
            shared_.colours[name] = TakeColour(w);
        } else if (what == "area") {
            Area kept = canvas_.area;
            int x = Pixels(w), y = Pixels(w), width = Pixels(w);
            canvas_.area = {kept.x + x, kept.y + y, width, Pixels(w)};
            Block(w.Line());
            canvas_.area = kept;
        } else if (what == "use") {
            auto piece = pieces_.find(w.Name());
            if (piece == pieces_.end()) w.Fail("there is no such piece");
            Block(piece->second);
        } else if (what == "fill" || what == "clear") {
            Colour colour = TakeColour(w);
            float alpha = what == "fill" ? 1 : 0;
            Each([&](Pixel& p, int, int) { p = {colour, alpha, 0}; });
        } else if (what == "halo") {
            float width = w.Number();
            paint_Halo(&canvas_, width, w.Number());
        } else if (what == "patches") {
            Paint paint{TakeColour(w)};
            Bumps bumps = TakeBumps(w);
            float cover = w.Number(), soft = w.Number(0.05f), edge = Edge(bumps, cover);
            Each([&](Pixel& p, int x, int y) { paint_Blend(&p, paint, 0.5f + (bumps(x, y) - edge) / soft); });
        } else if (what == "grain") {
            float amount = w.Number();
            Bumps bumps = TakeBumps(w);
            Each([&](Pixel& p, int x, int y) { Brighten(p, 1 + amount * (bumps(x, y) * 2 - 1)); });
        } else if (what == "speckle") {
            float amount = w.Number();
            Each([&](Pixel& p, int x, int y) { Brighten(p, 1 + amount * (paint_Chance(x, y, seed_) * 2 - 1)); });
        } else if (what == "weave") {
            float amount = w.Number();
            Bumps n = TakeBumps(w);
            Each([&](Pixel& p, int x, int y) {
                float u = static_cast<float>(x) / n.width * static_cast<float>(n.across),
                      v = static_cast<float>(y) / n.height * static_cast<float>(n.down);
                Brighten(p, 1 + amount * std::sin(u * 6.2831853f) * std::sin(v * 6.2831853f));
            });
        } else if (what == "bumps") {
            float height = w.Number();
            Bumps bumps = TakeBumps(w);
            Each([&](Pixel& p, int x, int y) { p.height += height * (bumps(x, y) - 0.5f); });
        } else if (what == "cloud") {
            Colour colour = TakeColour(w);
            float ragged = w.Number();
            paint_Cloud(&canvas_, colour, ragged, w.Number(), static_cast<uint32_t>(ragged * 100));
        } else if (what == "flame") {
            Colour core = TakeColour(w), rim = TakeColour(w);
            paint_Flame(&canvas_, core, rim, w.Number());
        } else if (what == "premultiply") {
            paint_Premultiply(&canvas_, w.Number());
        } else if (what == "bricks") {
            Bricks(w);
        } else if (what == "light") {
            Light(w.Number());
        } else if (what == "shade") {
            float top = w.Number(), bottom = w.Number();
            auto height = static_cast<float>(canvas_.area.height);
            Each([&](Pixel& p, int, int y) { Brighten(p, top + (bottom - top) * static_cast<float>(y) / height); });
        } else if (what == "edges") {
            float width = w.Number(), amount = w.Number();
            Area a = canvas_.area;
            Each([&](Pixel& p, int x, int y) {
                float near = static_cast<float>(std::min({x + 1, y + 1, a.width - x, a.height - y})) / width;
                if (near < 1) Brighten(p, 1 - amount * (1 - near) * (1 - near));
            });
        } else if (what == "wear") {
            Paint paint{TakeColour(w)};
            Bumps bumps = TakeBumps(w);
            float cover = w.Number(), edge = Edge(bumps, cover);
            Each([&](Pixel& p, int x, int y) {
                float out = std::clamp(Relief(x, y) * 0.5f, -0.3f, 0.3f);
                paint_Blend(&p, paint, 0.5f + (bumps(x, y) + out - edge) / 0.08f);
            });
        } else {
            Shape(what, w);
        }
    }
    int Pixels(Words& w) { return static_cast<int>(std::lround(w.Number())); }

    // The value that so much of the area lies above.
    float Edge(const Bumps& bumps, float cover) {
        std::vector<float> values;
        for (int y = 0; y < canvas_.area.height; y += 2)
            for (int x = 0; x < canvas_.area.width; x += 2) values.push_back(bumps(x, y));
        if (values.empty()) return 0.5f;
        auto at =
            values.begin() + static_cast<int>(std::clamp(1 - cover, 0.0f, 0.999f) * static_cast<float>(values.size()));
        std::nth_element(values.begin(), at, values.end());
        return *at;
    }

    float HeightAt(int x, int y) {   // in the area, which repeats
        const Area& a = canvas_.area;
        int column = a.x + (x + a.width) % a.width, row = a.y + (y + a.height) % a.height;
        return canvas_.At(std::clamp(column, 0, canvas_.width - 1), std::clamp(row, 0, canvas_.height - 1)).height;
    }
    float Relief(int x, int y) {   // above its surroundings
        return HeightAt(x, y) - (HeightAt(x - 2, y) + HeightAt(x + 2, y) + HeightAt(x, y - 2) + HeightAt(x, y + 2)) / 4;
    }
    void Light(float amount) {
        std::vector<float> bright;
        Each([&](Pixel&, int x, int y) {
            float slope = HeightAt(x + 1, y) - HeightAt(x - 1, y) + HeightAt(x, y + 1) - HeightAt(x, y - 1);
            bright.push_back(std::clamp(1 + amount * (slope * 0.35f + Relief(x, y) * 0.25f), 0.35f, 1.6f));
        });
        size_t i = 0;
        Each([&](Pixel& p, int, int) { Brighten(p, bright[i++]); });
    }

    void Bricks(Words& w) {
        int across = Pixels(w), down = Pixels(w);
        float gap = w.Number(), depth = w.Number(), vary = w.Number(), shift = 0, round = 0;
        while (w.More()) {
            if (w.Take("shift"))
                shift = w.Number();
            else if (w.Take("round"))
                round = w.Number();
            else
                w.Fail("\"%s\" is not understood here", w.Name().c_str());
        }
        auto width = static_cast<float>(canvas_.area.width) / static_cast<float>(across);
        auto height = static_cast<float>(canvas_.area.height) / static_cast<float>(down);
        Each([&](Pixel& p, int x, int y) {
            float v = (static_cast<float>(y) + 0.5f) / height;
            int row = static_cast<int>(v);
            float u = (static_cast<float>(x) + 0.5f) / width + shift * static_cast<float>(row);
            int column = static_cast<int>(std::floor(u)) % across;
            float fu = u - std::floor(u), fv = v - static_cast<float>(row);
            float side = std::min(std::min(fu, 1 - fu) * width, std::min(fv, 1 - fv) * height);
            float in = std::clamp((side - gap / 2) / 1.2f + 0.5f, 0.0f, 1.0f);
            p.height += depth * in + round * (1 - 4 * (fu - 0.5f) * (fu - 0.5f)) * in;
            Brighten(p, (1 + vary * (paint_Chance(column, row, seed_) * 2 - 1)) * (0.55f + 0.45f * in));
        });
    }

    // --- Shapes, by the distance of a pixel to their edge ---

    void Shape(const std::string& what, Words& w) {
        std::function<float(float, float)> distance;
        float x = 0, y = 0, hollow = 0, soft = 1;
        bool isLeaf = what == "leaf";
        if (what == "rect") {
            x = w.Number(), y = w.Number();
            float a = w.Number() / 2, b = w.Number() / 2;
            x += a, y += b;
            distance = [=](float dx, float dy) { return std::max(std::abs(dx) - a, std::abs(dy) - b); };
        } else if (what == "disc") {
            x = w.Number(), y = w.Number();
            float r = w.Number();
            distance = [=](float dx, float dy) { return std::hypot(dx, dy) - r; };
        } else if (what == "oval" || isLeaf) {
            x = w.Number(), y = w.Number();
            float a = w.Number(), b = w.Number(),
                  turn = isLeaf || w.Take("turn") ? w.Number() * std::numbers::pi_v<float> / 180 : 0;
            float c = std::cos(turn), s = std::sin(turn);
            if (isLeaf) {   // from its stalk
                distance = [=](float dx, float dy) {
                    float along = (dx * c + dy * s) / a, across = std::abs(-dx * s + dy * c);
                    if (along < 0 || along > 1) return 1e6f;
                    return across - b / 2 * std::sin(std::pow(along, 0.7f) * std::numbers::pi_v<float>);
                };
            } else {
                distance = [=](float dx, float dy) {
                    float u = (dx * c + dy * s) / a, v = (-dx * s + dy * c) / b;
                    return (std::hypot(u, v) - 1) * std::min(a, b);
                };
            }
        } else if (what == "poly") {
            std::vector<std::array<float, 2>> corners;
            while (w.NumberFollows()) corners.push_back({w.Number(), w.Number()});
            distance = [corners](float px, float py) {
                float outside = -1e6f;
                for (size_t i = 0; i < corners.size(); ++i) {
                    auto [ax, ay] = corners[i];
                    auto [bx, by] = corners[(i + 1) % corners.size()];
                    outside = std::max(outside,
                                       ((by - ay) * (px - ax) - (bx - ax) * (py - ay)) / std::hypot(bx - ax, by - ay));
                }
                return outside;
            };
        } else if (what == "line") {
            x = w.Number(), y = w.Number();
            float ex = w.Number() - x, ey = w.Number() - y, half = w.Number() / 2;
            distance = [=](float dx, float dy) {
                float t = std::clamp((dx * ex + dy * ey) / std::max(ex * ex + ey * ey, 1e-6f), 0.0f, 1.0f);
                return std::hypot(dx - ex * t, dy - ey * t) - half;
            };
        } else {
            w.Fail("\"%s\" is no statement", what.c_str());
        }
        Paint paint;
        paint.coloured = false;
        while (w.More()) {
            if (w.Take("strength"))
                paint.strength = w.Number();
            else if (w.Take("soft"))
                soft = w.Number();
            else if (w.Take("raise"))
                paint.raise = w.Number();
            else if (w.Take("hollow"))
                hollow = w.Number();
            else if (w.Take("alpha"))
                paint.alpha = w.Number();
            else
                paint.colour = TakeColour(w), paint.coloured = true;
        }
        Each([&](Pixel& p, int px, int py) {
            float d = distance(static_cast<float>(px) + 0.5f - x, static_cast<float>(py) + 0.5f - y);
            if (hollow > 0) d = std::max(d, -hollow - d);
            paint_Blend(&p, paint, 0.5f - d / soft);
        });
    }
};

Bytes GreyPcx(const std::vector<uint32_t>& pixels, int width, int height) {
    std::vector<uint32_t> greys;
    for (uint32_t i = 0; i < 256; ++i) greys.push_back(i * 0x010101);
    return make_Pcx({pixels.begin(), pixels.end()}, width, height, greys);
}

void ReadSource(const MakeSource& source, Shared* shared, MakeContent* content) {
    Script script(source, BLOCKS);
    std::map<std::string, size_t> pieces;
    script.Run([&](const std::string& what, Words& w) {
        if (what == "colour") {
            std::string name = w.Name(), value = w.Name();
            unsigned long v = std::strtoul(value.c_str(), nullptr, 16);
            auto part = [&](int shift) { return static_cast<float>(v >> shift & 255) / 255; };
            shared->colours[name] = {part(16), part(8), part(0)};
        } else if (what == "piece") {
            pieces[w.Name()] = w.Line();
        } else if (what == "texture") {
            std::string name = w.Name();
            int width = static_cast<int>(w.Number()), height = static_cast<int>(w.Number());
            if (width < 1 || height < 1 || width > 2048 || height > 2048) w.Fail("%s has no sound size", name.c_str());
            bool relief = w.Take("relief");
            Canvas canvas = Painter(script, *shared, pieces, width, height).Run(w.Line());
            auto encode = name.ends_with(".pcx") ? GreyPcx : make_Tga;
            content->Add(source, name,
                         encode(name.ends_with(".mdt") ? relief_Normals(canvas) : canvas.Finish(), width, height));
            if (relief) relief_Add(canvas, name.substr(0, name.find('.')), source, content);
        } else {
            w.Fail("\"%s\" does not stand here", what.c_str());
        }
    });
}

}   // namespace

void make_Textures(const MakeSource& folder, MakeContent* content) {
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(folder.file)) {
        std::string name = entry.path().filename().string();
        if (name.ends_with(".paint") && name != "palette.paint") names.push_back(name);
    }
    std::sort(names.begin(), names.end());
    Shared shared;
    ReadSource(make_Below(folder, "palette.paint"), &shared, content);
    for (const std::string& name : names) ReadSource(make_Below(folder, name), &shared, content);
}
