#pragma once

#include <cstdint>

#include "platform/base/system.h"

namespace tavro {

// The one lock of a document. The rule:
//
// - Whoever reads a document holds it shared, whoever changes anything in it holds it exclusively: pages, records, the
//   object table, and copying out of its import sources.
// - The functions of the flat API take it (api_frame.h), and so does drawing. What they call says nothing about locks.
// - It is re-entrant. A thread that reads can't begin to change: an EditLock then owns nothing, and work that was put
//   off until later stays put off.
// - An opened file (PdfParserContext) is safe by itself. A page whose PageContent names a file can be drawn without the
//   lock once that record is filled; dictionaries of the document's own table are changed in place and need it.
class DocumentLock {
  public:
    // How often it was held exclusively before; for one who holds it so, and keeps what he makes of the document.
    uint64_t Edits() const { return edits_; }

  private:
    friend class ReadLock;
    friend class EditLock;
    base::SharedLock lock_;
    uint64_t edits_ = 0;
};

class ReadLock {
  public:
    explicit ReadLock(DocumentLock& lock);
    ~ReadLock();
    ReadLock(const ReadLock&) = delete;
    ReadLock& operator=(const ReadLock&) = delete;

  private:
    DocumentLock& lock_;
};

enum class WhenBusy { Wait, GiveUp };

class EditLock {
  public:
    explicit EditLock(DocumentLock& lock, WhenBusy whenBusy = WhenBusy::Wait);
    ~EditLock();
    EditLock(const EditLock&) = delete;
    EditLock& operator=(const EditLock&) = delete;
    bool Owns() const { return owns_; }

  private:
    DocumentLock& lock_;
    bool owns_;
};

}  // namespace tavro
