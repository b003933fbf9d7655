// Model sources. Lengths are metres, angles degrees; x is forward, y left, z up. The language of the lines is told in
// script.h. A source is read once for each level of detail, with `level` counting from 0, the finest.
//
//   piece NAME ... end              lines to use again
//   model FILE.3di ... end          a model; several may share a source and its pieces
//
// What a model begins with:
//   name TEXT                       the name inside the file, else that of the file
//   kind TAG                        how it is posed: bone, bldg, door, tree, cveh, gnrc (else)
//   levels 90 40 15 0               how large on the screen each level begins, in pixels of radius
//   material NAME EFFECT TEXTURE    then any of: cutout ALPHA, twosided, replaceable, second TEXTURE,
//                                   frame TEXTURE (again for each), by REGISTER, every MILLISECONDS,
//                                   scroll U V (so often a second) [with REGISTER (so often in its turn)],
//                                   fade [out] REGISTER (its alpha is the register's value; out: 1 less that)
//                                   for the effects "gloss" and "glass_AB": shine RRGGBB TEXTURE (how much, and where),
//                                   glow RRGGBB REGISTER (its own light); for "bump": relief (the maps of its texture)
//                                   for "face": fine (the .mdt of its texture)
//
// Parts turn and hide on their own. Their blocks count from the pivot:
//   part NAME [on PARENT] [at x y z] ... end     a name that was there before adds to its part
//   turn [yaw|pitch|roll] REGISTER from to       its register turns the part by so many degrees, from 0 to 1
//   slide [forward|side|up] REGISTER from to     ... or moves it
//   swell [forward|side|up] REGISTER from to     ... or makes it so many times as long, wide or high
//   facing [upright]                the part always looks at the camera, with its back (-x)
//
// Blocks that move what stands in them:
//   group [at x y z] [turn yaw pitch roll] [scale s] [stretch x y z] [mirrored] ... end
//   mirror ... end                  as it stands, and once more on the other side of y = 0
//   use PIECE [at ...]              with the words of a group
//
// Shapes:
//   box x y z  x y z [taper x y] [lean x y z] [only SIDES] [without SIDES]
//   rock x y z  x y z CUTS SEED     a boulder: such a box, broken along so many planes, and weathered
//   loft AXIS SIDES [power p] [open | ends first|last] [arc from to] [hollow] ... end
//                                   with lines "ring along a b [offA offB]"; an arc is a part of the way round (0 to 1,
//                                   from behind), what is hollow is seen from within
//                                   an even number of sides may be "dense D" in front (0 to 1); round lines as of
//                                   "flesh" the rings are drawn in onto those bodies
//   flesh SIZE ... end              soft bodies that flow into each other, as far as BLEND, in faces of this size; with
//                                   lines "limb BLEND x y z r  x y z r ...", balls and what lies between them,
//                                   "lump BLEND x y z  a b c", an egg, and "dent ...", an egg that is taken away.
//                                   "both" behind their first word: and on the other side of y = 0
//   tube SIDES RADIUS [to RADIUS] [round] x y z  x y z ...       round: at its end
//   plate AXIS from to [bevel b] a b  a b  a b ...                an outline with a thickness
//   face x y z  x y z  x y z ...    a region fills a quad from its first corner, the lower left one
//   wall x y z  x y z  height thickness [inner] [plain] ... end   seen from outside, from left to right; with lines
//                                                                 "hole left right bottom top"
//   (a and b run along the two other axes: y z, x z or x y)
//
// What holds for the shapes behind it, until the block ends:
//   paint MATERIAL
//   tile METRES [turned]            the texture repeats
//   region left top right bottom    a part of the texture fills each side; in pixels of an atlas of "atlas SIZE"
//   project x|y|z left top right bottom    ... or fills this rectangle, seen along the axis
//   smooth DEGREES                  light flows over edges that bend less
//   ball x y z                      light falls as on a ball round this point, whatever the sides are: for leaves
//   solid SURFACE                   stops bodies and rounds: wood, metal, stone, cement, glass, cloth, foliage, none
//   unseen | seen                   unseen shapes are only solid
//
// Other things, in parts:
//   point NAME x y z [x y z]        where, and which way it looks
//   light x y z RADIUS RRGGBB [room N] [by REGISTER] [nohalo]
//   room x y z  x y z               the part is a room; this is its air. It ends 0.25 m or more before the outside of
//                                   the walls, or who leans against them is taken to be indoors
//   occluder WEIGHT x y z  x y z    hides what stands behind it
//   portal ROOM OTHER x y z  x y z  x y z ...     an opening between two rooms, or a room and the outside (0);
//                                                 anticlockwise as seen from the other
#include "../script.h"
#include "plan.h"
#include "shapes.h"
#include "world/terrain/surfaces.h"
#include <algorithm>
#include <cmath>
#include <future>
#include <map>
#include <numbers>

