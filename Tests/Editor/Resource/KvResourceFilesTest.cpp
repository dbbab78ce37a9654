// Textures and sounds go into files and come back, and browsers find them.

#include "KvResourceTest.h"
#include "Sound/KvWave.h"

class FResourceFilesTest : public FResourceTest
{
protected:
    void LoadBuilt(const char* File)
    {
        const std::filesystem::path Built = std::filesystem::path(TREE) / File;
        Run(*FString::Printf(TEXT("OBJ LOAD FILE=\"%s\""), *appFromHostPath(Built.string())));
    }
    template<class T>
    TArray<T*> GetAll(const TCHAR* Package)
    {
        TArray<T*> Result;
        for (FObjectCursor It(T::StaticClass()); It; ++It)
            if (It->IsIn(FindObject<UPackage>(nullptr, Package)))
                Result.AddItem(static_cast<T*>(*It));
        return Result;
    }
};

// Those on which fonts stand, too
TEST_F(FResourceFilesTest, EveryPictureComesBack)
{
    LoadBuilt("Textures/VTextures.kvtx");
    LoadBuilt("System/VMeshes.kv");
    TArray<UTexture*> Textures;
    for (FObjectCursor It(UTexture::StaticClass()); It; ++It)
        Textures.AddItem(static_cast<UTexture*>(*It));
    ASSERT_GT(Textures.Num(), 40);
    for (UTexture* Texture : Textures)
    {
        SCOPED_TRACE(appToUtf8(Texture->GetPathName()));
        const FString Name = FString::Printf(TEXT("Copy%i"), Texture->GetIndex());
        ASSERT_TRUE(UExporter::ExportToFile(Texture, nullptr, *In("Out.pcx")));
        Run(*FString::Printf(TEXT("TEXTURE IMPORT FILE=\"%s\" NAME=%s PACKAGE=Back MIPS=0 FLAGS=0"),
                             *In("Out.pcx"), *Name));
        UTexture* Back = FindObject<UTexture>(FindObject<UPackage>(nullptr, TEXT("Back")), *Name);
        ASSERT_TRUE(Back);
        Texture->Mips(0).Load(Texture->Format);
        EXPECT_EQ(ItemsOf(Back->Mips(0).DataArray), ItemsOf(Texture->Mips(0).DataArray));
        EXPECT_TRUE(std::equal(
            Back->Palette->Colors.begin(), Back->Palette->Colors.end(), Texture->Palette->Colors.begin(),
            [](const FColor& A, const FColor& B) { return A.R == B.R && A.G == B.G && A.B == B.B; }));
    }
}

// In a mode without palette, texels have three colours.
TEST_F(FResourceFilesTest, TrueColourComesBack)
{
    UTexture* Texture = new (UObject::CreatePackage(nullptr, TEXT("Plain")), TEXT("Sky"), RF_Public) UTexture;
    Texture->Format = TEXFMT_BGRA8;
    Texture->Init(1, 4);
    for (INT i = 0; i < 16; i++)
        Texture->Mips(0).DataArray(i) = i % 4 == 3 ? 0 : BYTE(15 * i);
    Editor->NotePackageChange(static_cast<UPackage*>(Texture->GetOuter()));
    Run(TEXT("OBJ EXPORT TYPE=TEXTURE PACKAGE=Plain NAME=Sky FILE=\"%s\""), "Sky.pcx");
    Run(TEXT("TEXTURE IMPORT FILE=\"%s\" NAME=Sky PACKAGE=Back MIPS=0 FLAGS=0"), "Sky.pcx");
    const UTexture* Back = FindObject<UTexture>(nullptr, TEXT("Back.Sky"));
    EXPECT_EQ(ItemsOf(Back->Mips(0).DataArray), ItemsOf(Texture->Mips(0).DataArray));
}

TEST_F(FResourceFilesTest, EverySoundComesBack)
{
    LoadBuilt("Sounds/VSounds.kvax");
    const TArray<USound*> Sounds = GetAll<USound>(TEXT("VSounds"));
    ASSERT_GT(Sounds.Num(), 10);
    for (USound* Sound : Sounds)
    {
        SCOPED_TRACE(appToUtf8(Sound->GetName()));
        const TCHAR* Name = Sound->GetName();
        Run(*FString::Printf(TEXT("OBJ EXPORT TYPE=SOUND PACKAGE=VSounds NAME=%s FILE=\"%s\""), Name,
                             *In("Out.wav")));
        Run(*FString::Printf(TEXT("AUDIO IMPORT FILE=\"%s\" NAME=%s PACKAGE=Back GROUP=All"), *In("Out.wav"),
                             Name));
        const USound* Back = FindObject<USound>(nullptr, *FString::Printf(TEXT("Back.All.%s"), Name));
        ASSERT_TRUE(Back);
        Sound->Data.Load();
        EXPECT_EQ(ItemsOf<BYTE>(Back->Data), ItemsOf<BYTE>(Sound->Data));
    }
}

