// Tests how meshes are stored, and how vertex meshes are animated.

#include "KvMeshFixture.h"

// Makes a vertex mesh whose single sequence has 4 frames, in which all vertices rise by 0, 4, 8
// and 12. The lowest vertex starts at height 0, so the bottom of the mesh shows directly how far
// the animation has moved it.
static UMesh* MakeSlider(UPackage* Package)
{
    FMeshShape Shape;
    Shape.Box(FVector(0, 0, 0), FVector(4, 2, 1));
    Shape.SetMaterial(nullptr, PF_TwoSided);
    Shape.Revolve({FVector(0, 0, 2), FVector(3, 0, 3), FVector(0, 0, 4)}, 12);
    return MakeLodMesh(Shape, Package, TEXT("Slider"),
                       {{TEXT("Up"), 4, 8,
                         [](FLOAT Time, const FVector& Point) { return Point + FVector(0, 0, 16 * Time); }}});
}

TEST_F(FMeshTest, PackedVerticesKeepTheirSigns)
{
    // X takes the lowest 11 bits, Y the next 11 and Z the top 10, each with its own sign bit. So
    // 1023 is the largest X, while 1024 sets just the sign bit of X and means -1024. The top bit
    // alone gives Z = -512.
    for (const auto& [Bits, Place] : {std::pair(0xFFFFFFFFu, FVector(-1, -1, -1)),
                                      {1023u, FVector(1023, 0, 0)},
                                      {1024u, FVector(-1024, 0, 0)},
                                      {0x80000000u, FVector(0, 0, -512)}})
    {
        EXPECT_EQ(FMeshPackedVert{Bits}.Vector(), Place);
        EXPECT_EQ(FMeshPackedVert::Pack(Place).Bits, Bits);
    }
}

// Vertices are interpolated between frames, and from the last frame to the first.
TEST_F(FMeshTest, VertexMeshesInterpolateBetweenFrames)
{
    UMesh* Mesh = MakeSlider(Package);
    Actor->Mesh = Mesh;
    Actor->AnimSequence = TEXT("Up");
    const auto GetHeight = [&](FLOAT Position)
    {
        Actor->AnimPosition = Position;
        const std::vector<FVector> Points = GetPoints(Mesh, Actor);
        const FBox Box(Points.data(), INT(Points.size())), Seen(Mesh->GetRenderBoundingBox(Actor, 0));
        // The box used for rendering may be larger than the mesh, but must not cut off any of it.
        EXPECT_TRUE(Seen.Min.Z <= Box.Min.Z + 0.01f && Seen.Max.Z >= Box.Max.Z - 0.01f) << Position;
        return Box.Min.Z;
    };
    EXPECT_FLOAT_EQ(GetHeight(0.25f), 4);
    EXPECT_FLOAT_EQ(GetHeight(0.375f), 6);
    // 0.875 * 4 = 3.5, halfway between the last frame at 12 and the first at 0.
    EXPECT_FLOAT_EQ(GetHeight(0.875f), 6);
    // Whole rounds don't count: 2.25 is the same as 0.25. A float as large as 1e30 has no
    // fraction, so it shows the first frame.
    EXPECT_FLOAT_EQ(GetHeight(2.25f), 4);
    EXPECT_FLOAT_EQ(GetHeight(1e30f), 0);

    // A negative animation position means a tween: halfway through, the vertices have covered half of the
    // way.
    GetHeight(0.5f);
    // The tween starts from the vertices that the call before it left at height 8, so that call is
    // needed although its result is dropped. From -0.5 to -0.25 half of the tween passes, and the
    // mesh sinks from 8 halfway to the first frame at 0.
    EXPECT_FLOAT_EQ(GetHeight(-0.5f), 8);
    EXPECT_FLOAT_EQ(GetHeight(-0.25f), 4);
    // An unknown sequence leaves the mesh in its unmoved shape, whatever the position.
    Actor->AnimSequence = TEXT("Missing");
    EXPECT_FLOAT_EQ(GetHeight(0.5f), 0);
}

