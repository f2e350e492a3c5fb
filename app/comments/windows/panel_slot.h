#pragma once

// The comments panel in its place in the sidebar. While it is not shown it costs nothing.
namespace rireriredor::comments {

void CreateCommentsPanel();
void DestroyCommentsPanel();

bool IsCommentsPanelShown();
void ToggleCommentsPanel();

// Brings the panel up to date. The comments of a long document that are not read yet follow by a timer.
void UpdateCommentsPanel();
bool IsCommentsPanelFilling();
void LayoutCommentsPanel();
void ShowSelectionInPanel();

}  // namespace rireriredor::comments
