#include "body.h"
#include <algorithm>
#include <cmath>
#include <numbers>

const char* const BODY_PART_NAMES[BODY_PARTS] = {"hips",       "belly",      "chest",   "shoulder_r", "shoulder_l",
                                                 "upperarm_r", "upperarm_l", "thigh_r", "thigh_l",    "forearm_r",
                                                 "forearm_l",  "calf_r",     "calf_l",  "neck",       "head",
                                                 "hand_r",     "hand_l",     "foot_r",  "foot_l"};

Mat3 body_Turn(const float* t) { return math_DegreesToFloatMatrix(t[0], t[1], t[2]); }

Vec3 body_Apply(const Mat3& t, Vec3 v) {
    return {t.m[0][0] * v.x + t.m[0][1] * v.y + t.m[0][2] * v.z, t.m[1][0] * v.x + t.m[1][1] * v.y + t.m[1][2] * v.z,
            t.m[2][0] * v.x + t.m[2][1] * v.y + t.m[2][2] * v.z};
}

static Vec3 Renderer(Vec3 p) { return {-p.y, p.z, p.x}; }

Quat body_Key(const Mat3& turn) {
    // Rows are the images of the renderer's axes; the file mirrors the first.
    static constexpr Vec3 AXES[] = {{0, -1, 0}, {0, 0, 1}, {1, 0, 0}};
    Mat3 m;
    for (int r = 0; r < 3; ++r) {
        Vec3 image = Renderer(body_Apply(turn, AXES[r]));
        float row[] = {image.x, image.y, image.z};
        for (int c = 0; c < 3; ++c) m.m[r][c] = (r == 0) != (c == 0) ? -row[c] : row[c];
    }
    return math_MatrixToQuat(m);
}

Vec3 body_FilePlace(Vec3 place) {
    Vec3 p = Renderer(place);
    return {-p.x, p.y, p.z};
}

Body::Body(const ModelPlan& model) {
    for (int i = 0; i < BODY_PARTS; ++i) {
        if (static_cast<size_t>(i) >= model.parts.size() ||
            model.parts[static_cast<size_t>(i)].name != BODY_PART_NAMES[i])
            throw std::string(BODY_PART_NAMES[i]);
        const PlanPart& part = model.parts[static_cast<size_t>(i)];
        parents[i] = part.parent;
        pivots[i] = i ? part.pivot - model.parts[static_cast<size_t>(part.parent)].pivot : part.pivot;
    }
    for (int side = 0; side < 2; ++side) palms[side] = {0.07f, 0, 0};
    for (const PlanPoint& p : model.points)
        for (int side = 0; side < 2; ++side)
            if (p.part == HAND_R + side && (p.name == "HAND" || p.name == "HAND2"))
                palms[side] = p.at - model.parts[static_cast<size_t>(p.part)].pivot;
}

// The turn that takes one pair of directions to another; the first of each is met exactly.
static Mat3 TurnBetween(Vec3 a0, Vec3 b0, Vec3 a1, Vec3 b1) {
    auto frame = [](Vec3 a, Vec3 b) {
        Vec3 c = math_Normalize(math_Cross(a, b)), d = math_Cross(c, a);
        return Mat3{{{a.x, d.x, c.x}, {a.y, d.y, c.y}, {a.z, d.z, c.z}}};
    };
    return math_Mul3x3(frame(a1, b1), math_Transpose3x3(frame(a0, b0)));
}

// Two bones from a joint to a goal; `bend` is where the joint between them goes. Returns it.
static Vec3 Reach(Vec3 from, Vec3* goal, float first, float second, Vec3 bend) {
    Vec3 way = *goal - from;
    float most = (first + second) * 0.998f, least = std::abs(first - second) * 1.05f + 0.02f;
    float length = math_Length(way);
    float distance = std::clamp(length, least, most);
    way = length > 0 ? way * (1 / length) : Vec3{0, 0, -1};
    *goal = from + way * distance;
    float along = (first * first - second * second + distance * distance) / (2 * distance);
    float aside = std::sqrt(std::max(first * first - along * along, 0.0f));
    bend = math_Normalize(bend - way * math_Dot(bend, way));
    return from + way * along + bend * aside;
}

static Mat3 Halfway(const Mat3& a, const Mat3& b) {
    return math_QuatToMatrix(math_QuatSlerp(math_MatrixToQuat(a), math_MatrixToQuat(b), 0.5f));
}

