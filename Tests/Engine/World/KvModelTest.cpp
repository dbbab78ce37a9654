/*
 * Checks that models survive being saved and loaded, that the old package format gives the same
 * model as the current one, and that damaged data is refused. Objects are written to byte arrays
 * in memory and read back from there. For the old format, the test writes each object by hand, and
 * FOldReader loads the model and, through Preload, the arrays it refers to.
 */
#include <map>
#include "KvPointerArchive.h"
#include "KvWorldFixture.h"

static TArray<BYTE> SaveToBytes(UObject* Object)
{
    TArray<BYTE> Bytes;
    TPointerArchive<FByteArrayWriter> Writer(Bytes);
    Object->Serialize(Writer);
    return Bytes;
}

// ---- Loading old packages ----------------------------------------------------------------------------------

// Reads objects in the format of old packages. In these packages, a model (a BSP tree) stores its arrays in
// separate objects. While the model is being loaded, it needs these arrays at once. So it calls Preload,
// which reads one of the separate objects.
class FOldReader : public TPointerArchive<FBufferReader>
{
public:
    using FObjects = std::map<UObject*, TArray<BYTE>>;
    // The constructor does all the reading, so a temporary object is enough to load something. The
    // 61 has to match the one that Put gives to its writer.
    FOldReader(FObjects& InObjects, UObject* Object)
        : TPointerArchive(InObjects[Object], 61)
        , Objects(InObjects)
    {
        Object->Serialize(*this);
        // Bytes left over would mean that the reader and the written format disagree.
        EXPECT_TRUE(AtEnd());
    }
    void Preload(UObject* Object) override
    {
        // The nested reader has its own bytes and position, so the outer one goes on where it
        // stopped. Objects that aren't in the map are left alone.
        if (Objects.contains(Object))
            FOldReader(Objects, Object);
    }

private:
    FObjects& Objects;
};

TEST_F(FWorldTest, OldPackagesKeepTheArraysOfAModelInObjectsOfTheirOwn)
{
    CutRoom().Add(MakeBox(FVector(-32, -32, 0), FVector(32, 32, 128)));
    UModel* Current = Build();
    Current->Linked = 1;
    UModel* Old = new (Package) UModel;

    FOldReader::FObjects Objects;
    const auto Put = [&](UObject* Object, const std::function<void(FArchive&)>& PutData)
    {
        TPointerArchive<FByteArrayWriter> Writer(Objects[Object], 61);
        // The name None ends the list of properties, which is empty here. It comes before the data
        // of every object.
        FName EndOfProperties = NAME_None;
        Writer << EndOfProperties;
        PutData(Writer);
    };
    const auto PutItems = [](FArchive& Ar, auto& Array)
    {
        // The capacity says nothing about the number of items. A loader that took it for the count
        // would run out of data.
        INT Num = Array.Num(), Capacity = 12345;
        Ar << Num << Capacity;
        for (auto& Item : Array)
            Ar << Item;
    };
    // The loop in the data of the model writes the references in this order. Vectors and points
    // have the same class, so only the order tells them apart.
    UObject* const Containers[] = {new (Package) UVectors, new (Package) UVectors, new (Package) UBspNodes,
                                   new (Package) UBspSurfs, new (Package) UVerts};
    Put(Containers[0], [&](FArchive& Ar) { PutItems(Ar, Current->Vectors); });
    Put(Containers[1], [&](FArchive& Ar) { PutItems(Ar, Current->Points); });
    Put(Containers[2],
        [&](FArchive& Ar)
        {
            PutItems(Ar, Current->Nodes);
            Ar << AR_INDEX(Current->NumZones);
            for (INT i = 0; i < Current->NumZones; i++)
                Ar << Current->Zones[i];
        });
    Put(Containers[3], [&](FArchive& Ar) { PutItems(Ar, Current->Surfs); });
    Put(Containers[4],
        [&](FArchive& Ar)
        {
            PutItems(Ar, Current->Verts);
            Ar << AR_INDEX(Current->NumSharedSides);
        });
    Put(Old,
        [&](FArchive& Ar)
        {
            // The cast writes only the vector part of the sphere.
            Ar << Current->BoundingBox << static_cast<FVector&>(Current->BoundingSphere);
            for (UObject* Container : Containers)
                Ar << Container;
            UObject* None = nullptr;
            Ar << Current->Polys << Current->LightMap << Current->LightBits << Current->Bounds
               << Current->LeafHulls << Current->Leaves << Current->Lights << None << None
               << Current->RootOutside << Current->Linked;
        });

    FOldReader(Objects, Old);
    // Both models are saved in the current format, so equal bytes mean that every saved value has
    // arrived.
    EXPECT_THAT(ItemsOf(SaveToBytes(Old)), testing::ElementsAreArray(ItemsOf(SaveToBytes(Current))));
    Old->PostLoad();
    EXPECT_EQ(ItemsOf(Old->Surfs(0).Nodes), ItemsOf(Current->Surfs(0).Nodes));
}

