/*
 * Builds PDF files with sound, damaged or later changed signatures and compares what the engine
 * says about them with fixed expectations. Most of the files come from a helper that lays out a
 * document with reserved space, signs the bytes around that space with a shell command and writes
 * the result into it. Further helpers then alter bytes or append a revision. The finished file
 * goes to the working directory, where the verdict is read back as text, for instance "Valid
 * Trusted Whole": the signature, the signer, and what has become of the document since. Some tests
 * also edit and save through the engine's own interface, to compare what it foretells with what a
 * check finds afterwards.
 */
#include <cstdio>
#include <functional>

#include "engine/api/annotations.h"
#include "engine/api/drawing.h"
#include "engine/api/fields.h"
#include "engine/api/templates.h"
#include "signing_desk.h"

namespace tavro {
namespace {

class Validation : public SigningDesk {
  protected:
    // The defaults describe a good signature, so a test names just what it wants different.
    // Designated initializers have to follow the order of the members, so moving a member can
    // break callers.
    struct Crafted {
        std::string subFilter = "adbe.pkcs7.detached";
        // A shell command that reads the file "covered" and writes the signature message in DER to
        // standard output. Without -binary, openssl would convert line ends and sign other bytes
        // than the PDF holds.
        std::string signs = "openssl cms -sign -binary -outform DER -signer ann.pem -inkey ann.key -in covered";
        int widerBefore = 0, widerBehind = 0;  // the gap, beyond the angle brackets
        // Has to fit into the 70 blanks that are reserved for it. It changes what the dictionary
        // claims, not the bytes that get signed.
        std::string range = "";                // in place of the true one
        std::string catalog = "/AcroForm<</Fields[5 0 R]/SigFlags 3>>";
        // Becomes object 5, and its value is object 6, the signature dictionary.
        std::string field = "<</FT/Sig/T(Crafted)/V 6 0 R>>";
        std::string page = "", terms = "";
        // Numbered from 7 on, so references such as "7 0 R" in the catalog or page depend on the
        // order here.
        std::vector<std::string> fromSeventh = {};
    };

    // A file whose signature is sound over whatever its gap leaves.
    std::string Craft(const Crafted& how) const {
        // Both are placeholders whose size is settled before any offset is known. The range goes
        // over the blanks and the signature over the zeros without moving a byte, so the
        // cross-reference table stays right. 4000 digits hold a message of up to 2000 bytes.
        const std::string blanks(70, ' '), digits(4000, '0');
        std::vector<std::string> objects = {how.field, "<</Type/Sig/Name(Mallory)/Reason(old)/SubFilter/" +
                                                           how.subFilter + how.terms + "/ByteRange[" + blanks +
                                                           "]/Contents <" + digits + "> >>"};
        objects.insert(objects.end(), how.fromSeventh.begin(), how.fromSeventh.end());
        std::string file = Contract(how.catalog, how.page, objects);
        // The gap normally includes the angle brackets. With the first digit at 1000, start is
        // 999, the place of "<", and end is 5001, just behind ">". A widening of -1 on both sides
        // gives 1000 and 5000, which leaves the brackets to the signed parts; the unsigned
        // arithmetic wraps around to the right result.
        const size_t first = file.find(digits), start = first - 1 - static_cast<size_t>(how.widerBefore),
                     end = first + digits.size() + 1 + static_cast<size_t>(how.widerBehind);
        const std::string range = !how.range.empty() ? how.range
                                                     : "0 " + std::to_string(start) + ' ' + std::to_string(end) + ' ' +
                                                           std::to_string(file.size() - end);
        // Has to come before the covered bytes are written, as the range is itself part of what is
        // signed.
        file.replace(file.find(blanks), range.size(), range);
        Write("covered", file.substr(0, start) + file.substr(end));
        // od needs -v, or it would shorten repeated lines to an asterisk. Zeros behind a shorter
        // message remain as padding, and a command that prints nothing leaves the whole value
        // zero.
        const std::string value = Shell(how.signs + " | od -An -v -tx1 | tr -d ' \\n'");
        return file.replace(first, value.size(), value);
    }

