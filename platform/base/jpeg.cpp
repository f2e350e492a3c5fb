/*
 * Decodes and encodes JPEG pictures with libjpeg, whose fatal errors become a false return by way
 * of Guarded(). JpegReader::Open tries the data as it is, then a repaired copy, then the part of
 * that copy before the failure. A Decompressor reads the header when it is built, Start() sets
 * scale and colours, and ReadRow() follows. The Compressor works the other way: EncodeJpeg pulls
 * rows from one callback, and the packed bytes leave through the other in pieces of 64 KiB.
 */
#include "platform/base/jpeg.h"

#include <algorithm>
#include <array>
#include <csetjmp>
#include <cstdio>
// jpeglib.h needs FILE and size_t declared before it.
#include <jpeglib.h>
// jerror.h needs jpeglib.h.
#include <jerror.h>

#include "platform/base/jpeg_repair.h"

namespace base {
namespace {

// A picture with this many scans is an attack on time: progressive files of real programs have about ten.
constexpr int kMostScans = 100;
// No Huffman code gets more than 512 pixels into a byte. Large pictures with less than a quarter of that are false.
constexpr uint64_t kUsualPixels = 1 << 22, kMostPixelsPerByte = 2048;
constexpr long kMostMemory = 1 << 30;  // progressive pictures are kept whole

// An error of libjpeg jumps back to where Guarded() began and not through any C++ object.
class JpegErrors {
  public:
    // Runs steps of libjpeg; false when it gave up. `steps` must hold nothing that needs a destructor.
    template <class Steps>
    bool Guarded(Steps&& steps) {
        // setjmp returns 0 at first and 1 after GiveUp(). The jump needs this call still on the
        // stack, so libjpeg functions that can fail have to run inside `steps`.
        if (setjmp(jump_) != 0) return false;
        steps();
        return true;
    }

  protected:
    template <class Info>
    void Watch(Info& info) {
        // This fills in all the default handlers, so the own ones have to be set after it. The
        // default error_exit would end the program.
        info.err = jpeg_std_error(&manager_);
        manager_.error_exit = [](j_common_ptr common) { Of(common).GiveUp(); };
        manager_.emit_message = [](j_common_ptr common, int) {
            if (common->err->msg_code == JWRN_HIT_MARKER) Of(common).hasRunDry_ = true;
        };
        // Stored as a JpegErrors pointer, which is what Of() casts it back to; a Decompressor may
        // begin at another address.
        info.client_data = this;
    }
    static JpegErrors& Of(j_common_ptr common) { return *static_cast<JpegErrors*>(common->client_data); }
    [[noreturn]] void GiveUp() { longjmp(jump_, 1); }

    // Needed because libjpeg only warns here: at the end of the data it supplies an end marker and
    // goes on giving rows, so ReadRow() alone doesn't show the loss.
    bool hasRunDry_ = false;  // a scan has ended before its last block

  private:
    jpeg_error_mgr manager_{};
    jmp_buf jump_;
};

class Decompressor final : public JpegReader, JpegErrors {
  public:
    explicit Decompressor(std::string_view data) : data_(data) { ReadHeader(); }
    // repaired_ is declared before data_, so the view is made from the string that already lies in
    // this object. A copy would still point into the first one, hence no copying.
    explicit Decompressor(std::string&& repaired) : repaired_(std::move(repaired)), data_(repaired_) { ReadHeader(); }
    ~Decompressor() override { jpeg_destroy_decompress(&info_); }
    Decompressor(const Decompressor&) = delete;
    Decompressor& operator=(const Decompressor&) = delete;

    // Reads all scans of a progressive picture.
    bool Start(const JpegOptions& options) {
        // Example: 1000 bytes may claim 4,194,304 + 2,048,000 = 6,242,304 pixels, so 2400 x 2600
        // passes and 2500 x 2500 does not.
        if (!hasHeader_ || uint64_t{fullWidth} * fullHeight > kUsualPixels + kMostPixelsPerByte * data_.size())
            return false;
        ChooseColours(options.colourTransform);
        info_.scale_num = 1;
        info_.scale_denom = static_cast<unsigned>(options.reduce);
        if (!Guarded([&] { jpeg_start_decompress(&info_); })) return false;
        // Known only after the start, and rounded up: a width of 1001 reduced by 8 gives 126.
        width = info_.output_width;
        height = info_.output_height;
        components = info_.output_components;
        return true;
    }

    bool ReadRow(uint8_t* row) override {
        JDIMENSION count = 0;
        if (!isBroken_ && info_.output_scanline < height)
            Guarded([&] { count = jpeg_read_scanlines(&info_, &row, 1); });
        // count stays 0 after an error and behind the last row, and from then on each call returns
        // false without asking libjpeg.
        isBroken_ = count == 0;
        return !isBroken_;
    }

