#include "app/forms/data/kept_sheet.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "app/forms/data/form_data.h"
#include "platform/base/encodings.h"
#include "platform/base/text.h"

namespace rireriredor::forms {
namespace {

constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";
constexpr char kUtf8[] = "UTF-8";
constexpr size_t kFirstRows = 50;  // that tell how a sheet is laid out

bool IsAscii(std::string_view bytes) {
    return std::ranges::all_of(bytes, [](char c) { return static_cast<uint8_t>(c) < 0x80; });
}

struct Row {
    std::vector<std::string> cells;
    size_t end = 0;  // before its line break

    bool IsBlank() const { return std::ranges::all_of(cells, &std::string::empty); }
};

class RowReader {
  public:
    RowReader(std::string_view sheet, char separator, size_t place)
        : sheet_(sheet), separator_(separator), place_(place) {}

    std::optional<Row> Next() {
        if (place_ >= sheet_.size()) return {};
        Row row;
        do row.cells.push_back(NextCell());
        while (Take(separator_));
        row.end = place_;
        Take('\r');
        Take('\n');
        return row;
    }
    size_t Place() const { return place_; }

  private:
    bool Take(char c) {
        const bool isThere = place_ < sheet_.size() && sheet_[place_] == c;
        place_ += isThere;
        return isThere;
    }
    bool IsAtEndOfCell() const {
        return place_ >= sheet_.size() || sheet_[place_] == separator_ || sheet_[place_] == '\r' ||
               sheet_[place_] == '\n';
    }
    std::string NextCell() {
        std::string cell;
        bool isQuoted = Take('"');
        while (isQuoted && place_ < sheet_.size()) {
            if (sheet_[place_] == '"' && sheet_.substr(place_ + 1, 1) == "\"")
                ++place_;  // a doubled one
            else if (Take('"'))
                break;
            cell += sheet_[place_++];
        }
        while (!IsAtEndOfCell()) cell += sheet_[place_++];
        return cell;
    }

    const std::string_view sheet_;
    const char separator_;
    size_t place_;
};

// The separator in the line "sep=;" that some spreadsheets want in front.
std::optional<char> NamedSeparator(std::string_view line) {
    if (line.starts_with('"') && line.ends_with('"') && line.size() > 1) line = line.substr(1, line.size() - 2);
    const bool isNamed = line.size() == 5 && (line.starts_with("sep=") || line.starts_with("SEP="));
    return isNamed ? std::optional(line.back()) : std::nullopt;
}

// The separator by which most rows have the same number of cells.
char LikelySeparator(std::string_view sheet, size_t begin) {
    char likely = ',';
    std::pair<size_t, size_t> most{};
    for (const char separator : {';', '\t', ',', '|'}) {
        RowReader reader(sheet, separator, begin);
        std::vector<size_t> widths;
        for (std::optional<Row> row; widths.size() < kFirstRows && (row = reader.Next());)
            widths.push_back(row->cells.size());
        for (const size_t width : widths) {
            const std::pair rows(static_cast<size_t>(std::ranges::count(widths, width)), width);
            if (width > 1 && rows > most) {
                most = rows;
                likely = separator;
            }
        }
    }
    return likely;
}

// The encoding of a sheet, as the C library knows it; null when nothing tells. Letters are hardly ever UTF-8 by chance,
// so the few of a sheet that aren't come from a program that has taken it for something else.
const char* EncodingOf(std::string_view sheet) {
    if (IsAscii(sheet)) return kUtf8;
    const std::u16string text = base::DecodeUtf8(sheet);
    const auto unread = std::ranges::count(text, u'\uFFFD');
    if (std::ranges::count_if(text, [](char16_t unit) { return unit >= 0x80; }) >= 2 * unread) return kUtf8;
    const char* codePage = base::CodePageOfDesktop();
    return codePage && base::DecodeText(sheet, codePage) ? codePage : nullptr;
}

std::u16string Plain(std::u16string_view heading) {
    constexpr std::u16string_view kBlanks = u" \t\u00A0";
    heading.remove_prefix(std::min(heading.find_first_not_of(kBlanks), heading.size()));
    return base::Folded(heading.substr(0, heading.find_last_not_of(kBlanks) + 1));
}

// The sign before a number's decimals; nothing where it can't be told, as in "1.200".
std::optional<char16_t> DecimalSignIn(std::string_view cell) {
    constexpr std::string_view kDigits = "0123456789";
    const size_t begin = cell.find_first_of(kDigits), last = cell.find_last_of(kDigits);
    if (begin == cell.npos) return {};
    cell = cell.substr(begin, last + 1 - begin);
    const size_t place = cell.find_last_of(".,");
    if (place == cell.npos) return {};
    const char sign = cell[place], other = sign == '.' ? ',' : '.';
    if (cell.find(other) != cell.npos) return sign;
    if (cell.find(sign) != place) return other;  // it stands between thousands
    const bool mayBeThousands = cell.size() - place - 1 == 3 && place <= 3 && cell.front() != '0';
    return mayBeThousands ? std::nullopt : std::optional<char16_t>(sign);
}

// A sheet and the form that gets a row in it.
class Gathering {
  public:
    Gathering(std::string_view sheet, const FormModel& form)
        : sheet_(sheet), form_(form), fields_(WrittenFields(form)), encoding_(EncodingOf(sheet)) {
        size_t begin = sheet.starts_with(kUtf8Mark) ? kUtf8Mark.size() : 0;
        const std::string_view firstLine = sheet.substr(begin, sheet.find_first_of("\r\n", begin) - begin);
        if (const std::optional<char> separator = NamedSeparator(firstLine)) {
            separator_ = *separator;
            RowReader reader(sheet, separator_, begin);
            reader.Next();
            begin = reader.Place();
        } else {
            separator_ = LikelySeparator(sheet, begin);
        }
        FindHeadings(begin);
        PlaceFields();
        LookAtRows();
    }