    // Replaces the first occurrence only, which is why some callers nest two calls to exchange
    // both the certificate and the key. If the text does not occur, replace throws
    // std::out_of_range. A replacement of another length would shift all later offsets.
    static std::string Changed(std::string file, const std::string& from, const std::string& to) {
        return file.replace(file.find(from), from.size(), to);
    }
    // With a revision in which an object is another.
    static std::string Revised(const std::string& file, int number, const std::string& object) {
        // Appends an incremental update and leaves the earlier bytes alone. The object starts at
        // the old end of the file, and the new table follows it, at file.size() + body.size().
        // Size 9 admits object numbers up to 8.
        const std::string body = std::to_string(number) + " 0 obj\n" + object + "\nendobj\n";
        char entry[32];
        // A table entry is 20 bytes long by the PDF format, hence the ten digits and the space
        // before the line end.
        std::snprintf(entry, sizeof entry, "%010zu 00000 n \n", file.size());
        // The first "xref" with a line end is the table of the original file, since "startxref"
        // comes behind it. Prev leads there for the objects that this revision does not replace.
        return file + body + "xref\n" + std::to_string(number) + " 1\n" + entry + "trailer<</Size 9/Root 1 0 R/Prev " +
               std::to_string(file.find("xref\n")) + ">>\nstartxref\n" + std::to_string(file.size() + body.size()) +
               "\n%%EOF\n";
    }
    std::string SignedBy(const Request& request) const {
        Make(request);
        return SignAnew("plain.pdf", "signed.pdf", By(request.name));
    }
};

TEST_F(Validation, NoAlteredFileReadsAsValidAndWhole) {
    const std::string good = Craft({}), cms = Crafted().signs, malformed = "does not say which part",
                      gap = "leaves out parts";
    const size_t dictionary = good.find("<</Type/Sig");
    // Cuts the whole signature dictionary out of the good file, with its range and value. Put into
    // a revision as object 6, it still names the gap around the first copy, so its own digits are
    // not what the range leaves out. Appended without a table entry, it is not the object that the
    // table leads to, and the signature stays valid.
    const std::string otherReason =
        Changed(good.substr(dictionary, good.find("endobj", dictionary) - dictionary), "(old)", "(new)");
    // Signs the 20 raw bytes of a SHA-1 digest and embeds them in the message. The pipe that Craft
    // adds binds more tightly than &&, so only the output of the second command becomes the
    // signature.
    const std::string digestOnly =
        "openssl sha1 -binary covered > digest && " + Changed(cms, "covered", "digest -nodetach -md sha1");
    std::string otherValue = good;
    // The message ends where the padding begins, and the signature value is at its end. Starting
    // 400 digits in passes over short runs of zeros near the front, and going back ten digits from
    // the padding lands in that value, away from the signed attributes.
    otherValue[good.find("00000000", good.find("/Contents <") + 400) - 10] ^= 1;
    // Has to exist before the table below is built, because pdfsig signs with this key and the MD5
    // case uses it, too.
    Make({.name = "bob", .issuer = "root", .key = "rsa:2048"});
    Shell(std::string("mkdir nss && certutil -N -d nss --empty-password && pk12util -d nss -i bob.p12 -W '") +
          kPassword + "' && pdfsig -nssdir nss -add-signature -nick bob plain.pdf theirs.pdf");
    // A second authority that issues the certificate of the stranger; the expected verdict there
    // is an unknown signer.
    Make({"other", "", kAuthority});

    // The whole table is built before the first check runs. Files are kept by content, not by
    // path, as several cases write the same "signed.pdf". The words of a verdict vary
    // independently: an expired certificate alters only the second, an appended revision only the
    // third.
    const struct {
        const char* what;
        std::string file, verdicts, details = "";
        // 1 means that pdfsig has to find the signature valid, 0 that it must not, and -1 leaves
        // it out of the comparison.
        int validElsewhere = -1;  // where pdfsig can judge
    } cases[] = {
        {"signed by openssl", good, "Valid Trusted Whole", "revoked has not been checked", 1},
        {"signed by pdfsig", Read("theirs.pdf"), "Valid Trusted Whole", "", 1},
        {"signed here", SignAnew("plain.pdf", "signed.pdf", By("ann")), "Valid Trusted Whole", "", 1},
        {"without signed attributes", Craft({.signs = cms + " -noattr"}), "Valid Trusted Whole"},
        {"CAdES, in capitals", Craft({.subFilter = "ETSI.CAdES.DETACHED", .signs = cms + " -cades"}),
         "Valid Trusted Whole"},
        {"a signed digest", Craft({.subFilter = "adbe.pkcs7.sha1", .signs = digestOnly}), "Valid Trusted Whole", "", 1},
        {"brackets outside the gap", Craft({.widerBefore = -1, .widerBehind = -1}), "Valid Trusted Whole"},
        {"a field below another", Craft({.field = "<</FT/Sig/T(a)/Kids[<</T(b)/V 6 0 R>>5 0 R]>>"}),
         "Valid Trusted Whole"},
        {"white space behind it", good + "\r\n \n", "Valid Trusted Whole"},
        {"the last line of a mail behind it", good + "\r\n--boundary42--\r\n", "Valid Trusted Whole"},
        {"a sector of zeros behind it", good + std::string(4096, '\0'), "Valid Trusted Whole"},
        // The first SHA-256 of the message is in its list of digests.
        {"another digest in the list that nobody signs",
         Changed(good, "0609608648016503040201", "0609608648016503040203"), "Valid Trusted Whole"},

        {"one byte changed", Changed(good, "100 100", "100 900"), "Invalid Trusted Whole",
         "differs from what was signed", 0},
        {"one byte changed, no attributes", Changed(Craft({.signs = cms + " -noattr"}), "100 100", "100 900"),
         "Invalid Trusted Whole"},
        {"one byte changed under a signed digest",
         Changed(Craft({.subFilter = "adbe.pkcs7.sha1", .signs = digestOnly}), "100 100", "100 900"),
         "Invalid Trusted Whole", "differs from what was signed", 0},
        {"the value changed", otherValue, "Invalid Trusted Whole", "not made with the key", 0},
        {"a message that holds other content", Craft({.signs = Changed(cms, "covered", "root.pem -nodetach")}),
         "Invalid Trusted Whole"},
        {"no message", Craft({.signs = "cat root.pem"}), "Invalid Unknown Whole", "cannot be read", 0},
        {"nobody has signed", Craft({.signs = "openssl crl2pkcs7 -nocrl -certfile root.pem -outform DER"}),
         "Invalid Unknown Whole", "certificate is missing"},

        {"a revision appended", Revised(good, 4, PdfStreamText("")), "Valid Trusted Modified", "", 1},
        {"its dictionary replaced", Revised(good, 6, otherReason), "Invalid Trusted Modified", gap},
        {"a second object of its number",
         good + "6 0 obj\n" + Changed(otherReason, "<30", "<31") + "endobj\n" + good.substr(good.rfind("startxref")),
         "Valid Trusted Modified"},
        {"in an attachment", Contract("/X 5 0 R", "", {PdfStreamText(good, "/Type/EmbeddedFile")}), "", "", 0},
        {"outside the form", Craft({.catalog = ""}), ""},

        {"a gap wider before", Craft({.widerBefore = 1}), "Invalid Trusted Whole", gap},
        {"a gap wider behind", Craft({.widerBehind = 1}), "Invalid Trusted Whole", gap},
        {"other bytes among the digits", Changed(good, "0000> >>", "(xx)> >>"), "Invalid Trusted Whole", gap},
        {"a range that overflows", Craft({.range = "0 10 9223372036854775807 9223372036854775807"}),
         "Invalid Unknown Whole", malformed, 0},
        {"a range past the end", Craft({.range = "0 10 20 99999"}), "Invalid Unknown Whole", malformed, 0},
        {"a range from the middle", Craft({.range = "1 10 20 30"}), "Invalid Unknown Whole", malformed, 0},
        {"a negative range", Craft({.range = "0 10 20 -5"}), "Invalid Unknown Whole", malformed, 0},
        {"three ranges", Craft({.range = "0 10 20 30 60 10"}), "Invalid Unknown Whole", malformed, 0},

        {"MD5", Craft({.signs = Changed(Changed(cms, "ann", "bob"), "ann", "bob") + " -md md5"}),
         "Invalid Trusted Whole", "rests on MD5", 0},
        {"SHA-1", Craft({.signs = cms + " -md sha1"}), "Valid Trusted Whole", "no longer considered safe", 1},
        {"the certificate of a web site",
         SignedBy({.name = "host", .issuer = "root", .extensions = "extendedKeyUsage=critical,serverAuth,clientAuth"}),
         "Valid Unknown Whole", "not one for signing documents"},
        {"one for mail", SignedBy({.name = "mail", .issuer = "root", .extensions = "extendedKeyUsage=emailProtection"}),
         "Valid Trusted Whole"},

        {"self-signed", SignedBy({"alone"}), "Valid Unknown Whole", "Nobody whom this computer trusts", 1},
        {"expired", SignedBy({.name = "late", .issuer = "root", .days = -1}), "Valid Invalid Whole",
         "not valid at the time of signing", 1},
        {"an unknown issuer",
         (Make({"stranger", "other"}), Craft({.signs = Changed(Changed(cms, "ann", "stranger"), "ann", "stranger")})),
         "Valid Unknown Whole", "Nobody whom this computer trusts", 1},
        {"another kind of signature", Craft({.subFilter = "adbe.x509.rsa_sha1"}), "Unknown Trusted Whole",
         "does not check signatures of the kind"},
        {"a placeholder", Craft({.signs = "true"}), "Empty", "holds no signature value", 0},
    };
    for (const auto& [what, file, verdicts, details, validElsewhere] : cases) {
        SCOPED_TRACE(what);
        Write("case.pdf", file);
        EXPECT_EQ(Verdicts("case.pdf"), verdicts);
        // The details are fetched only if a case expects some, since at(0) throws for a file in
        // which no signature is found. Otherwise both strings are empty, and the search succeeds
        // at position 0.
        const std::string told = details.empty() ? "" : base::EncodeUtf8(Verify("case.pdf").at(0).details);
        EXPECT_NE(told.find(details), std::string::npos) << told;
        if (validElsewhere < 0) continue;
        EXPECT_EQ(ValidElsewhere("case.pdf"), validElsewhere);
    }
}

TEST_F(Validation, OnlyWhatSigningBringsWithItIsNoChange) {
    // These are beginnings of the catalog and the page, left open so that a case can add its own
    // entries and close them. They repeat what the signed file already says; a deviation here
    // would count as a change and hide the one under test.
    const std::string good = Craft({}), form = "/AcroForm<</Fields[5 0 R", catalog = "<</Type/Catalog/Pages 2 0 R",
                      page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Resources<<>>/Contents 4 0 R";
    const struct {
        const char* what;
        // 1 replaces the catalog and 3 the page.
        int number;
        std::string object, verdicts;
    } cases[] = {
        {"validation data", 1, catalog + form + "]/SigFlags 3>>/DSS<</Certs[]>>>>", "Valid Trusted Whole"},
        {"the same in another order", 1, "<</Pages 2 0 R" + form + "]/SigFlags 1>>/Type/Catalog>>",
         "Valid Trusted Whole"},
        {"an open action", 1, catalog + form + "]/SigFlags 3>>/OpenAction[3 0 R/Fit]>>", "Valid Trusted Modified"},
        {"a field that nobody has signed", 1, catalog + form + "<</FT/Sig/T(x)>>]/SigFlags 3>>>>",
         "Valid Trusted Modified, Empty"},
        {"a comment", 3, page + "/Annots[<</Subtype/Text/Rect[0 0 9 9]>>]>>", "Valid Trusted Commented"},
        {"a larger page", 3, page + "/CropBox[0 0 50 50]>>", "Valid Trusted Modified"}};
    for (const auto& [what, number, object, verdicts] : cases) {
        SCOPED_TRACE(what);
        Write("case.pdf", Revised(good, number, object));
        EXPECT_EQ(Verdicts("case.pdf"), verdicts);
    }
}

// Whoever prepares a document for others to sign can have one object serve two purposes, or leave one out.
TEST_F(Validation, WhatPagesAreMadeOfMayNotChangeWhateverElseItIsSaidToBe) {
    // The replacement paints a square, so a page that uses it looks different. Each case then
    // gives the object a second role in which a change might be harmless, and expects the role on
    // the page to decide.
    const std::string form = "/AcroForm<</Fields[5 0 R]>>", other = PdfStreamText("9 9 9 9 re f");
    const struct {
        const char* what;
        std::string catalog, page, seventh;
        // The object that the revision replaces: 4 is the page content, 7 the extra object, and 8
        // does not exist until the revision supplies it. In the case of the pictures, object 7 is
        // both field and picture list, so a new field value V is also a new picture named V.
        int number;
        std::string object, verdicts = "Valid Trusted Modified";
    } cases[] = {{"a content that is the metadata, too", form + "/Metadata 4 0 R", "", "", 4, other},
                 {"one that is validation data", form + "/DSS<</Certs[4 0 R]>>", "", "", 4, other},
                 {"one that was missing", form, "/Contents 8 0 R", "", 8, other},
                 {"a font with the looks of a comment", form, "/Resources<</Font<</F 7 0 R>>>>",
                  "<</Type/Font/Subtype/Type1/BaseFont/Courier/Rect[0 0 0 0]>>", 7,
                  "<</Type/Font/Subtype/Type1/BaseFont/Symbol/Rect[0 0 0 0]>>"},
                 {"pictures that are a field", "/AcroForm<</Fields[5 0 R 7 0 R]>>", "/Resources<</XObject 7 0 R>>",
                  "<</FT/Tx/T(a)/V 4 0 R>>", 7, "<</FT/Tx/T(a)/V 8 0 R>>"},
                 {"a layer that is a comment", form + "/OCProperties<</OCGs[7 0 R]/D 7 0 R>>", "",
                  "<</Type/OCG/Name(x)/Subtype/Text/Rect[0 0 9 9]>>", 7,
                  "<</Type/OCG/Name(x)/Subtype/Text/Rect[0 0 9 9]/OFF[7 0 R]>>"},
                 {"a comment that was missing", form, "/Annots[8 0 R]", "", 8, "<</Subtype/Stamp/Rect[0 0 99 99]>>",
                  "Valid Trusted Commented"},
                 {"a comment", form, "/Annots[7 0 R]", "<</Subtype/Stamp/Rect[0 0 99 99]>>", 7,
                  "<</Subtype/Stamp/Rect[0 0 9 9]>>", "Valid Trusted Overwritten"}};
    for (const auto& [what, catalog, page, seventh, number, object, verdicts] : cases) {
        SCOPED_TRACE(what);
        std::vector<std::string> objects;
        // Without an extra object the file ends at number 6, which keeps references to 8 dangling
        // until the revision.
        if (!seventh.empty()) objects.push_back(seventh);
        const std::string good = Craft({.catalog = catalog, .page = page, .fromSeventh = objects});
        Write("case.pdf", good);
        // Shows that the double role or dangling reference does no harm by itself, so that the
        // second verdict can be put down to the revision.
        EXPECT_EQ(Verdicts("case.pdf"), "Valid Trusted Whole");
        Write("case.pdf", Revised(good, number, object));
        EXPECT_EQ(Verdicts("case.pdf"), verdicts);
    }
}

TEST_F(Validation, OnlyARealSignatureMayPutItsPictureOnAPage) {
    // Left open at the end: the signed file closes it as an empty field, while the revision adds a
    // picture and a value first.
    const std::string field = "<</FT/Sig/T(x)/Subtype/Widget/Rect[0 0 99 99]";
    const std::string good = Craft(
        {.catalog = "/AcroForm<</Fields[5 0 R 7 0 R]>>", .page = "/Annots[7 0 R]", .fromSeventh = {field + ">>"}});
    // The value is made of threes because zeros alone would read as an empty placeholder. It
    // decodes to 2000 equal bytes, which are no signature message, so the picture is not excused
    // as part of signing and the page counts as modified.
    Write("case.pdf", Revised(good, 7,
                              field +
                                  "/AP<</N 4 0 R>>/V<</Type/Sig/SubFilter/adbe.pkcs7.detached/ByteRange[0 1 2 3]"
                                  "/Contents<" +
                                  std::string(4000, '3') + ">>>>>"));
    EXPECT_EQ(Verdicts("case.pdf"), "Valid Trusted Modified, Invalid Unknown Modified");
}

TEST_F(Validation, ANewLookInPlaceOfAFieldsOldOneIsNoChangeOfThePage) {
    // The first round uses the form only as the look of the field, the second also as the
    // thumbnail of the page. This second use turns the change from overwritten into modified.
    for (const bool showsItToo : {false, true}) {
        const std::string look = "/Subtype/Form/BBox[0 0 9 9]";
        const std::string good =
            Craft({.catalog = "/AcroForm<</Fields[5 0 R 7 0 R]>>",
                   .page = std::string("/Annots[7 0 R]") + (showsItToo ? "/Thumb 8 0 R" : ""),
                   .fromSeventh = {"<</FT/Tx/T(a)/V(1)/Subtype/Widget/Rect[9 9 99 29]/AP<</N 8 0 R>>>>",
                                   PdfStreamText("BT(1)Tj ET", look)}});
        // Only the drawing changes, from 1 to 9; the value of the field remains 1.
        Write("case.pdf", Revised(good, 8, PdfStreamText("BT(9)Tj ET", look)));
        EXPECT_EQ(Verdicts("case.pdf"), showsItToo ? "Valid Trusted Modified" : "Valid Trusted Overwritten");
    }
}

TEST_F(Validation, WhatASignatureForbidsIsAskedAboutBeforeAndToldAfterwards) {
    // Makes the entry by which a signature dictionary states its restrictions; Craft puts it among
    // the signed bytes.
    const auto terms = [](const std::string& method, const std::string& entries) {
        return "/Reference[<</TransformMethod/" + method + "/TransformParams<<" + entries + ">>>>]";
    };
    constexpr auto kFree = UpdateAnswer::Possible, kBarred = UpdateAnswer::Forbidden;
    const struct {
        std::string terms, lock;
        // DocMDP without P counts as level 2: filling in and signing are free, comments are not.
        // For FieldMDP the field is "address.town". Naming "address" includes it as a descendant,
        // but "addr" does not, as names are compared by whole parts. Excluding "address.town"
        // leaves it free, while excluding only "name" bars it. A Lock in the signature field is
        // expected to act like FieldMDP.
        UpdateAnswer town, note, signature;  // what may be filled in, commented on and signed
    } cases[] = {{"", "", kFree, kFree, kFree},
                 {terms("DocMDP", "/P 1"), "", kBarred, kBarred, kBarred},
                 {terms("DocMDP", ""), "", kFree, kBarred, kFree},
                 {terms("DocMDP", "/P 3"), "", kFree, kFree, kFree},
                 {terms("FieldMDP", "/Action/All"), "", kBarred, kFree, kFree},
                 {terms("FieldMDP", "/Action/Include/Fields[(name)(addr)]"), "", kFree, kFree, kFree},
                 {terms("FieldMDP", "/Action/Include/Fields[(address)]"), "", kBarred, kFree, kFree},
                 {terms("FieldMDP", "/Action/Exclude/Fields[(address.town)]"), "", kFree, kFree, kFree},
                 {"", "/Lock<</Action/Exclude/Fields[(name)]>>", kBarred, kFree, kFree}};
    for (const auto& [signedTerms, lock, town, note, signature] : cases) {
        SCOPED_TRACE(signedTerms + lock);
        // Object 7 is the parent "address" and object 8 its child "town", which is also the widget
        // on the page. The full name thus has two parts, as the rules about fields need.
        Write("signed.pdf", Craft({.catalog = "/AcroForm<</Fields[5 0 R 7 0 R]>>",
                                   .field = "<</FT/Sig/T(Crafted)/V 6 0 R" + lock + ">>",
                                   .page = "/Annots[8 0 R]",
                                   .terms = signedTerms,
                                   .fromSeventh = {"<</T(address)/Kids[8 0 R]>>",
                                                   "<</Parent 7 0 R/FT/Tx/T(town)/Subtype/Widget/Rect[9 9 99 29]>>"}}));
        // Asks about adding a signature. The temporary source lives until the end of the
        // statement, which keeps its document open during the call.
        EXPECT_EQ(pdfCanUpdate(Source(Wide("signed.pdf"), false).document, nullptr, true), signature);
        const auto expectAfter = [&](const std::function<void(Handle)>& change, UpdateAnswer answer,
                                     const std::string& verdict) {
            // Every change starts from the signed file anew, so that an earlier one cannot
            // influence the answer.
            const Source next(Wide("signed.pdf"), false);
            change(next.document);
            // A forbidden change is still carried out and saved. The answer before saving and the
            // verdict afterwards have to agree: a barred change reads as modified, a free one by
            // its own name.
            EXPECT_EQ(pdfCanUpdate(next.document), answer);
            SaveUpdate(next.document, "next.pdf");
            EXPECT_EQ(Verdicts("next.pdf"), "Valid Trusted " + (answer == kFree ? verdict : "Modified"));
        };
        const auto fillIn = [](Handle document) {
            EXPECT_TRUE(pdfSetFieldValue(document, pdfFindField(document, u"town"), u"Accra"));
        };
        const auto comment = [](Handle document) {
            EditPage(document, 1);
            EXPECT_GT(pdfTextAnnot(document, 9, 99, 20, 20, u"Bob", u"seen", 0, 0), 0);
            pdfCloseOpenPage(document);
        };
        expectAfter(fillIn, town, "Filled");
        expectAfter(comment, note, "Commented");
    }
}

TEST_F(Validation, WhatItWillSayIsKnownBeforeAFileIsWritten) {
    Make({.name = "bob", .issuer = "root"});
    // The line of text starts at x = 4, and at 12 points in Helvetica it is about 99 wide, so it
    // ends near 103. Its baseline is at 105.
    Write("words.pdf",
          SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>",
                    PdfStreamText("BT/F 12 Tf 4 105 Td(You owe 100 EUR)Tj ET"),
                    "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"}));
    SignOnTop("words.pdf", "once.pdf", By("ann"));
    // The signature field is 110 wide and reaches from 80 to 130 in height. At x = 0 it lies over
    // the whole text, at x = 150 it begins to the right of it.
    for (const double x : {0.0, 150.0}) {
        const Source source(Wide("once.pdf"), true);
        EditPage(source.document, 1);
        TSigning signing = By("bob");
        signing.field = pdfAddSignatureField(source.document, "Bob", 0, x, 80, 110, 50);
        pdfBeginSignatureAppearance(source.document, signing.field);
        pdfSetFillColor(source.document, 0xFFFFFF);
        pdfRectangle(source.document, 0, 0, 110, 50, 0);
        pdfEndTemplate(source.document);
        pdfCloseOpenPage(source.document);
        // Has to be asked after the appearance is complete and before signing, since it is a
        // forecast of what Verify finds in the written file.
        const std::vector<SpoiledSignature> spoiled = pdfFindSpoiledSignatures(source.document, signing);
        Sign(source, "twice.pdf", signing);
        // The first result belongs to the earlier signature, the one that the new field may cover.
        const SignatureCheckResult first = Verify("twice.pdf").at(0);
        ASSERT_EQ(first.pagesSince.size(), x == 0 ? 1U : 0U);  // white on white is not seen
        // Both lists must be equally long before their entries are compared; these assertions also
        // guard the accesses by index below.
        ASSERT_EQ(spoiled.size(), first.pagesSince.size());
        if (spoiled.empty()) continue;
        EXPECT_TRUE(first.pagesSince[0].isCovered);
        EXPECT_EQ(spoiled[0].signer, u"Änn");
        EXPECT_FALSE(spoiled[0].isOutdated);
        ASSERT_EQ(spoiled[0].covered.size(), 1U);
        EXPECT_EQ(spoiled[0].covered[0].page, 1);
        EXPECT_EQ(spoiled[0].covered[0].words, first.pagesSince[0].coveredWords);
        EXPECT_NE(spoiled[0].covered[0].words.find(u"100"), std::u16string::npos);
    }
}

