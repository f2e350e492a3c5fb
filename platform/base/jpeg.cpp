#include "platform/base/jpeg.h"

#include <array>
#include <csetjmp>
#include <cstdio>
// jpeglib.h needs FILE and size_t declared before it.
#include <jpeglib.h>

namespace base {
namespace {

// A picture of this many scans is made to cost time: progressive files of real programs have about ten.
constexpr int kMostScans = 200;

// An error of libjpeg jumps back to where Guarded() began and not through any C++ object.
class JpegErrors {
  public:
    // Runs steps of libjpeg; false when it gave up. `steps` must hold nothing that needs a destructor.
    template <class Steps>
    bool Guarded(Steps&& steps) {
        if (setjmp(jump_) != 0) return false;
        steps();
        return true;
    }

  protected:
    template <class Info>
    void Watch(Info& info) {
        info.err = jpeg_std_error(&manager_);
        manager_.error_exit = [](j_common_ptr common) { Of(common).GiveUp(); };
        manager_.emit_message = [](j_common_ptr common, int level) {
            if (level < 0) ++common->err->num_warnings;
        };
        info.client_data = this;
    }
    static JpegErrors& Of(j_common_ptr common) { return *static_cast<JpegErrors*>(common->client_data); }
    [[noreturn]] void GiveUp() { longjmp(jump_, 1); }

  private:
    jpeg_error_mgr manager_{};
    jmp_buf jump_;
};

class Decompressor : public JpegErrors {
  public:
    explicit Decompressor(std::string_view data) {
        Watch(info);
        ready_ = Guarded([&] {
            jpeg_create_decompress(&info);
            progress_.progress_monitor = [](j_common_ptr common) {
                auto& self = static_cast<Decompressor&>(Of(common));
                if (self.info.input_scan_number > kMostScans) self.GiveUp();
            };
            info.progress = &progress_;
            // Some writers leave a line break in front of the picture.
            const size_t start = data.find("\xFF\xD8");
            if (start != std::string_view::npos) data.remove_prefix(start);
            jpeg_mem_src(&info, reinterpret_cast<const unsigned char*>(data.data()), data.size());
            jpeg_read_header(&info, TRUE);
        });
    }
    ~Decompressor() { jpeg_destroy_decompress(&info); }
    Decompressor(const Decompressor&) = delete;
    Decompressor& operator=(const Decompressor&) = delete;

    bool Ready() const { return ready_; }

    jpeg_decompress_struct info{};

  private:
    jpeg_progress_mgr progress_{};
    bool ready_ = false;
};

class Compressor : public JpegErrors {
  public:
    using Write = std::function<bool(const void* data, size_t size)>;

    explicit Compressor(const Write& write) : write_(write) {
        Watch(info);
        target_.init_destination = [](j_compress_ptr compress) { Self(compress).Rewind(); };
        target_.empty_output_buffer = [](j_compress_ptr compress) -> boolean {
            Self(compress).Flush(kPiece);
            return TRUE;
        };
        target_.term_destination = [](j_compress_ptr compress) {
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
            jpeg_set_defaults(&info);
            jpeg_set_quality(&info, format.quality, TRUE);
            // Text in colour gets frayed edges when the colours have half the resolution.
            for (int i = 0; i < info.num_components; ++i) {
                info.comp_info[i].h_samp_factor = info.comp_info[i].v_samp_factor = 1;
            }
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

// The Adobe marker holds over the parameter, and without both libjpeg tells by the components' names.
void ChooseSourceColours(jpeg_decompress_struct& info, int colourTransform) {
    if (info.saw_Adobe_marker || colourTransform < 0) return;
    if (info.num_components == 3) info.jpeg_color_space = colourTransform ? JCS_YCbCr : JCS_RGB;
    if (info.num_components == 4) info.jpeg_color_space = colourTransform ? JCS_YCCK : JCS_CMYK;
}

J_COLOR_SPACE TargetColours(const jpeg_decompress_struct& info, JpegColours colours) {
    if (info.num_components == 4) return JCS_CMYK;
    if (info.num_components == 3) return JCS_RGB;
    if (info.num_components == 1) return colours == JpegColours::Rgb ? JCS_RGB : JCS_GRAYSCALE;
    return JCS_UNKNOWN;
}

void CmykToRgb(JpegPicture& picture, bool inverted) {
    const uint8_t flip = inverted ? 0 : 255;
    const uint8_t* from = picture.samples.data();
    uint8_t* to = picture.samples.data();
    for (size_t pixel = picture.samples.size() / 4; pixel > 0; --pixel, from += 4, to += 3) {
        const unsigned light = from[3] ^ flip;
        for (int i = 0; i < 3; ++i) to[i] = static_cast<uint8_t>((from[i] ^ flip) * light / 255);
    }
    picture.samples.resize(picture.samples.size() / 4 * 3);
    picture.components = 3;
}

}  // namespace

bool ReadJpegInfo(std::string_view data, JpegInfo& info) {
    Decompressor decompressor(data);
    if (!decompressor.Ready()) return false;
    const jpeg_decompress_struct& source = decompressor.info;
    info.width = source.image_width;
    info.height = source.image_height;
    info.components = source.num_components;
    info.adobeMarker = source.saw_Adobe_marker;
    info.adobeTransform = source.saw_Adobe_marker ? source.Adobe_transform : -1;
    return true;
}

bool DecodeJpeg(std::string_view data, JpegColours colours, JpegPicture& picture, int colourTransform, int reduce) {
    picture = {};
    Decompressor decompressor(data);
    if (!decompressor.Ready()) return false;
    jpeg_decompress_struct& info = decompressor.info;
    ChooseSourceColours(info, colourTransform);
    info.out_color_space = TargetColours(info, colours);
    if (colours == JpegColours::Rgb && info.out_color_space == JCS_UNKNOWN) return false;
    info.scale_num = 1;
    info.scale_denom = static_cast<unsigned>(reduce);
    if (!decompressor.Guarded([&] { jpeg_calc_output_dimensions(&info); })) return false;
    if (uint64_t{info.output_width} * info.output_height > kMaxPicturePixels) return false;
    if (!decompressor.Guarded([&] { jpeg_start_decompress(&info); })) return false;

    picture.width = info.output_width;
    picture.height = info.output_height;
    picture.components = info.output_components;
    const size_t rowSize = size_t{info.output_width} * static_cast<size_t>(info.output_components);
    picture.samples.resize(rowSize * info.output_height);
    decompressor.Guarded([&] {
        while (info.output_scanline < info.output_height) {
            JSAMPROW row = picture.samples.data() + rowSize * info.output_scanline;
            if (jpeg_read_scanlines(&info, &row, 1) == 0) break;
        }
    });
    if (info.output_scanline == 0) {
        picture = {};
        return false;
    }
    if (colours == JpegColours::Rgb && picture.components == 4) CmykToRgb(picture, info.saw_Adobe_marker);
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
        if (!compressor.Guarded([&] { jpeg_write_scanlines(&compressor.info, &samples, 1); })) return false;
    }
    return compressor.Guarded([&] { jpeg_finish_compress(&compressor.info); });
}

}  // namespace base
