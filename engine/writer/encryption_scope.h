#pragma once

#include <string>

#include "engine/cos/security.h"
#include "engine/document/records/output_records.h"

namespace tavro {

// While it lives, everything that this thread writes as part of an object is encrypted as the settings want it; without
// them it does nothing. Throws StreamError when a protected file was asked for and can't be had.
class EncryptionScope {
  public:
    EncryptionScope(const EncryptionSettings& settings, const std::string& fileId);
    ~EncryptionScope();
    EncryptionScope(const EncryptionScope&) = delete;
    EncryptionScope& operator=(const EncryptionScope&) = delete;

    bool IsActive() const { return state_.ready; }
    IPtr<IPdfDict> Dictionary() const;  // /Encrypt; it must itself stay plain

  private:
    SecurityHandlerState state_;
};

}  // namespace tavro