TEST_F(FResourceFilesTest, CompressedSoundsAreDecodedForTheirFile)
{
    TArray<BYTE> Image;
    Image.AddZeroed(WAVE_HEADER_BYTES + 44100);
    MakeWaveHeader(Image, 1, 22050);
    appSaveArrayToFile(Image, *In("Tone.wav"));
    Run(TEXT("AUDIO IMPORT FILE=\"%s\" NAME=Tone PACKAGE=Tones"), "Tone.wav");
    EXPECT_EQ(Ask(TEXT("Sound"), TEXT("FILETYPE NAME=\"Tone\"")), "WAV");
    ASSERT_TRUE(FindObject<USound>(nullptr, TEXT("Tones.Tone"))->CompressXA(*In("Tone.wav")));
    EXPECT_EQ(Ask(TEXT("Sound"), TEXT("FILETYPE NAME=\"Tone\"")), "XA");
    Run(TEXT("OBJ EXPORT TYPE=SOUND PACKAGE=Tones NAME=Tone FILE=\"%s\""), "Back.wav");
    Run(TEXT("AUDIO IMPORT FILE=\"%s\" NAME=Back PACKAGE=Tones"), "Back.wav");
    EXPECT_NEAR(FindObject<USound>(nullptr, TEXT("Tones.Back"))->GetDuration(), 1, 0.01);
}

TEST_F(FResourceFilesTest, ListsAreSplitAtTheirSeparators)
{
    Import(TEXT("Walls"), TEXT("Stone"));
    Import(TEXT("Walls"), TEXT("brick"));
    Import(TEXT("Doors"), TEXT("Stone"));
    Run(TEXT("TEXTURE NEW NAME=Moss CLASS=Texture GROUP=Old USIZE=64 VSIZE=32 PACKAGE=Walls"));
    EXPECT_EQ(Editor->CurrentTexture->GetPathName(), FString(TEXT("Walls.Old.Moss")));
    const std::pair<const TCHAR*, const char*> Answers[] = {
        {TEXT("PACKAGES CLASS=Texture"), "Doors,Walls"}, // not Engine: its textures are pages of fonts
        {TEXT("GROUPS CLASS=Texture PACKAGE=\"Walls\""), "Old"},
        {TEXT("GROUPS CLASS=Texture PACKAGE=\"Doors\""), ""},
        {TEXT("GROUPS CLASS=Texture PACKAGE=\"\""), ""},
        {TEXT("QUERY TYPE=Texture PACKAGE=\"Walls\""), "brick Old.Moss Stone"},
        {TEXT("QUERY TYPE=Texture PACKAGE=\"Walls\" GROUP=\"Old\""), "Moss"},
        {TEXT("QUERY TYPE=Texture PACKAGE=\"\""), ""},
        {TEXT("Query Type=Texture"), "brick Doors.Stone Old.Moss Walls.Stone"},
        {TEXT("QUERY TYPE=Nonsense"), ""},
    };
    for (const auto& [Item, Answer] : Answers)
        EXPECT_EQ(Ask(TEXT("OBJ"), Item), Answer) << appToUtf8(Item);
}

// What the mesh browser reads by position
TEST_F(FResourceFilesTest, SequencesAreDescribed)
{
    LoadBuilt("System/VMeshes.kv");
    const std::string Meshes = Ask(TEXT("OBJ"), TEXT("Query Type=Mesh"));
    const std::string Mesh = Meshes.substr(0, Meshes.find(' '));
    ASSERT_NE(Mesh, "");
    const INT Count =
        std::stoi(Ask(TEXT("MESH"), *FString::Printf(TEXT("NUMANIMSEQS NAME=%s"), *appFromUtf8(Mesh))));
    for (INT i = 0; i < Count; i++)
    {
        const std::string Answer =
            Ask(TEXT("MESH"), *FString::Printf(TEXT("ANIMSEQ NAME=\"%s\" NUM=%i"), *appFromUtf8(Mesh), i));
        ASSERT_GT(Answer.size(), 8u);
        EXPECT_EQ(std::stoi(Answer.substr(Answer.size() - 7, 3)), i);
        EXPECT_GT(std::stoi(Answer.substr(Answer.size() - 3)), 0);
    }
    EXPECT_EQ(Ask(TEXT("MESH"), TEXT("NUMANIMSEQS NAME=Nothing")), "0");
}

TEST_F(FResourceFilesTest, AClearedTextureShowsNothingOfTheOldPicture)
{
    Import(TEXT("Walls"), TEXT("Stone"), 8, 7);
    UTexture* Stone = FindObject<UTexture>(nullptr, TEXT("Walls.Stone"));
    Stone->CreateMips(1, 1);
    Stone->bHasCompressed = Stone->Compress(TEXFMT_DXT1, 1);
    Stone->bContentChanged = 0;
    Run(TEXT("TEXTURE CLEAR NAME=Walls.Stone"));
    for (const FMipmap& Mip : Stone->Mips)
        EXPECT_EQ(std::count(Mip.DataArray.begin(), Mip.DataArray.end(), 0), Mip.DataArray.Num());
    EXPECT_FALSE(Stone->bHasCompressed);
    EXPECT_TRUE(Stone->bContentChanged);
}
