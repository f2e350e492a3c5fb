/*
 * Keeps actions apart from what triggers them: a link joins an owner, an event and the number of
 * an action. Numbers count from 1 and the vector from 0, so number 1 is actions[0]. Taking an
 * action out of the vector would shift the numbers of all later ones.
 */
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/document/records/annotation_records.h"

namespace tavro {

enum ActionType : int32_t {
    kActionGoTo = 0,
    kActionJavaScript = 1,
    kActionNamed = 2,
    kActionUri = 3,
    kActionGoToR = 4,
    kActionLaunch = 5,
    kActionHide = 6,
    kActionSubmitForm = 7,
    kActionResetForm = 8,
    kActionImportData = 9,
    kActionOther = 10,  // kept in its owner's dictionary only
    kActionGoToE = 11,
    kActionSetOcgState = 12,
    kActionMovie = 13,
    kActionGoTo3DView = 14
};

// The values are bit positions too: OwnerBit shifts 1 by the kind, so each has to stay below 32.
enum ActionOwnerKind : int32_t {
    kOwnerAnnotation = 1,
    kOwnerOutlineEntry = 2,
    kOwnerDocument = 3,
    kOwnerField = 4,
    kOwnerPage = 5,
    kOwnerAnnotationToo = 6
};

// kEventPageOpen and kEventPageOpened are separate events, although kEventKeys gives both the key
// O on a page.
enum ActionEvent : int32_t {
    kEventPageOpen = 1,
    kEventPageClose = 2,
    kEventActivate = 3,
    kEventEnter = 4,
    kEventExit = 5,
    kEventMouseDown = 6,
    kEventFocus = 7,
    kEventBlur = 8,
    kEventKeystroke = 9,
    kEventFormat = 10,
    kEventCalculate = 11,
    kEventValidate = 12,
    kEventPageVisible = 13,
    kEventPageInvisible = 14,
    kEventPageOpened = 15,
    kEventPageClosed = 16,
    kEventWillClose = 17,
    kEventWillSave = 18,
    kEventDidSave = 19,
    kEventWillPrint = 20,
    kEventDidPrint = 21
};

struct ActionRecord {
    int32_t type = kActionGoTo;
    int32_t target = 0;
    int32_t fit = kFitXYZ;
    double a = 0, b = 0, c = 0, d = 0;
    std::string text1;  // a script in UTF-8, a URI, a file, a name
    std::string text2;
};

struct ActionLink {
    int32_t ownerKind = 0;
    int32_t ownerId = 0;
    int32_t event = 0;
    int32_t actionNumber = 0;  // from 1
    bool imported = false;     // the owner's copied dictionary holds the action already
};

struct OcgStateLists {
    std::vector<int32_t> on, off, toggle;
};

struct ActionRecords {
    std::vector<ActionRecord> actions;
    std::vector<std::vector<int32_t>> fieldLists;  // by action: field handles
    std::vector<OcgStateLists> ocgStates;          // by action
    std::vector<ActionLink> links;
    // 0 means that there is none, since numbers begin at 1.
    int32_t openAction = 0;  // from 1
};

}  // namespace tavro
