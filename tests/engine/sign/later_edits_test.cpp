/*
 * Signs small PDF files built as text, changes them afterwards through the engine's interface and
 * checks what the saved update does to the signatures. A test usually writes a file, signs it,
 * reopens the result, edits it and saves an update, and then compares bytes, the engine's own
 * verdicts and the output of tools such as qpdf and poppler. The steps hand files to each other by
 * name, so "once.pdf" has to be written before it is opened, and names are reused within a test
 * and within its loops. That the update starts with the bytes of the signed file matters most,
 * since a signature covers exact bytes and survives only if changes are appended.
 */
#include "engine/api/annotations.h"
#include "engine/api/contents.h"
#include "engine/api/drawing.h"
#include "engine/api/fields.h"
#include "engine/api/outline.h"
#include "engine/api/page_assembly.h"
#include "signing_desk.h"

namespace tavro {
namespace {

// Holds the form and the two helpers that fill it in and read it back. Set reports a failed
// assignment without ending the test, so the checks after it still run.
class LaterEdits : public SigningDesk {
  protected:
    // With one field of each kind, and all that can make other readers show old values.
    static std::string Form() {
        // Both states share object 12, an empty drawing, so as built neither button shows which
        // state is on. The second button has b in place of a, so the value b of "sent" selects
        // that one.
        const std::string look = "/AP<</N<</a 12 0 R/Off 12 0 R>>>>";
        // The strings in braces become objects 5, 6, 7 and so on in order: "code" is 5, the empty
        // drawing 12, the XFA stream 13, the form 14 and "buyer" 15. Inserting or moving an entry
        // means renumbering every reference in these strings.
        return Contract(
            "/AcroForm 14 0 R", "/Annots[5 0 R 6 0 R 8 0 R 9 0 R 10 0 R 11 0 R 15 0 R]",
            {"<</FT/Tx/T(code)/Ff 16777216/MaxLen 4/Subtype/Widget/Rect[10 270 90 290]>>",
             "<</FT/Btn/T(agreed)/Subtype/Widget/Rect[10 240 30 260]>>",
             "<</FT/Btn/Ff 32768/T(sent)/Kids[8 0 R 9 0 R]>>",
             "<</Parent 7 0 R/Subtype/Widget/Rect[10 210 30 230]" + look + ">>",
             "<</Parent 7 0 R/Subtype/Widget/Rect[40 210 60 230]/AP<</N<</b 12 0 R/Off 12 0 R>>>>>>",
             "<</FT/Ch/Ff 131072/T(land)/Opt[(Ghana)(Peru)]/V(Ghana)/Subtype/Widget/Rect[10 180 90 200]>>",
             "<</FT/Tx/Ff 8192/T(pin)/Subtype/Widget/Rect[10 150 90 170]>>",
             PdfStreamText("", "/Subtype/Form/BBox[0 0 9 9]"), PdfStreamText("<old/>"),
             "<</Fields[5 0 R 6 0 R 7 0 R 10 0 R 11 0 R 15 0 R]/DA(/Helv 0 Tf 0 g)/NeedAppearances true/XFA 13 0 R>>",
             "<</FT/Sig/T(buyer)/Subtype/Widget/Rect[10 10 90 40]>>"});
    }