TEST_F(FMeshTest, LessDetailTakesTheFirstVertices)
{
    ULodMesh* const Meshes[] = {CastChecked<ULodMesh>(MakeSlider(Package)), Arm};
    for (ULodMesh* Mesh : Meshes)
    {
        Actor->Mesh = Mesh;
        const std::vector<FVector> All = GetPoints(Mesh, Actor);
        std::vector<FVector> Some(Mesh->FrameVerts, FVector(0.f));
        // GetFrame takes the wanted number of vertices by reference and puts the number that it
        // wrote there.
        INT Request = 7;
        Mesh->GetFrame(Some.data(), sizeof(FVector), GMath.UnitCoords, Actor, Request);
        EXPECT_EQ(Request, 7);
        EXPECT_TRUE(std::equal(Some.begin(), Some.begin() + 7, All.begin()));
        // The eighth element still has its initial value, so nothing was written beyond the
        // request.
        EXPECT_EQ(Some[7], FVector(0.f));
        // Each vertex links to an earlier one, so following the links from any vertex gets below
        // any limit in the end. Vertex 0 has no earlier one and is left out.
        for (INT i = 1; i < Mesh->FrameVerts; i++)
            EXPECT_LT(Mesh->LodIndicesA(i), i);
        // Some has room for FrameVerts vertices only, so a larger request must be cut down to that
        // number.
        Request = 1000;
        Mesh->GetFrame(Some.data(), sizeof(FVector), GMath.UnitCoords, Actor, Request);
        EXPECT_EQ(Request, Mesh->FrameVerts);
    }
}

// ---- Saving and loading ------------------------------------------------------------------------------------

// An archive that stores names and object references as numbers, so that damaged ones can't crash the test
template<class TBase>
class TNumberArchive : public TBase
{
public:
    TNumberArchive(TArray<BYTE>& Bytes, INT Version) : TBase(Bytes)
    {
        this->ArVer = Version;
        this->ArIsTrans = 0;
    }
    // Stores the object's index in the table of all objects, or INDEX_NONE for null. Such a number
    // only has a meaning while the same objects exist in this process. When loading, a number out
    // of range becomes null, but a wrong number within the range can still yield an object of
    // another class. The using declaration below brings back the overloads for plain types, which
    // the two overrides would hide.
    FArchive& operator<<(UObject*& Object) override
    {
        INT Number = Object ? Object->GetIndex() : INDEX_NONE;
        *this << Number;
        if (this->IsLoading())
            Object = Number >= 0 && Number < 100000 ? UObject::GetIndexedObject(Number) : nullptr;
        return *this;
    }
    FArchive& operator<<(FName& Name) override
    {
        INT Number = Name.GetIndex();
        *this << Number;
        // Index 0 and numbers outside the name table become NAME_None instead of being looked up.
        if (this->IsLoading())
            Name = Number > 0 && Number < FName::GetMaxNames() ? FName::FromEntry(FName::GetEntry(Number))
                                                               : FName(NAME_None);
        return *this;
    }
    using FArchive::operator<<;
};

static TArray<BYTE> SaveToBytes(UObject* Object, INT Version = PACKAGE_FILE_VERSION)
{
    TArray<BYTE> Bytes;
    TNumberArchive<FByteArrayWriter> Writer(Bytes, Version);
    Object->Serialize(Writer);
    return Bytes;
}

// Like only supplies the class and the outer of the new object; the contents come from Bytes.
// Version must be the one that the bytes were written with, as it decides which fields are
// expected.
static UObject* LoadFromBytes(UObject* Like, TArray<BYTE>& Bytes, INT Version = PACKAGE_FILE_VERSION)
{
    UObject* Object = UObject::StaticConstructObject(Like->GetClass(), Like->GetOuter());
    TNumberArchive<FBufferReader> Reader(Bytes, Version);
    Object->Serialize(Reader);
    return Object;
}

static bool AreSame(const TArray<BYTE>& A, const TArray<BYTE>& B)
{
    // With both ends given, std::equal also returns false if the lengths differ.
    return std::equal(A.begin(), A.end(), B.begin(), B.end());
}

