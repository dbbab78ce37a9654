// The skeletal mesh of all two-legged characters.

#include "KvWalker.h"

static constexpr FLOAT Pi = 3.14159265f;
// Together they are the leg's full reach of 40, which PlaceFoot must not exceed.
static constexpr FLOAT ThighLength = 20, ShinLength = 20;

// Converts to the engine's integer angles, with 65536 to a turn: 90 degrees become 16384.
static INT Degrees(FLOAT Angle)
{
    return appRound(Angle * 65536 / 360);
}
static INT Radians(FLOAT Angle)
{
    return appRound(Angle * 32768 / Pi);
}

// Returns a value that rises smoothly from 0 at time From to 1 at time To.
static FLOAT SmoothStep(FLOAT Time, FLOAT From, FLOAT To)
{
    // The clamp holds the result at 0 before From and at 1 after To, so poses can add up several
    // of these without testing the time. From and To must differ.
    const FLOAT Part = Clamp((Time - From) / (To - From), 0.f, 1.f);
    return Part * Part * (3 - 2 * Part);
}

// Inverse kinematics of a leg: bends hip and knee so that the foot is Ahead in front of the hip and Down
// below it.
static void PlaceFoot(FPose& Pose, INT Thigh, INT Shin, FLOAT Ahead, FLOAT Down)
{
    // The lower limit avoids a division by zero in GetCorner, the upper one keeps the triangle
    // from becoming flat. A foot out of reach keeps its direction but ends nearer: 21 ahead and 35
    // down is 40.8 away and becomes 39.99.
    const FLOAT Length = Clamp(std::sqrt(Ahead * Ahead + Down * Down), 1.f, ThighLength + ShinLength - 0.01f);
    // Law of cosines: the angle between the sides A and B of a triangle. The clamp keeps rounding
    // errors from making acos return NaN.
    const auto GetCorner = [](FLOAT A, FLOAT B, FLOAT Opposite)
    { return std::acos(Clamp((A * A + B * B - Opposite * Opposite) / (2 * A * B), -1.f, 1.f)); };
    // The thigh points ahead of the line from hip to foot by the triangle's angle at the hip, so
    // the knee bends forward. For a foot 0 ahead and 35 down, the thigh turns by 29 degrees and
    // the shin by 122 - 180 = -58.
    Pose.Turn(Thigh).Pitch = Radians(std::atan2(Ahead, Down) + GetCorner(ThighLength, Length, ShinLength));
    Pose.Turn(Shin).Pitch = Radians(GetCorner(ThighLength, ShinLength, Length) - Pi);
}