    static void Set(Handle document, const char16_t* name, const char16_t* value) {
        EXPECT_TRUE(pdfSetFieldValue(document, pdfFindField(document, name), value));
    }
    // Joins the values in the order of the field numbers, with a space after each. Fields without
    // a value leave no trace, so "7Ж Yes b Peru " also states that "pin" and "buyer" read as
    // empty.
    static std::string Values(Handle document) {
        std::string text;
        for (const int32_t field : pdfGetFieldNumbers(document)) {
            TFieldInfo info;
            pdfGetFieldInfo(document, field, &info);
            if (!info.value.empty()) text += base::EncodeUtf8(info.value) + ' ';
        }
        return text;
    }
};

TEST_F(LaterEdits, LeaveSignaturesValidInEveryKindOfFile) {
    const TSaveOptions keep{.keepProtection = 1};
    // The strings go to qpdf as they stand. The last one needs its closing "--" to end the
    // encryption options, and its first password, "open", is the one every later step has to give.
    for (const std::string kind :
         {"--object-streams=disable", "--object-streams=generate", "--linearize", "--encrypt open owner 256 --"}) {
        SCOPED_TRACE(kind);
        const bool isLocked = kind.starts_with("--encrypt");
        const char* password = isLocked ? "open" : nullptr;
        const std::string unlock = isLocked ? "--password=open " : "";
        Write("form.pdf", Form());
        Shell("qpdf " + kind + " form.pdf base.pdf");
        // The first signature is made while all fields but "land" are still empty, which decides
        // below what counts as filled in and what as overwritten.
        const std::string once = Sign(Source(Wide("base.pdf"), true, password), "once.pdf", By("ann"), keep);

        const Source second(Wide("once.pdf"), false, password);
        for (const auto& [name, value] : {std::pair(u"code", u"7Ж"),
                                          {u"agreed", u"Yes"},
                                          {u"sent", u"b"},
                                          {u"land", u"Peru"},
                                          {u"pin", u"hidden1"}})
            Set(second.document, name, value);
        EXPECT_EQ(pdfCanUpdate(second.document, &keep, true), UpdateAnswer::Possible);
        // The update is saved with "buyer" still unsigned, so the file now has one signature and
        // one empty signature field.
        const std::string filled = SaveUpdate(second.document, "filled.pdf");
        EXPECT_TRUE(filled.starts_with(once));
        EXPECT_EQ(Verdicts("filled.pdf", password), "Empty, Valid Trusted Overwritten");
        // Index 1, because the empty "buyer" field comes first in the list, as the verdict above
        // shows.
        const SignatureCheckResult check = Verify("filled.pdf", password).at(1);
        // These three had no value when signed, so giving them one is filling in. They come in
        // alphabetical order, not in the order they were set.
        EXPECT_EQ(check.filledInSince, (std::vector<std::u16string>{u"agreed", u"code", u"sent"}));
        // "land" was signed as Ghana and is now Peru, so a signed value was replaced. "pin" is in
        // neither list although it was set, because its value isn't kept in the file.
        EXPECT_EQ(check.overwrittenSince, std::vector<std::u16string>{u"land"});
        EXPECT_EQ(ValidElsewhere("filled.pdf", isLocked ? "-upw open" : ""), 1);
        // The text is what pdftotext reads off the page, followed by all objects as JSON. The
        // parts are joined by &&, so if qpdf finds fault with the file, nothing follows and the
        // searches for shown text fail.
        const std::string text =
            Shell("qpdf --check " + unlock + "filled.pdf > log && pdftotext -raw " + (isLocked ? "-upw open " : "") +
                  "filled.pdf - && qpdf --json " + unlock + "filled.pdf");
        // The space in "7 Ж" and the line end after "Peru" occur only in text drawn on the page:
        // the value itself is stored as "7Ж", and in JSON a closing quote follows Peru. So this
        // proves that the appearances were redrawn, not merely that the values were stored.
        for (const char* shown : {"7 Ж", "Peru\n"}) EXPECT_NE(text.find(shown), std::string::npos) << shown;
        // Ghana is still one of the options of "land", so the name alone would be found in the
        // JSON. With the line end it matches only a drawing that still shows the old choice.
        for (const char* stale : {"/XFA", "/NeedAppearances", "hidden1", "Ghana\n"}) {
            EXPECT_EQ(text.find(stale), std::string::npos) << stale;
        }

        // The next one goes on with the form, and signs in the same save.
        const Source third(Wide("filled.pdf"), false, password);
        EXPECT_EQ(Values(third.document), "7Ж Yes b Peru ");
        // This puts back the value that the first signature covers.
        Set(third.document, u"land", u"Ghana");
        TSigning signing = By("ann");
        signing.isOnlySigned = true;
        signing.field = pdfFindField(third.document, u"buyer");
        EXPECT_TRUE(Sign(third, "twice.pdf", signing, keep).starts_with(once));
        // "buyer" is listed first and covers the whole file. The older signature goes from
        // Overwritten to Filled because "land" is Ghana again: the present values are compared
        // with the signed ones, and the Peru in between doesn't count.
        EXPECT_EQ(Verdicts("twice.pdf", password), "Valid Trusted Whole, Valid Trusted Filled");
        EXPECT_EQ(ValidElsewhere("twice.pdf", isLocked ? "-upw open" : ""), 2);
        EXPECT_EQ(Values(Source(Wide("twice.pdf"), false, password).document), "7Ж Yes b Ghana ");
    }
}

// Another program has ticked the box, put one empty look in the place of both states, and left the tick to readers.
TEST_F(LaterEdits, HaveWhatIsSignedDrawnForEveryReader) {
    // The box has the value "yes", but its only appearance is object 6, an empty drawing instead
    // of one per state. A reader that doesn't draw the tick itself shows nothing.
    Write("ticked.pdf",
          Contract("/AcroForm<</Fields[5 0 R]/NeedAppearances true>>", "/Annots[5 0 R]",
                   {"<</FT/Btn/T(agreed)/V/yes/AS/N/Subtype/Widget/F 4/Rect[10 240 30 260]/AP<</N 6 0 R>>>>",
                    PdfStreamText("", "/Subtype/Form/BBox[0 0 20 20]")}));
    const auto isTicked = [this](const std::string& file) {
        // At 72 dpi a pixel is a point, so columns 14 to 26 lie within the box, which spans 10 to
        // 30, and its border stays out of the picture.
        const std::string box = Shell("pdftoppm -gray -r 72 -x 14 -y 44 -W 12 -H 12 " + file + " 2> log");
        // The last 144 bytes are the 12 by 12 pixels, one byte each, behind the header of the
        // image. The cast matters where char is signed: white, 255, would be -1 there and pass for
        // dark.
        return std::ranges::any_of(box.substr(box.size() - 144),
                                   [](char grey) { return static_cast<uint8_t>(grey) < 99; });
    };
    // Without this check, a tick seen after signing wouldn't prove that signing drew it.
    EXPECT_FALSE(isTicked("ticked.pdf"));
    SignOnTop("ticked.pdf", "once.pdf", By("ann"));
    EXPECT_TRUE(isTicked("once.pdf"));

    // Some readers don't follow a reference to the appearances of the states, whenever the box was ticked.
    for (const auto& [state, filled] : {std::pair{"/Off", u"agreed"}, {"/yes", u"code"}}) {
        // With "/Off" the box is signed empty and ticked afterwards. With "/yes" it is signed
        // ticked and only the text field is filled in later, so the tick has to be visible without
        // the box being touched.
        const std::string box = "/V" + std::string(state) + "/AS" + state + "/Subtype/Widget/F 4/Rect[10 240 30 260]";
        Write("form.pdf", Contract("/AcroForm<</Fields[5 0 R 8 0 R]/NeedAppearances true>>", "/Annots[5 0 R 8 0 R]",
                                   {"<</FT/Btn/T(agreed)/AP<</N 6 0 R>>" + box + ">>", "<</yes 7 0 R>>",
                                    PdfStreamText("0 0 20 20 re f", "/Subtype/Form/BBox[0 0 20 20]"),
                                    "<</FT/Tx/T(code)/Subtype/Widget/F 4/Rect[10 200 90 220]>>"}));
        SignOnTop("form.pdf", "signed.pdf", By("ann"));
        const Source form(Wide("signed.pdf"), false);
        // The same "yes" serves both rounds: it is the name of the ticked state for "agreed" and
        // plain text for "code".
        Set(form.document, filled, u"yes");
        SaveUpdate(form.document, "filled.pdf");
        EXPECT_TRUE(isTicked("filled.pdf")) << state;
        EXPECT_EQ(Verdicts("filled.pdf"), "Valid Trusted Filled") << state;
    }
}

TEST_F(LaterEdits, HoldWhatIsDifferentInCommentsAndNothingThatWasUndone) {
    Write("plain.pdf", Contract("", "/Annots 7 0 R",
                                {"<</Subtype/Text/Rect[0 0 20 20]/Contents(kept)/A<</S/GoTo/D(x)>>>>",
                                 "<</Subtype/Text/Rect[30 0 50 20]/Contents(gone)>>", "[5 0 R 6 0 R]"}));
    const std::string once = SignOnTop("plain.pdf", "once.pdf", By("ann"));
    const Source second(Wide("once.pdf"), false);
    const std::vector<int32_t> notes = pdfGetPageAnnots(second.document, 1);
    // Taken before the first change, since it is what the undo at the end puts back.
    const AnnotSnapshot before = pdfSnapshotAnnot(second.document, notes[0]);
    pdfSetAnnotString(second.document, notes[0], kAnnotContents, u"changed");
    pdfDeleteAnnot(second.document, notes[1]);
    const int32_t reply = pdfAddAnnotReply(second.document, notes[0], u"Bob", u"answered");
    // The answer is a warning, not a refusal: the update can still be saved, and the signed bytes
    // stay in front of it.
    EXPECT_EQ(pdfCanUpdate(second.document), UpdateAnswer::ChangesSignedComments);
    EXPECT_TRUE(SaveUpdate(second.document, "noted.pdf").starts_with(once));
    EXPECT_EQ(Verdicts("noted.pdf"), "Valid Trusted Overwritten");  // what was signed is told apart from new remarks
    // The signature still holds for the bytes it covers. That signed comments now look different
    // is only in the engine's own verdict.
    EXPECT_EQ(ValidElsewhere("noted.pdf"), 1);
    const Source noted(Wide("noted.pdf"), false);
    std::string contents;
    for (const int32_t note : pdfGetPageAnnots(noted.document, 1)) {
        TAnnotationInfo info;
        pdfGetAnnotInfo(noted.document, note, &info);
        if (info.type == kTypeText) contents += base::EncodeUtf8(info.contents) + ' ';
    }
    EXPECT_EQ(contents, "changed answered ");

    pdfRestoreAnnotSnapshot(second.document, before);
    pdfRestoreAnnot(second.document, notes[1]);
    pdfDeleteAnnot(second.document, reply);
    // The same document was already saved with the changes, to "noted.pdf". What counts is the
    // difference from the file it was opened from, so after the undo not a byte may be appended.
    EXPECT_TRUE(SaveUpdate(second.document, "undone.pdf") == once);
}

// What the update holds is the engine's own finding, whatever was done and taken back before.
TEST_F(LaterEdits, CanTellThatPagesAndAllElseAreAsTheyWere) {
    Write("plain.pdf", Contract("/OCProperties<</OCGs[6 0 R]/D<<>>>>", "/Annots[5 0 R]",
                                {"<</Subtype/Text/Rect[0 0 20 20]/Contents(kept)>>", "<</Type/OCG/Name(Plan)>>"}));
    const std::string
        once = SignOnTop("plain.pdf", "once.pdf", By("ann")),
        other = SmallPdf(
            {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Annots[<</Subtype/Text/Rect[0 0 9 9]/Contents(new)>>]>>"});
    const auto drawBox = [](Handle document) {
        EditPage(document, 1);
        pdfRectangle(document, 9, 9, 9, 9, 0);
        pdfCloseOpenPage(document);
    };
    // The angle is captured by value, because the returned function is called long after turn has
    // returned.
    const auto turn = [](int32_t angle) {
        return [=](Handle document) { pdfSetPageRotation(GetPageHandle(document, 1), angle); };
    };
    // Lives outside the table because the "content" case writes it in its change and reads it in
    // its undo.
    int32_t snapshot = 0;
    // Each change is one that an update can't hold, and undo has to bring back exactly the signed
    // state. An empty undo, as for the bookmark, ends the case after the first answer.
    const struct {
        const char* what;
        std::function<void(Handle)> change, undo;
    } cases[] = {
        {"content", [&](Handle document) { snapshot = pdfSnapshotPageContent(document, 1), drawBox(document); },
         [&](Handle document) { pdfRestorePageContent(document, snapshot); }},
        {"rotation", turn(90), turn(0)},
        {"another page",
         [&](Handle document) {
             // The new page becomes page 1, which is the one undo deletes. Its annotations are
             // read in between, so that having loaded them mustn't count as a change either.
             pdfInsertPagesOfBuffer(document, other.data(), other.size(), 1, nullptr, 0);
             pdfGetPageAnnots(document, 1);
         },
         [](Handle document) { pdfDeletePage(document, 1); }},
        {"title", [](Handle document) { pdfSetDocInfo(document, kInfoTitle, u"Offer"); },
         [](Handle document) { pdfSetDocInfo(document, kInfoTitle, u""); }},
        {"layer", [](Handle document) { SetLayerState(document, 1, 0); },
         [](Handle document) { SetLayerState(document, 1, 1); }},
        {"bookmark", [](Handle document) { pdfAddBookmark(document, u"Here", 0, 1, 0); }, {}},
    };
    for (const auto& [what, change, undo] : cases) {
        SCOPED_TRACE(what);
        const Source source(Wide("once.pdf"), false);
        // Sets a new modification date before each change. As the file after undo has to equal the
        // signed one, the date alone must not lead to an update.
        pdfSetModifiedNow(source.document);
        change(source.document);
        EXPECT_EQ(pdfCanUpdate(source.document), UpdateAnswer::Impossible);
        if (!undo) continue;
        undo(source.document);
        EXPECT_EQ(pdfCanUpdate(source.document), UpdateAnswer::Possible);
        EXPECT_TRUE(SaveUpdate(source.document, "undone.pdf") == once);
    }
    // The same content, but read and written since.
    const Source source(Wide("once.pdf"), false);
    // Nothing is drawn between opening and closing the page. The answer has to come from comparing
    // the content, not from the fact that the page was opened for editing.
    pdfSnapshotPageContent(source.document, 1);
    EditPage(source.document, 1);
    pdfCloseOpenPage(source.document);
    EXPECT_EQ(pdfCanUpdate(source.document), UpdateAnswer::Possible);
}

// Annotations may be written in the list of their page, and pages may share one list.
TEST_F(LaterEdits, ChangeNothingElseInTheListsOfPages) {
    const auto note = [](const std::string& text) {
        return "<</Subtype/Text/Rect[0 0 20 20]/Contents(" + text + ")>>";
    };
    // Ends in the key "/Annots", so a value has to follow. Page 1 gets its list written out, while
    // pages 2 and 3 both refer to object 6.
    const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Resources<<>>/Annots ";
    Write("lists.pdf",
          SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R 4 0 R 5 0 R]/Count 3>>",
                    page + "[" + note("a") + note("b") + note("c") + "]>>", page + "6 0 R>>", page + "6 0 R>>",
                    "[7 0 R 8 0 R]", note("x"), "<</Subtype/Text/Rect[0 0 9 9]/Contents(to x)/IRT 7 0 R>>"}));
    const std::string once = SignOnTop("lists.pdf", "once.pdf", By("ann"));
    // "a b(to a) | ..." for each page: each annotation with what it answers.
    const auto saved = [&](const std::function<void(Handle)>& change) {
        // Opens the signed file anew for each change, so the cases don't build on each other and
        // can stand in any order.
        const Source source(Wide("once.pdf"), false);
        change(source.document);
        // Replies are plain additions, but the other cases delete or alter signed comments, so
        // more than one answer has to be accepted here.
        EXPECT_TRUE(IsPossible(pdfCanUpdate(source.document)));
        EXPECT_TRUE(SaveUpdate(source.document, "changed.pdf").starts_with(once));
        EXPECT_EQ(ValidElsewhere("changed.pdf"), 1);
        EXPECT_NE(Verdicts("changed.pdf"), "Valid Trusted Modified");
        const Source changed(Wide("changed.pdf"), false);
        std::string text;
        for (int32_t number = 1; number <= 3; ++number) {
            for (const int32_t annotation : pdfGetPageAnnots(changed.document, number)) {
                TAnnotationInfo info;
                pdfGetAnnotInfo(changed.document, annotation, &info);
                if (info.type != kTypeText) continue;
                text += base::EncodeUtf8(info.contents);
                if (info.inReplyTo) {
                    // This overwrites info with the annotation that was answered, so the
                    // annotation's own contents must already be in the text.
                    pdfGetAnnotInfo(changed.document, info.inReplyTo, &info);
                    text += ">" + base::EncodeUtf8(info.contents);
                }
                text += ' ';
            }
            text += "| ";
        }
        return text;
    };
    // Pages count from 1 but places in a list from 0: (1, 1) is "b", the second note of the first
    // page.
    const auto at = [](Handle document, int32_t number, size_t place) {
        return pdfGetPageAnnots(document, number).at(place);
    };
    EXPECT_EQ(saved([&](Handle document) { pdfDeleteAnnot(document, at(document, 1, 1)); }),
              "a c | x to x>x | x to x>x | ");
    // "b" is written within the list of its page, yet the reply has to point to it. The list keeps
    // its order and the reply goes to the end.
    EXPECT_EQ(saved([&](Handle document) { pdfAddAnnotReply(document, at(document, 1, 1), u"Bob", u"why"); }),
              "a b c why>b | x to x>x | x to x>x | ");
    // Pages 2 and 3 share the list, so deleting from it directly would take the answer off page 3
    // too. Only page 2 may lose it.
    EXPECT_EQ(saved([&](Handle document) { pdfDeleteAnnot(document, at(document, 2, 1)); }), "a b c | x | x to x>x | ");
    // The changed note itself is shared as well. The edited page shows "y" and its answer points
    // to that "y", while the other page keeps "x" with an answer to "x".
    for (const int32_t number : {2, 3}) {
        EXPECT_EQ(
            saved([&](Handle document) { pdfSetAnnotString(document, at(document, number, 0), kAnnotContents, u"y"); }),
            number == 2 ? "a b c | y to x>y | x to x>x | " : "a b c | x to x>x | y to x>y | ");
    }
}

// Others go by the book: they follow a reference only to an object of its generation, and a table only to what it
// lists.
TEST_F(LaterEdits, LeaveWhatOthersHaveAddedWhereEveryReaderFindsIt) {
    const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Resources<<>>",
                      note = "<</Type/Annot/Subtype/Text/Rect[0 0 20 20]/Contents(theirs)>>";
    const auto pages = [&](const std::string& first) {
        return SmallPdf({"<</Type/Catalog/Pages 2 0 R/Metadata 5 0 R>>", "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>",
                         page + first + ">>", page + ">>", PdfStreamText("<plain/>", "/Type/Metadata/Subtype/XML")},
                        "/Original 5 0 R");
    };
    // A revision maps an object number and generation to the new object. In the first case the
    // page is replaced and names number 30 in generation 7. In the second the page stays as
    // signed: its reference to object 30 leads nowhere until the revision supplies that list, so
    // "theirs" appears without the page being touched.
    const struct {
        const char* what;
        std::string file;
        std::map<std::string, std::string> revision;
    } cases[] = {{"a number that is used again", pages(""), {{"3 0", page + "/Annots[30 7 R]>>"}, {"30 7", note}}},
                 {"a list that the signed page named before there was one",
                  pages("/Annots 30 0 R"),
                  {{"30 0", "[31 0 R]"}, {"31 0", note}}}};
    for (const auto& [what, file, revision] : cases) {
        SCOPED_TRACE(what);
        Write("plain.pdf", file);
        const std::string once = SignOnTop("plain.pdf", "once.pdf", By("ann"));
        Write("theirs.pdf", Continued(once, revision, "/Original 5 0 R"));
        const Source source(Wide("theirs.pdf"), false);
        // Our comment goes on page 2 and theirs is on page 1, so theirs has to survive an update
        // that has no need to touch its page.
        EditPage(source.document, 2);
        pdfTextAnnot(source.document, 9, 9, 9, 9, u"Bob", u"ours", 0, 0);
        pdfCloseOpenPage(source.document);
        EXPECT_TRUE(SaveUpdate(source.document, "both.pdf").starts_with(once));
        // qpdf reads the file from its cross-reference data, so a text turns up here only if the
        // update kept the entries of the revision before it.
        const std::string seen = Shell("qpdf --check both.pdf > log && qpdf --json both.pdf");
        for (const char* text : {"u:ours", "u:theirs", "/Original"})
            EXPECT_NE(seen.find(text), std::string::npos) << text;
        EXPECT_EQ(Verdicts("both.pdf"), "Valid Trusted Commented");
        EXPECT_EQ(ValidElsewhere("both.pdf"), 1);
    }
}

// An archive refuses files that aren't what they say.
TEST_F(LaterEdits, LeaveAFilePdfAWhileItIs) {
    // The mark is placed inside a start tag that is still open, so it has to close that tag
    // itself. "first" gives the part as an element and "second" as an attribute, and the claim has
    // to be found and removed in either form.
    const auto packet = [](const std::string& mark) {
        return PdfStreamText(
            "<x:xmpmeta xmlns:x=\"adobe:ns:meta/\"><rdf:RDF xmlns:rdf=\"http://r\"><rdf:Description "
            "xmlns:pdfuaid=\"http://www.aiim.org/pdfua/ns/id/\" pdfuaid:part=\"1\"/><rdf:Description "
            "xmlns:pdfaid=\"http://www.aiim.org/pdfa/ns/id/\"" +
                mark + "</rdf:Description></rdf:RDF></x:xmpmeta>",
            "/Type/Metadata/Subtype/XML");
    };
    const std::string first = "><pdfaid:part>1</pdfaid:part>", second = " pdfaid:part=\"2\">";
    // PDF/A-1 forbids transparency, so a half transparent comment ends the claim for part 1 but
    // not for part 2. Part 2 limits what may be attached, and a plain text file ends the claim
    // there.
    const struct {
        std::string mark;
        double opacity;
        bool isAttachment, isStillPdfA;
    } cases[] = {
        {first, 1, false, true}, {first, 0.5, false, false}, {second, 0.5, false, true}, {second, 1, true, false}};
    for (const auto& [mark, opacity, isAttachment, isStillPdfA] : cases) {
        SCOPED_TRACE(mark + std::to_string(opacity));
        Write("archived.pdf", Contract("/Metadata 5 0 R", "", {packet(mark)}));
        const Source plain(Wide("archived.pdf"), true);
        EditPage(plain.document, 1);
        TSigning signing = By("ann");
        // The field is added while the page is open, and the page is closed before signing, so
        // that the signature is made over the finished page.
        signing.field = pdfAddSignatureField(plain.document, "Ann", 0, 10, 200, 200, 50);
        pdfCloseOpenPage(plain.document);
        Sign(plain, "once.pdf", signing);

        const Source source(Wide("once.pdf"), false);
        EditPage(source.document, 1);
        const int32_t comment =
            isAttachment ? pdfFileAttachAnnot(source.document, 9, 9, 0, u"a.txt", u"Bob", u"", "data", 4)
                         : pdfSquareAnnot(source.document, 9, 9, 50, 50, 1, kNoColor, 0, 0, u"Bob", u"", u"");
        ASSERT_GT(comment, 0);
        pdfSetAnnotOpacity(source.document, comment, opacity);
        pdfCloseOpenPage(source.document);
        SaveUpdate(source.document, "noted.pdf");
        EXPECT_EQ(Verdicts("noted.pdf"), "Valid Trusted Commented");
        // The first two lines of pdffonts are headings. At least one font has to be embedded, and
        // no row may have "no" in two neighbouring columns, as that of a font that isn't embedded
        // would.
        const std::string fonts = Shell("pdffonts once.pdf | tail -n +3");
        EXPECT_TRUE(fonts.find(" yes ") != fonts.npos && fonts.find("no  no") == fonts.npos) << fonts;
        // The metadata packet is the first extra object and so number 5. qpdf shows its newest
        // version, which is where a withdrawn claim is missing.
        const std::string text =
            Shell("qpdf --check noted.pdf > log && qpdf --show-object=5 --filtered-stream-data noted.pdf");
        EXPECT_EQ(text.find("pdfaid:part") != text.npos, isStillPdfA) << text;
        // Only the PDF/A claim may go. The one for PDF/UA in the same packet isn't affected by the
        // comment and has to stay.
        EXPECT_NE(text.find("pdfuaid:part"), text.npos);
    }
}

// Whoever gets the file could read it there.
TEST_F(LaterEdits, LeaveNothingOfARemarkThatWasDeletedAndNeverSigned) {
    const std::string once = SignOnTop("plain.pdf", "once.pdf", By("ann"));
    const auto remark = [&](const std::string& from, const std::string& to) {
        const Source source(Wide(from), false);
        EditPage(source.document, 1);
        const int32_t note = pdfTextAnnot(source.document, 9, 9, 9, 9, u"Bob", u"accepts 4300", 0, 0);
        pdfCloseOpenPage(source.document);
        EXPECT_TRUE(note);
        return SaveUpdate(source.document, to);
    };
    // Deletes the text notes only, so the widgets of signatures stay, and compares the engine's
    // answer before saving. The result always goes to "without.pdf", which the next call replaces.
    const auto withoutRemark = [&](const std::string& from, UpdateAnswer answer) {
        const Source source(Wide(from), false);
        for (const int32_t note : pdfGetPageAnnots(source.document, 1)) {
            TAnnotationInfo info;
            pdfGetAnnotInfo(source.document, note, &info);
            if (info.type == kTypeText) pdfDeleteAnnot(source.document, note);
        }
        EXPECT_EQ(pdfCanUpdate(source.document), answer);
        return SaveUpdate(source.document, "without.pdf");
    };
    // Searches the raw bytes, earlier revisions included, because a note that is no longer listed
    // could still be read there.
    const auto hasNote = [](const std::string& file) { return file.find("/Text") != std::string::npos; };
    // Shows that a note is visible to this search at all. Otherwise its absence below would prove
    // nothing.
    EXPECT_TRUE(hasNote(remark("once.pdf", "noted.pdf")));
    const std::string clean = withoutRemark("noted.pdf", UpdateAnswer::Possible);
    // An update that only marked the note as deleted would keep its text in the revision before.
    // So the unsigned revision has to be dropped, while the signed bytes in front of it stay
    // whole.
    EXPECT_TRUE(clean.starts_with(once) && !hasNote(clean));
    EXPECT_EQ(Verdicts("without.pdf"), "Valid Trusted Whole");

    // What a mail has put behind the end was signed too.
    Write("padded.pdf",
          SignedOnTop(Contract("/AcroForm<</Fields[5 0 R]>>", "/Annots[5 0 R]",
                               {"<</FT/Sig/T(ann)/V 6 0 R/Subtype/Widget/Rect[0 0 0 0]>>", EmptySignature()}) +
                      "\r\n--=_boundary--\r\n"));
    remark("padded.pdf", "noted-padded.pdf");
    EXPECT_FALSE(hasNote(withoutRemark("noted-padded.pdf", UpdateAnswer::Possible)));

    // A later signature covers it: then it has to stay, and the user is told.
    const std::string twice = SignOnTop("noted.pdf", "twice.pdf", By("ann"));
    // Here the note is part of what the second signature covers, so its deletion may only be
    // appended and its bytes stay in the file.
    EXPECT_TRUE(withoutRemark("twice.pdf", UpdateAnswer::ChangesSignedComments).starts_with(twice));

    // One that was broken when a program wrote the file anew, without what was idle in it, covers nothing.
    Write("idle.pdf", Contract("", "", {PdfStreamText(std::string(99999, ' '))}));
    SignOnTop("idle.pdf", "signed.pdf", By("ann"));
    // qpdf leaves out the large stream, which nothing refers to, so the file shrinks by far and
    // the byte range of the old signature no longer fits it. Taken at its word, that range could
    // reach over the remark added later and keep it from being removed.
    Shell("qpdf signed.pdf anew.pdf");
    SignOnTop("anew.pdf", "again.pdf", By("ann"));
    remark("again.pdf", "noted-again.pdf");
    EXPECT_FALSE(hasNote(withoutRemark("noted-again.pdf", UpdateAnswer::Possible)));
}

}  // namespace
}  // namespace tavro
