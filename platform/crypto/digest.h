#pragma once

#include <memory>
#include <string>
#include <string_view>

struct evp_md_st;
struct evp_md_ctx_st;

namespace crypto {

enum class HashType { Sha256, Sha384, Sha512, Sha1 };

// The digest of data that comes in pieces. A copy goes on by itself. Throws std::runtime_error when the system fails.
class Digest {
  public:
    explicit Digest(HashType type);
    Digest(const Digest& other);
    Digest& operator=(const Digest&) = delete;
    ~Digest();

    void Add(std::string_view bytes);
    std::string Value() const;  // of all that was added so far
    const evp_md_st* Algorithm() const;

  private:
    evp_md_ctx_st* state_;
};

}  // namespace crypto