TEST_F(FMeshTest, WhatIsStoredComesBack)
{
    FMeshShape Shape;
    Shape.Box(FVector(-1, -1, -1), FVector(1, 1, 1));
    for (UObject* Object : {static_cast<UObject*>(MakeMesh(Shape, Package, TEXT("Box"))),
                            static_cast<UObject*>(MakeSlider(Package)), static_cast<UObject*>(Arm),
                            static_cast<UObject*>(Arm->DefaultAnim)})
        for (const INT Version : {61, 65, 66, PACKAGE_FILE_VERSION})
        {
            // Saves, loads and saves again. This can't reveal a mistake that reading and writing
            // share, such as two swapped fields. FilesOfAllVersionsAreRead covers that with bytes
            // written field by field.
            TArray<BYTE> Bytes = SaveToBytes(Object, Version);
            EXPECT_TRUE(AreSame(SaveToBytes(LoadFromBytes(Object, Bytes, Version), Version), Bytes))
                << appToUtf8(Object->GetName()) << " " << Version;
        }
}

// Writes a mesh's fields one by one, in the format of the package version InVersion.
class FMeshWriter
{
public:
    explicit FMeshWriter(INT InVersion) : Writer(Bytes, InVersion), Version(InVersion)
    {
        // An object's data starts with its property list, and the name None ends that list. So
        // this object has no stored properties, and the fields of its class follow at once.
        Put(FName(NAME_None));
    }

    template<class... T>
    FMeshWriter& Put(T... Values)
    {
        ((Writer << Values), ...);
        return *this;
    }
    FMeshWriter& Count(INT Num)
    {
        Writer << AR_INDEX(Num);
        return *this;
    }
    // Writes a lazy array, which the loader may skip and read later.
    template<class... T>
    FMeshWriter& Lazy(INT Num, T... Values)
    {
        // After version 61, the array is preceded by the position of its end, which is known only
        // once the elements are written. So a zero holds the place and is overwritten later. With
        // Start = 100 and one DWORD, the position takes bytes 100 to 103, the count byte 104 and
        // the element 105 to 108, so 109 is stored. Positions count from the start of Bytes, which
        // therefore must hold this one object only.
        const INT Start = Bytes.Num();
        if (Version > 61)
            Put(INT(0));
        Count(Num).Put(Values...);
        const INT End = Bytes.Num();
        if (Version > 61)
            std::memcpy(&Bytes(Start), &End, sizeof(INT));
        return *this;
    }
    // The radius is stored only after version 61; before that, a sphere is just its center.
    FMeshWriter& Sphere(FLOAT Radius)
    {
        Put(0.f, 0.f, 0.f);
        return Version > 61 ? Put(Radius) : *this;
    }

    // Must stay above Writer, which gets a reference to this array in its constructor.
    TArray<BYTE> Bytes;

private:
    TNumberArchive<FByteArrayWriter> Writer;
    const INT Version;
};

// Writes a mesh of one bone, one vertex and one face. All numbers differ, to show which field each is read
// into.
static TArray<BYTE> WriteSkeletalMesh(INT Version)
{
    using W = _WORD;
    // The order of the calls below is the file format itself. FilesOfAllVersionsAreRead looks for
    // these numbers in named fields, so a change here needs the same change there.
    const FVector Low(-1, -2, -3), High(1, 2, 3);
    FMeshWriter File(Version);
    File.Put(Low, High, BYTE(1)).Sphere(4); // the fields of the base class UPrimitive
    File.Lazy(1, DWORD(1023)).Lazy(0).Count(1).Put(FName(TEXT("Walk")), FName(TEXT("Group")), INT(0), INT(1));
    // The 15 is the sequence's rate, and the 6 is read as iFirst of the vertex's connection.
    File.Count(1).Put(0.5f, FName(TEXT("Step"))).Put(15.f).Lazy(1, INT(5), INT(6));
    File.Put(Low, High, BYTE(1)).Sphere(4).Lazy(1, INT(7)).Count(1).Put(static_cast<UObject*>(nullptr));
    File.Count(1).Put(Low, High, BYTE(1)).Count(1).Sphere(4);
    File.Put(INT(1), INT(1), DWORD(8), DWORD(9), High, Low, INT(10), INT(11), INT(12), INT(13), INT(14));
    // Version 65 alone has a single number here. Later versions have an array with a count in its
    // place.
    if (Version == 65)
        File.Put(INT(0));
    if (Version > 65)
        File.Count(1).Put(INT(15));

    // The face's indices are 0 because the mesh has one wedge and one material. The 16 and 17 end
    // up in LodIndicesB and LodIndicesC.
    File.Count(1).Put(W(0)).Count(1).Put(W(16)).Count(1).Put(W(0), W(0), W(0), W(0)).Count(1).Put(W(17));
    File.Count(1).Put(W(0), BYTE(18), BYTE(19)).Count(1).Put(DWORD(20), INT(0));
    File.Count(1).Put(W(39), W(40), W(41), W(42)); // a special face
    File.Put(INT(21), INT(0), 22.f, 23.f, 24.f, INT(1), 25.f, 26.f).Count(0).Put(INT(27));

    File.Count(1).Put(W(28), W(29), INT(30), 31.f).Count(1).Put(High);
    // The four numbers 0, 0, 0, 1 are a quaternion without rotation. The bone's length 33 and its
    // sizes come last.
    File.Count(1).Put(FName(TEXT("Root")), DWORD(32), 0.f, 0.f, 0.f, 1.f, High, 33.f, 34.f, 34.f, 35.f);
    File.Put(INT(0), INT(0))
        .Count(1)
        .Put(W(0), W(1), W(36), W(37))
        .Count(1)
        .Put(W(0), W(65535))
        .Count(1)
        .Put(Low);
    File.Put(INT(38), static_cast<UObject*>(nullptr), INT(0), High, High, High, High);
    return File.Bytes;
}

