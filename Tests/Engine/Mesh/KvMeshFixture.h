/*
 * Builds a skeletal mesh in code, so that tests know where each vertex and bone should be. The
 * constructor describes three bones, their boxes and five sequences to an FFigure, makes Arm from
 * it and then spawns Actor with that mesh. Tests pose an actor through its animation fields and
 * measure the result with GetBend, GetPoints and GetDistance.
 */
#pragma once
// A mesh of an arm with an elbow, and an actor that uses it.

#include "KvEngineTest.h"
#include "KvFigure.h"
#include "KvTestLevel.h"

class FMeshTest : public FEngineTest
{
protected:
    FMeshTest() : Level(Engine)
    {
        UClass* Class = MakeClass(TEXT("class Fighter expands Actor;\n"
                                       "int NumEnds;\n"
                                       "void AnimEnd() { NumEnds++; }\n"
                                       "void Strike() { BonePos('Hand'); }\n"
                                       "default\n{\n    DrawType=DT_Mesh\n    bMayMove=True\n}\n"));
        FFigure Figure;
        const INT Upper = Figure.Bone(TEXT("Upper"), INDEX_NONE, FVector(0, 0, 0));
        // Positions are relative to the parent bone: the elbow is at 20, the hand at 20 + 16 = 36,
        // and the hand's box ends at 41.
        const INT Lower = Figure.Bone(TEXT("Lower"), Upper, FVector(20, 0, 0));
        const INT Hand = Figure.Bone(TEXT("Hand"), Lower, FVector(16, 0, 0));
        Figure.Box(Upper, FVector(-4, -4, -4), FVector(20, 4, 4));
        Figure.Box(Lower, FVector(0, -3, -3), FVector(16, 3, 3));
        Figure.Box(Hand, FVector(0, -2, -2), FVector(5, 2, 2));
        Figure.Hand(Hand, FCoords(FVector(2, 0, 0)));
        Figure.Sequence(TEXT("Rest"), 2, 10, [](FLOAT, FPose&) {});
        // Time is the frame's number divided by the number of frames, so it never reaches 1: the
        // last of these 8 frames turns the elbow by 16384 * 7 / 8 = 14336, or 78.75 degrees.
        Figure.Sequence(TEXT("Bend"), 8, 16,
                        [=](FLOAT Time, FPose& Pose) { Pose.Turn(Lower).Yaw = INT(16384 * Time); });
        Figure.Notify(0.9f, TEXT("Strike")); // the last frame is at 0.875
        Figure.Sequence(TEXT("Bent"), 2, 10, [=](FLOAT, FPose& Pose) { Pose.Turn(Lower).Yaw = 16384; });
        // The last of the 9 frames is at 8 / 9, where the arm has moved by 80.
        Figure.Sequence(TEXT("Lunge"), 9, 18,
                        [=](FLOAT Time, FPose& Pose) { Pose.Move(Upper).X = 90 * Time; });
        Figure.Sequence(TEXT("Dodge"), 5, 10,
                        [=](FLOAT Time, FPose& Pose) { Pose.Move(Upper).Y = 75 * Time; });
        Arm = Figure.Make(Package, TEXT("Arm"));

        // MakeActor reads Arm, so the mesh must exist by now.
        Actor = MakeActor(Class);
    }

    AActor* MakeActor(UClass* Class)
    {
        AActor* Result = Level.Spawn<AActor>(FVector(0, 0, 0), Class);
        Result->Mesh = Arm;
        return Result;
    }

    // Returns the angle of an actor's lower arm, in degrees.
    FLOAT GetBend(AActor* Owner)
    {
        // Bone 1 is Lower, the second bone added. A yaw of 16384 gives 90.
        return Arm->GetBoneCoords(Owner, 1).OrthoRotation().Yaw * 360.f / 65536.f;
    }

    static std::vector<FVector> GetPoints(UMesh* Mesh, AActor* Owner,
                                          const FCoords& Coords = GMath.UnitCoords)
    {
        std::vector<FVector> Points(Mesh->FrameVerts, FVector(0.f));
        Mesh->GetFrame(Points.data(), sizeof(FVector), Coords, Owner);
        return Points;
    }
    // Measures to the nearest vertex, not to the nearest point of a face. Without points, the
    // result is 1e9.
    static FLOAT GetDistance(const std::vector<FVector>& Points, const FVector& Location)
    {
        FLOAT Least = 1e9f;
        for (const FVector& Point : Points)
            Least = Min(Least, (Point - Location).Size());
        return Least;
    }

    FTestLevel Level;
    USkeletalMesh* Arm;
    AActor* Actor;
};