    // Whether the picture is less high than it says. Some scanners write any height before they know the true one.
    bool EndsEarly() const {
        if (!hasHeader_) return false;
        // After the header the position is just behind the first scan's header, where the search
        // for a line count has to begin. The trial decoding costs more and comes second; a picture
        // that cannot be started counts as ending early.
        return FindJpegLineCount(data_.substr(Position())) > 0 || RunsDry(data_, true);
    }

    static bool RunsDry(std::string_view data, bool ifUnreadable) {
        // A decompressor of its own, since decoding uses up the input. An eighth of the size is
        // enough to see whether the data lasts.
        Decompressor trial(data);
        if (!trial.Start({.reduce = 8})) return ifUnreadable;
        std::vector<uint8_t> row(size_t{trial.width} * static_cast<size_t>(trial.components));
        while (!trial.hasRunDry_ && trial.ReadRow(row.data())) continue;
        return trial.hasRunDry_;
    }

    // After Start() has failed: the data before what made it fail.
    std::string SoundPart() const { return std::string(data_.substr(0, soundSize_)); }

  private:
    // Once the data has run out, the buffer is libjpeg's own two-byte end marker, which can be
    // longer than data_; the minimum keeps the difference from wrapping.
    size_t Position() const { return data_.size() - std::min(info_.src->bytes_in_buffer, data_.size()); }

    void ReadHeader() {
        // Comes first because creating can already fail. jpeg_create_decompress clears the
        // structure except for err and client_data, so everything else is set after it.
        Watch(info_);
        hasHeader_ = Guarded([&] {
            jpeg_create_decompress(&info_);
            info_.mem->max_memory_to_use = kMostMemory;
            progress_.progress_monitor = [](j_common_ptr common) {
                static_cast<Decompressor&>(Of(common)).NoteProgress();
            };
            info_.progress = &progress_;
            jpeg_mem_src(&info_, reinterpret_cast<const unsigned char*>(data_.data()), data_.size());
            jpeg_read_header(&info_, TRUE);
        });
        fullWidth = info_.image_width;
        fullHeight = info_.image_height;
        hasAdobeMarker = info_.saw_Adobe_marker;
    }

    void NoteProgress() {
        if (info_.input_scan_number > kMostScans) GiveUp();
        // Moves on with each row of blocks, but not at the start of a scan, so a scan that fails
        // at once is left out. A marker that was read but not yet handled is taken off again with
        // its 2 bytes.
        if (info_.input_iMCU_row > 0) soundSize_ = Position() - (info_.unread_marker ? 2 : 0);
    }

    // The Adobe marker holds over the parameter, and without both libjpeg tells by the components' names.
    void ChooseColours(int transform) {
        // Must run between jpeg_read_header, which makes a guess of its own, and
        // jpeg_start_decompress, which acts on it.
        if (info_.saw_Adobe_marker || transform < 0) return;
        if (info_.num_components == 3) info_.jpeg_color_space = transform ? JCS_YCbCr : JCS_RGB;
        if (info_.num_components == 4) info_.jpeg_color_space = transform ? JCS_YCCK : JCS_CMYK;
    }

    const std::string repaired_;
    const std::string_view data_;
    jpeg_decompress_struct info_{};
    jpeg_progress_mgr progress_{};
    size_t soundSize_ = 0;
    bool hasHeader_ = false, isBroken_ = false;
};

class Compressor : public JpegErrors {
  public:
    using Write = std::function<bool(const void* data, size_t size)>;

    // Only a reference to `write` is kept, so it has to outlive the compressor.
    explicit Compressor(const Write& write) : write_(write) {
        Watch(info);
        target_.init_destination = [](j_compress_ptr compress) { Self(compress).Rewind(); };
        target_.empty_output_buffer = [](j_compress_ptr compress) -> boolean {
            Self(compress).Flush(kPiece);
            return TRUE;
        };
        target_.term_destination = [](j_compress_ptr compress) {
            // The used part of the last piece; it is 0 when the file ends exactly on a piece
            // boundary.
            Self(compress).Flush(kPiece - Self(compress).target_.free_in_buffer);
        };
    }
    ~Compressor() { jpeg_destroy_compress(&info); }
    Compressor(const Compressor&) = delete;
    Compressor& operator=(const Compressor&) = delete;

    bool Start(const JpegFormat& format) {
        return Guarded([&] {
            jpeg_create_compress(&info);
            info.dest = &target_;
            info.image_width = format.width;
            info.image_height = format.height;
            info.input_components = format.components;
            info.in_color_space = format.components == 1 ? JCS_GRAYSCALE : JCS_RGB;
            // Needs the input colours set before it, and overwrites quality, sampling and density,
            // so these follow.
            jpeg_set_defaults(&info);
            jpeg_set_quality(&info, format.quality, TRUE);
            // Text in colour gets frayed edges when the colours have half the resolution.
            for (int i = 0; i < info.num_components; ++i) {
                info.comp_info[i].h_samp_factor = info.comp_info[i].v_samp_factor = 1;
            }
            // The file has 16 bits for each density. Other values leave the default, which states
            // no unit.
            if (format.dpiX > 0 && format.dpiX <= UINT16_MAX && format.dpiY > 0 && format.dpiY <= UINT16_MAX) {
                info.density_unit = 1;
                info.X_density = static_cast<UINT16>(format.dpiX);
                info.Y_density = static_cast<UINT16>(format.dpiY);
            }
            jpeg_start_compress(&info, TRUE);
        });
    }

