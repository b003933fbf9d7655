// People's faces: gestures, and who has one.
#include "combat/weapons/slots/slots.h"
#include "core/files/files.h"
#include "core/math/fixed.h"
#include "game/role.h"
#include "gfx/ghw/ghw_fixture.h"
#include "gfx/ghw/resource/target.h"
#include "net/client/talk/calls.h"
#include "net/messages/talk.h"
#include "render/faces/faces.h"
#include "render/faces/grm.h"
#include "render/frame/frame.h"
#include "render/queue/queue.h"
#include "support/game.h"
#include "support/support.h"
#include "world/models/gpm.h"
#include "world/objects/avatars.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/view/frustum.h"
#include <set>

// A net of four points; two gestures pull at them.
static constexpr const char* MESH =
    "; GRM File\r\n"
    "basetexture face\r\neyetexture eye eyemask\r\n"
    "Vertices 4\r\n"
    "vertex 0 0.25 0.25 brow\r\nvertex 1 0.75 0.25 ear\r\n"
    "vertex 2 0.5 0.75 mouth\r\nvertex 3 0.5 0.9 nan\r\n"
    "vertex 4 0 0 beyond\r\nvertex 1\r\n"
    "triangles 3\r\ntri 0 0 1 2\r\ntri 1 0 1 9\r\ntri 2 1 2 3\r\n"
    "gestures 2\r\n"
    "gesture 0 happy\r\nparameters 2\r\nparm 0 0 -0.1 MOUTH\r\nparm 1 0.2 0 brow\r\nparm 2 9 9 ear\r\n"
    "gesture 1 sad\r\nparameters 1\r\nparm 0 0 0.3 mouth\r\n"
    "eye1center 0.3 0.4\r\n";

// Content is made ready before the device fixture starts, and both are done before the body of a
// derived fixture runs.
struct FaceTest : GhwTest {
    FaceTest() {
        test_UseContent();
        Start();
    }
};

// From a file beside the archive.
static GrmMesh LoadLoose(std::string_view name, int* result = nullptr) {
    GrmMesh mesh;
    // Preferring the disk lets a file put there by file_Replace win over the archive. The former
    // setting is put back right after the load, so other reads are not affected.
    bool preferred = file_SetPreferDisk(true);
    int code = grm_Load(&mesh, name);
    file_SetPreferDisk(preferred);
    if (result) *result = code;
    return mesh;
}

TEST_F(FaceTest, GesturesPullAtNamedVertices) {
    file_Replace("test.grm", MESH);
    GrmMesh mesh = LoadLoose("test.grm");
    // The vertex numbered 4 lies outside the declared count and the last vertex line has no
    // values; neither adds to the four or changes them.
    ASSERT_EQ(mesh.vertices.size(), 4u);
    EXPECT_EQ(mesh.triangles.size(), 2u);   // one named a vertex that is not there
    EXPECT_FLOAT_EQ(mesh.eyes[0].u, 0.3f);
    // The mesh text gives a centre for the first eye alone, so the second keeps its default.
    EXPECT_FLOAT_EQ(mesh.eyes[1].u, 0.65f);
    struct Case {
        const char *a, *b;
        float t;
        int vertex;
        float u, v;
    };
    // The mouth rests at v = 0.75. Happy moves it by -0.1 to 0.65, sad by 0.3 to 1.05, and halfway
    // gives 0.75 + (-0.1 + 0.3) / 2 = 0.85; values above 1 are not clamped. Letter case does not
    // matter. An unknown gesture is replaced by the other one, so "none" with "sad" shows sad even
    // at t = 0, and two unknown ones leave the vertex at rest.
    for (const Case& c : {Case{"happy", "sad", 0, 2, 0.5f, 0.65f},
                          {"happy", "sad", 1, 2, 0.5f, 1.05f},
                          {"HAPPY", "SAD", 0.5f, 2, 0.5f, 0.85f},
                          {"happy", "sad", 0.5f, 0, 0.35f, 0.25f},
                          {"happy", "sad", 0, 1, 0.75f, 0.25f},   // no gesture has an "ear"
                          {"none", "sad", 0, 2, 0.5f, 1.05f},
                          {"happy", "none", 1, 2, 0.5f, 0.65f},
                          {"none", "none", 0.5f, 2, 0.5f, 0.75f}}) {
        grm_SelectGestures(&mesh, c.a, c.b);
        GrmPoint p = grm_BlendVertex(mesh, mesh.vertices[static_cast<size_t>(c.vertex)], c.t);
        EXPECT_FLOAT_EQ(p.u, c.u) << c.a << c.b << c.t;
        EXPECT_FLOAT_EQ(p.v, c.v) << c.a << c.b << c.t;
    }
    int result = 0;
    // A missing file is reported by the code 1, and the mesh that comes back is not used.
    LoadLoose("none.grm", &result);
    EXPECT_EQ(result, 1);
}