namespace {

const std::set<std::string> BLOCKS = {"piece", "model", "part", "group", "mirror", "loft", "flesh", "wall"};

class ModelReader {
public:
    ModelReader(Script& script, std::map<std::string, size_t>& pieces) : script_(script), pieces_(pieces) {}

    ModelPlan Read(size_t line, std::string name) {
        plan_.name = name.substr(0, 15);
        plan_.transformTag = obj_Tag("gnrc");
        plan_.levelSizes = {0};
        for (level_ = 0; level_ < static_cast<int>(plan_.levelSizes.size()); ++level_) {
            script_.Set("level", static_cast<float>(level_));
            style_ = {};
            part_ = 0;
            for (PlanPart& part : plan_.parts) part.levels.emplace_back();
            Run(line);
        }
        if (plan_.parts.empty()) make_Fail(script_.source, 0, "%s has no parts", name.c_str());
        return std::move(plan_);
    }

private:
    Script& script_;
    std::map<std::string, size_t>& pieces_;
    ModelPlan plan_;
    ShapeStyle style_;
    int level_ = 0, part_ = 0;

    void Run(size_t line) {
        ShapeStyle kept = style_;
        script_.RunBlock(line, [this](const std::string& what, Words& w) { Statement(what, w); });
        style_ = kept;
    }
    PlanPart& Part(Words& w) {
        if (plan_.parts.empty()) w.Fail("this stands in no part");
        return plan_.parts[static_cast<size_t>(part_)];
    }
    bool First() const { return level_ == 0; }   // what all levels share is read once

    void Statement(const std::string& what, Words& w) {
        static const std::map<std::string, void (ModelReader::*)(Words&)> STATEMENTS = {
            {"name", &ModelReader::Name},        {"kind", &ModelReader::Kind},
            {"levels", &ModelReader::Levels},    {"material", &ModelReader::Material},
            {"part", &ModelReader::PartBlock},   {"turn", &ModelReader::Turn},
            {"slide", &ModelReader::Slide},      {"facing", &ModelReader::Facing},
            {"swell", &ModelReader::Swell},      {"group", &ModelReader::Group},
            {"mirror", &ModelReader::Mirror},    {"use", &ModelReader::Use},
            {"box", &ModelReader::Box},          {"loft", &ModelReader::Loft},
            {"flesh", &ModelReader::FleshBlock}, {"tube", &ModelReader::Tube},
            {"plate", &ModelReader::Plate},      {"face", &ModelReader::Face},
            {"wall", &ModelReader::WallBlock},   {"rock", &ModelReader::Rock},
            {"paint", &ModelReader::Paint},      {"tile", &ModelReader::Tile},
            {"atlas", &ModelReader::Atlas},      {"region", &ModelReader::Region},
            {"project", &ModelReader::Project},  {"smooth", &ModelReader::Smooth},
            {"ball", &ModelReader::Ball},        {"solid", &ModelReader::Solid},
            {"unseen", &ModelReader::Unseen},    {"seen", &ModelReader::Seen},
            {"point", &ModelReader::Point},      {"light", &ModelReader::Light},
            {"room", &ModelReader::Room},        {"occluder", &ModelReader::Occlude},
            {"portal", &ModelReader::Portal}};
        auto found = STATEMENTS.find(what);
        if (found == STATEMENTS.end()) w.Fail("\"%s\" is no statement", what.c_str());
        (this->*found->second)(w);
    }

    // --- The model ---

