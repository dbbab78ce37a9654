// Meshes as they are stored, and vertex meshes as they move.

#include "KvMeshFixture.h"

static UMesh* MakeSlider(UPackage* Package)
{
    FShape Shape;
    Shape.Box(FVector(0, 0, 0), FVector(4, 2, 1));
    Shape.SetMaterial(nullptr, PF_TwoSided);
    Shape.Turn({FVector(0, 0, 2), FVector(3, 0, 3), FVector(0, 0, 4)}, 12);
    return MakeLodMesh(Shape, Package, TEXT("Slider"),
                       {{TEXT("Up"), 4, 8,
                         [](FLOAT Time, const FVector& Point) { return Point + FVector(0, 0, 16 * Time); }}});
}

TEST_F(FMeshTest, PackedPlacesKeepTheirSigns)
{
    for (const auto& [Bits, Place] : {std::pair(0xFFFFFFFFu, FVector(-1, -1, -1)),
                                      {1023u, FVector(1023, 0, 0)},
                                      {1024u, FVector(-1024, 0, 0)},
                                      {0x80000000u, FVector(0, 0, -512)}})
    {
        EXPECT_EQ(FMeshPackedVert{Bits}.Vector(), Place);
        EXPECT_EQ(FMeshPackedVert::Pack(Place).Bits, Bits);
    }
}

// Between frames, and from the last one back to the first
TEST_F(FMeshTest, VertexMeshesGoFromFrameToFrame)
{
    UMesh* Mesh = MakeSlider(Package);
    Actor->Mesh = Mesh;
    Actor->AnimSequence = TEXT("Up");
    const auto GetHeight = [&](FLOAT Position)
    {
        Actor->AnimPosition = Position;
        const std::vector<FVector> Points = GetPoints(Mesh, Actor);
        const FBox Box(Points.data(), INT(Points.size())), Seen(Mesh->GetRenderBoundingBox(Actor, 0));
        EXPECT_TRUE(Seen.Min.Z <= Box.Min.Z + 0.01f && Seen.Max.Z >= Box.Max.Z - 0.01f) << Position;
        return Box.Min.Z;
    };
    EXPECT_FLOAT_EQ(GetHeight(0.25f), 4);
    EXPECT_FLOAT_EQ(GetHeight(0.375f), 6);
    EXPECT_FLOAT_EQ(GetHeight(0.875f), 6);
    EXPECT_FLOAT_EQ(GetHeight(2.25f), 4);
    EXPECT_FLOAT_EQ(GetHeight(1e30f), 0);

    // A tween goes the same part of its way as the position.
    GetHeight(0.5f);
    EXPECT_FLOAT_EQ(GetHeight(-0.5f), 8);
    EXPECT_FLOAT_EQ(GetHeight(-0.25f), 4);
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
        INT Request = 7;
        Mesh->GetFrame(Some.data(), sizeof(FVector), GMath.UnitCoords, Actor, Request);
        EXPECT_EQ(Request, 7);
        EXPECT_TRUE(std::equal(Some.begin(), Some.begin() + 7, All.begin()));
        EXPECT_EQ(Some[7], FVector(0.f));
        for (INT i = 1; i < Mesh->FrameVerts; i++)
            EXPECT_LT(Mesh->LodIndicesA(i), i);
        Request = 1000;
        Mesh->GetFrame(Some.data(), sizeof(FVector), GMath.UnitCoords, Actor, Request);
        EXPECT_EQ(Request, Mesh->FrameVerts);
    }
}

// ---- Storing -----------------------------------------------------------------------------------------------

// Names and references are numbers, so that damaged ones can't lead anywhere.
template<class TBase>
class TNumberArchive : public TBase
{
public:
    TNumberArchive(TArray<BYTE>& Bytes, INT Version) : TBase(Bytes)
    {
        this->ArVer = Version;
        this->ArIsTrans = 0;
    }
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
        if (this->IsLoading())
            Name = Number > 0 && Number < FName::GetMaxNames() ? FName::FromEntry(FName::GetEntry(Number))
                                                               : FName(NAME_None);
        return *this;
    }
    using FArchive::operator<<;
};