TEST_F(FaceTest, DamagedMeshesAreDrawnOrLeft) {
    Bytes good;
    ASSERT_TRUE(file_ReadAll("soldier.grm", &good));
    grm_SetDrawTarget(0, 0, 64, 64);
    int drawn = 0;
    test_DamagedCopies(good, 60, 600, [&](const Bytes& copy) {
        file_Replace("damaged.grm", copy);
        GrmMesh mesh = LoadLoose("damaged.grm");
        grm_LoadMedia(&mesh);
        grm_SelectGestures(&mesh, "SURPRISE", "HAPPY");
        // Forgetting what was recorded so far means that only this face's drawing is counted.
        gpu.Forget();
        grm_DrawFace(mesh, 0.3f, false);
        // Adds one at most for each copy, however many draws the face took.
        drawn += !gpu.draws.empty();
        grm_Free(&mesh);
    });
    // Surviving damage is not enough: a loader that turned down every damaged copy would fail
    // here.
    EXPECT_GT(drawn, 500);
}

// ---- Faces of people ----

struct PeopleTest : FaceTest {
    PeopleTest() {
        dcb_CreatePools();
        face_ResetInstances();
        face_CreateTargets();
        face_LoadMedia();
        // A default camera sits at the origin, so the x given to Add is also the distance from it.
        render_Camera = {};
    }
    ~PeopleTest() override {
        // The objects are a member and outlive this body, so instances are reset while the objects
        // they belong to still exist.
        face_ReleaseTargets();
        face_ResetInstances();
        dcb_FreePools();
    }
    // Objects of no kind: what they do does not show in their faces.
    DCB* Add(float metres) {
        // Each object is allocated separately, so its address holds when the vector grows.
        objects.push_back(std::make_unique<DCB>());
        DCB* object = objects.back().get();
        object->pose.position.x = math_ToFixed(metres);
        object->face = face_AttachToObject(object, "soldier.grm");
        return object;
    }
    // The object must have a face, since the result is dereferenced unchecked.
    static FaceInstance& Face(const DCB* object) { return *face_Get(object->face); }
    static void Tick(int count) {
        for (int i = 0; i < count; ++i) face_TickAll();
    }
    std::vector<std::unique_ptr<DCB>> objects;
};

