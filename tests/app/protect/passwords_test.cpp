#include "protect_test.h"

namespace rireriredor {
namespace {

using Passwords = ProtectTest;

Steps Choose(const std::string& open, const std::string& permissions) {
    return {"command f-protect-password", "set #201 = on", "set #202 = " + open,
            "set #203 = " + open,         "set #204 = on", "set #205 = " + permissions,
            "set #206 = " + permissions};
}

TEST_F(Passwords, WhatIsChosenIsWhatOthersRead) {
    Open(RichPdf());
    const struct {
        Steps choices;
        const char* expected;
    } cases[] = {
        {{"set #207 = None", "set #208 = None", "set #209 = off", "set #210 = off"}, "R = 6\nP = -3904"},
        {{"set #211 = AES 128-bit", "set #207 = Low resolution (150 dpi)", "set #212 = off"}, "R = 4\nP = -2052"},
        {{"set #211 = RC4 128-bit", "set #208 = Filling in form fields and signing"}, "R = 3\nP = -1068"},
        {{"set #211 = RC4 128-bit", "set #208 = Inserting, deleting and rotating pages"}, "R = 3\nP = -300"},
        {{"set #211 = RC4 40-bit", "set #208 = Commenting, filling in form fields and signing"}, "R = 2\nP = -1036"}};
    for (const auto& [choices, expected] : cases) {
        Run(Choose("öffne", "€uro") + choices +
            Steps{"press Save Encrypted Copy As...", "file " + Path("copy.pdf"), "expect open password required",
                  "press OK"});
        EXPECT_TRUE(Says(Encryption("copy.pdf", "öffne"), expected));
        EXPECT_TRUE(Says(Encryption("copy.pdf", "€uro"), "is owner password"));
        ExpectRich("copy.pdf", "öffne");
    }
    EXPECT_FALSE(IsDocumentDirty());

    // RC4 with 40 bits has four rights, so what is finer is not offered, and not promised either.
    Run(Choose("öffne", "€uro") +
        Steps{
            "set #207 = Low resolution (150 dpi)", "set #208 = Filling in form fields and signing", "set #209 = off",
            "set #211 = RC4 40-bit", "press Save Encrypted Copy As...", "file " + Path("copy.pdf"),
            "expect Printing: not allowed; Changing: not allowed; Commenting: not allowed; Form filling: not allowed; "
            "Copying: not allowed; Accessibility: not allowed; Page assembly: not allowed",
            "press OK"});
    const std::string rights = Encryption("copy.pdf", "öffne");
    EXPECT_TRUE(Says(rights, "R = 2"));
    EXPECT_FALSE(Says(rights, ": allowed"));
    EXPECT_NE(FailureOf(Choose("a", "b") + Steps{"set #211 = RC4 40-bit", "set #207 = Low resolution (150 dpi)"}), "");
}

TEST_F(Passwords, TheDialogStaysOpenOnWhatCannotBeMeant) {
    const std::string own = Open(ThreePages());
    const std::string longer = "the same thirty-two letters and ";
    const auto refused = [](const std::string& text) {
        return Steps{"press Apply on Save", "expect " + text, "press OK"};
    };
    Run(Steps{"command f-protect-password"} + refused("Choose at least one") + Steps{"set #201 = on"} +
        refused("Enter the password required") + Steps{"set #202 = a"} + refused("open passwords do not match") +
        Steps{"set #203 = a", "set #204 = on"} + refused("Enter the permissions password") + Steps{"set #205 = a"} +
        refused("permissions passwords do not match") + Steps{"set #206 = a"} + refused("must differ") +
        Steps{"set #211 = AES 128-bit", "set #202 = " + longer + "to open", "set #203 = " + longer + "to open",
              "set #205 = " + longer + "for owners", "set #206 = " + longer + "for owners"} +
        refused("must differ at their beginning") +
        Steps{"set #204 = off", "press Save Encrypted Copy As...", "file " + own, "expect Choose a different file",
              "press OK"});
    EXPECT_EQ(Read("document.pdf"), ThreePages());
}

TEST_F(Passwords, PendingSecurityBelongsToItsTabAndOutlivesSaves) {
    const std::string first = Open(ThreePages());
    Run(Choose("open", "owner") + Steps{"press Apply on Save", "press OK"});
    Open(ThreePages(), "other.pdf");
    Run({TurnFirstPage, "command f-file-save"});
    EXPECT_TRUE(Says(Encryption("other.pdf", ""), "not encrypted"));

    OpenDocument(base::DecodeUtf8(first));
    Write("document.pdf", ThreePages() + "\n");
    Run({"command f-file-save", "expect changed by another program", "press Replace", TurnFirstPage, "command save-as",
         "file " + Path("later.pdf")});
    EXPECT_TRUE(Says(Encryption("document.pdf", "open"), "is user password"));
    EXPECT_TRUE(Says(Encryption("later.pdf", "owner"), "is owner password"));
}

TEST_F(Passwords, WhatIsExtractedBeforeTheSaveIsProtectedLikeTheSavedFile) {
    Open(ThreePages());
    Run(Choose("open", "owner") + Steps{"press Apply on Save", "press OK", "command f-pages-extract",
                                        "set Save as = " + Path("page.pdf"),
                                        "expect gets the security that you have set", "press Extract", "key Ctrl+Tab"});
    EXPECT_TRUE(Says(Encryption("page.pdf", "open"), "is user password"));
    EXPECT_TRUE(Says(Encryption("page.pdf", "owner"), "is owner password"));

    // Other commands go on reading the tab.
    Open(ThreePages(), "other.pdf");
    Run({"command f-pages-insert-into-file", "set Insert into = " + Path("document.pdf"),
         "set Save result as = " + Path("both.pdf"), "set Open the result in a new tab = off", "press Insert",
         "expect Written", "press OK"});
    EXPECT_TRUE(Says(Encryption("both.pdf", "open"), "is user password"));
}

TEST_F(Passwords, AFileKeepsBothOfItsOwn) {
    OpenLocked(ThreePages());
    const std::string before = Read("document.pdf"), protection = Encryption("document.pdf", "owner");
    Run({TurnFirstPage, "command f-file-save", "expect This document is password protected.", "press Cancel"});
    EXPECT_EQ(Read("document.pdf"), before);
    Run({"command f-file-save", "press OK"});
    EXPECT_NE(Read("document.pdf"), before);
    EXPECT_EQ(Encryption("document.pdf", "owner"), protection);
}

// Whichever password opened the file, the other one is not known. It stays unless somebody changes it.
TEST_F(Passwords, WhatIsNotTouchedInTheDialogStays) {
    const auto locked = [&](const std::string& bits, const std::string& rights) {
        Write("unlocked.pdf", ThreePages());
        return Judge({"sh", "-c",
                      "qpdf --allow-weak-crypto --encrypt open owner " + bits + " " + rights + " -- '" +
                          Path("unlocked.pdf") + "' -"});
    };
    const Steps apply = {"press Apply on Save", "press OK", "command f-file-save"};
    const struct {
        const char *bits, *rights, *given;
        Steps change;
        const char* expected;  // of the new file
    } cases[] = {
        {"256", "--modify=none", "owner", {"set Printing allowed: = None"}, "print high resolution: not allowed"},
        {"256", "", "owner", {"set #209 = off"}, "extract for any purpose: not allowed"},
        {"256", "", "open", {"set #212 = off"}, "R = 6"},
        {"128 --use-aes=y", "", "owner", {"set Encryption: = RC4 128-bit"}, "R = 3"},
        {"128 --use-aes=y", "", "open", {"set Encryption: = RC4 128-bit"}, "R = 3"},
        {"256", "", "owner", {"set #204 = off"}, "P = -4\n"},
    };
    for (const auto& [bits, rights, given, change, expected] : cases) {
        SCOPED_TRACE(std::string(bits) + ' ' + rights + ", opened by " + given);
        reader.emplace();
        Open(locked(bits, rights), "document.pdf", {"set #101 = " + std::string(given), "press OK"});
        Run(Steps{"command f-protect-password", "expect not known here"} + change + apply);
        EXPECT_TRUE(Says(Encryption("document.pdf", "open"), "is user password"));
        EXPECT_TRUE(Says(Encryption("document.pdf", "owner"), "is owner password"));
        EXPECT_TRUE(Says(Encryption("document.pdf", "open"), expected));
        EXPECT_FALSE(IsDocumentDirty());
    }

    // Another kind of encryption needs the passwords themselves.
    reader.emplace();
    Open(locked("256", ""), "document.pdf", {"set #101 = owner", "press OK"});
    Run(Steps{"command f-protect-password", "set Encryption: = AES 128-bit", "press Apply on Save",
              "expect cannot be kept with this kind of encryption", "press OK", "set #202 = open", "set #203 = open"} +
        apply);
    EXPECT_TRUE(Says(Encryption("document.pdf", "open"), "R = 4"));
    EXPECT_TRUE(Says(Encryption("document.pdf", "owner"), "is owner password"));
}

TEST_F(Passwords, OnlyThePermissionsPasswordLiftsRestrictions) {
    OpenLocked(RichPdf());
    const auto remove = [&](const std::string& password) {
        return Steps{"command f-protect-password", "expect Open Password: Yes", "press Remove Security...",
                     "set #101 = " + password, "press OK"};
    };
    Run(remove("open") + Steps{"expect That is not the permissions", "press OK"});
    Run(remove("wrong") + Steps{"expect That is not the permissions", "press OK"});
    EXPECT_EQ(Read("open.pdf"), "");
    Run(remove("owner") + Steps{"file " + Path("open.pdf"), "expect Unprotected copy written", "press OK"});
    EXPECT_TRUE(Says(Encryption("open.pdf", ""), "not encrypted"));
    ExpectRich("open.pdf", "");

    const Steps lift = {"command f-protect-password", "set #204 = off", "press Apply on Save"};
    Run(lift + Steps{"set #101 = open", "press OK", "expect was not changed", "press OK"});
    EXPECT_FALSE(IsDocumentDirty());
    Run(lift + Steps{"set #101 = owner", "press OK", "press OK", "command f-file-save"});
    EXPECT_TRUE(Says(Encryption("document.pdf", "open"), "P = -4\n"));
}

}  // namespace
}  // namespace rireriredor