    std::optional<GrownSheet> WithRow(std::u16string_view fileName) const {
        std::vector<std::u16string> row;
        for (size_t column = 0; column < below_.size(); ++column) {
            const FormField* field = below_[column];
            row.push_back(column == fileColumn_ ? std::u16string(fileName)
                          : field               ? CellText(form_, *field, DecimalSignBelow(column))
                                                : u"");
        }
        // Some rows have remarks behind the last heading.
        const size_t remarks = further_.empty() || widest_ <= row.size() ? 0 : widest_ - row.size();
        std::string added(remarks, separator_);
        std::vector<std::u16string> newHeadings;
        row.resize(row.size() + remarks);
        for (const FormField* field : further_) {
            added += separator_ + CsvCell(field->name, separator_);
            newHeadings.push_back(field->name);
            row.push_back(CellText(form_, *field, DecimalSignBelow(row.size())));
        }
        const std::optional<std::string> headings = Encoded(added), cells = Encoded(CsvRow(row, separator_));
        if (!headings || !cells) return {};
        std::string sheet(sheet_);
        sheet.insert(headingsEnd_, *headings);
        if (sheet.back() != '\n' && sheet.back() != '\r') sheet += "\r\n";
        return GrownSheet{sheet + *cells, std::move(newHeadings)};
    }

  private:
    std::u16string Decoded(const std::string& cell) const {
        return (encoding_ ? base::DecodeText(cell, encoding_) : std::nullopt).value_or(base::DecodeUtf8(cell));
    }
    std::optional<std::string> Encoded(const std::string& utf8) const {
        if (IsAscii(utf8)) return utf8;
        return encoding_ ? base::EncodeText(base::DecodeUtf8(utf8), encoding_) : std::nullopt;
    }

    // The field that a heading names, as CsvCell has written it, or as people write it anew.
    const FormField* FieldOf(const std::u16string& heading) const {
        const auto isExact = [&](const FormField* field) {
            return heading == field->name || heading == u'\'' + field->name;
        };
        const auto isAlike = [&](const FormField* field) { return Plain(heading) == Plain(field->name); };
        auto field = std::ranges::find_if(fields_, isExact);
        if (field == fields_.end() && !Plain(heading).empty()) field = std::ranges::find_if(fields_, isAlike);
        return field == fields_.end() ? nullptr : *field;
    }

    // Finds the headings in the first row, unless that is a title and one below it names the fields.
    void FindHeadings(size_t begin) {
        RowReader reader(sheet_, separator_, begin);
        for (size_t count = 0; count < kFirstRows; ++count) {
            const std::optional<Row> row = reader.Next();
            if (!row) return;
            if (row->IsBlank()) continue;
            std::vector<std::u16string> cells;
            for (const std::string& cell : row->cells) cells.push_back(Decoded(cell));
            const auto known = std::ranges::count_if(cells, [&](const auto& cell) { return FieldOf(cell) != nullptr; });
            // Where fields are called "1" and "2", a row of numbers below other headings looks like their names.
            const auto filled = [](const auto& each) { return std::ssize(each) - std::ranges::count(each, u""); };
            const bool namesFields = 2 * known >= filled(cells) && filled(cells) > filled(headings_);
            if (!headings_.empty() && !(known > 0 && namesFields)) continue;
            headings_ = std::move(cells);
            headingsEnd_ = row->end;
            rowsBegin_ = reader.Place();
            if (known > 0) return;
        }
    }

