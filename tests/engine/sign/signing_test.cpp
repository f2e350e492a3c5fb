/*
 * Signs PDFs through the engine and has most results judged both by the engine's own check and by
 * openssl, pdfsig or qpdf, so that an error shared by its writer and its reader does not go
 * unseen. Signing either appends to the file, whose old bytes then have to stay as they are, or
 * writes it anew; the second argument of Source asks for the one or the other. The openssl
 * commands read files that CutOut has made, so it has to be called before them.
 */
#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <regex>

#include "engine/api/fields.h"
#include "engine/sign/encoding/cms.h"
#include "engine/sign/encoding/der.h"
#include "loopback_server.h"
#include "signing_desk.h"

namespace tavro {
namespace {

using Signing = SigningDesk;

// The value is read as detached, with "covered" as its content. Just the root is given as trusted,
// so an issuer in between has to come out of the value itself.
const char* const kCheckSignature =
    "openssl cms -verify -binary -inform DER -in value -content covered -CAfile root.pem -out /dev/null";

TEST_F(Signing, OthersAcceptItWithAnyKeyAndAnyLengthOfChain) {
    // The long comment makes this certificate larger than 9000 bytes, and signatures of "bob"
    // carry it, so the room kept for a signature has to follow the size of the chain.
    Make({"middle", "root", kAuthority + ("\nnsComment=" + std::string(9000, 'x'))});
    Make({.name = "bob", .issuer = "middle", .key = "rsa:2048"});
    Make({.name = "pss", .issuer = "root", .key = "rsa-pss"});
    for (const std::string id : {"ann", "bob", "pss"}) {
        TSigning signing = By(id);
        // Cyrillic letters need a Unicode string in a PDF, and round brackets delimit its literal
        // strings, so both the encoding and the escaping are tried.
        signing.reason = u"Согласен (да)";
        SignAnew("plain.pdf", "signed.pdf", signing);
        EXPECT_EQ(Verdicts("signed.pdf"), "Valid Trusted Whole");
        EXPECT_EQ(Verify("signed.pdf").at(0).fieldName, u"Signature1");
        EXPECT_EQ(Verify("signed.pdf").at(0).reason, signing.reason);
        // It knows no certificates with keys of the third kind.
        EXPECT_EQ(ValidElsewhere("signed.pdf"), id != "pss");
        Shell("pdfsig -nocert signed.pdf | grep -q 'Total document signed' && qpdf --check signed.pdf");
        CutOut("signed.pdf", Verify("signed.pdf").at(0));
        Shell(kCheckSignature);
    }
}

TEST_F(Signing, AnUpdateLeavesTheBytesOfAnyFileAsTheyAre) {
    // Has a name of the kind that new signature fields get, and must be neither taken over nor
    // counted as a signature.
    const std::string text = "<</FT/Tx/T(Signature8)/Subtype/Widget/Rect[0 0 9 9]>>";
    std::string laterGeneration = Contract();
    // Gives the page generation 7 in the reference, in the object and in the table. The edits keep
    // the length, so no offset moves. In the table, 3 * 20 passes the entries of objects 0 to 2,
    // and 11 passes the ten digits of the offset and a space.
    laterGeneration.replace(laterGeneration.find("3 0 R"), 3, "3 7");
    laterGeneration.replace(laterGeneration.find("3 0 obj"), 3, "3 7");
    laterGeneration.replace(laterGeneration.find("0000000000 65535") + 3 * 20 + 11, 5, "00007");
    // Shapes of file that an update could trip over: the form and the annotation list written in
    // place or behind references, tables replaced by streams, and bytes that merely look like an
    // unfilled signature. Where the last line end is lacking, the update has to start a line of
    // its own.
    const std::pair<const char*, std::string> files[] = {
        {"no line end", Contract().substr(0, Contract().size() - 1)},
        {"direct form", Contract("/AcroForm<</Fields[5 0 R]>>", "/Annots[5 0 R]", {text})},
        {"indirect lists",
         Contract("/AcroForm 6 0 R", "/Annots 7 0 R", {text, "<</Fields 8 0 R>>", "[5 0 R]", "[5 0 R]"})},
        {"a placeholder in a stream",
         Contract("/X 5 0 R", "", {PdfStreamText("/ByteRange [0 9999999999 9999999999 9999999999]/Contents <00>")})},
        {"later generation", laterGeneration},
        {"object streams", Shell("qpdf --object-streams=generate plain.pdf -")},
        {"linearized", Shell("qpdf --linearize plain.pdf -")}};
    for (const auto& [kind, bytes] : files) {
        SCOPED_TRACE(kind);
        Write("base.pdf", bytes);
        const std::string once = SignOnTop("base.pdf", "once.pdf", By("ann"));
        EXPECT_TRUE(once.starts_with(bytes));
        EXPECT_TRUE(SignOnTop("once.pdf", "twice.pdf", By("ann")).starts_with(once));
        EXPECT_EQ(Verdicts("twice.pdf"), "Valid Trusted Whole, Valid Trusted Whole");
        EXPECT_EQ(ValidElsewhere("twice.pdf"), 2);
        // It counts the widgets that pages list, and complains of those that the form lacks.
        const int fields = bytes.find("/FT/Tx") == std::string::npos ? 2 : 3;
        // The check writes to a log so that its words stay out of the number. Two signatures make
        // 2 names, and the text field adds a third.
        EXPECT_EQ(std::stoi(Shell("qpdf --check twice.pdf > log && qpdf --json --json-key=acroform twice.pdf | grep "
                                  "fullname | sort -u | wc -l")),
                  fields);
    }
}

TEST_F(Signing, OfSeveralNewFieldsTheChosenOneSaysWhoSigned) {
    const Source source(Wide("plain.pdf"), true);
    EditPage(source.document, 1);
    pdfAddSignatureField(source.document, "Witness", 0, 10, 200, 200, 50);
    TSigning signing = By("ann");
    signing.field = pdfAddSignatureField(source.document, "Buyer", 0, 10, 120, 200, 50);
    signing.reason = u"(agreed) \\";
    pdfCloseOpenPage(source.document);
    EXPECT_TRUE(Sign(source, "signed.pdf", signing).starts_with(Read("plain.pdf")));
    // "Witness" was added first and stays empty: the signing goes to the field it names and not to
    // the first free one.
    EXPECT_EQ(Verdicts("signed.pdf"), "Empty, Valid Trusted Whole");
    const std::string text = Shell("qpdf --check signed.pdf > log && pdftotext -raw signed.pdf -");
    EXPECT_NE(text.find("Digitally signed by:\nÄnn\nReason: (agreed) \\\n"), std::string::npos) << text;

    const Source signedFile(Wide("signed.pdf"), false);
    TFieldInfo field;
    TSigFieldInfo info;
    pdfGetFieldInfo(signedFile.document, pdfFindField(signedFile.document, u"Buyer"), &field);
    ASSERT_TRUE(pdfGetSigFieldInfo(field.signature, &info));
    EXPECT_EQ(info.Reason, signing.reason);
}

// Forms have fields for signatures as low as the line that one signs on.
TEST_F(Signing, WhatAFieldSaysOfItsSignerIsWholeInIt) {
    Make({.name = "max", .issuer = "root", .commonName = "Maximiliane Gräfin von Hohenstein-Waldenburg"});
    const std::u16string reason = u"I have read the terms of the contract and accept them on behalf of the company";
    // The lines come in as the height allows: at a width of 200, a height of 14 has room for the
    // name, 20 adds the words before it, 30 the date and 50 the reason. In the narrow fields the
    // name still has to be whole.
    const struct {
        int width, height;
        std::string signer, said;  // without the date
    } cases[] = {
        {200, 14, "ann", "Änn"},
        {200, 20, "ann", "Digitally signed by: Änn"},
        {200, 30, "ann", "Digitally signed by: Änn Date:"},
        {200, 50, "ann",
         "Digitally signed by: Änn Reason: I have read the terms of the contract and accept them on behalf of the "
         "company Date:"},
        {40, 8, "ann", "Änn"},
        {60, 14, "max", "Maximiliane Gräfin von Hohenstein-Waldenburg"},
        {200, 20, "max", "Digitally signed by: Maximiliane Gräfin von Hohenstein-Waldenburg"},
    };
    for (const auto& [width, height, signer, said] : cases) {
        SCOPED_TRACE(said + std::to_string(height));
        const std::string box = "[10 100 " + std::to_string(10 + width) + " " + std::to_string(100 + height) + "]";
        Write("form.pdf", Contract("/AcroForm<</Fields[5 0 R]>>", "/Annots[5 0 R]",
                                   {"<</Subtype/Widget/FT/Sig/T(buyer)/F 4/Rect" + box + ">>"}));
        const Source source(Wide("form.pdf"), true);
        TSigning signing = By(signer);
        signing.field = pdfFindField(source.document, u"buyer");
        signing.reason = reason;
        Sign(source, "signed.pdf", signing);
        std::string text = Shell("pdftotext -raw signed.pdf - | tr '\\n\\f' '  '");
        // The time changes from run to run, so it is cut off behind its label.
        text = std::regex_replace(text, std::regex("(Date:) [0-9.]+ [0-9:]+"), "$1");
        EXPECT_EQ(text.substr(0, text.find_last_not_of(' ') + 1), said);
        // These boxes are measured from the top of the page, which is 300 high. A field from 100
        // to 100 + height above the bottom thus lies between 200 - height and 200: with a height
        // of 14, from 186 to 200.
        const std::string words = Shell("pdftotext -bbox signed.pdf - | grep '<word'");
        const std::regex place("xMin=\"([0-9.]+)\" yMin=\"([0-9.]+)\" xMax=\"([0-9.]+)\" yMax=\"([0-9.]+)\"");
        for (std::sregex_iterator word(words.begin(), words.end(), place), end; word != end; ++word) {
            constexpr double kAccents = 1;  // room that a font has above its letters
            EXPECT_GE(std::stod(word->str(1)), 10);
            EXPECT_LE(std::stod(word->str(3)), 10 + width);
            EXPECT_GE(std::stod(word->str(2)) + kAccents, 200 - height);
            EXPECT_LE(std::stod(word->str(4)) - kAccents, 200);
        }
    }
}

TEST_F(Signing, AFieldsAuthorSaysHowItIsSignedAndWhatThatLocks) {
    Make({.name = "bob", .issuer = "root"});
    const auto form = [&](const std::string& terms) {
        Write("form.pdf", Contract("/AcroForm<</Fields[5 0 R 6 0 R 7 0 R]>>", "/Annots[5 0 R 6 0 R 7 0 R]",
                                   {"<</Subtype/Widget/FT/Sig/T(landlord)/Rect[9 9 99 39]" + terms + ">>",
                                    "<</Subtype/Widget/FT/Tx/T(rent)/Rect[9 50 99 80]>>",
                                    "<</Subtype/Widget/FT/Sig/T(tenant)/Rect[109 9 199 39]>>"}));
    };
    // Asks for the terms first, then tries to sign all the same, and expects both to agree: a
    // refusal without a failed save is as wrong as the reverse. Answers whether the terms allow
    // it.
    const auto sign = [&](const std::string& from, const char16_t* field, const std::string& who) {
        const Source source(Wide(from), true);
        TSigning signing = By(who);
        signing.field = pdfFindField(source.document, field);
        const std::u16string refusal = pdfGetSigningTerms(source.document, signing.field).refusal;
        EXPECT_EQ(refusal.empty(), pdfSaveSignedCopy(source.document, Wide("signed.pdf").c_str(), signing) != 0)
            << base::EncodeUtf8(refusal);
        return refusal.empty();
    };
    // Signing as the landlord locks the other two fields, so the tenant is refused afterwards.
    form("/Lock<</Type/SigFieldLock/Action/Include/Fields[(rent)(tenant)]>>");
    ASSERT_TRUE(sign("form.pdf", u"landlord", "ann"));
    const std::string text = Shell("qpdf --check signed.pdf > log && qpdf --qdf signed.pdf -");
    EXPECT_TRUE(text.find("/FieldMDP") != std::string::npos && text.find("/Action /Include") != std::string::npos);
    // The next signing writes to signed.pdf, so it has to read from another name.
    Shell("cp signed.pdf once.pdf");
    EXPECT_FALSE(sign("once.pdf", u"tenant", "bob"));

    form("/SV<</Ff 10/SubFilter[/ETSI.CAdES.detached]/Reasons[(Checked)(Refused)]>>");
    const Source source(Wide("form.pdf"), true);
    EXPECT_EQ(pdfGetSigningTerms(source.document, pdfFindField(source.document, u"landlord")).reasons,
              (std::vector<std::u16string>{u"Checked", u"Refused"}));
    ASSERT_TRUE(sign("form.pdf", u"landlord", "ann"));
    const std::vector<SignatureCheckResult> results = Verify("signed.pdf");
    EXPECT_EQ(results.at(0).subFilter, u"ETSI.CAdES.detached");
    EXPECT_EQ(results.at(0).verdict, Verdict::Valid);
    EXPECT_EQ(ValidElsewhere("signed.pdf"), 1);
    CutOut("signed.pdf", results[0]);
    Shell("openssl cms -verify -cades -binary -inform DER -in value -content covered -CAfile root.pem -purpose any");
    // With a count of 0 grep reports failure, and "|| true" keeps that from counting as an error
    // of the command.
    EXPECT_EQ(Shell("openssl asn1parse -inform DER -in value | grep -c signingTime || true"), "0\n");

    // A format, a digest and an MDP entry: each is enough on its own for a refusal, and the save
    // has to fail as well.
    for (const char* terms : {"/SV<</Ff 2/SubFilter[/adbe.x509.rsa_sha1]>>", "/SV<</Ff 64/DigestMethod[/SHA512]>>",
                              "/SV<</MDP<</P 2>>>>"}) {
        form(terms);
        EXPECT_FALSE(sign("form.pdf", u"landlord", "ann")) << terms;
    }
}

TEST_F(Signing, AFieldThatHasItsBoxApartIsSignedForEveryReader) {
    // The field is object 5 and its box object 6, so the value belongs in the one and the
    // appearance in the other. Of the two entries in /Perms, the usage rights have to go and
    // /DocMDP has to survive.
    Write("form.pdf", Contract("/AcroForm<</Fields[5 0 R]>>/Perms<</UR3 8 0 R/DocMDP 7 0 R>>", "/Annots[6 0 R]",
                               {"<</FT/Sig/T(buyer)/Kids[6 0 R]>>",
                                "<</Type/Annot/Subtype/Widget/Parent 5 0 R/Rect[10 200 290 250]/F 4>>", "<</Kept 1>>",
                                "<</Type/Sig/Name(rights)>>"}));
    const Source source(Wide("form.pdf"), true);
    TSigning signing = By("ann");
    signing.field = pdfFindField(source.document, u"buyer");
    const std::string once = Sign(source, "once.pdf", signing);
    EXPECT_TRUE(once.starts_with(Read("form.pdf")));
    EXPECT_NE(Shell("pdftotext -raw once.pdf -").find("Digitally signed by:"), std::string::npos);
    // Those end with the first change.
    const std::string rights = Shell("qpdf --check once.pdf > log && qpdf --json once.pdf | grep -A3 /Perms");
    EXPECT_TRUE(rights.find("/UR3") == std::string::npos && rights.find("/DocMDP") != std::string::npos) << rights;
    SignOnTop("once.pdf", "twice.pdf", By("ann"));
    EXPECT_EQ(Verdicts("twice.pdf"), "Valid Trusted Whole, Valid Trusted Whole");
    EXPECT_EQ(ValidElsewhere("twice.pdf"), 2);

    // Now the invisible signature comes first. The verdicts follow the order of the fields:
    // "buyer" was signed last and is whole, while the page has changed since the invisible one,
    // hence "Signed".
    SignOnTop("form.pdf", "other.pdf", By("ann"));
    const Source second(Wide("other.pdf"), true);
    signing.field = pdfFindField(second.document, u"buyer");
    Sign(second, "twice.pdf", signing);
    EXPECT_EQ(Verdicts("twice.pdf"), "Valid Trusted Whole, Valid Trusted Signed");

    const Source next(Wide("once.pdf"), false);
    EXPECT_EQ(pdfImportSignatureCount(next.document), 1);
    // With nothing changed there is nothing to append, and the bytes come out as they were read.
    EXPECT_TRUE(SaveUpdate(next.document, "same.pdf") == once);
}

TEST_F(Signing, WhatAnUpdateCannotHoldIsWrittenAnew) {
    const Source turned(Wide("plain.pdf"), true);
    EXPECT_TRUE(pdfCanSignIncrementally(turned.document));
    const TProtection protection{"open", nullptr, 4, 0};
    const TSaveOptions encrypted{.protection = &protection};
    // Encryption would change the bytes that are already there, so it cannot be added behind them.
    EXPECT_FALSE(pdfCanSignIncrementally(turned.document, &encrypted));
    pdfSetPageRotation(GetPageHandle(turned.document, 1), 90);
    Sign(turned, "turned.pdf", By("ann"));
    Shell("pdfinfo turned.pdf | grep -q 'rot: *90'");

    // Every object now lies 21 bytes further on than the table says. An update would build on the
    // wrong offsets, so the file is written anew although an update was asked for.
    Write("damaged.pdf", Contract().insert(9, "% moves every object\n"));
    SignOnTop("damaged.pdf", "mended.pdf", By("ann"));
    Shell("qpdf --check mended.pdf");
    EXPECT_EQ(ValidElsewhere("mended.pdf"), 1);
}

TEST_F(Signing, GoesTogetherWithEveryEncryption) {
    for (const uint32_t strength : {0u, 1u, 3u, 4u}) {
        SCOPED_TRACE(strength);
        TSigning signing = By("ann");
        signing.reason = u"a secret reason";
        const TProtection protection{"open", "owner", strength, 0x4};
        const std::string once =
            Sign(Source(Wide("plain.pdf"), true), "once.pdf", signing, {.protection = &protection});
        // Opened with the password for reading, not the owner's, and still signed under the same
        // encryption. The bytes of the first signature must stay, so nothing before it may be
        // encrypted again.
        const std::string twice =
            Sign(Source(Wide("once.pdf"), true, "open"), "twice.pdf", signing, {.keepProtection = 1});
        EXPECT_TRUE(twice.starts_with(once));
        // Both signatures give the reason. It has to be missing from the raw bytes and, as the
        // last check shows, be there twice once decrypted.
        EXPECT_EQ(twice.find("secret"), std::string::npos);
        EXPECT_EQ(Verdicts("twice.pdf", "owner"), "Valid Trusted Whole, Valid Trusted Whole");
        EXPECT_FALSE(pdfVerifySignatures(Wide("twice.pdf").c_str(), nullptr));
        EXPECT_EQ(ValidElsewhere("twice.pdf", "-upw open"), 2);
        EXPECT_EQ(Shell("qpdf --password=open --json twice.pdf | grep -c 'a secret reason'"), "2\n");
    }
}

TEST_F(Signing, TimeStampsVerifyElsewhereAndNothingInvisibleUsesUpAFieldThatWaits) {
    const TimeStampAuthority authority(*this, "root");
    // Declared after the authority, so it is gone before the authority that its handler uses.
    const LoopbackServer server(authority.Handler());
    const std::string checkToken = "openssl ts -verify -token_in -CAfile root.pem ";
    TSigning signing = By("ann");
    signing.timeStampServer = server.Url();
    SignAnew("plain.pdf", "signed.pdf", signing);
    CutOut("signed.pdf", Verify("signed.pdf").at(0));
    Shell(kCheckSignature);
    // This is the attribute in which a signature carries its time stamp. Behind the identifier
    // comes a set, and its content is the token that openssl reads.
    const std::string value = Read("value"), attribute = EncodeDerOid("1.2.840.113549.1.9.16.2.14");
    Write(
        "token",
        std::string(ReadDerHeader(std::string_view(value).substr(value.find(attribute) + attribute.size()))->content));
    // The stamp is made over the signature value, not over the document.
    Write("stamped", ExtractSignatureValue(value));
    Shell(checkToken + "-in token -data stamped");

    // A server without a certificate makes a time stamp of the document, so here the token is the
    // value itself and its data are the covered bytes.
    SignOnTop("signed.pdf", "stamped.pdf", {.timeStampServer = server.Url()});
    EXPECT_EQ(Verdicts("stamped.pdf"), "Valid Trusted Whole, Unknown Trusted Whole");
    CutOut("stamped.pdf", Verify("stamped.pdf").at(1));
    Shell(checkToken + "-in value -data covered && qpdf --check stamped.pdf");

    Write("form.pdf", Contract("/AcroForm<</Fields[5 0 R]>>", "/Annots[5 0 R]",
                               {"<</FT/Sig/T(Buyer)/Subtype/Widget/Rect[0 0 90 30]>>"}));
    const Source form(Wide("form.pdf"), false);
    SetOutputFile(form.document, Wide("stamped.pdf").c_str());
    ASSERT_TRUE(pdfAddDocTimeStamp(form.document, server.Url().c_str()));
    EXPECT_EQ(Verdicts("stamped.pdf"), "Empty, Unknown Trusted Whole");
    // No field is chosen, so a new one is made and "Buyer" keeps waiting, whether the file is
    // written anew or appended to.
    for (const bool isIncremental : {false, true}) {
        Sign(Source(Wide("form.pdf"), isIncremental), "signed.pdf", By("ann"));
        EXPECT_EQ(Verdicts("signed.pdf"), "Empty, Valid Trusted Whole");
        EXPECT_EQ(Verify("signed.pdf").at(0).fieldName, u"Buyer");
    }
}

TEST_F(Signing, SeveralAreMadeAtOnceEachOverThoseBeforeIt) {
    Make({.name = "bob", .issuer = "root"});
    const auto field = [](const char* name, int x) {
        return std::string("<</Subtype/Widget/FT/Sig/T(") + name + ")/Rect[" + std::to_string(x) + " 9 " +
               std::to_string(x + 90) + " 39]>>";
    };
    Write("form.pdf", Contract("/AcroForm<</Fields[5 0 R 6 0 R]>>", "/Annots[5 0 R 6 0 R]",
                               {field("Buyer", 9), field("Seller", 150)}));
    for (const bool isIncremental : {false, true}) {
        const Source source(Wide("form.pdf"), isIncremental);
        TSigning signing = By("ann");
        signing.field = pdfFindField(source.document, u"Buyer");
        // These are made within the same save, after the one for "Buyer" and in this order.
        signing.later = {By("bob"), By("ann")};
        signing.later[0].field = pdfFindField(source.document, u"Seller");
        signing.later[1].field = kNewInvisibleField;
        const std::string signedFile = Sign(source, "signed.pdf", signing);
        EXPECT_EQ(signedFile.starts_with(Read("form.pdf")), isIncremental);
        // "Buyer" is signed first, and "Seller" then changes the page, hence "Signed". What
        // follows "Seller" is invisible and changes no page, so the second stays whole.
        EXPECT_EQ(Verdicts("signed.pdf"), "Valid Trusted Signed, Valid Trusted Whole, Valid Trusted Whole");
        EXPECT_EQ(ValidElsewhere("signed.pdf"), 3);

        signing.later[1].field = signing.field;  // is taken by then
        EXPECT_FALSE(pdfSaveSignedCopy(source.document, Wide("signed.pdf").c_str(), signing));
        // The refusal concerns the whole list: not even the signatures that could be made replace
        // the old file.
        EXPECT_EQ(Read("signed.pdf"), signedFile);
    }
}

TEST_F(Signing, AFailureIsToldAndLeavesNoTrace) {
    const TimeStampAuthority authority(*this, "root");
    // Lets the authority stamp a query in which one bit differs from the one sent, so its answer
    // is a proper stamp, but not for what was asked. The position is captured by value because the
    // handler outlives this call.
    const auto withQueryByte = [&](size_t fromEnd) {
        return [&, fromEnd](auto, std::string query) {
            query[query.size() - fromEnd] ^= 1;
            return LoopbackServer::Answer(authority.Reply(query));
        };
    };
    // The text is a part of the message expected. The first server sends a proper stamp, so its
    // status alone has to be enough for a failure.
    const std::pair<const char*, LoopbackServer::Handler> servers[] = {
        {"No time stamps are to be had",
         [&](auto, auto query) { return LoopbackServer::Answer(authority.Reply(query), "500 Error"); }},
        {"is no time stamp", [](auto, auto) { return LoopbackServer::Answer("<html>"); }},
        {"refused the request", [&](auto, auto) { return LoopbackServer::Answer(authority.Reply("nonsense")); }},
        {"stamped something else", withQueryByte(4)},   // the nonce
        {"stamped something else", withQueryByte(20)},  // the digest
        {"signature on the time stamp", [&](auto, auto query) {
             std::string reply = authority.Reply(query);
             reply.back() ^= 1;
             return LoopbackServer::Answer(reply);
         }}};

    // One document serves for all the failures and for the save at the end, so whatever one of
    // them left in it would show there.
    const Source source(Wide("plain.pdf"), false);
    std::filesystem::create_directory(Path("out"));
    // The folder "out" has nothing else in it, so counting one entry proves that no temporary file
    // is left beside the target, which must still hold its old text.
    const auto expectFailure = [&](const TSigning& signing, const std::string& reason) {
        Write("out/target.pdf", "old");
        EXPECT_FALSE(pdfSaveSignedCopy(source.document, Wide("out/target.pdf").c_str(), signing));
        EXPECT_NE(std::string(pdfLastMessage(source.document)).find(reason), std::string::npos)
            << pdfLastMessage(source.document);
        EXPECT_EQ(Read("out/target.pdf"), "old");
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(Path("out")), {}), 1);
    };
    for (const auto& [reason, handler] : servers) {
        const LoopbackServer server(handler);
        TSigning signing = By("ann");
        signing.timeStampServer = server.Url();
        // Each server is tried for the stamp on a signature and then for a stamp on the document
        // alone.
        expectFailure(signing, reason);
        expectFailure({.timeStampServer = server.Url()}, reason);
    }
    expectFailure({.certificatePath = Wide("ann.p12"), .certificatePassword = "wrong"}, "with that password");
    expectFailure(By("missing"), "could not be read");
    Export("bare", "ann", "-nokeys -in ann.pem");
    expectFailure(By("bare"), "no private key");