// Some programs forget to tell the form of it, and give it any free number.
TEST_F(Validation, FindsASignatureThatNoFormListsWhereverItStands) {
    const std::string signedField = "<</FT/Sig/T(ann)/V 6 0 R/Subtype/Widget/Rect[0 0 0 0]/P 3 0 R>>";
    std::vector<std::string> objects = {signedField, EmptySignature()};
    // Fills the file up to object 304, so the field at 5 and its signature at 6 are far from the
    // last number.
    objects.resize(300, "<</Unrelated 1>>");
    // Once there is no form at all, once there is one with an empty list. In both the page's
    // annotations still lead to the field.
    for (const std::string form : {"", "/AcroForm<</Fields[]/SigFlags 3>>"}) {
        Write("case.pdf", SignedOnTop(Contract(form, "/Annots[5 0 R]", objects)));
        EXPECT_EQ(Verdicts("case.pdf"), "Valid Trusted Whole");
        const Source source(Wide("case.pdf"), false);
        EXPECT_EQ(pdfImportSignatureCount(source.document), 1);
        EditPage(source.document, 1);
        pdfTextAnnot(source.document, 9, 9, 9, 9, u"Bob", u"seen", 0, 0);
        pdfCloseOpenPage(source.document);
        // The signature covers fixed byte positions, so a save has to append behind the old bytes
        // and not write the file anew.
        EXPECT_TRUE(SaveUpdate(source.document, "noted.pdf").starts_with(Read("case.pdf")));
    }
}