    void Name(Words& w) { plan_.name = w.Name(); }
    void Kind(Words& w) {
        std::string tag = w.Name();
        if (tag.size() != 4) w.Fail("a kind has four letters");
        plan_.transformTag = 0;
        for (char c : tag) plan_.transformTag = plan_.transformTag << 8 | static_cast<uint8_t>(c);
    }
    void Levels(Words& w) {
        std::vector<int> sizes;
        while (w.More()) sizes.push_back(static_cast<int>(w.Number()));
        if (sizes.empty() || sizes.size() > MODEL_LEVELS) w.Fail("a model has 1 to 4 levels");
        plan_.levelSizes = sizes;
    }
    int RegisterNumber(const std::string& name) {
        auto& list = plan_.registers;
        auto found = std::find(list.begin(), list.end(), name);
        if (found == list.end()) found = list.insert(list.end(), name);
        return static_cast<int>(found - list.begin());
    }
    static MaterialLayer Layer(Words& w, TextureSlot slot, int flags, int frame) {
        MaterialLayer layer{};
        layer.textureName = w.Name();
        if (layer.textureName.size() > 15) w.Fail("\"%s\" is longer than 15 characters", layer.textureName.c_str());
        layer.slot = slot;
        layer.flags = static_cast<uint8_t>(flags);
        layer.frame = static_cast<uint8_t>(frame);
        return layer;
    }
    static uint32_t TakeColour(Words& w) {
        return static_cast<uint32_t>(std::strtoul(w.Name().c_str(), nullptr, 16)) | 0xFF000000;
    }
    static void AddRelief(GpmMaterial* m) {
        static constexpr struct {
            const char* ending;
            TextureSlot slot;
            uint8_t loadMode;   // see modelgpm_LoadLayerTexture
        } MAPS[] = {{"_n.tga", SLOT_NORMAL1, 4}, {".hrz", SLOT_HORIZON, 17}, {".aoc", SLOT_OCCLUSION, 18}};
        std::string texture = m->layers[0].textureName;
        for (const auto& map : MAPS) {
            MaterialLayer& layer = m->layers.emplace_back();
            layer.textureName = texture.substr(0, texture.find('.')) + map.ending;
            layer.slot = map.slot;
            layer.loadMode = map.loadMode;
        }
    }
    std::map<std::string, int> materials_;
    void Material(Words& w) {
        GpmMaterial m{};
        std::string name = w.Name();
        m.effectTag = w.Name();
        m.layers.push_back(Layer(w, SLOT_DIFFUSE1, 0, 0));
        while (w.More()) {
            if (w.Take("cutout"))
                m.flags |= MATERIAL_ALPHA_TEST, m.alphaReference = static_cast<uint8_t>(w.Number());
            else if (w.Take("twosided"))
                m.flags |= MATERIAL_TWO_SIDED;
            else if (w.Take("replaceable"))
                m.layers[0].flags |= LAYER_REPLACEABLE;
            else if (w.Take("second"))
                m.layers.push_back(Layer(w, SLOT_DIFFUSE2, 0, 0));
            else if (w.Take("frame")) {
                m.layers[0].flags |= LAYER_FRAME;
                m.frameCount = std::max<uint8_t>(m.frameCount, 1);
                m.layers.push_back(Layer(w, SLOT_DIFFUSE1, LAYER_FRAME, m.frameCount++));
            } else if (w.Take("by")) {
                m.framesByRegister = true;
                m.framePeriod = static_cast<uint16_t>(RegisterNumber(w.Name()));
            } else if (w.Take("every"))
                m.framePeriod = static_cast<uint16_t>(w.Number());
            else if (w.Take("scroll")) {
                float u = w.Number() * 256, v = w.Number() * 256;
                if (w.Take("with")) {
                    auto source = static_cast<uint8_t>(RegisterNumber(w.Name()));
                    m.u = {REGISTER_MOVES, source, 0, 0, static_cast<int16_t>(std::lround(u))};
                    m.v = {REGISTER_MOVES, source, 0, 0, static_cast<int16_t>(std::lround(v))};
                } else {
                    m.u = {TEXTURE_MOVES, 0, static_cast<uint16_t>(std::lround(u)), 0, 0};
                    m.v = {TEXTURE_MOVES, 0, static_cast<uint16_t>(std::lround(v)), 0, 0};
                }
            } else if (w.Take("fade")) {
                bool out = w.Take("out");
                m.alpha = {VALUE_REGISTER, static_cast<uint8_t>(RegisterNumber(w.Name())), 0, 0, 255};
                if (out) std::swap(m.alpha.from, m.alpha.to);
            } else if (w.Take("shine")) {
                // Both colours: an effect keeps those of the material before.
                m.constantColor[0] = TakeColour(w);
                m.constantSlot[0] = COLOR_REFLECT;
                m.constantSlot[1] = COLOR_SELF_LUM;
                m.layers.push_back(Layer(w, SLOT_SPECULAR, 0, 0));
            } else if (w.Take("glow")) {
                m.animatedColor[0].to = TakeColour(w);
                m.animatedColor[0].kind = VALUE_REGISTER;
                m.animatedColor[0].source = static_cast<uint8_t>(RegisterNumber(w.Name()));
                m.animatedSlot[0] = COLOR_SELF_LUM;
            } else if (w.Take("relief")) {
                AddRelief(&m);
            } else if (w.Take("fine")) {
                MaterialLayer fine = m.layers[0];   // as replaceable as the look
                fine.textureName = fine.textureName.substr(0, fine.textureName.find('.')) + ".mdt";
                fine.slot = SLOT_NORMAL1;
                fine.loadMode = 2;   // in true colour: see modelgpm_LoadLayerTexture
                m.layers.push_back(fine);
            } else
                w.Fail("\"%s\" is not understood here", w.Name().c_str());
        }
        if (!First()) return;
        materials_[name] = static_cast<int>(plan_.materials.size());
        plan_.materials.push_back(std::move(m));
    }

