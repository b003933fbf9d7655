// Face meshes (.GRM) from content/faces/*.face, in the language of lines that script.h tells. Places and ways are
// pixels of a face picture of 256 x 256, so they can be read off textures/face.paint. Faces are the same on both sides:
// what stands on one is given for the left half of the picture.
//
//   face NAME PICTURE EYE MASK      makes NAME.GRM: the face's picture, an eyeball, and where it shows on the face. Any
//                                   number of faces share the lines that follow
//   eyes x y a b                    the left eye and half its width and height
//   point NAME x y                  of the net that gestures pull at; "still" is one that never moves
//   pair NAME x y                   the same with its mirror image
//   gesture NAME ... end            with lines
//       move NAME dx dy             a point, or both of a pair, mirrored
//       left NAME dx dy, right NAME dx dy        only one of a pair
#include "core/text/format.h"
#include "script.h"
#include <algorithm>
#include <cmath>

namespace {

constexpr float PICTURE = 256;

struct Point {
    std::string name;
    float x, y;
};
struct Move {
    std::string name;
    float x, y;
};
struct Gesture {
    std::string name;
    std::vector<Move> moves;
};
struct FacePlan {
    std::vector<std::vector<std::string>> faces;   // name, picture, eye, mask
    float eye[4] = {90, 128, 15, 15};
    std::vector<Point> points;
    std::vector<std::string> pairs;
    std::vector<Gesture> gestures;
};

// Three points belong together when no other one lies in the circle through them.
std::vector<std::array<int, 3>> Triangulate(std::vector<Point> p) {
    // Rows of points at the same height would leave it open which way a square is cut.
    for (size_t i = 0; i < p.size(); ++i)
        p[i].x += 0.01f * std::sin(static_cast<float>(i) * 7.3f),
            p[i].y += 0.01f * std::cos(static_cast<float>(i) * 5.1f);
    int count = static_cast<int>(p.size());
    auto at = [&](int i) { return p[static_cast<size_t>(i)]; };
    std::vector<std::array<int, 3>> triangles;
    for (int a = 0; a < count; ++a)
        for (int b = a + 1; b < count; ++b)
            for (int c = b + 1; c < count; ++c) {
                double bx = at(b).x - at(a).x, by = at(b).y - at(a).y, cx = at(c).x - at(a).x, cy = at(c).y - at(a).y;
                double area = bx * cy - by * cx;
                if (std::abs(area) < 1) continue;
                double bb = bx * bx + by * by, cc = cx * cx + cy * cy;
                double x = (cy * bb - by * cc) / (2 * area), y = (bx * cc - cx * bb) / (2 * area);
                bool empty = std::all_of(p.begin(), p.end(), [&](const Point& o) {
                    double dx = o.x - at(a).x - x, dy = o.y - at(a).y - y;
                    return dx * dx + dy * dy > (x * x + y * y) * (1 - 1e-9) || &o == &p[static_cast<size_t>(b)] ||
                           &o == &p[static_cast<size_t>(c)];
                });
                if (empty) triangles.push_back({a, b, c});
            }
    return triangles;
}

class FaceReader {
public:
    explicit FaceReader(const MakeSource& source) : script_(source, {"gesture"}) {
        script_.Run([this](const std::string& what, Words& w) { Statement(what, w); });
    }
    const FacePlan& Plan() const { return plan_; }

private:
    Script script_;
    FacePlan plan_;

