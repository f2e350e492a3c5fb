#pragma once

#include "engine/render/content/render_session.h"
#include "engine/render/content/resource_scope.h"

namespace tavro {

// The blend mode of a graphics state's /BM: a name, or an array of which the first known one counts.
TBlendMode ReadBlendMode(const ObjectSource& source, const IPtr<IPdfObj>& value);

// Which blend modes some content selects, with that of the forms that it shows. Without any, it looks the same whether
// or not it is isolated from its backdrop.
Blending ScanBlending(RenderSession& session, const std::shared_ptr<const ResourceScope>& scope,
                      const PsrContent& content);
// `around` is the scope of the content that shows the form.
Blending ScanFormBlending(RenderSession& session, const std::shared_ptr<const ResourceScope>& around,
                          const IPtr<IPdfStreamObj>& form);

}  // namespace tavro