// Builds the figure in a fixed order: bones first, as boxes and poses refer to them by index, then
// the boxes of each bone, then the sequences. A sequence is a function that sets the bones' turns
// for a time between 0 and 1.
USkeletalMesh* MakeWalker(UPackage* Package, const FWalkerLook& Look)
{
    FFigure Walker;
    Walker.KeepsToFloor = 1;

    // The left limbs are at negative Y, the right ones at positive Y.
    const INT Hips = Walker.Bone(TEXT("Hips"), INDEX_NONE, FVector(0, 0, ThighLength + ShinLength - 39));
    // Positions are relative to the parent bone. The hips are at height 1, the knees 20 lower at
    // -19, and the soles at -39.
    const INT Waist = Walker.Bone(TEXT("Waist"), Hips, FVector(0, 0, 5));
    const INT Head = Walker.Bone(TEXT("Head"), Waist, FVector(0, 0, 21));
    const INT ArmL = Walker.Bone(TEXT("ArmL"), Waist, FVector(0, -12.5f, 17));
    const INT ForearmL = Walker.Bone(TEXT("ForearmL"), ArmL, FVector(0, 0, -14));
    const INT ArmR = Walker.Bone(TEXT("ArmR"), Waist, FVector(0, 12.5f, 17));
    const INT ForearmR = Walker.Bone(TEXT("ForearmR"), ArmR, FVector(0, 0, -14));
    const INT HandR = Walker.Bone(TEXT("HandR"), ForearmR, FVector(0, 0, -12));
    const INT ThighL = Walker.Bone(TEXT("ThighL"), Hips, FVector(0, -5, 0));
    const INT ShinL = Walker.Bone(TEXT("ShinL"), ThighL, FVector(0, 0, -ThighLength));
    const INT ThighR = Walker.Bone(TEXT("ThighR"), Hips, FVector(0, 5, 0));
    const INT ShinR = Walker.Bone(TEXT("ShinR"), ThighR, FVector(0, 0, -ThighLength));

    const FLOAT Wide = Look.Shoulders;
    // A material applies to the boxes that follow, so the order of these calls matters.
    Walker.SetMaterial(Look.Belt);
    Walker.Box(Hips, FVector(-5, -9, -3), FVector(5, 9, 6));
    Walker.SetMaterial(Look.Chest);
    Walker.Box(Waist, FVector(-5, -8, 0), FVector(5, 8, 10));
    Walker.Box(Waist, FVector(-6, -10 - Wide, 9), FVector(7, 10 + Wide, 20 + Wide / 2));
    Walker.SetMaterial(Look.Hands);
    Walker.Box(Head, FVector(-2.5f, -2.5f, -1), FVector(2.5f, 2.5f, 2));
    Walker.SetMaterial(Look.Face);
    FMeshShape Skull;
    Skull.Revolve(
        {FVector(0, 0, 0), FVector(4, 0, 1), FVector(5.5f, 0, 6), FVector(4, 0, 11), FVector(0, 0, 12)}, 8,
        FVector(0.5f, 0, 0.5f));
    Walker.Add(Head, Skull);
    if (Look.Eyes)
    {
        for (const FLOAT Side : {-1.f, 1.f}) // the character's two horns
        {
            Walker.Box(Head, FVector(-1, Side * 6 - 1.2f, 8), FVector(2, Side * 6 + 1.2f, 12));
            // The horn's upper part starts half a unit below the top of the lower one, which hides
            // the joint.
            Walker.Box(Head, FVector(1, Side * 7.2f - 0.8f, 11.5f), FVector(3.5f, Side * 7.2f + 0.8f, 17));
        }
        Walker.SetMaterial(Look.Eyes, PF_Unlit);
        // The eyes end at X = 6.4, while the skull reaches 6 at most, so they stand out just a
        // little.
        for (const FLOAT Side : {-1.f, 1.f})
            Walker.Box(Head, FVector(4.6f, Side * 2 - 0.8f, 6), FVector(6.4f, Side * 2 + 0.8f, 7.2f));
    }
    else
        Walker.Box(Head, FVector(5, -0.8f, 4), FVector(6.8f, 0.8f, 6.4f));
    for (const auto& [Upper, Lower] : {std::pair(ArmL, ForearmL), std::pair(ArmR, ForearmR)})
    {
        Walker.SetMaterial(Look.Chest);
        Walker.Box(Upper, FVector(-3 - Wide / 4, -2.5f - Wide / 4, -14),
                   FVector(3 + Wide / 4, 2.5f + Wide / 4, 2 + Wide / 2));
        Walker.SetMaterial(Look.Boots);
        Walker.Box(Lower, FVector(-2.5f, -2.2f, -12), FVector(2.5f, 2.2f, 0));
    }
    Walker.SetMaterial(Look.Hands);
    // The left hand has no bone of its own and moves with the forearm. Its box takes the same
    // place as the right one, whose bone is 12 below the elbow.
    Walker.Box(ForearmL, FVector(-3, -2, -17), FVector(3, 2, -12));
    Walker.Box(HandR, FVector(-3, -2, -5), FVector(3, 2, 0));
    for (const auto& [Upper, Lower] : {std::pair(ThighL, ShinL), std::pair(ThighR, ShinR)})
    {
        Walker.SetMaterial(Look.Legs);
        // Reaches 2 units above the hip joint, so that no gap opens when the leg swings.
        Walker.Box(Upper, FVector(-4, -3.5f, -ThighLength), FVector(4, 3.5f, 2));
        Walker.SetMaterial(Look.Boots);
        Walker.Box(Lower, FVector(-3.2f, -3, -ShinLength), FVector(3.2f, 3, 0));
        // The foot is slightly wider than the shin, so their side faces don't coincide.
        Walker.Box(Lower, FVector(-3.5f, -3.3f, -ShinLength), FVector(8, 3.3f, 3 - ShinLength));
    }
    // The right hand holds weapons so that they point ahead when the arm hangs down.
    Walker.Hand(HandR, FCoords(FVector(0, 0, -3)));

    // Sets the forearms' pitch and the arms' roll outright. A pose must call it first and then
    // change single bones, or its own values are lost.
    const auto HoldArms = [=](FPose& Pose, FLOAT Bend)
    {
        Pose.Turn(ArmL).Roll = Degrees(4);
        Pose.Turn(ArmR).Roll = Degrees(-4);
        Pose.Turn(ForearmL).Pitch = Pose.Turn(ForearmR).Pitch = Degrees(Bend);
    };

    Walker.Sequence(TEXT("Stand"), 16, 8.f,
                    [=](FLOAT Time, FPose& Pose)
                    {
                        const FLOAT Breath = std::sin(2 * Pi * Time);
                        HoldArms(Pose, 14 + 3 * Breath);
                        // The head turns against the waist and so stays level while the chest
                        // breathes.
                        Pose.Turn(Waist).Pitch = Degrees(1.2f * Breath);
                        Pose.Turn(Head).Pitch = Degrees(-1.2f * Breath);
                        // The foot is 39.61 from the hip, a bit less than the full reach, which
                        // leaves the knee bent by about 16 degrees.
                        PlaceFoot(Pose, ThighL, ShinL, 1, 39.6f);
                        PlaceFoot(Pose, ThighR, ShinR, 1, 39.6f);
                    });

    // A cycle of the walking animation has two steps and covers 100 units. Each foot is on the ground for a
    // little less than half of the cycle.
    Walker.Sequence(TEXT("Walk"), 28, 28.f,
                    [=](FLOAT Time, FPose& Pose)
                    {
                        // Reach is 21. On the ground a foot moves from 21 ahead to 21 behind at
                        // 100 units per cycle, as fast as the body advances, so it doesn't slide.
                        constexpr FLOAT Cycle = 100, Ground = 0.42f, Reach = Cycle * Ground / 2;
                        // 1 at time 0, when the left foot is farthest ahead. The left arm is then
                        // farthest back, and the right one ahead.
                        const FLOAT Swing = std::cos(2 * Pi * Time);
                        HoldArms(Pose, 45);
                        Pose.Turn(ArmL).Pitch = Degrees(-32 * Swing);
                        Pose.Turn(ArmR).Pitch = Degrees(32 * Swing);
                        Pose.Turn(Waist) = FRotator(Degrees(-7), Degrees(9 * Swing), 0);
                        Pose.Turn(Head) = FRotator(Degrees(5), Degrees(-9 * Swing), 0);
                        const auto Step = [&](INT Thigh, INT Shin, FLOAT Phase)
                        {
                            // Wraps the phase into 0 to 1, since the right leg's goes up to 1.5.
                            // At time 0.75 it is 1.25, which becomes 0.25, and the foot is 21 - 25
                            // = -4 ahead.
                            Phase -= std::floor(Phase);
                            if (Phase < Ground)
                                return PlaceFoot(Pose, Thigh, Shin, Reach - Cycle * Phase, 35);
                            // The swing starts at -21 and ends at 21, exactly where the ground
                            // part ends and begins, so the foot never jumps. Halfway it is lifted
                            // by 10.
                            const FLOAT Progress = (Phase - Ground) / (1 - Ground);
                            PlaceFoot(Pose, Thigh, Shin, Reach * -std::cos(Pi * Progress),
                                      35 - 10 * std::sin(Pi * Progress));
                        };
                        Step(ThighL, ShinL, Time);
                        Step(ThighR, ShinR, Time + 0.5f);
                    });
    // Each notification comes shortly after a foot lands: the left one at 0, the right one at 0.5.
    Walker.Notify(0.05f, TEXT("Step"));
    Walker.Notify(0.55f, TEXT("Step"));

    Walker.Sequence(TEXT("Strike"), 12, 20.f,
                    [=](FLOAT Time, FPose& Pose)
                    {
                        // Three overlapping-free phases: raise the arm, strike, return. The
                        // factors in each line below add up to 0, such as 155 - 105 - 50, so the
                        // sequence ends in the pose in which it began, which is also the first
                        // pose of Stand.
                        const FLOAT Raise = SmoothStep(Time, 0, 0.35f), Fall = SmoothStep(Time, 0.4f, 0.6f),
                                    Rest = SmoothStep(Time, 0.65f, 0.95f);
                        HoldArms(Pose, 14);
                        Pose.Turn(ArmR).Pitch = Degrees(155 * Raise - 105 * Fall - 50 * Rest);
                        Pose.Turn(ForearmR).Pitch = Degrees(14 + 60 * Raise - 64 * Fall + 4 * Rest);
                        Pose.Turn(Waist) = FRotator(Degrees(6 * Raise - 20 * Fall + 14 * Rest),
                                                    Degrees(22 * Raise - 42 * Fall + 20 * Rest), 0);
                        PlaceFoot(Pose, ThighL, ShinL, 1, 39.6f);
                        PlaceFoot(Pose, ThighR, ShinR, 1, 39.6f);
                    });
    // The middle of the fall, when the arm passes 155 - 52.5 = 102.5 degrees.
    Walker.Notify(0.5f, TEXT("Strike"));

    // The character falls on its back, and lies still for the last third of the sequence.
    Walker.Sequence(TEXT("Die"), 24, 20.f,
                    [=](FLOAT Time, FPose& Pose)
                    {
                        const FLOAT Sink = SmoothStep(Time, 0, 0.35f), Fall = SmoothStep(Time, 0.1f, 0.65f);
                        HoldArms(Pose, 14 + 20 * Sink);
                        Pose.Turn(ArmL).Roll = Degrees(4 + 55 * Fall);
                        Pose.Turn(ArmR).Roll = Degrees(-4 - 40 * Fall);
                        // The hips are the root bone, so this turn lays down the whole body.
                        Pose.Turn(Hips).Pitch = Degrees(90 * Fall);
                        // The body bends forward while Sink is ahead of Fall, and is straight
                        // again when both have reached 1.
                        Pose.Turn(Waist).Pitch = Degrees(-15 * (Sink - Fall));
                        Pose.Turn(Head).Yaw = Degrees(25 * Fall);
                        // The legs first give way and then stretch again. The left foot ends 33.6
                        // from the hip along the body and the right one 38.6, so the left knee
                        // stays more bent.
                        PlaceFoot(Pose, ThighL, ShinL, 1 + 8 * Fall, 39.6f - 12 * Sink + 6 * Fall);
                        PlaceFoot(Pose, ThighR, ShinR, 1, 39.6f - 12 * Sink + 11 * Fall);
                    });
    return Walker.Make(Package, Look.Name);
}
