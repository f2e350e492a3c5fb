/*
 * Draws pages of a PDF as PPM pictures, or only measures how long that takes. PpmRenderer passes
 * on the bytes strip by strip, so a whole picture need not be held as bytes. Render writes them to
 * a file or to standard output; TimeRendering throws them away and lets several threads draw from
 * one shared document, each with a renderer of its own.
 */
#include <atomic>
#include <chrono>
#include <cstdio>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "engine/document/api/api_frame.h"
#include "engine/render/document_page.h"
#include "engine/render/raster/pixel_rows.h"
#include "opened_file.h"
#include "platform/base/numbers.h"

namespace {

// The reference lasts only as long as the OpenedFile, whose destructor deletes the document. So a
// PpmRenderer must not outlive its file either.
const tavro::TTavroPdfDoc& DocumentOf(const OpenedFile& file) {
    return *tavro::LookupHandle<tavro::TTavroPdfDoc>(file.document);
}

// Draws pages, from 1, as PPM pictures: write(bytes) gets them piece by piece.
class PpmRenderer {
  public:
    PpmRenderer(const OpenedFile& file, double dpi) : doc_(DocumentOf(file)), dpi_(dpi) {}

    template <class Write>
    bool Draw(int32_t page, Write&& write) {
        // Called back with the page's geometry, which settles the size. The header is written here
        // because it has to come before the first strip.
        const auto place = [&](const tavro::PageGeometry& geometry) {
            tavro::RenderOptions options = tavro::OptionsForDpi(geometry, dpi_);
            constexpr size_t kMaxPixels = 500'000'000;  // a damaged size would fill the disk
            if (options.area.PixelCount() > kMaxPixels) throw ToolError("the picture would be too large");
            write("P6\n" + std::to_string(options.area.Width()) + " " + std::to_string(options.area.Height()) +
                  "\n255\n");
            options.stripDone = [&](const tavro::Bitmap& strip) {
                const size_t size = strip.pixels.size() * 3;
                // The buffer only grows and is used again for later strips and pages. It may be
                // longer than this strip, hence the explicit size below.
                if (bytes_.size() < size) bytes_.resize(size);
                tavro::PackRgb(strip.pixels.data(), reinterpret_cast<uint8_t*>(bytes_.data()),
                               static_cast<int>(strip.pixels.size()));
                write(std::string_view(bytes_.data(), size));
            };
            return options;
        };
        tavro::Bitmap unused;
        // Pages count from 0 here. The pixels have gone out through stripDone, so the bitmap is
        // not looked at.
        return DrawDocumentPage(doc_, page - 1, {}, place, unused);
    }

  private:
    const tavro::TTavroPdfDoc& doc_;
    const double dpi_;
    std::string bytes_;
};

double ReadDpi(const char* text) {
    const auto dpi = base::ParseReal(text);
    if (!dpi || *dpi <= 0 || *dpi > 10'000) throw ToolError("not a resolution");
    return *dpi;
}

int32_t ReadCount(std::string_view text) {
    const auto count = base::ParseInteger(text);
    // INT32_MAX is left out so that a loop can count one past the last page without overflow.
    if (!count || *count < 1 || *count >= INT32_MAX) throw ToolError("numbers count from 1");
    return static_cast<int32_t>(*count);
}

}  // namespace

// The pictures of several pages follow each other in the file, which is standard output for "-".
void Render(Arguments arguments) {
    const std::string_view pages = arguments[1];
    const size_t dash = pages.find('-');
    // Without a dash, `dash` is npos and the whole text is the number.
    const int32_t first = ReadCount(pages.substr(0, dash));
    const int32_t last = dash == pages.npos ? first : ReadCount(pages.substr(dash + 1));
    const double dpi = ReadDpi(arguments[2]);
    const OpenedFile file(arguments[0], arguments.size() > 4 ? arguments[4] : nullptr, first, last);
    const int32_t count = DocumentOf(file).PageCount();
    // Only the wanted pages were imported and they count from 1: 3-5 become 1 to 3. If just two of
    // them exist, 2 <= 5 - 3 ends it here, before an output file is created or emptied.
    if (first > last || count <= last - first) throw ToolError("there is no such page");

    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> out(
        std::string_view(arguments[3]) == "-" ? stdout : std::fopen(arguments[3], "wb"), std::fclose);
    if (!out) throw ToolError("cannot write the picture");
    // Without a buffer, a full disk shows in fwrite. Otherwise it might show only in fclose, whose
    // result the unique_ptr drops.
    std::setbuf(out.get(), nullptr);
    const auto write = [&](std::string_view bytes) {
        if (std::fwrite(bytes.data(), 1, bytes.size(), out.get()) != bytes.size())
            throw ToolError("cannot write the picture");
    };
    PpmRenderer renderer(file, dpi);
    for (int32_t page = 1; page <= count; ++page) {
        if (!renderer.Draw(page, write)) throw ToolError("the page cannot be drawn");
    }
}

void TimeRendering(Arguments arguments) {
    const double dpi = ReadDpi(arguments[1]);
    const int64_t threadCount = std::min(ReadCount(arguments[2]), 64);
    const OpenedFile file(arguments[0], nullptr);
    const int32_t pages = DocumentOf(file).PageCount();
    std::atomic<int32_t> next{1};
    const auto start = std::chrono::steady_clock::now();
    std::vector<std::thread> threads;
    for (int64_t i = 0; i < threadCount; ++i) {
        threads.emplace_back([&] {
            // One for each thread, as the renderer's buffer must not be shared.
            PpmRenderer renderer(file, dpi);
            // The shared counter gives each page to one thread, and a thread stops at the first
            // number past the last page.
            for (int32_t page = next++; page <= pages; page = next++) renderer.Draw(page, [](std::string_view) {});
        });
    }
    for (std::thread& thread : threads) thread.join();
    const std::chrono::duration<double, std::milli> spent = std::chrono::steady_clock::now() - start;
    // Time on the clock divided by pages, not the work of one thread: 10 pages in 500 ms give 50
    // ms, however many threads drew them.
    std::printf("%d pages, %.2f ms each\n", pages, spent.count() / pages);
}
