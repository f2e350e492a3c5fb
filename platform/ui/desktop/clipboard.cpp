/*
 * Puts the Windows clipboard calls on top of Qt's clipboard, with heap blocks in the role of
 * HGLOBAL memory. To write, a caller opens the clipboard, empties it and sets its formats one by
 * one; Qt sees the collected data only at CloseClipboard. To read, it must be open as well, and
 * the blocks handed out last until it is closed. The open flag and the lists are shared by all
 * callers without a lock, so these calls belong on one thread.
 */
#include "platform/ui/clipboard.h"

#include <QApplication>
#include <QBuffer>
#include <QClipboard>
#include <QImage>
#include <QMimeData>
#include <cstring>
#include <memory>

#include "platform/ui/desktop/clipboard_owner.h"
#include "platform/ui/desktop/drop_files.h"
#include "platform/ui/drawing/drawing_objects.h"

namespace {

// The block behind an HGLOBAL. The handle is the address of this struct, not of the bytes, which
// only GlobalLock gives.
struct Memory {
    size_t size;
    std::unique_ptr<uint8_t[]> bytes;
};
Memory* MemoryOf(HGLOBAL handle) {
    return static_cast<Memory*>(handle);
}

QClipboard* Board() {
    return qApp ? QApplication::clipboard() : nullptr;
}

bool isOpen = false;
std::unique_ptr<QMimeData> collected;            // handed over when the clipboard is closed
std::vector<std::unique_ptr<Memory>> handedOut;  // until then
DropHandle copiedFiles;

constexpr size_t kFileHeader = 14;  // what a picture file has before the rest

QImage ImageOf(const Memory& memory) {
    QByteArray file(kFileHeader, 0);
    if (memory.size < sizeof(BITMAPINFOHEADER)) return {};
    BITMAPINFOHEADER header;
    std::memcpy(&header, memory.bytes.get(), sizeof header);
    // Up to 8 bits a pixel a palette comes first, 4 bytes a colour, and a biClrUsed of 0 means a
    // full one. With a 40-byte header and 8 bits the pixels then start at 14 + 40 + 256 * 4 =
    // 1078; with 24 bits, at 54.
    const size_t colours =
        header.biBitCount <= 8 ? (header.biClrUsed ? header.biClrUsed : size_t{1} << header.biBitCount) : 0;
    const auto size = static_cast<uint32_t>(kFileHeader + memory.size);
    const auto start = static_cast<uint32_t>(kFileHeader + header.biSize + colours * 4);
    std::memcpy(file.data(), "BM", 2);
    std::memcpy(file.data() + 2, &size, 4);
    std::memcpy(file.data() + 10, &start, 4);
    file.append(reinterpret_cast<const char*>(memory.bytes.get()), static_cast<qsizetype>(memory.size));
    return QImage::fromData(file, "BMP");
}

HGLOBAL HandOut(const void* data, size_t size, size_t zeros) {
    HGLOBAL handle = GlobalAlloc(GMEM_ZEROINIT, size + zeros);
    if (!handle) return nullptr;
    std::memcpy(GlobalLock(handle), data, size);
    // The list owns the block from here on, so whoever receives the handle must not free it.
    handedOut.emplace_back(MemoryOf(handle));
    return handle;
}

HGLOBAL PictureData(const QImage& picture) {
    const QImage image = picture.convertToFormat(QImage::Format_RGB32).mirrored();  // the bottom row comes first
    if (image.isNull()) return nullptr;
    BITMAPINFOHEADER header;
    header.biWidth = image.width();
    header.biHeight = image.height();
    header.biSizeImage = static_cast<DWORD>(image.sizeInBytes());
    QByteArray data(reinterpret_cast<const char*>(&header), sizeof header);
    data.append(reinterpret_cast<const char*>(image.constBits()), image.sizeInBytes());
    return HandOut(data.constData(), static_cast<size_t>(data.size()), 0);
}

// A picture that the clipboard offers as a PNG file is taken as it is, without decoding.
HGLOBAL PngData(const QMimeData& offered) {
    QByteArray file = offered.data("image/png");
    if (QBuffer buffer(&file); file.isEmpty() && !Board()->image().save(&buffer, "PNG")) return nullptr;
    return HandOut(file.constData(), static_cast<size_t>(file.size()), 0);
}

}  // namespace

