/*
 * Eight threads draw from a document under read locks while the main thread imports annotations,
 * then moves and deletes pages under edit locks. Each drawing looks up the page's font and goes
 * through the notes, and whatever is wrong is counted in broken, which must end at 0. The main
 * loop ends when half of the pages are gone.
 */
#include <atomic>
#include <thread>

#include "engine/document/annotations.h"
#include "engine/document/pages/page_content.h"
#include "opened_document.h"

namespace tavro {
namespace {

// Says more under the thread sanitizer.
TEST(Threads, DrawWhileAnnotationsAreImportedAndPagesChange) {
    constexpr int kPages = 200;
    // The empty second object is filled in below, once the list of kids is known.
    std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R>>", ""};
    std::string kids;
    for (int i = 0; i < kPages; ++i) {
        // The first page is object 3, its content 4 and its font 5; each page takes three numbers.
        kids += std::to_string(objects.size() + 1) + " 0 R ";
        objects.push_back("<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Resources<</Font<</F " +
                          std::to_string(objects.size() + 3) + " 0 R>>>>/Contents " +
                          std::to_string(objects.size() + 2) + " 0 R/Annots[<</Subtype/Text>>]>>");
        objects.push_back(PdfStreamText("BT /F 1 Tf ET"));
        objects.push_back("<</Type/Font>>");
    }
    objects[1] = "<</Type/Pages/Count " + std::to_string(kPages) + "/Kids[" + kids + "]>>";
    OpenedDocument doc(SmallPdf(objects));

    std::atomic<bool> stop{false};
    std::atomic<int> drawn{0}, broken{0};
    std::vector<std::thread> workers;
    for (int t = 0; t < 8; ++t) {
        workers.emplace_back([&, t] {
            for (int i = t; !stop; ++i) {
                const ReadLock lock(doc.lock);
                EXPECT_EQ(ProcessPendingPages(doc), doc.pendingPageCount);  // not from inside of reading
                PageContent page;
                if (!PageContentOf(doc, i % doc.PageCount(), page)) continue;
                const IPtr<IPdfDict> fonts = page.source.ResolveKeyDict(page.resources, "Font");
                if (page.source.NameKey(page.source.ResolveKeyDict(fonts, "F"), "Type") != "Font") ++broken;
                for (const AnnotRecord& annot : *doc.annots) broken += GetNameStr(annot.dict->Get("Subtype")) != "Text";
                ++drawn;
            }
        });
    }
    for (int round = 0; doc.PageCount() > kPages / 2; ++round) {
        // Import runs before the edit lock is taken, on odd rounds with kDontWait. A page is
        // deleted only in a round that found none waiting, so the loop cannot end before the
        // import has caught up.
        const int32_t waiting = ProcessPendingPages(doc, 3 | (round % 2 ? kDontWait : 0));
        const EditLock lock(doc.lock);
        EnsurePageContent(*doc.PageAt(round % doc.PageCount()));
        MovePage(doc, 1, doc.PageCount());
        if (!waiting) DeletePage(doc, doc.PageCount() / 2);
    }
    while (drawn < 8) std::this_thread::yield();
    stop = true;
    for (std::thread& worker : workers) worker.join();
    EXPECT_EQ(broken, 0);
    // Each page has one note, and a deleted page takes its note along.
    EXPECT_EQ(AnnotCount(doc), doc.PageCount());
}

}  // namespace
}  // namespace tavro
