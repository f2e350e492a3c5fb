#include "app/pages/ocr/page_picture.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <fstream>
#include <tuple>

#include "app/pages/common/page_edits.h"
#include "engine/api/render.h"

namespace rireriredor::pages {
namespace {

// Makes the paper white wherever it is not, under a marker or in a shadow: the recogniser parts black and white by one
// limit for the whole page.
void WhitenPaper(GreyPicture& picture, float zoom) {
    constexpr double kTile = 18;  // points
    constexpr int32_t kDarkestPaper = 110;
    constexpr int32_t kSpecks = 10;  // the brightest dots of a tile may be noise: one tenth
    const int32_t tile = std::max(8, static_cast<int32_t>(std::lround(kTile * zoom)));
    const int32_t columns = (picture.width + tile - 1) / tile, rows = (picture.height + tile - 1) / tile;
    std::vector<int32_t> paper;
    for (int32_t row = 0; row < rows; ++row) {
        for (int32_t column = 0; column < columns; ++column) {
            std::array<int32_t, 256> count{};
            const int32_t right = std::min((column + 1) * tile, picture.width);
            const int32_t bottom = std::min((row + 1) * tile, picture.height);
            for (int32_t y = row * tile; y < bottom; ++y) {
                for (int32_t x = column * tile; x < right; ++x)
                    ++count[picture.pixels[picture.Row(y) + static_cast<size_t>(x)]];
            }
            int32_t brighter = (right - column * tile) * (bottom - row * tile) / kSpecks;
            int32_t grey = 255;
            while (grey > kDarkestPaper && (brighter -= count[static_cast<size_t>(grey)]) > 0) --grey;
            paper.push_back(grey);
        }
    }
    const auto at = [&](int32_t column, int32_t row) {
        return paper[static_cast<size_t>(std::clamp(row, 0, rows - 1) * columns + std::clamp(column, 0, columns - 1))];
    };
    // Between the middles of four tiles.
    for (int32_t y = 0; y < picture.height; ++y) {
        const int32_t row = (y + tile / 2) / tile - 1, down = (y + tile / 2) % tile;
        for (int32_t x = 0; x < picture.width; ++x) {
            const int32_t column = (x + tile / 2) / tile - 1, right = (x + tile / 2) % tile;
            const int32_t above = at(column, row) * (tile - right) + at(column + 1, row) * right;
            const int32_t below = at(column, row + 1) * (tile - right) + at(column + 1, row + 1) * right;
            const int32_t white = (above * (tile - down) + below * down) / (tile * tile);
            uint8_t& pixel = picture.pixels[picture.Row(y) + static_cast<size_t>(x)];
            pixel = static_cast<uint8_t>(std::min(255, 255 * pixel / white));
        }
    }
}

struct Dot {
    float x, y;
};

// The dark dots of the picture, made smaller, as far as they are edges: areas would hide the lines.
std::vector<Dot> EdgesOf(const GreyPicture& picture, int32_t& side) {
    constexpr int32_t kSide = 1000, kLeastStep = 40;
    const int32_t scale = std::max(1, (std::max(picture.width, picture.height) + kSide - 1) / kSide);
    const int32_t width = picture.width / scale, height = picture.height / scale;
    std::vector<int32_t> small(static_cast<size_t>(width) * static_cast<size_t>(height));
    for (int32_t y = 0; y < height * scale; ++y) {
        const uint8_t* const row = picture.pixels.data() + picture.Row(y);
        int32_t* const target = small.data() + static_cast<size_t>(y / scale) * static_cast<size_t>(width);
        for (int32_t x = 0; x < width * scale; ++x) target[x / scale] += row[x];
    }
    std::vector<Dot> dots;
    const auto at = [&](int32_t x, int32_t y) {
        return small[static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)];
    };
    constexpr int32_t kReach = 2;
    const int32_t step = kLeastStep * scale * scale;
    for (int32_t y = kReach; y < height - kReach; ++y) {
        for (int32_t x = kReach; x < width - kReach; ++x) {
            const int32_t around =
                std::max({at(x, y - kReach), at(x, y + kReach), at(x - kReach, y), at(x + kReach, y)});
            if (around - at(x, y) > step) dots.push_back({static_cast<float>(x), static_cast<float>(y)});
        }
    }
    side = width + height;
    return dots;
}

// How sharply the dots fall into lines that sink by an angle: rows full of them beside rows without any.
class Sharpness {
  public:
    explicit Sharpness(const GreyPicture& picture) : dots_(EdgesOf(picture, side_)) {}