TEST_F(PeopleTest, TheNearestThreeHavePictures) {
    // Added out of order, so the slots below can come from distance alone. The hidden one is the
    // nearest and still must get no picture.
    DCB *far = Add(40), *near = Add(2), *middle = Add(5), *further = Add(10), *hidden = Add(1);
    hidden->flags |= DCB_HIDDEN;
    Tick(1);
    face_RenderAll();
    EXPECT_EQ(Face(near).targetSlot, 0);
    EXPECT_EQ(Face(middle).targetSlot, 1);
    EXPECT_EQ(Face(further).targetSlot, 2);
    EXPECT_FALSE(Face(far).active || Face(hidden).active);
    face_BindTextures(near->face);
    ASSERT_TRUE(face_Textures.base);
    EXPECT_EQ(face_Textures.base->width, 256);
    EXPECT_TRUE(render_CurrentState().replacement == face_Textures.base);
    EXPECT_TRUE(face_Textures.detail && render_CurrentState().normals == face_Textures.detail);
    // The third face has its base picture but no detail, and binding it must also clear the detail
    // left by the face bound before.
    face_BindTextures(further->face);   // nobody sees its skin move
    EXPECT_TRUE(face_Textures.base && !face_Textures.detail && !render_CurrentState().normals);
    // A face without a picture clears the replacement too, or its owner would wear the face of the
    // one bound before.
    face_BindTextures(far->face);
    EXPECT_FALSE(face_Textures.base || render_CurrentState().replacement || render_CurrentState().normals);

    // Two pictures a face, one of the furthest; each comes round once in four frames.
    gpu.Forget();
    for (int i = 0; i < 4; ++i) face_RenderAll();
    EXPECT_EQ(gpu.Count("BeginScene"), 2 + 2 + 1);
    near->pose.position.x = FIXED_ONE;
    Tick(1);
    gpu.Forget();
    for (int i = 0; i < 4; ++i) face_RenderAll();
    // At a distance of 1 the nearest takes 4 * 2 = 8 scenes; with 2 for the middle face and 1 for
    // the furthest that makes 11.
    EXPECT_EQ(gpu.Count("BeginScene"), 4 * 2 + 2 + 1);   // from so near, in every one

    // Who comes nearer has one of the skin at once, whoever's turn it is.
    for (int frame = 0; frame < 4; ++frame) {
        // At 10 the face has one picture, at 7 it has two. Forgetting inside the loop leaves the
        // count of the second move: two for the nearest and two for the one that just came closer.
        // Four rounds start this at each turn of the cycle.
        for (float metres : {10.0f, 7.0f}) {
            further->pose.position.x = math_ToFixed(metres);
            Tick(1);
            gpu.Forget();
            face_RenderAll();
        }
        EXPECT_GE(gpu.Count("BeginScene"), 4);
    }

    face_CreateTargets();   // a mission that begins again
    // Creating the targets again replaces the old ones: three faces with two pictures each stay at
    // six.
    EXPECT_EQ(Ghw::CountObjects(KIND_TARGET), 3 * 2);
}

TEST_F(PeopleTest, ExpressionsChangeWhenTheLastIsReached) {
    DCB* object = Add(2);
    FaceInstance& face = Face(object);
    face.defaultExpression = FACE_HAPPY;
    face.forced = FACE_ANGRY;
    face.forcedCount = 1;
    std::vector<int> seen;
    for (int i = 0; i < 60; ++i) {
        Tick(1);
        // Notes an expression when it differs from the last one noted, so 60 ticks shrink to the
        // order of changes.
        if (seen.empty() || seen.back() != face.current) seen.push_back(face.current);
    }
    // The face starts out normal, passes through the forced expression, and goes to the default
    // once the count is used up.
    EXPECT_EQ(seen, (std::vector<int>{FACE_NORMAL, FACE_ANGRY, FACE_HAPPY}));
    object->flags |= DCB_DEAD;
    // Enough ticks for the face to finish its change and for the eyes to settle at their place for
    // the dead.
    Tick(200);
    EXPECT_EQ(face.current, FACE_SURPRISE);
    EXPECT_NEAR(face.eyeY, -2.2f, 0.01f);
    EXPECT_NEAR(face.eyeX, 0, 0.01f);
}

TEST_F(PeopleTest, AForcedExpressionLastsOneChangeMoreThanItsCount) {
    FaceInstance& face = Face(Add(2));
    face.defaultExpression = FACE_SAD;
    face.forced = FACE_ANGRY;
    face.forcedCount = 1;
    int changes = 0;
    // A negative value means that nothing is forced any more. The limit of 10 ends the loop should
    // that not come about.
    while (face.forced >= 0 && changes < 10) {
        face.blend = 1;   // the next tick changes it
        Tick(1);
        ++changes;
    }
    // The change that finds the count at 0 still shows the forced expression, so a count of 1
    // gives two changes.
    EXPECT_EQ(changes, 2);
}