static TArray<BYTE> ToStored(UObject* Object, INT Version = PACKAGE_FILE_VERSION)
{
    TArray<BYTE> Bytes;
    TNumberArchive<FByteArrayWriter> Writer(Bytes, Version);
    Object->Serialize(Writer);
    return Bytes;
}

static UObject* FromStored(UObject* Like, TArray<BYTE>& Bytes, INT Version = PACKAGE_FILE_VERSION)
{
    UObject* Object = UObject::StaticConstructObject(Like->GetClass(), Like->GetOuter());
    TNumberArchive<FBufferReader> Reader(Bytes, Version);
    Object->Serialize(Reader);
    return Object;
}

TEST_F(FMeshTest, WhatIsStoredComesBack)
{
    FShape Shape;
    Shape.Box(FVector(-1, -1, -1), FVector(1, 1, 1));
    for (UObject* Object : {static_cast<UObject*>(MakeMesh(Shape, Package, TEXT("Box"))),
                            static_cast<UObject*>(MakeSlider(Package)), static_cast<UObject*>(Arm),
                            static_cast<UObject*>(Arm->DefaultAnim)})
        for (const INT Version : {61, 66, PACKAGE_FILE_VERSION})
        {
            TArray<BYTE> Bytes = ToStored(Object, Version);
            const TArray<BYTE> Again = ToStored(FromStored(Object, Bytes, Version), Version);
            EXPECT_TRUE(std::equal(Bytes.begin(), Bytes.end(), Again.begin(), Again.end()))
                << appToUtf8(Object->GetName()) << " " << Version;
        }
}

// Wrong numbers end in a message, or in a mesh that can be drawn.
TEST_F(FMeshTest, DamagedMeshesDoNoHarm)
{
    INT NumRefused = 0;
    for (UObject* Object : {static_cast<UObject*>(MakeSlider(Package)), static_cast<UObject*>(Arm),
                            static_cast<UObject*>(Arm->DefaultAnim)})
    {
        const TArray<BYTE> Bytes = ToStored(Object);
        const INT Step = Bytes.Num() / 300 + 1;
        for (INT i = sizeof(INT); i < Bytes.Num(); i += Step) // behind the end of the properties
        {
            TArray<BYTE> Damaged = Bytes;
            Damaged(i) ^= 0x7F;
            try
            {
                UObject* Loaded = FromStored(Object, Damaged);
                USkeletalMesh* Skeleton = Cast<USkeletalMesh>(Loaded);
                if (Skeleton)
                    Skeleton->DefaultAnim = Arm->DefaultAnim; // a damaged reference is no matter of meshes
                Actor->Mesh = Cast<UMesh>(Loaded) ? Cast<UMesh>(Loaded) : Arm;
                Actor->LinkedSkelAnim = Cast<UAnimation>(Loaded);
                Actor->AnimSequence = Skeleton || Actor->LinkedSkelAnim ? TEXT("Bend") : TEXT("Up");
                Actor->AnimPosition = 0.9f;
                GetPoints(Actor->Mesh, Actor);
                for (INT k = 0; k < Actor->Mesh->GetNumTris(); k++)
                    EXPECT_LT(Actor->Mesh->GetTriangle(k).iVertex[0], Actor->Mesh->FrameVerts);
            }
            catch (const TCHAR*)
            {
                NumRefused++;
            }
            catch (const FFatalError& Fatal)
            {
                EXPECT_THAT(Fatal.Text, testing::AnyOf(testing::StartsWith("Assertion failed"),
                                                       testing::StartsWith("Cast of")));
                NumRefused++;
            }
        }
    }
    EXPECT_GT(NumRefused, 20);
    Actor->Mesh = Arm;
    Actor->LinkedSkelAnim = nullptr;
}