    size_t Dots() const { return dots_.size(); }

    double At(double angle) {
        const auto cosine = static_cast<float>(std::cos(angle)), sine = static_cast<float>(std::sin(angle));
        return std::max(Along(cosine, -sine), Along(sine, cosine));
    }

  private:
    // Of the rows for text that lies on its side they are the columns.
    double Along(float down, float right) {
        rows_.assign(2 * static_cast<size_t>(side_) + 2, 0);
        for (const Dot& dot : dots_)
            ++rows_[static_cast<size_t>(dot.y * down + dot.x * right + static_cast<float>(side_))];
        double sum = 0;
        for (size_t i = 1; i < rows_.size(); ++i) {
            const double step = rows_[i] - rows_[i - 1];
            sum += step * step;
        }
        return sum;
    }

    int32_t side_ = 0;
    const std::vector<Dot> dots_;
    std::vector<int32_t> rows_;
};

}  // namespace

GreyPicture PictureForOcr(tavro::Handle document, int32_t page, float zoom, const std::atomic<bool>& cancel) {
    const tavro::PageGeometry shown = GeometryOf(document, page);
    GreyPicture picture{tavro::PagePixels(shown.Width(), zoom), tavro::PagePixels(shown.Height(), zoom)};
    if (picture.width == 0 || picture.height == 0) return {};
    const size_t count = picture.Row(picture.height);
    std::vector<uint8_t> colours(3 * count);

    tavro::TPageRenderInfo info{};
    info.structSize = sizeof info;
    info.flags = tavro::kRenderWithoutAnnotations;
    info.zoom = zoom;
    info.bottom = static_cast<float>(shown.Height() - picture.height / static_cast<double>(zoom));
    info.width = picture.width;
    info.height = picture.height;
    info.cancel = &cancel;
    tavro::Handle cache = tavro::CreatePageCache(document, tavro::kPixelsRgb, 0, 0, 0xFFFFFF);
    const bool isDrawn = tavro::PageCacheSetTarget(cache, colours.data(), picture.width, picture.height,
                                                   3 * picture.width, tavro::kPixelsRgb) &&
                         tavro::pdfRenderCachedPage(cache, page, picture.width, picture.height, 1, 1, &info);
    tavro::DeletePageCache(&cache);
    if (!isDrawn) return {};
    picture.pixels.resize(count);
    for (size_t i = 0; i < count; ++i) {
        const uint8_t* const colour = colours.data() + 3 * i;
        picture.pixels[i] = static_cast<uint8_t>((299 * colour[0] + 587 * colour[1] + 114 * colour[2]) / 1000);
    }
    WhitenPaper(picture, zoom);
    return picture;
}

double SkewOf(const GreyPicture& picture) {
    constexpr double kDegree = 0.017453292519943295;
    constexpr double kMost = 15 * kDegree, kStep = 0.2 * kDegree, kFineStep = 0.02 * kDegree;
    constexpr double kSharper = 1.1;  // than the picture as it lies
    constexpr size_t kLeastDots = 500;
    Sharpness sharpness(picture);
    if (sharpness.Dots() < kLeastDots) return 0;
    const double level = sharpness.At(0);
    double skew = 0, most = level;
    const auto look = [&](double from, double to, double step) {
        for (double angle = from; angle <= to; angle += step) {
            if (const double found = sharpness.At(angle); found > most) {
                most = found;
                skew = angle;
            }
        }
    };
    look(-kMost, kMost, kStep);
    look(skew - kStep, skew + kStep, kFineStep);
    return most > kSharper * level ? skew : 0;
}

