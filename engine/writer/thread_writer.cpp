#include "engine/writer/writer_parts.h"

namespace tavro {

IPtr<IPdfArray> WriteThreads(SaveContext& save) {
    const std::vector<ArticleThread>& threads = save.doc.catalog.threads;
    if (threads.empty()) return {};
    const IPtr<IPdfArray> result = NewPdfArray();
    for (const ArticleThread& thread : threads) {
        const uint32_t number = save.file.Allocate();
        std::vector<uint32_t> beads;
        for (size_t i = 0; i < thread.beads.size(); ++i) beads.push_back(save.file.Allocate());

        const IPtr<IPdfDict> dict = NewPdfDict(), info = NewPdfDict();
        info->Set("Title", NewPdfLitStr(thread.title));
        dict->Set("Type", NewPdfName("Thread"));
        dict->Set("I", info);
        if (!beads.empty()) dict->Set("F", Reference(beads.front()));
        save.file.Write(number, dict);
        for (size_t i = 0; i < beads.size(); ++i) {
            const ArticleBead& record = thread.beads[i];
            const IPtr<IPdfDict> bead = NewPdfDict();
            bead->Set("Type", NewPdfName("Bead"));
            bead->Set("T", Reference(number));
            bead->Set("N", Reference(beads[(i + 1) % beads.size()]));
            bead->Set("V", Reference(beads[(i + beads.size() - 1) % beads.size()]));
            if (const IPtr<IPdfObj> page = save.PageReference(record.pageIndex)) {
                bead->Set("P", page);
                IPtr<IPdfArray>& ofPage = save.pageBeads[record.pageIndex];
                if (!ofPage) ofPage = NewPdfArray();
                ofPage->Append(Reference(beads[i]));
            }
            bead->Set("R", Reals({record.x, record.y, record.x + record.width, record.y + record.height}));
            save.file.Write(beads[i], bead);
        }
        result->Append(Reference(number));
    }
    return result;
}

}  // namespace tavro