    // --- Parts ---

    int FindPart(Words& w, const std::string& name) {
        for (size_t i = 0; i < plan_.parts.size(); ++i)
            if (plan_.parts[i].name == name) return static_cast<int>(i);
        w.Fail("there is no part \"%s\"", name.c_str());
    }
    void PartBlock(Words& w) {
        std::string name = w.Name();
        bool isNew = std::none_of(plan_.parts.begin(), plan_.parts.end(), [&](auto& p) { return p.name == name; });
        if (isNew) {
            PlanPart part;
            part.name = name;
            part.parent = static_cast<int>(plan_.parts.size());
            part.levels.resize(static_cast<size_t>(level_) + 1);
            plan_.parts.push_back(part);
        }
        int before = part_;
        part_ = FindPart(w, name);
        PlanPart& part = Part(w);
        if (w.Take("on")) part.parent = FindPart(w, w.Name());
        if (w.Take("at")) part.pivot = w.Point();
        ShapeStyle kept = style_;
        style_.place = math_FloatIdentity();
        Run(w.Line());
        style_ = kept;
        part_ = before;
    }
    ValueSource Driven(Words& w, float unitsEach) {
        ValueSource s;
        s.kind = VALUE_REGISTER;
        s.source = static_cast<uint8_t>(RegisterNumber(w.Name()));
        s.from = static_cast<int16_t>(std::lround(w.Number() * unitsEach));
        s.to = static_cast<int16_t>(std::lround(w.Number() * unitsEach));
        return s;
    }
    void Turn(Words& w) {
        // A full turn is 16384. Renderer axes look the other way round than the model's.
        int which = w.Take("pitch") ? 1 : w.Take("roll") ? 2 : 0;
        if (which == 0) w.Take("yaw");
        RModelSubObjAnim& a = Part(w).animation;
        a.flags |= SUBANIM_ANIMATED | SUBANIM_ROTATE | SUBANIM_ROTATE_REVERSED;
        a.rotate[which] = Driven(w, which == 2 ? 16384.0f / 360 : -16384.0f / 360);
    }
    void Slide(Words& w) {
        uint32_t flag = w.Take("forward") ? SUBANIM_SLIDE_Z : w.Take("side") ? SUBANIM_SLIDE_X : SUBANIM_SLIDE_Y;
        if (flag == SUBANIM_SLIDE_Y) w.Take("up");
        RModelSubObjAnim& a = Part(w).animation;
        a.flags |= SUBANIM_ANIMATED | flag;
        a.slide = Driven(w, flag == SUBANIM_SLIDE_X ? -256 : 256);
    }

    void Swell(Words& w) {
        int axis = w.Take("forward") ? 2 : w.Take("side") ? 0 : 1;
        if (axis == 1) w.Take("up");
        RModelSubObjAnim& a = Part(w).animation;
        a.flags |= SUBANIM_ANIMATED | SUBANIM_SCALE_AXES;
        a.scale[axis] = Driven(w, 256);
    }

    void Facing(Words& w) {
        Part(w).animation.flags |=
            SUBANIM_ANIMATED | (w.Take("upright") ? SUBANIM_FACE_CAMERA_UPRIGHT : SUBANIM_FACE_CAMERA);
    }

    // --- Places ---

    void TakePlace(Words& w) {
        Vec3 at, turn, stretch = {1, 1, 1};
        while (w.More()) {
            if (w.Take("at"))
                at = w.Point();
            else if (w.Take("turn"))
                turn = w.Point();
            else if (w.Take("scale"))
                stretch = stretch * w.Number();
            else if (w.Take("stretch"))
                stretch = w.Point();
            else if (w.Take("mirrored"))
                stretch.y = -stretch.y;
            else
                w.Fail("\"%s\" is not understood here", w.Name().c_str());
        }
        Mat4 m = math_MulFloatMatrix(math_FloatScale(stretch.x, stretch.y, stretch.z),
                                     math_3x3To4x4(math_DegreesToFloatMatrix(turn.x, turn.y, turn.z)));
        m = math_MulFloatMatrix(m, math_FloatTranslation(at.x, at.y, at.z));
        style_.place = math_MulFloatMatrix(m, style_.place);
    }
    void Group(Words& w) {
        ShapeStyle kept = style_;
        TakePlace(w);
        Run(w.Line());
        style_ = kept;
    }
    void Mirror(Words& w) {
        Run(w.Line());
        ShapeStyle kept = style_;
        style_.place = math_MulFloatMatrix(math_FloatScale(1, -1, 1), style_.place);
        Run(w.Line());
        style_ = kept;
    }
    void Use(Words& w) {
        std::string name = w.Name();
        auto piece = pieces_.find(name);
        if (piece == pieces_.end()) w.Fail("there is no piece \"%s\"", name.c_str());
        ShapeStyle kept = style_;
        TakePlace(w);
        Run(piece->second);
        style_ = kept;
    }