GreyPicture Straightened(const GreyPicture& picture, double skew, tavro::Matrix& toOriginal) {
    const double cosine = std::cos(skew), sine = std::sin(skew);
    const double width = picture.width, height = picture.height;
    const auto side = [&](double along, double across) {
        return static_cast<int32_t>(std::ceil(cosine * along + std::abs(sine) * across));
    };
    GreyPicture straight{side(width, height), side(height, width)};
    straight.pixels.assign(straight.Row(straight.height), 0xFF);
    toOriginal = tavro::Matrix::Translate(-straight.width / 2.0, -straight.height / 2.0) *
                 tavro::Matrix{cosine, sine, -sine, cosine, 0, 0} * tavro::Matrix::Translate(width / 2, height / 2);
    constexpr int32_t kOne = 256;  // parts of a pixel
    for (int32_t y = 0; y < straight.height; ++y) {
        uint8_t* const target = straight.pixels.data() + straight.Row(y);
        for (int32_t x = 0; x < straight.width; ++x) {
            const tavro::Point from = toOriginal.Apply(tavro::Point{x + 0.5, y + 0.5});
            const double left = from.x - 0.5, top = from.y - 0.5;
            if (left < 0 || top < 0 || left >= width - 1 || top >= height - 1) continue;
            const auto column = static_cast<int32_t>(left), row = static_cast<int32_t>(top);
            const auto right = static_cast<int32_t>((left - column) * kOne),
                       down = static_cast<int32_t>((top - row) * kOne);
            const uint8_t* const one = picture.pixels.data() + picture.Row(row) + column;
            const uint8_t* const next = one + picture.width;
            const int32_t above = one[0] * (kOne - right) + one[1] * right;
            const int32_t below = next[0] * (kOne - right) + next[1] * right;
            target[x] = static_cast<uint8_t>((above * (kOne - down) + below * down) / (kOne * kOne));
        }
    }
    return straight;
}

GreyPicture TurnedBack(const GreyPicture& picture, const tavro::Matrix& turn, tavro::Matrix& toOriginal) {
    const tavro::Rect box =
        turn.Apply(tavro::Rect{0, 0, static_cast<double>(picture.width), static_cast<double>(picture.height)});
    const tavro::Matrix toTurned = turn * tavro::Matrix::Translate(-box.x0, -box.y0);
    toOriginal = toTurned.Inverted();
    GreyPicture turned{static_cast<int32_t>(std::lround(box.Width())), static_cast<int32_t>(std::lround(box.Height()))};
    turned.pixels.resize(turned.Row(turned.height));
    for (int32_t y = 0; y < picture.height; ++y) {
        for (int32_t x = 0; x < picture.width; ++x) {
            const tavro::Point to = toTurned.Apply(tavro::Point{x + 0.5, y + 0.5});
            turned.pixels[turned.Row(static_cast<int32_t>(to.y)) + static_cast<size_t>(to.x)] =
                picture.pixels[picture.Row(y) + static_cast<size_t>(x)];
        }
    }
    return turned;
}

bool WritePgm(const GreyPicture& picture, const std::string& path) {
    std::ofstream file(path, std::ios::binary);
    file << "P5\n" << picture.width << ' ' << picture.height << "\n255\n";
    file.write(reinterpret_cast<const char*>(picture.pixels.data()),
               static_cast<std::streamsize>(picture.pixels.size()));
    return file.flush().good();
}

void RaiseContrast(GreyPicture& picture) {
    constexpr int kMiddle = 128;
    for (uint8_t& pixel : picture.pixels)
        pixel = static_cast<uint8_t>(std::clamp(kMiddle + 2 * (pixel - kMiddle), 0, 0xFF));
}

GreyPicture Enlarged(const GreyPicture& picture, double factor) {
    if (factor <= 1 || picture.IsEmpty()) return picture;
    GreyPicture large;
    large.width = static_cast<int32_t>(picture.width * factor);
    large.height = static_cast<int32_t>(picture.height * factor);
    large.pixels.resize(large.Row(large.height));
    const auto placeOf = [&](int32_t pixel, int32_t count) {
        const double place = std::clamp((pixel + 0.5) / factor - 0.5, 0.0, count - 1.0);
        const auto first = static_cast<int32_t>(place);
        return std::tuple(first, std::min(first + 1, count - 1), place - first);
    };
    for (int32_t y = 0; y < large.height; ++y) {
        const auto [top, bottom, down] = placeOf(y, picture.height);
        const uint8_t *const upper = picture.pixels.data() + picture.Row(top), *const lower = picture.pixels.data() +
                                                                                              picture.Row(bottom);
        for (int32_t x = 0; x < large.width; ++x) {
            const auto [left, right, along] = placeOf(x, picture.width);
            const double above = upper[left] + along * (upper[right] - upper[left]);
            const double below = lower[left] + along * (lower[right] - lower[left]);
            large.pixels[large.Row(y) + static_cast<size_t>(x)] =
                static_cast<uint8_t>(std::lround(above + down * (below - above)));
        }
    }
    return large;
}

}  // namespace rireriredor::pages