static TArray<BYTE> WriteAnimation(INT Version)
{
    FMeshWriter File(Version);
    File.Count(1).Put(FName(TEXT("Root")), INT(1), INT(0));
    File.Count(1).Put(INT(2), INT(3), INT(4), 8.f, INT(5), INT(6)).Count(1).Put(INT(7)).Count(1);
    // Only the numbers of keys stand here: 2 rotations, 1 position and 2 times, with 9 as the
    // scale of positions and 0.5 as that of times. The keys themselves follow at the end of the
    // file.
    File.Put(INT(8)).Count(2).Count(1).Count(2).Put(9.f, 0.5f);
    File.Count(1).Put(FName(TEXT("Walk")), FName(NAME_None), INT(0), INT(2)).Count(0).Put(15.f);
    // Rotations are stored as X, Y and Z without W, where 32767 stands for 1. The first key is no
    // rotation, and the second is a half turn around Z.
    File.Count(2).Put(SWORD(0), SWORD(0), SWORD(0), SWORD(0), SWORD(0), SWORD(32767));
    // The position's Z is -32767 / 32767 * 9 = -9. The last time is 4 * 0.5 = 2.
    File.Count(1).Put(SWORD(32767), SWORD(0), SWORD(-32767)).Count(2).Put(BYTE(1), BYTE(4));
    return File.Bytes;
}

TEST_F(FMeshTest, FilesOfAllVersionsAreRead)
{
    for (const INT Version : {61, 65, 66, PACKAGE_FILE_VERSION})
    {
        TArray<BYTE> Bytes = WriteSkeletalMesh(Version);
        USkeletalMesh* Mesh = CastChecked<USkeletalMesh>(LoadFromBytes(Arm, Bytes, Version));
        EXPECT_TRUE(AreSame(SaveToBytes(Mesh, Version), Bytes)) << Version;
        EXPECT_EQ(std::tuple(Mesh->AnimSeqs(0).Rate, Mesh->VertConnects(0).iFirst, Mesh->VertLinks(0),
                             Mesh->FlagsSet, Mesh->OriginRotation.Roll, Mesh->ToolValue1),
                  std::tuple(15.f, 6, 7, 9u, 12, 14));
        EXPECT_EQ(std::tuple(Mesh->LodIndicesB(0), Mesh->LodIndicesC(0), Mesh->Wedges(0).TexCoord.V,
                             Mesh->LodVerts, Mesh->LodSetting4, Mesh->LodSetting1, Mesh->LodSetting2,
                             Mesh->LodSetting3),
                  std::tuple(16, 17, 19, 21, 23.f, 24.f, 25.f, 26.f));
        EXPECT_EQ(
            std::tuple(Mesh->Bones(0).Length, Mesh->Bones(0).ZSize, Mesh->SkelToolValue, Mesh->AttachBone),
            std::tuple(33.f, 35.f, 38, 0));
        EXPECT_EQ(Mesh->MeanBox.Max, FVector(1, 2, 3));

        Bytes = WriteAnimation(Version);
        UAnimation* Set = CastChecked<UAnimation>(LoadFromBytes(Arm->DefaultAnim, Bytes, Version));
        const MotionChunk& Chunk = *Set->GetMovement(TEXT("Walk"));
        // Time 1 of the animation is halfway between its start and the key at time 2.
        const FPlace Place = Chunk.Tracks(0).GetPlace(1, Chunk.Duration);
        // Halfway to a half turn is a quarter turn, whose quaternion has Z = sin(45 degrees) =
        // sqrt(0.5).
        EXPECT_NEAR(Place.Orientation.Z, std::sqrt(0.5f), 0.001f);
        EXPECT_NEAR(Place.Position.Z, -9, 0.001f);
        EXPECT_TRUE(AreSame(SaveToBytes(Set, Version), Bytes)) << Version;
    }
}