    // The disk is full when the signature is to be added.
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    // Files may now grow to 8192 bytes, and a write beyond that fails. The signal has to be
    // ignored because by default it would end the process. The hard limit stays, so the soft one
    // can be raised again afterwards.
    const rlimit small{8192, usual.rlim_max};
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    expectFailure(By("ann"), "Cannot write");
    // The limit holds for the whole process and would spoil the save below and later tests.
    setrlimit(RLIMIT_FSIZE, &usual);

    ASSERT_TRUE(pdfSaveCopy(source.document, Wide("saved.pdf").c_str()));
    // An empty text means that there is no signature field, so not even an unsigned one was left
    // behind.
    EXPECT_EQ(Verdicts("saved.pdf"), "");
}

TEST_F(Signing, ClosesWithEncryptionOrNotAtAll) {
    const Source source(Wide("plain.pdf"), false);
    SetOutputFile(source.document, Wide("подпись.pdf").c_str());
    const auto close = [&](uint32_t strength) {
        return pdfCloseAndSignFileEx(source.document, "open", nullptr, strength, 0, Path("ann.p12").c_str(), kPassword,
                                     "", "Köln");
    };
    // A refused strength must leave the document open with its output file, or the second try
    // could not work.
    EXPECT_FALSE(close(9));
    ASSERT_TRUE(close(3));
    EXPECT_FALSE(pdfHasDocument(source.document));

    const Source signedFile(Wide("подпись.pdf"), false, "open");
    TSigFieldInfo info;
    ASSERT_TRUE(pdfGetSigFieldInfo(signedFile.document, &info));
    // No name was passed, so it comes from the certificate.
    EXPECT_EQ(info.Name, u"Änn");
    EXPECT_EQ(info.Location, u"Köln");
    EXPECT_EQ(pdfImportSignatureCount(signedFile.document), 1);
    EXPECT_EQ(pdfImportIsEncrypted(signedFile.document), 1);
}

}  // namespace
}  // namespace tavro