    // Places the fields by their names. Where all headings have been renamed, as many as there are fields stand in the
    // same order.
    void PlaceFields() {
        below_.resize(headings_.size());
        std::ranges::transform(headings_, below_.begin(), [&](const auto& heading) { return FieldOf(heading); });
        const auto file = std::ranges::find(headings_, u"File");
        fileColumn_ = static_cast<size_t>(file - headings_.begin());
        if (file != headings_.end() && below_[fileColumn_]) fileColumn_ = headings_.size();
        const bool areRenamed = std::ranges::none_of(below_, [](const FormField* field) { return field != nullptr; });
        if (areRenamed) PlaceInOrder();
        for (const FormField* field : fields_) {
            if (!std::ranges::count(below_, field)) further_.push_back(field);
        }
    }
    void PlaceInOrder() {
        size_t end = headings_.size();
        while (end > 0 && headings_[end - 1].empty()) --end;
        if (fileColumn_ >= end && end == fields_.size() + 1 && HasFileNamesInFront()) fileColumn_ = 0;
        if (end != fields_.size() + (fileColumn_ < end)) return;
        auto field = fields_.begin();
        for (size_t column = 0; column < end; ++column) {
            if (column != fileColumn_) below_[column] = *field++;
        }
    }
    bool HasFileNamesInFront() const {
        RowReader reader(sheet_, separator_, rowsBegin_);
        bool areThere = false;
        while (const std::optional<Row> row = reader.Next()) {
            if (row->IsBlank()) continue;
            const std::string& name = row->cells.front();
            areThere = name.ends_with(".pdf") || name.ends_with(".PDF");
            if (!areThere) break;
        }
        return areThere;
    }

    // The rows tell, first those of the same column and then those of all amounts. Spreadsheets put semicolons between
    // cells where a comma stands before decimals.
    char16_t DecimalSignBelow(size_t column) const {
        const int64_t own = column < commas_.size() ? commas_[column] : 0;
        int64_t all = 0;
        for (const int64_t each : commas_) all += each;
        const int64_t surplus = own ? own : all;
        return surplus > 0 || (surplus == 0 && separator_ == ';') ? u',' : u'.';
    }
    void LookAtRows() {
        commas_.resize(below_.size());
        RowReader reader(sheet_, separator_, rowsBegin_);
        while (const std::optional<Row> row = reader.Next()) {
            for (size_t column = below_.size(); column < row->cells.size(); ++column) {
                if (!row->cells[column].empty()) widest_ = std::max(widest_, column + 1);
            }
            for (size_t column = 0; column < std::min(row->cells.size(), below_.size()); ++column) {
                if (!below_[column] || !IsAmount(*below_[column])) continue;
                const std::optional<char16_t> sign = DecimalSignIn(row->cells[column]);
                commas_[column] += sign ? (*sign == u',' ? 1 : -1) : 0;
            }
        }
    }

    const std::string_view sheet_;
    const FormModel& form_;
    const std::vector<const FormField*> fields_;
    const char* const encoding_;
    char separator_ = ',';

    std::vector<std::u16string> headings_;
    size_t headingsEnd_ = 0, rowsBegin_ = 0;
    std::vector<const FormField*> below_;    // for each heading the field that belongs there, or null
    size_t fileColumn_ = 0;                  // as in a combined sheet; behind the last one when there is none
    std::vector<const FormField*> further_;  // that have no heading yet
    size_t widest_ = 0;                      // of the rows that go on behind the headings
    std::vector<int64_t> commas_;            // of each column, how many more decimal commas than points it has
};

}  // namespace

bool IsSheetOfText(std::string_view file) {
    const auto isOfNoText = [](char c) { return static_cast<uint8_t>(c) < ' ' && (c < '\t' || c > '\r'); };
    constexpr std::string_view kOtherDocuments[] = {"%PDF-", "%FDF-", "{\\rtf", "<?xml", "<html", "<!DOCTYPE"};
    const std::string_view start = file.substr(file.starts_with(kUtf8Mark) ? kUtf8Mark.size() : 0);
    return std::ranges::none_of(file, isOfNoText) &&
           std::ranges::none_of(kOtherDocuments, [&](std::string_view sign) { return start.starts_with(sign); });
}

std::optional<GrownSheet> SheetWithRow(const std::string& sheet, const FormModel& form, std::u16string_view fileName) {
    if (sheet.empty() || sheet == kUtf8Mark) return GrownSheet{sheet + CsvHeaderRow(form) + CsvValueRow(form, form)};
    return Gathering(sheet, form).WithRow(fileName);
}

}  // namespace rireriredor::forms
