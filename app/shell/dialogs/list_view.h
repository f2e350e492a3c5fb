#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "platform/base/geometry.h"

struct WindowHandle;

namespace rireriredor {

// Rows of texts in columns, for a panel (Create) or a dialog (Dialog::Table). It hears of its control by itself: the
// parent passes nothing on. Rows, choice and ticks can be set before the control is there and read after it is gone.
class ListView {
  public:
    struct Column {
        std::u16string title;  // without any titles there is no heading
        int width = 0;         // at 96 dpi; 0: what the others leave
        bool right = false;
    };
    struct Options {
        bool ticks = false;    // a box to tick in each row
        bool several = false;  // more than one row can be chosen
    };
    using Row = std::vector<std::u16string>;

    explicit ListView(std::vector<Column> columns) : columns_(std::move(columns)) {}
    ListView(std::vector<Column> columns, Options options) : columns_(std::move(columns)), options_(options) {}
    ~ListView();
    ListView(const ListView&) = delete;
    ListView& operator=(const ListView&) = delete;

    void Create(WindowHandle* parent, int id, bool border = false);  // visible
    void Place(const RECT& place, int textSize) const;  // in the parent's client area; the size is that at 96 dpi
    void SetColumnWidth(size_t column, int width);      // at 96 dpi
    void SetColours(COLORREF text, COLORREF ground) const;
    void TakeFocus() const;
    WindowHandle* Window() const { return window_; }  // for the shell
    int NaturalWidth() const;

    void SetRows(std::vector<Row> rows);  // none is chosen or ticked
    const std::vector<Row>& Rows() const { return rows_; }
    int Chosen() const;  // the first; -1 for none
    std::vector<int> ChosenRows() const;
    void Choose(int row);  // alone, and brought into view; -1 for none
    bool IsTicked(int row) const;
    void SetTicked(int row, bool ticked);
    void RemoveTickBox(int row);
    void SetSpokenText(int row, const std::u16string& text) const;  // for screen readers, in place of its columns

    // What the user does sets these off; the calls above don't.
    std::function<void(int row)> onChoose, onClick;
    std::function<void(int row)> onActivate;  // a double click or Enter
    std::function<void(int row, bool ticked)> onTick;
    std::function<void(int row, POINT screen)> onMenu;  // row -1 beside the rows
    // Tells the dialog that the list stands in. `enter`: the key was pressed, and the list has no use for it.
    std::function<void(bool enter)> afterEvent;

  private:
    struct Events;  // of the control
    void Fill();
    int TextsWidth(size_t column) const;
    void FitColumns() const;
    void SetState(int row, uint32_t state, uint32_t mask);
    bool HasRow(int row) const { return row >= 0 && static_cast<size_t>(row) < rows_.size(); }

    std::vector<Column> columns_;
    Options options_;
    std::vector<Row> rows_;
    std::vector<uint32_t> states_;  // of the rows, as the control has them
    WindowHandle *window_ = nullptr, *parent_ = nullptr;
    bool quiet_ = false;
};

}  // namespace rireriredor
