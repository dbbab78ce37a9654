// Deletes objects of packages, unless something still uses them.

#include "KvEditorCommand.h"
#include "KvResources.h"
#include "KvUsers.h"

// ---- Descriptions of referencing objects -------------------------------------------------------------------

static const ABrush* FindBrush(ULevel* Level, const UObject* Shape)
{
    for (const AActor* Actor : Level->Actors)
        if (const ABrush* Brush = Cast<ABrush>(Actor);
            Brush && Brush->Brush && (Brush->Brush == Shape || Brush->Brush->Polys == Shape))
            return Brush;
    return nullptr;
}

static FString Describe(ULevel* Level, const UObject* User)
{
    const ABrush* Brush = Level ? FindBrush(Level, User) : nullptr;
    if (Brush && Brush == Level->Brush())
        return TEXT("the builder brush");
    if (Level && (User == Level->Model || (Brush && Brush->IsStaticBrush())))
        return TEXT("surfaces of the level");
    if (Brush || User->IsA(AActor::StaticClass()))
        return (Brush ? Brush : User)->GetName();
    for (const UObject* Outer = User; Outer; Outer = Outer->GetOuter())
        if (Outer->IsA(UClass::StaticClass()))
            return Outer->GetFullName();
    return User->GetFullName();
}

static FString Describe(ULevel* Level, const TArray<UObject*>& Users)
{
    static constexpr INT MaxNames = 5;
    TArray<FString> Names;
    for (const UObject* User : Users)
        Names.AddUnique(Describe(Level, User));
    FString Result;
    for (INT i = 0; i < Min(Names.Num(), MaxNames); i++)
        Result += (i ? FString(TEXT(", ")) : FString()) + Names(i);
    return Names.Num() > MaxNames ? Result + TEXT(" and others") : Result;
}

// ---- Deleting objects --------------------------------------------------------------------------------------

static void Delete(UEditorEngine& Editor, UObject* Object)
{
    if (Object->GetFlags() & RF_Native)
        appThrowf(TEXT("%s is native code"), Object->GetFullName());
    Editor.Packages->CollectGarbage();
    const TArray<UObject*> Users = FindUsers(Editor, Object);
    if (Users.Num())
        appThrowf(TEXT("%s is used by %s"), Object->GetName(), *Describe(Editor.EditLevel, Users));
    Editor.NotePackageChange(GetTopPackage(Object));
    ClearReferences(Editor, Object);
    for (FObjectCursor It; It; ++It)
        if (*It == Object || It->IsIn(Object))
            It->ClearFlags(RF_Public | RF_KeepUnref);
    Editor.Packages->CollectGarbage();
    Editor.RedrawViews();
    Editor.ReportChanges();
}

// Finds the object that the user wants to delete. If several objects have this name, the full path in the
// package must be given. Otherwise throws a message, so that the wrong object isn't deleted. There is one
// exception: the texture browser sends only the name of the current texture. So if the current texture has
// this name, it is the one to delete.
static UObject* FindObjectToDelete(const UEditorEngine& Editor, const UClass* Class, const FString& Name,
                                   const UPackage* Package)
{
    const TArray<UObject*> Found = FindResources(Editor, Class, Name, Package);
    if (!Found.Num())
        appThrowf(TEXT("There is no %s %s"), Class->GetName(), *Name);
    const UBOOL IsExact = Package && Name == Found(0)->GetPathName(GetTopPackage(Found(0)));
    if (Found.Num() > 1 && !IsExact && Found(0) != Editor.CurrentTexture)
        appThrowf(TEXT("Several have the name %s"), *Name);
    return Found(0);
}

static FString AnswerDelete(UEditorEngine& Editor, const TCHAR* Parms)
{
    try
    {
        FString PackageName;
        const UPackage* Package =
            Parse(Parms, TEXT("PACKAGE="), PackageName) ? Editor.Packages->Get(PackageName) : nullptr;
        Delete(Editor,
               FindObjectToDelete(Editor, GetClass(Parms), GetValue(Parms, TEXT("OBJECT=")), Package));
        return FString();
    }
    catch (const TCHAR* Reason)
    {
        return Reason;
    }
}

static constexpr FEditorQuery Queries[] = {{TEXT("OBJ"), TEXT("DELETE"), AnswerDelete}};
static const FEditorTables Tables({}, Queries);
