// The particle list, implemented as a circular linked list.

#include "Engine.h"

// Keeps the particles of a particle system in the order in which they were added, in nodes that
// the list owns. Callers walk through them with First and then Next, which share a single cursor,
// so two walks can't be nested. RemoveCurrent can be called during a walk. FindParticle and
// UpdateBounds use node pointers of their own and don't disturb it.
class KV_RECORD UParticleListPriv : public UParticleList
{
    KV_OBJECT_CLASS(UParticleListPriv, UParticleList, CLASS_Transient)
public:
    explicit UParticleListPriv(AActor* Owner = nullptr) : OwnerActor(Owner)
    {
        // An empty list is Head linked to itself, so Add and Free need no special case for the
        // ends.
        Head = Cursor = new FNode;
        Head->NextNode = Head->PrevNode = Head;
    }
    void Destroy() override;

    UParticle* First() override
    {
        Cursor = Head->NextNode;
        return GetCurrent();
    }
    UParticle* Next() override
    {
        // After RemoveCurrent, Cursor is already at the next particle. If B is removed from A, B,
        // C, advancing again here would skip C.
        if (bCursorValid)
            Cursor = Cursor->NextNode;
        return GetCurrent();
    }
    INT Add(const UParticle& Particle) override
    {
        FNode* Node = new FNode{Head, Head->PrevNode, Particle};
        Node->PrevNode->NextNode = Head->PrevNode = Node;
        return ++Count;
    }
    INT Remove(UParticle* Particle) override
    {
        // RemoveCurrent moves Cursor on, which would otherwise stay at a freed node.
        if (Cursor != Head && Particle == &Cursor->Particle)
            return RemoveCurrent();
        for (FNode* Node = Head->NextNode; Node != Head; Node = Node->NextNode)
            if (Particle == &Node->Particle)
            {
                Free(Node);
                break;
            }
        return Count;
    }
    INT RemoveCurrent() override
    {
        FNode* Node = std::exchange(Cursor, Cursor->NextNode);
        bCursorValid = 0;
        return Free(Node);
    }
    void Empty() override
    {
        while (Count)
            RemoveFirst();
    }
    INT Num() override { return Count; }
    INT RemoveFirst() override { return Free(Head->NextNode); }
    UParticle* FindParticle(INT Id) override
    {
        for (FNode* Node = Head->NextNode; Node != Head; Node = Node->NextNode)
            if (Node->Particle.Id == Id)
                return &Node->Particle;
        return nullptr;
    }
    void UpdateBounds() override
    {
        Bounds = FBox(0);
        for (const FNode* Node = Head->NextNode; Node != Head; Node = Node->NextNode)
        {
            const UParticle& Particle = Node->Particle;
            // The larger side counts for all axes: a particle 4 wide and 10 high reaches 5 units
            // in each direction.
            const FVector Half(0.5f * Max(Particle.Width, Particle.Height));
            Bounds += FBox(Particle.Location - Half, Particle.Location + Half);
        }
    }

private:
    struct FNode
    {
        KV_OPERATOR_NEW
        FNode *NextNode, *PrevNode;
        UParticle Particle;
    };

    UParticle* GetCurrent()
    {
        bCursorValid = Cursor != Head;
        return bCursorValid ? &Cursor->Particle : nullptr;
    }
    INT Free(FNode* Node)
    {
        Node->PrevNode->NextNode = Node->NextNode;
        Node->NextNode->PrevNode = Node->PrevNode;
        delete Node;
        return --Count;
    }

    FNode* Head; // marks the start and end of the circular list; has no particle
    INT Count = 0;
    FNode* Cursor;
    BYTE bCursorValid = 1; // whether the particle at Cursor was returned already, so that Next must advance
    AActor* OwnerActor;
};

KV_IMPLEMENT_CLASS(UParticleListPriv)

void UParticleListPriv::Destroy()
{
    guard(UParticleListPriv::Destroy);
    if (AParticleFX* System = Cast<AParticleFX>(OwnerActor))
        System->ParticleList = nullptr;
    OwnerActor = nullptr;
    // Must come before Head is deleted, because the nodes are found and unlinked through Head.
    Empty();
    delete std::exchange(Head, nullptr);
    Super::Destroy();
    unguard;
}

// Owner must not be null, because the list is created with the owner's outer object.
UParticleList* UParticleList::Create(AActor* Owner)
{
    return new (Owner->GetOuter()) UParticleListPriv(Owner);
}
