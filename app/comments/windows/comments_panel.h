#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "app/chrome/hover_tip.h"
#include "app/chrome/painter.h"
#include "app/comments/windows/panel_rows.h"
#include "app/shell/window/child_window.h"
#include "app/shell/window/wheel.h"

namespace rireriredor::comments {

// The panel changes nothing itself.
class PanelHost {
  public:
    virtual ~PanelHost() = default;
    virtual std::span<const AnnotInfo> Comments() = 0;
    virtual bool AreMoreToCome() = 0;
    virtual std::u16string WordsUnder(int32_t mark) = 0;  // empty until they have been read, which repaints the panel
    virtual bool IsSelected(int32_t id) = 0;
    virtual void SelectComment(int32_t id) = 0;  // or kNoComment
    virtual void ToggleComment(int32_t id) = 0;  // beside the others that are selected
    virtual void ActivateComment(int32_t id) = 0;
    virtual void DeleteSelected() = 0;
};

// The list of comments in the sidebar, in groups, below a bar that chooses their order.
class CommentsPanel : public ChildWindow {
  public:
    explicit CommentsPanel(PanelHost& host);

    void RebuildRows();  // from the host's comments
    void Layout();       // for another size or resolution
    void Select(int32_t id, bool scrollIntoView);
    using ChildWindow::Repaint;

  private:
    static constexpr int kSortButtons = 3;

    void Paint(const Painter& painter) override;
    void PaintSortBar(const Painter& painter) const;
    void PaintHeader(const Painter& painter, size_t row) const;
    void PaintComment(const Painter& painter, size_t row) const;

    bool OnMouse(const MouseInput& mouse) override;
    bool OnKey(const KeyPress& press) override;
    void OnResize() override { Layout(); }
    void OnFocus() override { emptied_.reset(); }
    void OnScroll(int position) override { ScrollTo(position); }
    int ItemAt(POINT point) const override;  // the sort buttons, and behind them the rows
    void OnClick(int item) override;
    std::optional<SpokenRow> FocusedRow() override;
    std::u16string TextOf(const CommentsPanelRow& comment) const;
    void OnWheel(int delta);
    void UpdateSortTooltip(int item) const;
    void StepSelection(ptrdiff_t from, int step);

    bool IsBarNarrow() const;
    std::array<RECT, kSortButtons> LayoutSortButtons() const;
    int ViewHeight() const;
    size_t RowAt(int y) const;   // the row count, for a y below the last row
    size_t SelectedRow() const;  // the row count when no row is selected
    RECT RowRect(size_t row) const;
    void ScrollTo(int position);

    PanelHost& host_;
    HoverTip tooltip_;
    CommentSortMode sortMode_ = CommentSortMode::Page;
    std::vector<CommentsPanelRow> rows_;
    std::vector<int> tops_{0};  // of each row from the top of the list, and last the bottom of all
    int64_t commentCount_ = 0;
    int32_t selected_ = kNoComment;
    // Where a comment was deleted, and how many rows there were: the arrows go on from there.
    struct Emptied {
        ptrdiff_t row, rows;
    };
    std::optional<Emptied> emptied_;
    int scrollPos_ = 0;
    Wheel wheel_;
};

}  // namespace rireriredor::comments