    // --- Shapes ---

    static int Axis(Words& w) {
        std::string name = w.Name();
        if (name.size() != 1 || name[0] < 'x' || name[0] > 'z') w.Fail("\"%s\" is not x, y or z", name.c_str());
        return name[0] - 'x';
    }
    // Fewer sides from further away.
    int Sides(int sides) const {
        static constexpr float SHARE[] = {1, 0.75f, 0.55f, 0.45f};
        return std::max(std::min(sides, 3), static_cast<int>(std::lround(static_cast<float>(sides) * SHARE[level_])));
    }
    void AddSolid(Words& w, Mesh mesh) {   // convex
        if (!First() || style_.solid < 0) return;
        shape_Finish(&mesh, style_);
        Part(w).solids.push_back({mesh, style_.solid, VOLUME_FOOTPRINT});
    }
    void Add(Words& w, Mesh mesh, bool convex = true, float weather = 0) {
        PlanPart& part = Part(w);
        if (convex) AddSolid(w, mesh);
        shape_Finish(&mesh, style_);
        if (weather > 0) shape_Weather(&mesh, weather);
        if (style_.seen) part.levels.back().insert(part.levels.back().end(), mesh.begin(), mesh.end());
    }
    void Box(Words& w) {
        Vec3 a = w.Point(), b = w.Point(), taper = {1, 1, 1}, lean;
        BoxSides sides;
        bool* all[] = {&sides.front, &sides.back, &sides.left, &sides.right, &sides.top, &sides.bottom};
        static const std::string NAMES[] = {"front", "back", "left", "right", "top", "bottom"};
        auto set = [&](bool value) {
            for (bool any = true; any;) {
                any = false;
                for (int i = 0; i < 6; ++i)
                    if (w.Take(NAMES[i])) *all[i] = value, any = true;
            }
        };
        while (w.More()) {
            if (w.Take("taper"))
                taper.x = w.Number(), taper.y = w.Number();
            else if (w.Take("lean"))
                lean = w.Point();
            else if (w.Take("only"))
                sides = {false, false, false, false, false, false}, set(true);
            else if (w.Take("without"))
                set(false);
            else
                w.Fail("\"%s\" is not understood here", w.Name().c_str());
        }
        Vec3 low = {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)};
        Vec3 high = {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)};
        AddSolid(w, shape_Box(low, high, taper, lean, {}));   // also where it is open: a hull without a side has no end
        Add(w, shape_Box(low, high, taper, lean, sides), /*convex=*/false);
    }
    void Rock(Words& w) {
        Vec3 a = w.Point(), b = w.Point();
        constexpr float FACES[] = {0.33f, 0.4f, 0.8f, 1.6f};   // metres, for each level
        int cuts = static_cast<int>(w.Number());
        Add(w, shape_Rock(a, b, cuts, static_cast<uint32_t>(w.Number())), /*convex=*/true, FACES[level_]);
    }
    // From far away every other ring will do. Those that only round off an end go first, or limbs would become
    // spindles.
    static void ReduceRings(std::vector<Ring>* rings, bool closed) {
        constexpr float ROUNDING = 0.15f;   // of the length
        const float length = std::abs(rings->back().along - rings->front().along);
        auto isRounding = [&](const Ring& end, const Ring& next) {
            return std::abs(end.along - next.along) < ROUNDING * length && end.a < next.a;
        };
        if (closed && rings->size() > 3 && isRounding(rings->front(), (*rings)[1])) rings->erase(rings->begin());
        if (closed && rings->size() > 3 && isRounding(rings->back(), rings->end()[-2])) rings->pop_back();
        for (size_t i = 1; i + 1 < rings->size(); ++i) rings->erase(rings->begin() + static_cast<int>(i));
    }
    // Fewer corners cut more off a circle: its area stays the same.
    static void KeepGirth(std::vector<Ring>* rings, int sides, int left) {
        auto area = [](int n) { return static_cast<float>(n) * std::sin(6.2831853f / static_cast<float>(n)); };
        if (left >= sides) return;
        const float wider = std::sqrt(area(sides) / area(left));
        for (Ring& ring : *rings) ring.a *= wider, ring.b *= wider;
    }
    // False: the line is of another kind.
    bool TakeFlesh(const std::string& what, Words& w, Flesh* flesh) {
        if (what == "use") {
            std::string name = w.Name();
            auto piece = pieces_.find(name);
            if (piece == pieces_.end()) w.Fail("there is no piece \"%s\"", name.c_str());
            script_.RunBlock(piece->second, [&](const std::string& inner, Words& line) {
                if (!TakeFlesh(inner, line, flesh)) line.Fail("\"%s\" is no flesh", inner.c_str());
            });
            return true;
        }
        if (what != "limb" && what != "lump" && what != "dent") return false;
        const bool both = w.Take("both");
        const float blend = w.Number();
        if (what == "limb") {
            std::vector<Flesh::Ball> chain;
            while (w.More()) {
                Vec3 at = w.Point();
                chain.push_back({at, w.Number()});
            }
            if (chain.empty()) w.Fail("a limb has a ball or more");
            flesh->AddLimb(chain, blend);
            for (Flesh::Ball& ball : chain) ball.at.y = -ball.at.y;
            if (both) flesh->AddLimb(chain, blend);
        } else {
            Vec3 at = w.Point(), radii = w.Point();
            flesh->AddLump(at, radii, blend, what == "dent");
            if (both) flesh->AddLump({at.x, -at.y, at.z}, radii, blend, what == "dent");
        }
        return true;
    }
    void FleshBlock(Words& w) {
        const float size = w.Number();
        if (size < 0.001f) w.Fail("faces are a millimetre long or more");
        Flesh flesh;
        script_.RunBlock(w.Line(), [&](const std::string& what, Words& line) {
            if (!TakeFlesh(what, line, &flesh)) line.Fail("\"%s\" is no flesh", what.c_str());
        });
        if (flesh.Empty()) w.Fail("there is no flesh");
        Add(w, shape_Flesh(flesh, size), false);
    }
    void Loft(Words& w) {
        int axis = Axis(w), full = static_cast<int>(w.Number()), sides = Sides(full);
        float power = 2;
        LoftCaps caps;
        while (w.More()) {
            if (w.Take("power"))
                power = w.Number();
            else if (w.Take("open"))
                caps.first = caps.last = false;
            else if (w.Take("ends"))
                caps.first = w.Take("first"), caps.last = w.Take("last");
            else if (w.Take("hollow"))
                caps.hollow = true;
            else if (w.Take("dense"))
                caps.dense = w.Number();
            else if (w.Take("arc"))
                caps.from = w.Number(), caps.to = w.Number();
            else
                w.Fail("\"%s\" is not understood here", w.Name().c_str());
        }
        std::vector<Ring> rings;
        Flesh flesh;
        script_.RunBlock(w.Line(), [&](const std::string& what, Words& r) {
            if (TakeFlesh(what, r, &flesh)) return;
            if (what != "ring") r.Fail("a loft holds rings");
            Ring ring;
            ring.along = r.Number();
            ring.a = r.Number();
            ring.b = r.Number(ring.a);
            ring.offA = r.Number(0);
            ring.offB = r.Number(0);
            rings.push_back(ring);
        });
        if (rings.size() < 2) w.Fail("a loft has two rings or more");
        if (level_ > 1) ReduceRings(&rings, !caps.hollow && caps.first && caps.last);
        if (!caps.hollow && caps.from == LoftCaps().from && caps.to == LoftCaps().to) KeepGirth(&rings, full, sides);
        Add(w, shape_Loft(axis, sides, rings, power, caps, flesh));
    }
    void Tube(Words& w) {
        int sides = Sides(static_cast<int>(w.Number()));
        float first = w.Number(), last = first;
        if (w.Take("to")) last = w.Number();
        bool roundEnd = w.Take("round");
        std::vector<Vec3> path;
        while (w.More()) path.push_back(w.Point());
        if (path.size() < 2) w.Fail("a tube has two points or more");
        Add(w, shape_Tube(sides, path, first, last, roundEnd), path.size() == 2);
    }
    void Plate(Words& w) {
        int axis = Axis(w);
        float from = w.Number(), to = w.Number(), bevel = 0;
        if (w.Take("bevel")) bevel = level_ < 2 ? w.Number() : w.Number() * 0;
        std::vector<PlatePoint> outline;
        while (w.More()) {
            float a = w.Number();
            outline.push_back({a, w.Number()});
        }
        if (outline.size() < 3) w.Fail("a plate has three corners or more");
        Add(w, shape_Plate(axis, from, to, outline, bevel));
    }
    void Face(Words& w) {
        std::vector<Vec3> corners;
        while (w.More()) corners.push_back(w.Point());
        if (corners.size() < 3) w.Fail("a face has three corners or more");
        Add(w, shape_Face(corners), false);
    }
    void WallBlock(Words& w) {
        Wall wall{};
        wall.from = w.Point();
        wall.to = w.Point();
        wall.height = w.Number();
        wall.thickness = w.Number();
        wall.inner = w.Take("inner");
        wall.jambs = !wall.inner && !w.Take("plain");
        script_.RunBlock(w.Line(), [&](const std::string& what, Words& h) {
            if (what != "hole") h.Fail("a wall holds holes");
            Hole hole{};
            hole.left = h.Number();
            hole.right = h.Number();
            hole.bottom = h.Number();
            hole.top = h.Number();
            wall.holes.push_back(hole);
        });
        for (const Mesh& piece : shape_WallSolids(wall)) AddSolid(w, piece);
        Add(w, shape_Wall(wall), false);
        if (First() && part_ == 0 && !wall.inner)
            outerWalls_.push_back({{Place(wall.from), Place(wall.to)}, wall.height});
    }

    // --- Style ---

    void Paint(Words& w) {
        std::string name = w.Name();
        auto found = materials_.find(name);
        if (found == materials_.end()) w.Fail("there is no material \"%s\"", name.c_str());
        style_.material = found->second;
    }
    void Tile(Words& w) {
        style_.mapping = ShapeStyle::TILE;
        style_.tile = w.Number();
        style_.turned = w.Take("turned");
    }
    void Atlas(Words& w) { style_.atlas = w.Number(); }
    void Region(Words& w) {
        style_.mapping = ShapeStyle::REGION;
        for (float& edge : style_.region) edge = w.Number() / style_.atlas;
        style_.turned = w.Take("turned");
    }
    void Project(Words& w) {
        style_.mapping = ShapeStyle::PROJECT;
        style_.projectAxis = Axis(w);
        for (float& edge : style_.window) edge = w.Number();
    }
    void Smooth(Words& w) { style_.crease = w.Number(); }
    void Ball(Words& w) {
        style_.isBall = true;
        style_.middle = math_TransformFloat(style_.place, w.Point());
    }
    void Solid(Words& w) {
        std::string name = w.Name();
        style_.solid = name == "none" ? -1 : polytrn_FindSurfaceType("TSD_" + name);
        if (name != "none" && style_.solid < 0) w.Fail("there is no surface \"%s\"", name.c_str());
    }
    void Unseen(Words&) { style_.seen = false; }
    void Seen(Words&) { style_.seen = true; }

    // --- Other things ---

    Vec3 Place(Vec3 at) const {
        return math_TransformFloat(style_.place, at) + plan_.parts[static_cast<size_t>(part_)].pivot;
    }
    void Point(Words& w) {
        Part(w);
        PlanPoint p;
        p.name = w.Name();
        if (p.name.size() > 15) w.Fail("\"%s\" is longer than 15 characters", p.name.c_str());
        p.part = part_;
        p.at = Place(w.Point());
        p.direction = math_RotateFloat(style_.place, w.More() ? w.Point() : Vec3{1, 0, 0});
        if (First()) plan_.points.push_back(p);
    }
    void Light(Words& w) {
        Part(w);
        ModelLight light{};
        light.position = Place(w.Point());
        light.radius = w.Number();
        light.color.kind = VALUE_CONSTANT;
        light.color.from = TakeColour(w);
        light.color.to = light.color.from;
        while (w.More()) {
            if (w.Take("room"))
                light.attachment = static_cast<uint8_t>(w.Number());
            else if (w.Take("nohalo"))
                light.flags |= 1;
            else if (w.Take("by")) {
                light.color.kind = VALUE_REGISTER;
                light.color.source = static_cast<uint8_t>(RegisterNumber(w.Name()));
                light.color.from = 0xFF000000;
            } else
                w.Fail("\"%s\" is not understood here", w.Name().c_str());
        }
        if (First()) plan_.lights.push_back(light);
    }
    Mesh PlacedBox(Words& w) {
        Vec3 low = w.Point();
        Mesh box = shape_Box(low, w.Point(), {1, 1, 1}, {}, {});
        shape_Finish(&box, style_);
        return box;
    }
    void ToModel(Mesh* mesh, Words& w) {
        for (MeshFace& face : *mesh)
            for (MeshCorner& corner : face.corners) corner.at = corner.at + Part(w).pivot;
    }
    struct FootLine {   // of something that stands upright
        Vec3 from, to;
        float DistanceTo(Vec3 point) const {
            Vec3 along = to - from, there = point - from;
            along.z = there.z = 0;
            float share = math_Dot(there, along) / std::max(math_Dot(along, along), 1e-6f);
            return math_Length(there - along * std::clamp(share, 0.0f, 1.0f));
        }
        float DistanceTo(const FootLine& other) const {
            return std::min(
                {DistanceTo(other.from), DistanceTo(other.to), other.DistanceTo(from), other.DistanceTo(to)});
        }
    };
    struct OuterWall {
        FootLine foot;   // of its outside
        float height;
    };
    std::vector<OuterWall> outerWalls_;
    // Eyes count as indoors within half a metre of a room's air, and come as near as a quarter to a wall.
    void KeepOffWalls(Mesh air, Words& w) {
        constexpr float LEAST = 0.25f, ROUNDING = 0.001f;
        ToModel(&air, w);
        auto [low, high] = std::minmax_element(air[0].corners.begin(), air[0].corners.end(),
                                               [](auto& a, auto& b) { return a.at.z < b.at.z; });
        for (const OuterWall& wall : outerWalls_) {
            if (wall.foot.from.z >= high->at.z || wall.foot.from.z + wall.height <= low->at.z) continue;
            for (const MeshFace& side : air)
                for (size_t i = 0; i < side.corners.size(); ++i) {
                    FootLine edge{side.corners[i].at, side.corners[(i + 1) % side.corners.size()].at};
                    float apart = wall.foot.DistanceTo(edge);
                    if (apart < LEAST - ROUNDING)
                        w.Fail("the room ends %.2f m before the outside of a wall; 0.25 is the least",
                               static_cast<double>(apart));
                }
        }
    }
    void Room(Words& w) {
        Mesh air = PlacedBox(w);
        if (!First()) return;
        KeepOffWalls(air, w);
        Part(w).solids.push_back({air, 0, VOLUME_ROOM});
    }
    void Occlude(Words& w) {
        Part(w);
        PlanOccluder o{1, {}, w.Number(), {}};
        o.faces = PlacedBox(w);
        ToModel(&o.faces, w);
        if (First()) plan_.occluders.push_back(o);
    }
    void Portal(Words& w) {
        Part(w);
        PlanOccluder o{};
        for (int& room : o.rooms) room = static_cast<int>(w.Number());
        o.kind = o.rooms[1] ? 3 : 2;
        std::vector<Vec3> corners;
        while (w.More()) corners.push_back(w.Point());
        o.faces = shape_Face(corners);
        shape_Finish(&o.faces, style_);
        ToModel(&o.faces, w);
        if (First()) plan_.occluders.push_back(o);
    }
};

}   // namespace