    void Statement(const std::string& what, Words& w) {
        if (what == "face") {
            std::vector<std::string> names;
            for (int i = 0; i < 4; ++i) names.push_back(w.Name());
            plan_.faces.push_back(names);
        } else if (what == "eyes") {
            for (float& value : plan_.eye) value = w.Number();
        } else if (what == "point" || what == "pair") {
            std::string name = w.Name();
            float x = w.Number(), y = w.Number();
            bool pair = what == "pair";
            plan_.points.push_back({pair ? name + "l" : name, x, y});
            if (!pair) return;
            plan_.points.push_back({name + "r", PICTURE - x, y});
            plan_.pairs.push_back(name);
        } else if (what == "gesture") {
            plan_.gestures.push_back({w.Name(), {}});
            script_.RunBlock(w.Line(), [this](const std::string& side, Words& line) { AddMove(side, line); });
        } else {
            w.Fail("\"%s\" is no statement", what.c_str());
        }
    }
    void AddMove(const std::string& side, Words& w) {
        std::string name = w.Name();
        float x = w.Number(), y = w.Number();
        bool pair = std::find(plan_.pairs.begin(), plan_.pairs.end(), name) != plan_.pairs.end();
        bool known =
            pair || std::any_of(plan_.points.begin(), plan_.points.end(), [&](auto& p) { return p.name == name; });
        if (!known) w.Fail("there is no point \"%s\"", name.c_str());
        if (side != "move" && (!pair || (side != "left" && side != "right")))
            w.Fail("\"%s\" does not fit here", side.c_str());
        auto& moves = plan_.gestures.back().moves;
        if (!pair) moves.push_back({name, x, y});
        if (pair && side != "right") moves.push_back({name + "l", x, y});
        if (pair && side != "left") moves.push_back({name + "r", side == "move" ? -x : x, y});
        if (moves.size() > 32) w.Fail("a gesture moves 32 points at most");
    }
};

std::vector<std::string> WriteMesh(const FacePlan& plan, const std::vector<std::string>& face) {
    std::vector<std::string> out = {"; GRM File", "basetexture    " + face[1],
                                    "eyetexture     " + face[2] + "    " + face[3], "basemesh"};
    auto add = [&](const std::string& line) { out.push_back(line); };
    add(text_Format("  vertices    %zu", plan.points.size()));
    for (size_t i = 0; i < plan.points.size(); ++i) {
        const Point& p = plan.points[i];
        add(text_Format("    vertex  %3zu  %5.4f  %5.4f  %s", i, p.x / PICTURE, p.y / PICTURE, p.name.c_str()));
    }
    add("  endvertices");
    auto triangles = Triangulate(plan.points);
    add(text_Format("  triangles    %zu", triangles.size()));
    for (size_t i = 0; i < triangles.size(); ++i)
        add(text_Format("    tri     %3zu   %2d  %2d  %2d", i, triangles[i][0], triangles[i][1], triangles[i][2]));
    add("  endtriangles"), add("endbasemesh"), add("eyes");
    const float* e = plan.eye;
    add(text_Format("  eyesize       %5.4f  %5.4f", e[2] / PICTURE, e[3] / PICTURE));
    add(text_Format("  eye1center    %5.4f  %5.4f", e[0] / PICTURE, e[1] / PICTURE));
    add(text_Format("  eye2center    %5.4f  %5.4f", 1 - e[0] / PICTURE, e[1] / PICTURE));
    add("endeyes");
    add(text_Format("gestures  %zu", plan.gestures.size()));
    for (size_t i = 0; i < plan.gestures.size(); ++i) {
        const Gesture& gesture = plan.gestures[i];
        add(text_Format("    gesture     %2zu  %s", i, gesture.name.c_str()));
        add(text_Format("    parameters  %2zu", gesture.moves.size()));
        for (size_t k = 0; k < gesture.moves.size(); ++k) {
            const Move& m = gesture.moves[k];
            add(text_Format("    parm        %zu  %5.4f  %5.4f  %s", k, m.x / PICTURE, m.y / PICTURE, m.name.c_str()));
        }
    }
    add("endgestures");
    return out;
}

}   // namespace

void make_Faces(const MakeSource& source, MakeContent* content) {
    FaceReader reader(source);
    for (const auto& face : reader.Plan().faces)
        content->Add(source, face[0] + ".grm", make_WindowsText(WriteMesh(reader.Plan(), face)));
}
