#pragma once
// The dialogs that ask for the parameters of the shape editor's commands, such as the depth of an extrusion.

#include "Main/KvEditorGlobals.h"

// Asks for whole numbers, one in each edit field. Accepted values are proposed by the next dialog of the same
// class.
class WDlgNumbers : public WDialog
{
    KV_WINDOW_CLASS(WDlgNumbers, "KalvexEd")
public:
    void OnInitDialog() override;
    void OnOk() override;

protected:
    struct FNumber
    {
        INT EditId;
        INT& Value;
        INT& Remembered;
    };
    WDlgNumbers(const TCHAR* Name, INT InTemplateId, WWindow* InOwnerWindow, std::vector<FNumber> InNumbers);
    virtual UBOOL IsValid() const = 0;

private:
    const std::vector<FNumber> Numbers;
};

class WDlgExtrude : public WDlgNumbers
{
    KV_WINDOW_CLASS(WDlgExtrude, "KalvexEd")
public:
    explicit WDlgExtrude(WWindow* InOwnerWindow);
    INT Depth = 0;

protected:
    UBOOL IsValid() const override { return Depth > 0; }
};

class WDlgExtrudeToPoint : public WDlgNumbers
{
    KV_WINDOW_CLASS(WDlgExtrudeToPoint, "KalvexEd")
public:
    explicit WDlgExtrudeToPoint(WWindow* InOwnerWindow);
    INT Depth = 0;

protected:
    UBOOL IsValid() const override { return Depth > 0; }
};

class WDlgExtrudeToBevel : public WDlgNumbers
{
    KV_WINDOW_CLASS(WDlgExtrudeToBevel, "KalvexEd")
public:
    explicit WDlgExtrudeToBevel(WWindow* InOwnerWindow);
    INT Depth = 0, CapHeight = 0;

protected:
    UBOOL IsValid() const override { return Depth >= 1 && CapHeight >= 1; }
};

class WDlgRevolve : public WDlgNumbers
{
    KV_WINDOW_CLASS(WDlgRevolve, "KalvexEd")
public:
    explicit WDlgRevolve(WWindow* InOwnerWindow);
    INT SidesPer360 = 0, SidesUse = 0;

protected:
    UBOOL IsValid() const override { return SidesPer360 >= 1 && SidesUse <= SidesPer360; }
};

class WDlgCustomDetail : public WDlgNumbers
{
    KV_WINDOW_CLASS(WDlgCustomDetail, "KalvexEd")
public:
    explicit WDlgCustomDetail(WWindow* InOwnerWindow);
    INT DetailValue = 0;

protected:
    UBOOL IsValid() const override { return 1; }

private:
    INT Proposed = 10; // the dialog always proposes this number, not the one typed last
};