// Calls for every model of a source, with its file name.
static void ForModels(const MakeSource& source,
                      const std::function<void(const std::string& name, Words&, ModelPlan)>& take,
                      std::string_view only) {
    Script script(source, BLOCKS);
    std::map<std::string, size_t> pieces;
    script.Run([&](const std::string& what, Words& w) {
        if (what == "piece") {
            pieces[w.Name()] = w.Line();
        } else if (what == "model") {
            std::string name = w.Name();
            if (only.empty() || name == only)
                take(name, w, ModelReader(script, pieces).Read(w.Line(), name.substr(0, name.find('.'))));
        } else {
            w.Fail("only pieces and models stand here");
        }
    });
}

ModelPlan model_Read(const MakeSource& source, std::string_view model) {
    ModelPlan out;
    ForModels(
        source, [&](const std::string&, Words&, ModelPlan plan) { out = std::move(plan); }, model);
    if (out.parts.empty()) make_Fail(source, 0, "it has no model %s", std::string(model).c_str());
    return out;
}

// Several at once: their shade takes time.
void make_Models(const MakeSource& source, MakeContent* content) {
    struct Made {
        std::string name;
        std::future<Bytes> file;
    };
    std::vector<Made> all;
    auto write = [](ModelPlan plan) {
        model_CutWalls(&plan);
        return model_Write(plan);
    };
    ForModels(
        source,
        [&](const std::string& name, Words&, ModelPlan plan) {
            all.push_back({name, std::async(std::launch::async, write, std::move(plan))});
        },
        "");
    for (Made& model : all) {
        Bytes file = model.file.get();
        if (file.empty()) make_Fail(source, 0, "%s is too large", model.name.c_str());
        content->Add(source, model.name, std::move(file));
    }
}
