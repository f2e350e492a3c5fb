/*
 * Writes the article threads and their beads, and gathers the beads of each page for WritePage to
 * list. A thread is numbered completely before it is written, because its beads form a ring and
 * point to each other and to the thread. The result is null when no thread is left.
 */
#include "engine/writer/writer_parts.h"

namespace tavro {
namespace {

// Refers to the catalog's own record, which must stay in place until the thread is written.
struct WrittenBead {
    const ArticleBead& record;
    uint32_t number;
};

struct WrittenThread {
    const ArticleThread& record;
    uint32_t number = 0;  // 0 when all of its pages are gone
    std::vector<WrittenBead> beads{};
};

// Actions that lead to a thread or a bead find it under its new number.
WrittenThread NumberThread(SaveContext& save, const ArticleThread& thread) {
    WrittenThread written{thread};
    for (const ArticleBead& bead : thread.beads) {
        // A bead whose page is not saved gets number 0 and leaves the ring.
        const uint32_t number = save.PageReference(bead.pageIndex) ? save.file.Allocate() : 0;
        if (number) written.beads.push_back({bead, number});
        save.carried.Replace(bead.importedObject, number);
    }
    // A thread that never had beads is kept, while one that has lost all of them gets no number.
    if (!written.beads.empty() || thread.beads.empty()) written.number = save.file.Allocate();
    save.carried.Replace(thread.importedObject, written.number);
    return written;
}

void WriteBeads(SaveContext& save, const WrittenThread& thread) {
    const std::vector<WrittenBead>& beads = thread.beads;
    for (size_t i = 0; i < beads.size(); ++i) {
        const auto& [record, number] = beads[i];
        const IPtr<IPdfDict> bead = NewPdfDict();
        bead->Set("Type", NewPdfName("Bead"));
        bead->Set("T", Reference(thread.number));
        // Both directions wrap around. Among three beads the last leads on to 0 and the first back
        // to 2; a single bead leads to itself. Adding the size first keeps the unsigned index from
        // going below zero.
        bead->Set("N", Reference(beads[(i + 1) % beads.size()].number));
        bead->Set("V", Reference(beads[(i + beads.size() - 1) % beads.size()].number));
        bead->Set("P", save.PageReference(record.pageIndex));
        // The record holds a corner and a size, the entry two corners: x 10 with width 50 ends at
        // 60.
        bead->Set("R", MakeRealArray({record.x, record.y, record.x + record.width, record.y + record.height}));
        save.file.Write(number, bead);
        IPtr<IPdfArray>& ofPage = save.pageBeads[record.pageIndex];
        if (!ofPage) ofPage = NewPdfArray();
        ofPage->Append(Reference(number));
    }
}

void WriteThread(SaveContext& save, const WrittenThread& thread) {
    const IPtr<IPdfDict> dict = NewPdfDict(), info = save.CarryEntries(thread.record.info);
    info->Set("Title", NewPdfLitStr(thread.record.title));
    dict->Set("Type", NewPdfName("Thread"));
    dict->Set("I", info);
    if (!thread.beads.empty()) dict->Set("F", Reference(thread.beads.front().number));
    save.file.Write(thread.number, dict);
    WriteBeads(save, thread);
}

}  // namespace

IPtr<IPdfArray> WriteThreads(SaveContext& save) {
    const IPtr<IPdfArray> result = NewPdfArray();
    for (const ArticleThread& record : save.doc.catalog->threads) {
        const WrittenThread thread = NumberThread(save, record);
        if (!thread.number) continue;
        WriteThread(save, thread);
        result->Append(Reference(thread.number));
    }
    return result->Size() ? result : nullptr;
}

}  // namespace tavro