HGLOBAL GlobalAlloc(UINT flags, size_t size) {
    auto memory = std::make_unique<Memory>();
    memory->size = size;
    memory->bytes.reset(new (std::nothrow) uint8_t[size ? size : 1]);
    if (!memory->bytes) return nullptr;
    if (flags & GMEM_ZEROINIT) std::memset(memory->bytes.get(), 0, size);
    return memory.release();
}

void* GlobalLock(HGLOBAL memory) {
    return memory ? MemoryOf(memory)->bytes.get() : nullptr;
}
BOOL GlobalUnlock(HGLOBAL) {
    return TRUE;
}
size_t GlobalSize(HGLOBAL memory) {
    return memory ? MemoryOf(memory)->size : 0;
}

HGLOBAL GlobalFree(HGLOBAL memory) {
    delete MemoryOf(memory);
    return nullptr;
}

BOOL OpenClipboard(HWND) {
    if (isOpen || !Board()) return FALSE;
    isOpen = true;
    return TRUE;
}

BOOL EmptyClipboard() {
    if (!isOpen) return FALSE;
    collected = std::make_unique<QMimeData>();
    return TRUE;
}

HGLOBAL SetClipboardData(UINT format, HGLOBAL data) {
    if (!isOpen || !data || (format != CF_UNICODETEXT && format != CF_DIB && format != CF_HTML)) return nullptr;
    if (!collected) collected = std::make_unique<QMimeData>();
    // From here the block is owned, and it is freed on return. The handle given back only tells
    // that it worked and must not be used again; after the refusal above, the block still belongs
    // to the caller.
    const std::unique_ptr<Memory> memory(MemoryOf(data));
    if (format == CF_DIB) {
        collected->setImageData(ImageOf(*memory));
        return data;
    }
    if (format == CF_HTML) {
        const auto* html = reinterpret_cast<const char*>(memory->bytes.get());
        collected->setHtml(QString::fromUtf8(html, static_cast<qsizetype>(memory->size)));
        return data;
    }
    const auto* text = reinterpret_cast<const char16_t*>(memory->bytes.get());
    const size_t room = memory->size / sizeof(char16_t);
    const auto length = static_cast<qsizetype>(std::find(text, text + room, u'\0') - text);
    collected->setText(QString(reinterpret_cast<const QChar*>(text), length).remove('\r'));
    return data;
}

BOOL IsClipboardFormatAvailable(UINT format) {
    // A clipboard whose owner hangs counts as empty. GetClipboardData asks here first, so it does
    // not wait either.
    const QMimeData* data = Board() && desktop::IsClipboardAnswering() ? Board()->mimeData() : nullptr;
    if (!data) return FALSE;
    if (format == CF_HDROP) return !desktop::LocalFiles(*data).isEmpty();
    if (format == CF_PNG) return data->hasImage() || data->hasFormat("image/png");
    return (format == CF_UNICODETEXT && data->hasText()) || (format == CF_DIB && data->hasImage());
}

HGLOBAL GetClipboardData(UINT format) {
    if (!isOpen || !IsClipboardFormatAvailable(format)) return nullptr;
    if (format == CF_DIB) return PictureData(Board()->image());
    if (format == CF_PNG) return PngData(*Board()->mimeData());
    // This handle is the address of copiedFiles and not a Memory, so it must not go to GlobalLock,
    // GlobalSize or GlobalFree. The next request for files overwrites the list.
    if (format == CF_HDROP) return &(copiedFiles = {desktop::LocalFiles(*Board()->mimeData())});
    // Each '\r' goes first, or "\r\n" would turn into "\r\r\n". "a\nb" becomes 4 units, 8 bytes,
    // and HandOut adds 2 zero bytes to end it.
    const QString text = Board()->text().remove('\r').replace('\n', "\r\n");
    return HandOut(text.constData(), static_cast<size_t>(text.size()) * sizeof(QChar), sizeof(QChar));
}

DWORD GetClipboardSequenceNumber() {
    static DWORD changes = 0;
    // Connected once, by the first call, which therefore has to come after the QApplication is
    // made. Changes before that call are not counted.
    static const bool isWatched =
        Board() && QObject::connect(Board(), &QClipboard::dataChanged, Board(), [] { ++changes; });
    return isWatched ? changes : 0;
}

BOOL CloseClipboard() {
    if (!isOpen) return FALSE;
    isOpen = false;
    // Qt takes ownership here. When nothing was emptied or set, the clipboard keeps what it had.
    if (collected) Board()->setMimeData(collected.release());
    handedOut.clear();
    return TRUE;
}