void Body::Pose(const BodyPose& pose, Mat3 turns[BODY_PARTS], Vec3* hips) const {
    constexpr float DEGREE = std::numbers::pi_v<float> / 180;
    Vec3 at[BODY_PARTS];
    auto hang = [&](int part) { at[part] = at[parents[part]] + body_Apply(turns[parents[part]], pivots[part]); };
    at[HIPS] = *hips = {pose.hips[0], pose.hips[1], pose.hips[2]};
    turns[HIPS] = body_Turn(pose.hips + 3);
    turns[CHEST] = body_Turn(pose.chest);
    turns[HEAD] = body_Turn(pose.look);
    turns[BELLY] = Halfway(turns[HIPS], turns[CHEST]);
    turns[NECK] = Halfway(turns[CHEST], turns[HEAD]);
    for (int part : {BELLY, CHEST, NECK, HEAD}) hang(part);

    Vec3 joints[2], grip;
    for (int side : {0, 1}) {
        turns[SHOULDER_R + side] = math_Mul3x3(turns[CHEST], body_Turn(pose.shoulder[side]));
        hang(SHOULDER_R + side), hang(UPPER_ARM_R + side);
        joints[side] = at[UPPER_ARM_R + side];
    }
    grip = joints[0] + Vec3{pose.gun[0], pose.gun[1], pose.gun[2]};
    Mat3 gun = body_Turn(pose.gun + 3);

    for (int side : {0, 1}) {
        float out = side ? 1.0f : -1.0f;
        const float* free = pose.hand[side];
        Vec3 freePalm = joints[side] + body_Apply(turns[CHEST], {free[0], free[1], free[2]});
        Mat3 freeTurn = math_Mul3x3(turns[CHEST], body_Turn(free + 3));
        Vec3 gunPalm = side ? grip + body_Apply(gun, {pose.fore[0], pose.fore[1], pose.fore[2]}) : grip;
        float held = std::clamp(pose.grip[side], 0.0f, 1.0f);
        Vec3 palm = freePalm + (gunPalm - freePalm) * held;
        Mat3& hand = turns[HAND_R + side];
        hand = math_QuatToMatrix(math_QuatSlerp(math_MatrixToQuat(freeTurn), math_MatrixToQuat(gun), held));

        Vec3 wrist = palm - body_Apply(hand, palms[side]);
        float angle = pose.elbow[side] * DEGREE;
        Vec3 bend = body_Apply(turns[CHEST], {-0.25f, out * std::sin(angle), -std::cos(angle)});
        float upper = math_Length(pivots[FOREARM_R + side]), lower = math_Length(pivots[HAND_R + side]);
        Vec3 elbow = Reach(joints[side], &wrist, upper, lower, bend);
        Vec3 arm = math_Normalize(elbow - joints[side]), fore = math_Normalize(wrist - elbow);
        turns[UPPER_ARM_R + side] = TurnBetween({0, 0, -1}, {1, 0, 0}, arm, fore);
        // The forearm's upper side turns half as far as the hand.
        Vec3 up = math_Normalize(body_Apply(hand, {0, 0, 1}) + math_Normalize(arm * -1) * 0.8f);
        turns[FOREARM_R + side] = TurnBetween({1, 0, 0}, {0, 0, 1}, fore, up);

        const float* foot = pose.foot[side];
        turns[FOOT_R + side] = body_Turn(foot + 3);
        hang(THIGH_R + side);
        // Rest pivots tell how high the ankle stands over the sole.
        float high = pivots[HIPS].z + pivots[THIGH_R + side].z + pivots[CALF_R + side].z + pivots[FOOT_R + side].z;
        Vec3 ankle = Vec3{foot[0], foot[1], foot[2]} + body_Apply(turns[FOOT_R + side], {0, 0, high});
        float turn = (foot[3] * out * 0.6f + pose.knee[side]) * DEGREE;
        Vec3 ahead = body_Apply(turns[HIPS], {std::cos(turn), out * std::sin(turn), 0.15f});
        Vec3 knee = Reach(at[THIGH_R + side], &ankle, math_Length(pivots[CALF_R + side]),
                          math_Length(pivots[FOOT_R + side]), ahead);
        Vec3 thigh = math_Normalize(knee - at[THIGH_R + side]), calf = math_Normalize(ankle - knee);
        // Both bend about one axis, which rests along y.
        Vec3 hinge = math_Cross(thigh, calf);
        hinge = math_Length(hinge) > 0.02f ? math_Normalize(hinge) : math_Normalize(math_Cross(thigh * -1, ahead));
        turns[THIGH_R + side] = TurnBetween({0, 0, -1}, {0, 1, 0}, thigh, hinge);
        turns[CALF_R + side] = TurnBetween({0, 0, -1}, {0, 1, 0}, calf, hinge);
    }
}
