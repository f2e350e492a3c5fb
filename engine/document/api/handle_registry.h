#pragma once

#include "engine/api/handles.h"

namespace tavro {

// Base of every object that the application holds as a handle. Its address is the handle.
class LObject {
  public:
    virtual ~LObject() = default;

  protected:
    LObject() = default;
    LObject(const LObject&) = delete;
    LObject& operator=(const LObject&) = delete;
};

// The live handles of the process. Whoever makes a handle object registers it, and unregisters it before it goes, so
// that a stale handle is an unknown one. Deleting an object while another thread uses it is not allowed.
class HandleRegistry {
  public:
    static LObject* Register(LObject* object);
    static LObject* Lookup(Handle handle);
    static int32_t Unregister(LObject* object);  // 1 when it was registered
};

// The object behind a handle; null for an unknown handle and for one of another kind.
template <class Kind>
Kind* LookupHandle(Handle handle) {
    return dynamic_cast<Kind*>(HandleRegistry::Lookup(handle));
}

}  // namespace tavro
