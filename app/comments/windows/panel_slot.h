#pragma once

// The comments panel in its place in the sidebar. While it is not shown it costs nothing.
namespace rireriredor::comments {

void CreateCommentsPanel();
void DestroyCommentsPanel();

bool IsCommentsPanelShown();
void ToggleCommentsPanel();

// To the comments as they are now. Those of a long document that are not read yet follow in the next moments.
void UpdateCommentsPanel();
bool IsCommentsPanelFilling();
void LayoutCommentsPanel();
void ShowSelectionInPanel();

}  // namespace rireriredor::comments