TEST_F(Validation, ASaveKeepsEvenASignatureThatNothingLeadsTo) {
    // With no form and no annotation, neither the catalog nor the page refers to the field.
    const std::string stray = Craft({.catalog = ""});
    Write("case.pdf", stray);
    EXPECT_EQ(Verdicts("case.pdf"), "");
    const Source source(Wide("case.pdf"), false);
    // The check reports nothing for this file, yet the import counts the signature. The save below
    // has to preserve it byte for byte all the same.
    EXPECT_EQ(pdfImportSignatureCount(source.document), 1);
    EditPage(source.document, 1);
    pdfTextAnnot(source.document, 9, 9, 9, 9, u"Bob", u"seen", 0, 0);
    pdfCloseOpenPage(source.document);
    EXPECT_TRUE(SaveUpdate(source.document, "noted.pdf").starts_with(stray));
}

TEST_F(Validation, TheSignerIsTheCertificatesOwnerWhateverTheFileSays) {
    // The field has no name of its own, and the signature dictionary that Craft writes names
    // Mallory as the signer.
    Write("case.pdf", Craft({.field = "<</FT/Sig/V 6 0 R>>"}));
    EXPECT_EQ(Verify("case.pdf").at(0).signer, u"Änn");
    // A field without a name gets a numbered one, so that the result can still be told apart.
    EXPECT_EQ(Verify("case.pdf").at(0).fieldName, u"Signature 1");
}

}  // namespace
}  // namespace tavro