// ---- Damaged models and transient flags --------------------------------------------------------------------

TEST_F(FWorldTest, DamagedModelsAreRefused)
{
    CutRoom();
    const auto Load = [&](const std::function<void(UModel*)>& Damage) -> std::string
    {
        // Each call builds a new model, so one damage doesn't carry over to the next.
        UModel* Model = Build();
        Damage(Model);
        TArray<BYTE> Bytes = SaveToBytes(Model);
        TPointerArchive<FBufferReader> Reader(Bytes);
        try
        {
            (new (Package) UModel)->Serialize(Reader);
            return "good";
        }
        catch (const TCHAR* Text)
        {
            return appToUtf8(Text);
        }
    };
    // If an intact model failed to load, the refusals below would prove nothing.
    EXPECT_EQ(Load([](UModel*) {}), "good");
    // Each entry breaks one rule, often by the smallest step: an index equal to the size of its
    // array is the first invalid one. A node that is its own child would send a walk through the
    // tree in circles.
    const std::function<void(UModel*)> Damages[] = {
        [](UModel* Model) { Model->NumZones = 65; },
        [](UModel* Model) { Model->Nodes(0).iSurf = Model->Surfs.Num(); },
        [](UModel* Model) { Model->Nodes(0).iFirstVert = Model->Verts.Num() - 1; },
        [](UModel* Model) { Model->Nodes(0).NumVertices = 17; },
        [](UModel* Model) { Model->Nodes(0).iZone[0] = 64; },
        [](UModel* Model) { Model->Nodes(0).iCollisionHull = Model->LeafHulls.Num() - 3; },
        [](UModel* Model) { Model->Nodes(0).iChild[1] = 0; },
        [](UModel* Model) { Model->Nodes(1).iPlane = 1; },
        [](UModel* Model) { Model->Surfs(1).iNormal = -2; },
        [](UModel* Model) { Model->Verts(1).iPoint = Model->Points.Num(); },
        [](UModel* Model)
        {
            FLightMapIndex& Map = Model->LightMap(Model->LightMap.AddZeroed());
            Map.IndexU = 65537; // the size of a light map: 65537 * 65536 overflows to 65536
            Map.IndexV = 65536;
        },
    };
    for (const auto& Damage : Damages)
        EXPECT_THAT(Load(Damage),
                    testing::AnyOf(testing::HasSubstr("is damaged"), testing::HasSubstr("65 zones")));
}

TEST_F(FWorldTest, TransientFlagsDontOutliveLoading)
{
    TArray<BYTE> Bytes;
    FBspNode Node{};
    FBspSurf Surf{};
    FPoly Poly;
    Poly.Init();
    // All bits are set, so the values read back show exactly which ones are dropped.
    Node.NodeFlags = 0xFF;
    Surf.PolyFlags = Poly.PolyFlags = 0xFFFFFFFF;
    TPointerArchive<FByteArrayWriter> Writer(Bytes);
    Writer << Node << Surf << Poly;
    // Saving must not change the flags of the object in memory.
    EXPECT_EQ(Surf.PolyFlags, 0xFFFFFFFF);
    TPointerArchive<FBufferReader> Reader(Bytes);
    Reader << Node << Surf << Poly;
    // 0xFF becomes 0x1F: the upper three bits are gone, the lower five stay.
    EXPECT_EQ(Node.NodeFlags, 0x1F);
    // Only the bit 0x10000000 is missing. The same holds for the polygon.
    EXPECT_EQ(Surf.PolyFlags, 0xEFFFFFFF);
    EXPECT_EQ(Poly.PolyFlags, 0xEFFFFFFF);
}
