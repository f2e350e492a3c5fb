/*
 * Merges the form fonts and form-wide defaults of opened files into the document's one form.
 * ImportFormFonts fills the document's font dictionary and notes in source.form.renamedFonts which
 * names had to change; CopyDefaultAppearanceFont relies on that table and so calls it first. The
 * document keeps the defaults of its primary file, which is why InheritFormDefaults writes those
 * of another file into the copied field itself.
 */
#include "engine/import/form_resources.h"

#include "engine/annots/fields/widget_appearance.h"
#include "engine/cos/doc_importer.h"
#include "engine/cos/lexer.h"
#include "engine/document/objects.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

std::string BaseFontOf(const ObjectSource& source, const IPtr<IPdfObj>& font) {
    return source.NameKey(source.ResolveDict(font), "BaseFont");
}

}  // namespace

void ImportFormFonts(TTavroPdfDoc& doc, OpenedSource& source) {
    if (source.form.fontsImported) return;
    // Set before the call below, which for the primary file leads back here and has to return at
    // once.
    source.form.fontsImported = true;
    // The document's own fonts keep their names.
    if (doc.import->primary) ImportFormFonts(doc, static_cast<OpenedSource&>(*doc.import->primary));

    // A new dictionary: whoever is drawing has the old one.
    const IPtr<IPdfDict> fonts = CopyOfDict(doc.forms->defaults.fonts);
    const ObjectSource file = source.Objects(), table(&doc.objects);
    const FormDefaults defaults = ReadFormDefaults(file, AcroForm(source));
    for (uint32_t i = 0; defaults.fonts && i < defaults.fonts->Count(); ++i) {
        const std::string given = defaults.fonts->KeyAt(i);
        const IPtr<IPdfObj> font = defaults.fonts->ValueAt(i);
        std::string name = given;
        // Fonts share an entry when name and /BaseFont both agree. If "F1" is Helvetica in the
        // document and Courier here, "F1_1" is tried, then "F1_2", until a name is free or already
        // stands for Courier.
        for (int n = 1; fonts->Has(name) && BaseFontOf(table, fonts->Get(name)) != BaseFontOf(file, font); ++n) {
            name = given + "_" + std::to_string(n);
        }
        if (name != given) source.form.renamedFonts[given] = name;
        doc.forms->usersOfFonts[name].push_back(source.id);
        if (!fonts->Has(name)) fonts->Set(name, source.importer->DeepCopyObject(font));
    }
    // defaults.fonts is still the file's own dictionary, so the merged one has to be put back
    // after this.
    if (doc.import->primary.get() == &source) doc.forms->defaults = defaults;
    doc.forms->defaults.fonts = fonts;
}

IPtr<IPdfDict> AcroForm(OpenedSource& source) {
    return source.Objects().ResolveKeyDict(source.parser->GetCatalog(), "AcroForm");
}

void CopyDefaultAppearanceFont(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& copy) {
    if (!copy->Has("DA")) return;
    ImportFormFonts(doc, source);
    std::string text = GetStringBytes(ObjectSource(&doc.objects).ResolveKey(copy, "DA"));
    // In "/Helv 12 Tf 0 g" start is 1 and end becomes 5, so only "Helv" is replaced.
    const size_t start = text.find('/') + 1;  // the font is the only name in it
    size_t end = start;
    while (end < text.size() && !IsPdfSpace(static_cast<uint8_t>(text[end]))) ++end;
    const auto renamed = source.form.renamedFonts.find(text.substr(start, end - start));
    if (renamed == source.form.renamedFonts.end()) return;
    copy->Set("DA", NewPdfLitStr(text.replace(start, end - start, renamed->second)));
}

void InheritFormDefaults(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& copy) {
    if (doc.import->primary.get() == &source) return;
    const ObjectSource file = source.Objects();
    const IPtr<IPdfDict> form = AcroForm(source);
    if (const int64_t alignment = file.IntKey(form, "Q", 0); alignment && !copy->Has("Q")) {
        copy->Set("Q", NewPdfInt(alignment));
    }
    const std::string appearance = GetStringBytes(file.ResolveKey(form, "DA"));
    if (appearance.empty() || copy->Has("DA")) return;
    // Set first, because the call below reads /DA from the copy and renames its font.
    copy->Set("DA", NewPdfLitStr(appearance));
    CopyDefaultAppearanceFont(doc, source, copy);
}

// Without an /AcroForm in the file the document's form stays as it is. /Font is left out of the
// copied /DR because ImportFormFonts keeps the fonts in defaults.fonts.
void ImportFormSettings(TTavroPdfDoc& doc, OpenedSource& source) {
    const IPtr<IPdfDict> form = AcroForm(source);
    if (!form) return;
    ImportFormFonts(doc, source);
    // Earlier versions of this program kept the names of deleted fields there.
    const OtherEntries settings =
                           CopyOtherEntries(*source.importer, form, {"Fields", "CO", "DR", "TavroDeletedFields"}),
                       resources =
                           CopyOtherEntries(*source.importer, source.Objects().ResolveKeyDict(form, "DR"), {"Font"});
    doc.forms->acroForm = settings ? settings : NewPdfDict();
    if (resources) doc.forms->acroForm->Set("DR", resources);
}

}  // namespace tavro