TEST_F(PeopleTest, SlotsServeAgainWhenAllAreTaken) {
    for (int i = 0; i < MAX_FACES; ++i) ASSERT_TRUE(Add(2)->face);
    // With every slot taken, attaching gives 0, which stands for no face.
    EXPECT_FALSE(Add(2)->face);
    // A mark on the old instance, to show below that the slot is cleared before it serves again.
    Face(objects[7].get()).eyeX = 5;
    face_DetachObject(objects[7].get());
    EXPECT_FALSE(objects[7]->face);
    DCB* next = Add(2);
    // The handle is the slot number with 0x8000 added: the freed slot 7 comes back as 0x8007, and
    // slot 0 still differs from 0.
    EXPECT_EQ(next->face, 0x8007);
    EXPECT_EQ(Face(next).eyeX, 0);   // nothing is left of the one before
    // A name with no mesh behind it gives no face either.
    EXPECT_FALSE(face_AttachToObject(next, "nobody"));
}

// Who joins is made before their looks are known, and who changes sides changes these.
TEST(PlayersFaces, GoWithTheirLooks) {
    PlayedGame game("arena_dm.bms", 320, 240);
    ASSERT_TRUE(game.ok);
    std::set<std::string> faces;
    for (int nation : {0, 1})
        for (uint16_t looks : avatar_Table.ListCombos(nation, /*entry=*/0)) {
            // Binding new looks must also swap the face, so it is fetched again for every
            // combination.
            avatar_Table.BindObject(game.player, looks);
            const FaceInstance* face = face_Get(game.player->face);
            ASSERT_TRUE(face);
            // The head's last material is the skin: its first layer names the picture and its
            // second the detail, and both must carry the base name of the face's mesh.
            const std::vector<MaterialLayer>& layers = game.player->combo->head->materials.back().layers;
            EXPECT_EQ(face->mesh->baseName + ".tga", layers.at(0).textureName);
            EXPECT_EQ(face->mesh->baseName + ".mdt", layers.at(1).textureName);
            // Joining both flags with the mask demands the bit in each layer; one alone would not
            // pass.
            EXPECT_TRUE(layers[0].flags & layers[1].flags & LAYER_REPLACEABLE);
            faces.insert(face->mesh->baseName);
        }
    // More than one face must have turned up, or a single mesh for everyone would pass the checks
    // above.
    EXPECT_GT(faces.size(), 1u);
}

TEST(PeoplesFaces, ShowWhatTheyDoAndSuffer) {
    PlayedGame game;
    ASSERT_TRUE(game.ok);
    PersonDcb* guard = nullptr;
    // Takes the first armed person who is not the player, since the test later takes the weapon
    // away.
    for (PersonDcb& person : dcb_People())
        if (!guard && person.weapon && &person != game.player) guard = &person;
    ASSERT_TRUE(guard);
    const FaceInstance* face = face_Get(guard->face);
    ASSERT_TRUE(face);
    // Ticks past one full change before reading, so the answer is the expression that follows from
    // the state just set.
    auto shown = [&] {
        for (int i = 0; i < 9; ++i) face_TickAll();   // an expression takes eight
        return face->current;
    };
    guard->control = CONTROL_CROUCH;
    EXPECT_EQ(shown(), FACE_NORMAL);
    // Without a weapon in hand the guard is afraid, and stays unarmed for the steps below.
    wpn_TakeInHand(guard, /*slot=*/nullptr);
    EXPECT_EQ(shown(), FACE_FEAR);
    // The emote wins over the fear that the empty hands would still cause.
    client_OnEmote({.code = 4, .person = dcb_GetIndex(POOL_PEOPLE, guard)});
    EXPECT_EQ(shown(), FACE_HAPPY);
    guard->health -= 5;
    // Five readings of nine ticks each: the look of pain must hold for 45 ticks.
    for (int i = 0; i < 5; ++i) EXPECT_EQ(shown(), FACE_DISGUST) << "long enough to be noticed";
}
