#pragma once

// The comments panel in its place in the sidebar. While it is not shown it costs nothing.
namespace rireriredor::comments {

void CreateCommentsPanel();
void DestroyCommentsPanel();

bool IsCommentsPanelShown();
void ToggleCommentsPanel();

void UpdateCommentsPanel();  // to the comments as they are now
void LayoutCommentsPanel();
void ShowSelectionInPanel();

}  // namespace rireriredor::comments
