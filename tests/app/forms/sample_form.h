/*
 * Writes small PDF forms as text and gives the tests a fixture to fill them in. Script and Text
 * produce the entries of a field, FormOfRows and OrderForm place them on pages, and SmallPdf makes
 * a file of the objects. References such as "4 0 R" count the objects by their place in the list,
 * from 1, so inserting one means renumbering what follows. FormTest then reads values from the
 * model of the open document, or fills in the order form by clicks and keys.
 */
#pragma once

#include <string>

#include "app/forms/active_form.h"
#include "reader/reader_test.h"
#include "small_pdf.h"

namespace rireriredor::forms {

// The code lands in a PDF string in parentheses, which takes backslashes for itself: what
// JavaScript should see as one backslash has to be two in the PDF and four in a C++ literal.
// Parentheses must be balanced.
inline std::string Script(const char* event, const std::string& code) {
    return std::string("/") + event + "<</S/JavaScript/JS(" + code + ")>>";
}

// On page 1, at x 20 to 180 and from the top down: a name, a price and a count with their scripts, a password, a combo
// box, a list, notes; a check box and two radio buttons in a row. Page 2 is turned and cropped; it has the name again,
// and the total.
inline std::string OrderForm(const std::string& priceScripts = Script("K", "AFNumber_Keystroke(2, 0)") +
                                                               Script("V", "AFRange_Validate(true, 0, true, 5000)")) {
    const auto widget = [](const char* rect, const std::string& entries) {
        return std::string("<</Type/Annot/Subtype/Widget/F 4/MK<</BC[0]>>/Rect[") + rect + "]" + entries + ">>";
    };
    // The buyer's name is a field within a field: object 5 has the child 19, and that has the
    // widgets 6 and 7, one on each page. The total is price times count, and 5 more with the gift:
    // 1000.5 * 2 + 5 = 2006.
    return SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</DA(/Helv 10 Tf 0 g)/CO[18 0 R]"
         "/Fields[5 0 R 8 0 R 9 0 R 10 0 R 11 0 R 12 0 R 13 0 R 14 0 R 15 0 R 18 0 R]>>>>",
         "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 300 300]>>",
         "<</Type/Page/Parent 2 0 R/Annots[6 0 R 8 0 R 9 0 R 10 0 R 11 0 R 12 0 R 13 0 R 14 0 R 16 0 R 17 0 R]>>",
         "<</Type/Page/Parent 2 0 R/Rotate 90/CropBox[50 50 280 280]/Annots[7 0 R 18 0 R]>>",
         "<</T(buyer)/Kids[19 0 R]>>", widget("20 270 180 290", "/Parent 19 0 R"),
         widget("100 200 260 220", "/Parent 19 0 R"),
         widget("20 240 180 260", "/FT/Tx/T(price)/AA<<" + priceScripts + ">>"),
         widget("20 210 180 230", "/FT/Tx/T(count)/V(2)/DV(1)/MaxLen 2"),
         widget("20 180 180 200", "/FT/Tx/T(pin)/Ff 8192"),
         widget("20 150 180 170", "/FT/Ch/T(size)/Ff 131072/Opt[[(s)(Small)][(l)(Large)]]"),
         widget("20 90 180 140", "/FT/Ch/T(extras)/Ff 2097152/Opt[(a)(b)(c)]"),
         widget("20 40 180 80", "/FT/Tx/T(notes)/Ff 4096"), widget("20 10 40 30", "/FT/Btn/T(gift)"),
         "<</FT/Btn/Ff 49152/T(post)/Kids[16 0 R 17 0 R]>>", widget("60 10 80 30", "/Parent 15 0 R"),
         widget("100 10 120 30", "/Parent 15 0 R"),
         widget("100 100 260 120", "/FT/Tx/T(total)/Ff 1/AA<<" +
                                       Script("C",
                                              "AFSimple_Calculate('PRD', 'price, count');"
                                              "if (getField('gift').value != 'Off') event.value += 5") +
                                       Script("F", "AFNumber_Format(2, 0, 0, 0, '$', true)") + ">>"),
         "<</FT/Tx/T(name)/Parent 5 0 R/Kids[6 0 R 7 0 R]>>"});
}

// One field below the other, `entries` giving each its name and its scripts. Clicks on row N go to (100, 280 - 30 N).
inline std::string FormOfRows(const std::vector<std::string>& entries, const std::string& formEntries = "") {
    std::string references, calculated;
    std::vector<std::string> widgets;
    for (const std::string& each : entries) {
        // Row 0 reaches from 270 to 290, so a click at 280 hits its middle. The tenth row ends at
        // 0, the lower edge of the page.
        const int top = 290 - 30 * static_cast<int>(widgets.size());
        // Catalog, page tree and page are the objects 1 to 3, so the first widget is number 4.
        const std::string reference = std::to_string(widgets.size() + 4) + " 0 R ";
        references += reference;
        // Fields with a calculation enter the calculation order as they stand on the page, from
        // the top down.
        if (each.find("/C<<") != each.npos) calculated += reference;
        // An entry may bring its own flags, such as "/F 6". The blank in the search matters: a
        // format script is written "/F<<" and must not count as flags.
        widgets.push_back("<</Subtype/Widget/MK<</BC[0]>>/Rect[20 " + std::to_string(top - 20) + " 180 " +
                          std::to_string(top) + "]" + (each.find("/F ") == each.npos ? "/F 4" : "") + each + ">>");
    }
    std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R/AcroForm<</DA(/Helv 10 Tf 0 g)/Fields[" + references +
                                         "]/CO[" + calculated + "]" + formEntries + ">>>>",
                                     "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 300 300]>>",
                                     "<</Type/Page/Parent 2 0 R/Annots[" + references + "]>>"};
    objects.insert(objects.end(), widgets.begin(), widgets.end());
    return SmallPdf(objects);
}

inline std::string Text(const std::string& name, const std::string& scripts = "", const std::string& more = "") {
    return "/FT/Tx/T(" + name + ")" + more + "/AA<<" + scripts + ">>";
}

class FormTest : public ReaderTest {
  protected:
    static std::string Value(const char16_t* name) {
        const FormModel& model = *EnsureFormModel();
        // An unknown name throws, and of several fields with one name the last counts.
        return base::EncodeUtf8(FieldValueText(model, model.fields[model.byName.at(name).back()]));
    }
    // Needs page 1 of OrderForm, as the clicks aim at its boxes. The radio button on the right is
    // clicked before the left one, so the choice has to move.
    static void FillAll() {
        Run({"page 1 click 100 280",
             "type Zo\u00EB \u0416\u0443\u043A",
             "key Enter",
             "page 1 click 100 250",
             "type 1,000.5",
             "key Tab",
             "page 1 click 100 190",
             "type secret",
             "page 1 click 100 160",
             "type L",
             "key Enter",
             "page 1 click 100 60",
             "type one (1)",
             "key Enter",
             "type \"two\"",
             "key Ctrl+Enter",
             "page 1 click 100 130",
             "key Shift+Down",
             "key Enter",
             "page 1 click 30 20",
             "page 1 click 110 20",
             "page 1 click 70 20"});
    }
};

}  // namespace rireriredor::forms