// A damaged mesh is either refused with a message, or can be drawn without a crash.
TEST_F(FMeshTest, DamagedMeshesDoNoHarm)
{
    INT NumRefused = 0;
    for (UObject* Object : {static_cast<UObject*>(MakeSlider(Package)), static_cast<UObject*>(Arm),
                            static_cast<UObject*>(Arm->DefaultAnim)})
    {
        const TArray<BYTE> Bytes = SaveToBytes(Object);
        // Tries at most 300 places in each object: 1000 bytes give a step of 4 and 250 places,
        // while fewer than 300 bytes are all tried.
        const INT Step = Bytes.Num() / 300 + 1;
        // Damages only the bytes after the object's properties.
        for (INT i = sizeof(INT); i < Bytes.Num(); i += Step)
        {
            TArray<BYTE> Damaged = Bytes;
            // Flips the lower seven bits, so the byte is sure to change.
            Damaged(i) ^= 0x7F;
            try
            {
                UObject* Loaded = LoadFromBytes(Object, Damaged);
                USkeletalMesh* Skeleton = Cast<USkeletalMesh>(Loaded);
                if (Skeleton)
                    // The test has damaged a byte of the stored mesh. If this byte belongs to the reference
                    // to the mesh's animation, the loaded mesh refers to some other object. So the test sets
                    // the reference again.
                    Skeleton->DefaultAnim = Arm->DefaultAnim;
                // Loaded is either a mesh or an animation. A loaded animation is played on the
                // intact Arm, and for a loaded mesh LinkedSkelAnim becomes null.
                Actor->Mesh = Cast<UMesh>(Loaded) ? Cast<UMesh>(Loaded) : Arm;
                Actor->LinkedSkelAnim = Cast<UAnimation>(Loaded);
                Actor->AnimSequence = Skeleton || Actor->LinkedSkelAnim ? TEXT("Bend") : TEXT("Up");
                // This is past the last frame of both sequences, 0.875 in Bend and 0.75 in Up, so
                // the last and the first frame are both read.
                Actor->AnimPosition = 0.9f;
                GetPoints(Actor->Mesh, Actor);
                for (INT k = 0; k < Actor->Mesh->GetNumTris(); k++)
                    EXPECT_LT(Actor->Mesh->GetTriangle(k).iVertex[0], Actor->Mesh->FrameVerts);
            }
            catch (const TCHAR*)
            {
                // A thrown string is a refusal with a message, one of the two accepted outcomes.
                NumRefused++;
            }
            catch (const FFatalError& Fatal)
            {
                // A fatal error counts as a refusal only if it came from a failed check or cast.
                // Any other text fails the test.
                EXPECT_THAT(Fatal.Text, testing::AnyOf(testing::StartsWith("Assertion failed"),
                                                       testing::StartsWith("Cast of")));
                NumRefused++;
            }
        }
    }
    // Makes sure that the damage reached data that the loader checks. If no damaged object were
    // refused, the loop would prove little.
    EXPECT_GT(NumRefused, 20);
    // The actor must not go on using a damaged mesh or animation after the loop.
    Actor->Mesh = Arm;
    Actor->LinkedSkelAnim = nullptr;
}