    jpeg_compress_struct info{};

  private:
    static constexpr size_t kPiece = 1 << 16;

    static Compressor& Self(j_compress_ptr compress) {
        return static_cast<Compressor&>(Of(reinterpret_cast<j_common_ptr>(compress)));
    }
    void Rewind() {
        target_.next_output_byte = buffer_.data();
        target_.free_in_buffer = kPiece;
    }
    void Flush(size_t size) {
        if (!Send(size)) GiveUp();
        Rewind();
    }
    // Apart from Flush() so that an exception is over before GiveUp() jumps, and none passes
    // through libjpeg's C code.
    bool Send(size_t size) noexcept {
        try {
            return write_(buffer_.data(), size);
        } catch (...) {
            return false;
        }
    }

    const Write& write_;
    jpeg_destination_mgr target_{};
    std::array<JOCTET, kPiece> buffer_;
};

void ToRgb(const uint8_t* from, int components, bool isInverted, size_t count, uint8_t* to) {
    // XOR with 255 turns ink into light; inverted samples are light already. Light 128 with
    // black's light 200 gives 128 * 200 / 255 = 100.
    const uint8_t flip = isInverted ? 0 : 255;
    for (; count > 0; --count, from += components, to += 3) {
        for (int i = 0; i < 3; ++i) {
            to[i] = components == 4 ? static_cast<uint8_t>((from[i] ^ flip) * (from[3] ^ flip) / 255) : from[0];
        }
    }
}

}  // namespace

std::unique_ptr<JpegReader> JpegReader::Open(std::string_view data, const JpegOptions& options) {
    auto reader = std::make_unique<Decompressor>(data);
    // The trial decoding in EndsEarly() runs only when the document gives a smaller height than
    // the file.
    const bool isHeightWrong = options.height > 0 && reader->fullHeight > options.height && reader->EndsEarly();
    if (!isHeightWrong && reader->Start(options)) return reader;
    reader = std::make_unique<Decompressor>(RepairJpeg(data, options.width, options.height, isHeightWrong));
    if (reader->Start(options)) return reader;
    // The sound part is copied from the old reader before that is replaced. It is empty if
    // decoding never got going, and then this attempt fails too.
    reader = std::make_unique<Decompressor>(reader->SoundPart());
    if (reader->Start(options)) return reader;
    return nullptr;
}

bool IsJpegCutOff(std::string_view data) {
    // Data that cannot be read at all does not count as cut off.
    return Decompressor::RunsDry(data, false);
}

bool DecodeJpeg(std::string_view data, JpegColours colours, JpegPicture& picture, const JpegOptions& options) {
    picture = {};
    const std::unique_ptr<JpegReader> reader = JpegReader::Open(data, options);
    if (!reader) return false;
    const int components = colours == JpegColours::Rgb ? 3 : reader->components;
    // Checked before the samples are allocated, with the reduced size.
    if (uint64_t{reader->width} * reader->height * static_cast<uint64_t>(components) > kMaxPictureBytes) return false;
    const size_t rowSize = size_t{reader->width} * static_cast<size_t>(components);
    std::vector<uint8_t> samples(rowSize * reader->height);
    std::vector<uint8_t> own(size_t{reader->width} * static_cast<size_t>(reader->components));
    for (uint32_t y = 0; y < reader->height; ++y) {
        uint8_t* row = samples.data() + y * rowSize;
        const bool isAsWanted = components == reader->components;
        // Only a failure in the first row fails the whole picture; what was decoded before a later
        // one is kept.
        if (!reader->ReadRow(isAsWanted ? row : own.data()) && y == 0) return false;
        if (!isAsWanted) ToRgb(own.data(), reader->components, reader->hasAdobeMarker, reader->width, row);
    }
    picture = {reader->width, reader->height, components, std::move(samples)};
    return true;
}

bool EncodeJpeg(const JpegFormat& format, const std::function<const uint8_t*(uint32_t row)>& row,
                const std::function<bool(const void* data, size_t size)>& write) {
    if (format.components != 1 && format.components != 3) return false;
    Compressor compressor(write);
    if (!compressor.Start(format)) return false;
    for (uint32_t y = 0; y < format.height; ++y) {
        auto* samples = const_cast<JSAMPROW>(row(y));
        if (!samples) return false;
        // Guarded row by row, so that `row` itself runs outside and no jump crosses its objects.
        if (!compressor.Guarded([&] { jpeg_write_scanlines(&compressor.info, &samples, 1); })) return false;
    }
    // Sends the last piece, so `write` can still make the result false here.
    return compressor.Guarded([&] { jpeg_finish_compress(&compressor.info); });
}

}  // namespace base
