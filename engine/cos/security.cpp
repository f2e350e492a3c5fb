/*
 * Implements the password-based encryption of PDF files, for reading and for writing.
 * OpenSecurityHandler fills a SecurityHandlerState from the /Encrypt dictionary and tries
 * passwords until one yields the file key, which sets `ready`; DecryptObject and EncryptObjectData
 * then derive their keys from that state. PrepareStandardEncryption and PrepareAes256Encryption
 * fill a state for a file to be written, and can carry passwords over from an opened one. Up to
 * revision 4 the file key is computed from the password; from 5 on it is random and the password
 * unlocks it. The functions at the end handle crypt filters that single streams name.
 */
#include "engine/cos/security.h"

#include <algorithm>
#include <optional>

#include "engine/cos/number_format.h"
#include "engine/cos/password.h"
#include "engine/cos/stream.h"
#include "platform/base/ciphers.h"
#include "platform/base/system.h"

namespace tavro {
namespace {

using base::AesCbcDecrypt;
using base::AesCbcEncrypt;
using base::Md5;
using base::Rc4Crypt;

// The parser stops at a smaller depth; this only keeps the walk safe by itself.
constexpr int kMaxNesting = 1000;

// Holds zero bytes inside and one more at its end, so it has to be used with kPasswordSize, not as
// a C string.
constexpr char kPasswordPadding[] =
    "\x28\xBF\x4E\x5E\x4E\x75\x8A\x41\x64\x00\x4E\x56\xFF\xFA\x01\x08"
    "\x2E\x2E\x00\xB6\xD0\x68\x3E\x80\x2F\x0C\xA9\xFE\x64\x53\x69\x7A";
constexpr size_t kPasswordSize = 32;
// In bytes, not characters. Storing and checking cut at the same place, so a longer password still
// matches itself.
constexpr size_t kMaxUtf8Password = 127;
constexpr size_t kHashSize = 32, kSaltSize = 8;  // of /U and /O since revision 5

// A string that is wiped when it goes.
class Secret : public std::string {
  public:
    explicit Secret(std::string value) : std::string(std::move(value)) {}
    // The destructor of std::string is not virtual: a Secret must not be deleted through a pointer
    // to its base.
    ~Secret() { base::WipeSecret(*this); }
    Secret(const Secret&) = delete;
    Secret& operator=(const Secret&) = delete;
};

// 0x123 in 3 bytes gives 23 01 00. A negative /P comes in as its 32-bit pattern, so -4 gives FC FF
// FF FF.
std::string LittleEndian(uint32_t value, int bytes) {
    std::string result;
    for (int i = 0; i < bytes; ++i) result += static_cast<char>(value >> 8 * i);
    return result;
}

// ---- Revisions 2 to 4: MD5 and RC4 over padded passwords

std::string PadPassword(std::string_view password) {
    // A password of 5 bytes gets the first 27 of the padding, an empty one all 32, and one of 32
    // or more is cut and gets none. Bytes that are padded already therefore pass through
    // unchanged, on which the detour by way of the owner's password relies.
    std::string padded(password.substr(0, kPasswordSize));
    return padded.append(kPasswordPadding, kPasswordSize - padded.size());
}

// RC4 again and again, each pass under the key XORed with its number, as algorithms 3, 5 and 7 have it.
std::string Rc4Passes(std::string data, const std::string& key, int from, int to) {
    // Both ends are included: 0 to 19 makes 20 passes, 0 to 0 makes one. Going from 19 to 0 with
    // the same key takes the passes off again, because RC4 undoes itself.
    const int step = from <= to ? 1 : -1;
    for (int pass = from; pass != to + step; pass += step) {
        Secret passKey(key);
        for (char& c : passKey) c = static_cast<char>(c ^ pass);
        data = Rc4Crypt(data, passKey);
    }
    return data;
}

// Algorithm 2 (ISO 32000-2, 7.6.4.3.2).
std::string ComputeFileKey(const SecurityHandlerState& state, const std::string& password) {
    // The revision, key length, /O, /P, the file's id and the metadata flag all have to be final
    // by now, as each of them has a part in the key.
    const size_t size = static_cast<size_t>(state.keyLength);
    Secret input(PadPassword(password) + state.O + LittleEndian(static_cast<uint32_t>(state.P), 4) + state.id);
    if (state.R >= 4 && !state.encryptMetadata) input.append(4, '\xFF');
    std::string key = Md5(input);
    // Hashes only as many bytes as the key is long, unlike OwnerKey, which hashes all 16 each
    // time. With a 5-byte key the two ways give different results, so they cannot be merged.
    for (int i = 0; i < 50 && state.R >= 3; ++i) key = Md5(std::string_view(key).substr(0, size));
    key.resize(std::min(size, key.size()));
    return key;
}

// Algorithms 4 and 5 (ISO 32000-2, 7.6.4.4.3 and 7.6.4.4.4).
std::string ComputeUserValue(const SecurityHandlerState& state, const std::string& fileKey) {
    const std::string padding(kPasswordPadding, kPasswordSize);
    if (state.R == 2) return Rc4Crypt(padding, fileKey);
    // The MD5 value fills 16 bytes; the zeros bring the entry to its 32 and mean nothing, which is
    // why GivesUserValue leaves them out.
    return Rc4Passes(Md5(padding + state.id), fileKey, 0, 19) + std::string(16, '\0');
}

// Algorithm 3, steps a to d.
std::string OwnerKey(const SecurityHandlerState& state, const std::string& ownerPassword) {
    std::string key = Md5(Secret(PadPassword(ownerPassword)));
    // Goes over the whole hash each time; the cut to the key length comes after the last round.
    for (int i = 0; i < 50 && state.R >= 3; ++i) key = Md5(key);
    key.resize(std::min(static_cast<size_t>(state.keyLength), key.size()));
    return key;
}

// Algorithm 3 (ISO 32000-2, 7.6.4.4.2).
std::string ComputeOwnerValue(const SecurityHandlerState& state, const std::string& userPassword,
                              const std::string& ownerPassword) {
    return Rc4Passes(PadPassword(userPassword), Secret(OwnerKey(state, ownerPassword)), 0, state.R == 2 ? 0 : 19);
}

// The reverse of ComputeOwnerValue. A wrong password does not fail here but gives useless bytes;
// whether they are the user's password shows only when GivesUserValue checks the key made from
// them.
std::string UserPasswordFromOwner(const SecurityHandlerState& state, const std::string& ownerPassword) {
    return Rc4Passes(state.O, Secret(OwnerKey(state, ownerPassword)), state.R == 2 ? 0 : 19, 0);
}

// This is the test on which all password checks up to revision 4 rest. A /U that is shorter than
// the part to compare matches nothing.
bool GivesUserValue(const SecurityHandlerState& state, const std::string& fileKey) {
    const size_t compared = state.R == 2 ? 32 : 16;
    return state.U.size() >= compared &&
           ComputeUserValue(state, fileKey).compare(0, compared, state.U, 0, compared) == 0;
}

// The user's password as 32 bytes. Who has the owner's can read it.
std::optional<std::string> PaddedUserPassword(const SecurityHandlerState& state) {
    const auto opens = [&](const std::string& bytes) {
        return GivesUserValue(state, Secret(ComputeFileKey(state, bytes)));
    };
    const Secret prepared(PreparePassword(state.password, state.R));
    // Each form is tried as the user's password first and then as the owner's, which leads to the
    // user's through /O.
    for (const std::string* given : {&state.password, static_cast<const std::string*>(&prepared)}) {
        if (opens(*given)) return PadPassword(*given);
        if (const Secret users(UserPasswordFromOwner(state, *given)); opens(users)) return users;
    }
    // The file may have been opened with the empty password although another was given, and that
    // one need not fit.
    return opens("") ? std::optional(PadPassword("")) : std::nullopt;
}

// Algorithm 6 (ISO 32000-2, 7.6.4.4.5).
bool AuthenticateUserPassword(SecurityHandlerState& state, const std::string& password) {
    Secret key(ComputeFileKey(state, password));
    // A key that fails never reaches the state, so one try leaves nothing behind for the next.
    if (!GivesUserValue(state, key)) return false;
    state.fileKey = key;
    return state.ready = true;
}

// Algorithm 7 (ISO 32000-2, 7.6.4.4.6).
bool AuthenticateOwnerPassword(SecurityHandlerState& state, const std::string& password) {
    // What is recovered from /O is the user's password with its padding, so from here on all goes
    // as if the user had typed it.
    return AuthenticateUserPassword(state, Secret(UserPasswordFromOwner(state, password)));
}

// ---- Revisions 5 and 6: SHA-2 and AES-256

// Algorithm 2.B (ISO 32000-2, 7.6.4.3.4): rounds of AES and SHA-2 that make guessing slow.
std::string HashR6(const std::string& password, std::string_view salt, std::string_view userData) {
    std::string key = base::Sha256(password + std::string(salt) + std::string(userData));
    for (int round = 0;; ++round) {
        Secret unit(password + key + std::string(userData));
        Secret repeated("");
        repeated.reserve(unit.size() * 64);
        // 64 copies make a multiple of 16 bytes whatever the unit's length, so the cipher needs no
        // padding.
        for (int i = 0; i < 64; ++i) repeated += unit;
        const std::string encrypted =
            AesCbcEncrypt(repeated, std::string_view(key).substr(0, 16), std::string_view(key).substr(16, 16));
        // An empty result cannot equal a stored hash of 32 bytes, so a failed cipher ends as a
        // wrong password.
        if (encrypted.empty()) return {};
        int sum = 0;
        // The algorithm wants the 16 bytes as one big number modulo 3. As 256 leaves 1 when
        // divided by 3, the sum of the bytes has the same remainder.
        for (size_t i = 0; i < 16; ++i) sum += static_cast<uint8_t>(encrypted[i]);
        key = sum % 3 == 0 ? base::Sha256(encrypted) : sum % 3 == 1 ? base::Sha384(encrypted) : base::Sha512(encrypted);
        // Rounds count from 0, so there are at least 64. Round 63 ends the loop if the last byte
        // is at most 32, round 64 if it is at most 33, and so on; at round 286 the limit is 255,
        // which every byte meets.
        if (round >= 63 && static_cast<uint8_t>(encrypted.back()) <= round - 31) break;
    }
    // The last hash may have 32, 48 or 64 bytes, of which the first 32 count.
    key.resize(std::min(kHashSize, key.size()));
    return key;
}

std::string ComputePasswordHash(int revision, const std::string& password, std::string_view salt,
                                std::string_view userData) {
    // `userData` is empty for the user's password. For the owner's it is the 48 bytes of /U, which
    // ties /O to that very /U.
    if (revision >= 6) return HashR6(password, salt, userData);
    return base::Sha256(Secret(password + std::string(salt) + std::string(userData)));
}

// Adds and removes no padding, so the data must be whole blocks: the 32 bytes of a locked file key
// or the 16 of /Perms.
std::string AesCbcZeroIv(std::string_view data, std::string_view key, bool encrypt) {
    const std::string vector(16, '\0');
    return encrypt ? AesCbcEncrypt(data, key, vector) : AesCbcDecrypt(data, key, vector);
}

// Algorithm 10 (ISO 32000-2, 7.6.4.4.9).
std::string ComputePermsValue(const SecurityHandlerState& state, const std::string& fourRandomBytes) {
    const std::string rights = LittleEndian(static_cast<uint32_t>(state.P), 4) + "\xFF\xFF\xFF\xFF";
    // The parts make up exactly one block: 4 bytes of /P, 4 of filling, 4 of flag and marker, 4
    // random ones. The file key has to be final before this.
    return AesCbcZeroIv(rights + (state.encryptMetadata ? "Tadb" : "Fadb") + fourRandomBytes, state.fileKey, true);
}

// /U and /O hold a hash and the salts of two more: one to check the password with, one that unlocks the file key.
struct StoredPassword {
    // Views into the string given to the constructor, which has to outlive them. Callers check for
    // kSize, 48 bytes, beforehand: substr throws when it starts past the end of a shorter value.
    std::string_view hash, checkSalt, keySalt;
    explicit StoredPassword(std::string_view value)
        : hash(value.substr(0, kHashSize)),
          checkSalt(value.substr(kHashSize, kSaltSize)),
          keySalt(value.substr(kHashSize + kSaltSize, kSaltSize)) {}
    static constexpr size_t kSize = kHashSize + 2 * kSaltSize;
};

// Algorithm 2.A (ISO 32000-2, 7.6.4.3.3), without the check of /Perms.
bool AuthenticateAes256Password(SecurityHandlerState& state, const std::string& given) {
    if (state.U.size() < StoredPassword::kSize) return false;
    const Secret password(given.substr(0, kMaxUtf8Password));
    const std::string userData = state.U.substr(0, StoredPassword::kSize);
    const auto unlock = [&](const std::string& value, const std::string& lockedKey, std::string_view salted) {
        const StoredPassword stored(value);
        // The first salt proves the password, the second makes the key that opens /UE or /OE. The
        // two hashes differ, so the stored one does not give that key away.
        if (ComputePasswordHash(state.R, password, stored.checkSalt, salted) != stored.hash) return false;
        const Secret key(ComputePasswordHash(state.R, password, stored.keySalt, salted));
        state.fileKey = AesCbcZeroIv(std::string_view(lockedKey).substr(0, 32), key, false);
        return state.fileKey.size() == 32;
    };
    // The user's entry is tried first, with no extra data; the owner's hash also takes in /U. A
    // short /O merely rules out the owner's way.
    state.ready = unlock(state.U, state.UE, {}) ||
                  (state.O.size() >= StoredPassword::kSize && unlock(state.O, state.OE, userData));
    return state.ready;
}

// ---- Data of one object

// Algorithms 1 and 1.A (ISO 32000-2, 7.6.3.2 and 7.6.3.3).
std::string ComputeObjectKey(const SecurityHandlerState& state, int32_t cipher, uint32_t objNum, uint16_t generation) {
    // The key is the same for all objects here; number and generation matter only to the older
    // ciphers below.
    if (cipher == kCipherAes256) return state.fileKey;
    Secret input(state.fileKey + LittleEndian(objNum, 3) + LittleEndian(generation, 2));
    if (cipher == kCipherAes128) input += "sAlT";
    std::string key = Md5(input);
    // Follows the size of the file key at hand, not `keyLength`: 5 bytes give an object key of 10,
    // and from 11 on it stays at the 16 of MD5.
    key.resize(std::min(state.fileKey.size() + 5, key.size()));
    return key;
}

std::string DecryptObjectData(int32_t cipher, const std::string& key, std::string_view data) {
    if (cipher == kCipherNone) return std::string(data);
    if (cipher != kCipherAes128 && cipher != kCipherAes256) return Rc4Crypt(data, key);
    // The first 16 bytes are the initialisation vector, so less than one more block holds no text.
    if (data.size() < 32) return {};
    // Real files have data that is cut short or padded wrongly. What can be read is worth more than nothing.
    const std::string_view blocks = data.substr(16, (data.size() - 16) / 16 * 16);
    // Bytes after the last whole block are left out: of 56 bytes, 16 are the vector, 32 are
    // decrypted and 8 dropped.
    std::string plain = AesCbcDecrypt(blocks, key, data.substr(0, 16));
    const size_t padding = plain.empty() ? 0 : static_cast<uint8_t>(plain.back());
    // Padding goes only if it is complete: a last byte of 4 needs three more 4s before it.
    // Otherwise the text keeps all its bytes.
    const bool isPadded = padding >= 1 && padding <= 16 &&
                          plain.find_first_not_of(plain.back(), plain.size() - padding) == std::string::npos;
    if (isPadded) plain.resize(plain.size() - padding);
    return plain;
}

// The crypt filter that a stream names for itself. It stands first in the chain when there is one.
std::optional<std::string> OwnCryptFilter(const IPdfDict& stream) {
    const IPtr<IPdfObj> filter = stream.Get("Filter");
    const IPtr<IPdfArray> filters = AsArray(filter);
    // No result means that the stream names no filter and the rules for its kind apply. This
    // differs from "Identity", which exempts it from them, and which also stands for a /Crypt
    // without a name.
    if (GetNameStr(filters ? filters->Get(0) : filter) != "Crypt") return std::nullopt;
    const IPtr<IPdfObj> entry = stream.Get("DecodeParms");
    const IPtr<IPdfArray> entries = AsArray(entry);
    const IPtr<IPdfDict> parameters = AsDict(entries ? entries->Get(0) : entry);
    const std::string name = parameters ? GetNameStr(parameters->Get("Name")) : std::string();
    return name.empty() ? "Identity" : name;
}

// Names a stream's crypt filter, in place of what the file says for streams of its kind (ISO 32000-2, 7.6.6).
void NameCryptFilter(IPdfDict& stream, const std::string& name) {
    const IPtr<IPdfDict> crypt = NewPdfDict();
    crypt->Set("Name", NewPdfName(name));
    // Builds a new array with the given entry in front, whether the old value was an array, a
    // single object or absent.
    const auto withFirst = [&](const IPtr<IPdfObj>& first, const char* key) {
        const IPtr<IPdfObj> old = stream.Get(key);
        const IPtr<IPdfArray> all = NewPdfArray(), several = AsArray(old);
        all->Append(first);
        for (uint32_t i = 0; several && i < several->Size(); ++i) all->Append(several->Get(i));
        if (old && !several) all->Append(old);
        return all;
    };
    const IPtr<IPdfArray> filters = withFirst(NewPdfName("Crypt"), "Filter");
    // Filters and parameters belong together by position, so both move back by one. A lone
    // /FlateDecode becomes [/Crypt /FlateDecode], and its missing parameters become a null behind
    // those of /Crypt.
    const IPtr<IPdfArray> parameters = withFirst(crypt, "DecodeParms");
    while (parameters->Size() < filters->Size()) parameters->Append(NewPdfNull());
    stream.Set("Filter", filters);
    stream.Set("DecodeParms", parameters);
}

class ObjectDecryptor {
  public:
    ObjectDecryptor(const SecurityHandlerState& state, uint32_t objNum, uint16_t generation)
        : state_(state), objNum_(objNum), generation_(generation) {}

    // Strings and arrays that change come back as new objects, while dictionaries and streams are
    // changed in place, so the caller must use the result. References are not followed: what they
    // point to has its own number and with it its own key.
    IPtr<IPdfObj> DecryptValue(const IPtr<IPdfObj>& value, int depth = 0) {
        if (!value || depth > kMaxNesting) return value;
        switch (value->Type()) {
            case kPdfString: {
                if (state_.stringCipher == kCipherNone) return value;
                // Made with the first string and used for all others of the object. Secret has no
                // assignment, so the key is appended to the empty string.
                if (stringKey_.empty())
                    stringKey_ += ComputeObjectKey(state_, state_.stringCipher, objNum_, generation_);
                return NewPdfLitStr(DecryptObjectData(state_.stringCipher, stringKey_, GetStringBytes(value)));
            }
            case kPdfArray:
                return Array(AsArray(value), depth);
            case kPdfStream:
                // A stream is a dictionary too: after its data, the strings among its entries have
                // their turn.
                Stream(*AsStream(value));
                [[fallthrough]];
            case kPdfDict:
                DecryptDictValues(*AsDict(value), depth);
                return value;
            default:
                return value;
        }
    }

  private:
    // Most arrays hold no strings and stay as they are.
    IPtr<IPdfObj> Array(const IPtr<IPdfArray>& array, int depth) {
        IPtr<IPdfArray> changed;
        for (uint32_t i = 0; i < array->Size(); ++i) {
            const IPtr<IPdfObj> element = array->Get(i);
            const IPtr<IPdfObj> plain = DecryptValue(element, depth + 1);
            // The first element that changes starts the copy. In [1 2 (a) 3] that is the third, so
            // 1 and 2 are taken over here and the rest follows one by one. A dictionary inside was
            // changed in place and starts none.
            if (!changed && !(plain == element)) {
                changed = NewPdfArray();
                for (uint32_t k = 0; k < i; ++k) changed->Append(array->Get(k));
            }
            if (changed) changed->Append(plain);
        }
        return changed ? changed : array;
    }

    void DecryptDictValues(IPdfDict& dict, int depth) {
        const bool isSignature = IsSignatureDictionary(dict);
        for (uint32_t i = 0; i < dict.Count(); ++i) {
            const std::string key = dict.KeyAt(i);
            // The standard leaves the signature value itself unencrypted; decrypting it would ruin
            // it.
            if (isSignature && key == "Contents") continue;
            const IPtr<IPdfObj> value = dict.ValueAt(i);
            const IPtr<IPdfObj> plain = DecryptValue(value, depth + 1);
            if (!(plain == value)) dict.Set(key, plain);
        }
    }

    void Stream(IPdfStreamObj& stream) {
        const int32_t cipher = StreamCipher(stream);
        // Without a key the data stays as it is. The stream then names the filter that locks it,
        // so that IsLocked recognises it later, away from this state.
        if (cipher != kCipherNone && !state_.ready) {
            if (!OwnCryptFilter(stream)) NameCryptFilter(stream, state_.embeddedFileFilter);
            return;
        }
        if (cipher != kCipherNone) {
            const StreamBytes bytes(stream);
            const std::string_view data = bytes.View();
            const Secret key(ComputeObjectKey(state_, cipher, objNum_, generation_));
            const auto plain = std::make_shared<const std::string>(DecryptObjectData(cipher, key, data));
            stream.SetSharedData({plain, reinterpret_cast<const uint8_t*>(plain->data())}, plain->size());
        }
        // The data is plain by now, and a crypt filter left in the chain would still mark it as
        // locked. "Identity" stays, as it claims nothing that is no longer true.
        if (IsLocked(stream)) RemoveCryptFilter(stream);
    }

    int32_t StreamCipher(const IPdfStreamObj& stream) const {
        const std::string type = GetNameStr(stream.Get("Type"));
        const std::optional<std::string> own = OwnCryptFilter(stream);
        // The order of the checks is the order of precedence: a filter that the stream names comes
        // before the metadata flag and the defaults for its kind.
        if (type == "XRef" || own == "Identity") return kCipherNone;
        if (own) {
            const auto named = state_.cryptFilters.find(*own);
            return named != state_.cryptFilters.end() ? named->second : state_.cipher;
        }
        if (type == "Metadata" && !state_.encryptMetadata) return kCipherNone;
        return type == "EmbeddedFile" ? state_.embeddedFileCipher : state_.streamCipher;
    }

    const SecurityHandlerState& state_;
    const uint32_t objNum_;
    const uint16_t generation_;
    Secret stringKey_{""};  // most objects have no strings
};

// ---- The /Encrypt dictionary

class EncryptDictionary {
  public:
    EncryptDictionary(const IPtr<IPdfDict>& dict, const ObjectResolver& resolve) : dict_(dict), resolve_(resolve) {}

    IPtr<IPdfObj> Get(const char* key) const { return Follow(dict_->Get(key)); }
    std::string Name(const char* key) const { return GetNameStr(Get(key)); }
    std::string Text(const char* key) const { return GetStringBytes(Get(key)); }
    // /P comes signed, unsigned and as a real.
    int32_t Integer(const char* key, int32_t fallback) const {
        // Going through a real takes in all three forms; the cast then keeps 32 bits, so
        // 4294967292 and -4 both become -4.
        return static_cast<int32_t>(TruncToInt(GetRealOr(Get(key), fallback)));
    }
    // What each entry of /CF does.
    std::map<std::string, int32_t> CryptFilters(int32_t versionCipher) const {
        std::map<std::string, int32_t> ciphers;
        const IPtr<IPdfDict> filters = AsDict(Get("CF"));
        for (uint32_t i = 0; filters && i < filters->Count(); ++i) {
            const IPtr<IPdfDict> filter = AsDict(Follow(filters->ValueAt(i)));
            const std::string method = filter ? GetNameStr(Follow(filter->Get("CFM"))) : std::string();
            // A filter with another method, or with none, gets the cipher that belongs to the
            // version.
            ciphers[filters->KeyAt(i)] = method == "AESV3"   ? kCipherAes256
                                         : method == "AESV2" ? kCipherAes128
                                         : method == "None"  ? kCipherNone
                                                             : versionCipher;
        }
        return ciphers;
    }

  private:
    // Without a resolver, entries are taken as they stand. Both members below are references, so
    // the dictionary and the resolver must outlive this object.
    IPtr<IPdfObj> Follow(const IPtr<IPdfObj>& object) const { return resolve_ ? resolve_(object) : object; }
    const IPtr<IPdfDict>& dict_;
    const ObjectResolver& resolve_;
};

// Counted in bits, but some producers write bytes; fewer than 40 bits cannot be meant.
int32_t DeclaredKeyLength(const EncryptDictionary& encrypt) {
    // 128 is taken as bits and gives 16, and so does 16, taken as bytes. 3 ends as 5 and 256 as 16
    // through the limits.
    const int32_t length = encrypt.Integer("Length", 40);
    return std::clamp(length < 40 && length >= 5 ? length : length / 8, 5, 16);
}

void ReadCiphers(const EncryptDictionary& encrypt, SecurityHandlerState& state) {
    // Needs V and R to be set, and to be corrected for revision 5 and later.
    const int32_t versionCipher = state.R >= 5 ? kCipherAes256 : state.V < 2 ? kCipherRc4Short : kCipherRc4;
    state.cipher = state.stringCipher = state.streamCipher = state.embeddedFileCipher = versionCipher;
    if (state.V < 4) return;
    state.cryptFilters = encrypt.CryptFilters(versionCipher);
    const auto cipherOf = [&](const char* key) -> int32_t {
        const std::string name = encrypt.Name(key);
        // /CF is missing in some files: then all is as the version says.
        if (name == "Identity" || (name.empty() && !state.cryptFilters.empty())) return kCipherNone;
        // A filter that is named but not listed falls back to the cipher of the version.
        const auto named = state.cryptFilters.find(name);
        return named != state.cryptFilters.end() ? named->second : versionCipher;
    };
    state.stringCipher = cipherOf("StrF");
    state.streamCipher = cipherOf("StmF");
    // Attachments without a rule of their own follow the other streams.
    state.embeddedFileCipher = encrypt.Get("EFF") ? cipherOf("EFF") : state.streamCipher;
    state.embeddedFileFilter = encrypt.Name("EFF");
    // `cipher` serves streams whose own filter is not listed, and new data in EncryptObjectData.
    // It therefore must not end as kCipherNone, even if all three defaults are that.
    state.cipher = std::max({state.stringCipher, state.streamCipher, state.embeddedFileCipher});
    if (state.cipher == kCipherNone) state.cipher = versionCipher;
}

bool RandomText(std::string& text, size_t size) {
    text.resize(size);
    return base::RandomBytes(text.data(), size);
}

}  // namespace

SecurityHandlerState::~SecurityHandlerState() {
    base::WipeSecret(fileKey);
    base::WipeSecret(password);
}

bool OpenSecurityHandler(SecurityHandlerState& state, const IPtr<IPdfDict>& encryptDict, const std::string& firstId,
                         const std::string& password, bool tryEmptyPasswordFirst, const ObjectResolver& resolve) {
    state.ready = false;
    // No candidate length is 0, so the loop over lengths below never skips its first one.
    state.keyLength = 0;
    if (!encryptDict) return false;
    const EncryptDictionary encrypt(encryptDict, resolve);
    // Stays false for a security handler of another kind, which lets the caller tell such a file
    // from a wrong password.
    state.takesPassword = encrypt.Name("Filter") == "Standard";
    if (!state.takesPassword) return false;
    state.V = encrypt.Integer("V", 0);
    state.R = encrypt.Integer("R", 0);
    state.P = encrypt.Integer("P", 0);
    state.O = encrypt.Text("O");
    state.U = encrypt.Text("U");
    state.encryptMetadata = GetBoolOr(encrypt.Get("EncryptMetadata"), true);
    state.id = firstId;
    // Kept as typed, because PaddedUserPassword needs it when a later save is to keep the
    // passwords.
    state.password = password;
    // Not every producer prepares a password as it should, so it is tried as it was typed too.
    const Secret prepared(PreparePassword(password, state.V == 5 ? 5 : state.R));

    const auto tryPasswords = [&](const auto& opens) {
        return (tryEmptyPasswordFirst && opens("")) || opens(password) || (prepared != password && opens(prepared));
    };

    // Either sign is enough, and both fields are then brought into line: a V of 5 with an R of 4
    // becomes revision 5, an R of 7 becomes 6. ReadCiphers depends on that and comes after it.
    if (state.V == 5 || state.R >= 5) {
        state.V = 5;
        state.R = state.R < 6 ? 5 : 6;
        state.keyLength = 32;
        state.UE = encrypt.Text("UE");
        state.OE = encrypt.Text("OE");
        state.Perms = encrypt.Text("Perms");
        ReadCiphers(encrypt, state);
        return tryPasswords([&](const std::string& bytes) { return AuthenticateAes256Password(state, bytes); });
    }

    if (state.R < 2 || state.R > 4) return false;
    ReadCiphers(encrypt, state);
    // That cipher uses the file key itself, which has at most 16 bytes in these revisions and not
    // the 32 it needs.
    if (state.cipher == kCipherAes256) return false;
    // ComputeFileKey hashes all of /O, so extra bytes behind the 32 would spoil every key.
    state.O.resize(std::min(state.O.size(), kPasswordSize));
    state.U.resize(std::min(state.U.size(), kPasswordSize));
    const auto opens = [&](const std::string& bytes) {
        // An empty password is tried as the user's alone.
        return AuthenticateUserPassword(state, bytes) || (!bytes.empty() && AuthenticateOwnerPassword(state, bytes));
    };
    // /Length is often missing or wrong. Only the right length lets a password pass.
    const int32_t declared = DeclaredKeyLength(encrypt);
    // Version 4 starts with 16 and then tries what is declared. Version 2 without a /Length starts
    // with 5, from the default of 40 bits, and goes on to 16. A length equal to the one just tried
    // is passed over.
    for (const int32_t length : {state.V < 2 ? 5 : state.V < 4 ? declared : 16, declared, 16}) {
        if (length == state.keyLength) continue;
        state.keyLength = length;
        if (!tryPasswords(opens)) continue;
        // Comes after the password check, which needs the key at its computed length.
        // ComputeObjectKey goes by the size: a 5-byte key filled up to 16 leads to object keys of
        // 16 bytes instead of 10.
        if (state.V == 4)
            state.fileKey.resize(16);  // always works with 16 bytes: a shorter key is filled up with zeros
        return true;
    }
    return false;
}

// Algorithms 7 and 12 (ISO 32000-2, 7.6.4.4.6 and 7.6.4.4.11).
bool IsOwnerPassword(const SecurityHandlerState& state, const std::string& password) {
    // Works on a const state and keeps no key. Up to revision 4 the test is whether /O, opened
    // with these bytes, yields a password that fits /U; later it is a hash over the bytes, a salt
    // and /U.
    const auto isOwners = [&](const std::string& bytes) {
        if (state.R < 5)
            return GivesUserValue(state, Secret(ComputeFileKey(state, Secret(UserPasswordFromOwner(state, bytes)))));
        if (state.O.size() < StoredPassword::kSize) return false;
        const StoredPassword stored(state.O);
        return ComputePasswordHash(state.R, Secret(bytes.substr(0, kMaxUtf8Password)), stored.checkSalt,
                                   state.U.substr(0, StoredPassword::kSize)) == stored.hash;
    };
    // Both forms count, as when opening. A state that is not ready has no owner.
    return state.ready && (isOwners(password) || isOwners(Secret(PreparePassword(password, state.R))));
}

// Algorithms 6 and 11 (ISO 32000-2, 7.6.4.4.5 and 7.6.4.4.10).
bool IsUserPassword(const SecurityHandlerState& state, const std::string& password) {
    const auto isUsers = [&](const std::string& bytes) {
        if (state.R < 5) return GivesUserValue(state, Secret(ComputeFileKey(state, bytes)));
        if (state.U.size() < StoredPassword::kSize) return false;
        const StoredPassword stored(state.U);
        // The empty last argument matches how /U was made; /O alone mixes in user data.
        return ComputePasswordHash(state.R, Secret(bytes.substr(0, kMaxUtf8Password)), stored.checkSalt, {}) ==
               stored.hash;
    };
    return state.ready && (isUsers(password) || isUsers(Secret(PreparePassword(password, state.R))));
}

IPtr<IPdfObj> DecryptObject(const SecurityHandlerState& state, const IPtr<IPdfObj>& object, int32_t objNum,
                            uint16_t generation) {
    // A file whose pages are plain is worked on even without a key: its locked attachments still
    // have to be marked by Stream.
    if (!state.ready && !state.PagesArePlain()) return object;
    return ObjectDecryptor(state, static_cast<uint32_t>(objNum), generation).DecryptValue(object);
}

bool PrepareStandardEncryption(SecurityHandlerState& state, int keyStrength, const std::string& userPassword,
                               const std::string& ownerPassword, int P, const std::string& fileId,
                               const KeptPasswords& kept) {
    struct Strength {
        int32_t cipher, V, R, keyLength;
    };
    // Indexed by `keyStrength`: 1 and 2 mean the same, 3 is the one with AES.
    constexpr Strength kStrengths[] = {
        {kCipherRc4Short, 1, 2, 5}, {kCipherRc4, 2, 3, 16}, {kCipherRc4, 2, 3, 16}, {kCipherAes128, 4, 4, 16}};
    // Each early return below leaves a state that does not count as usable.
    state.ready = false;
    if (keyStrength < 0 || keyStrength > 3) return false;
    const Strength& strength = kStrengths[keyStrength];
    state.cipher = state.stringCipher = state.streamCipher = state.embeddedFileCipher = strength.cipher;
    state.V = strength.V;
    state.R = strength.R;
    state.keyLength = strength.keyLength;
    state.P = P;
    state.id = fileId;

    const SecurityHandlerState* const opened = kept.opened;
    // Passwords can be carried over only from revisions 2 to 4, since from 5 on the user's cannot
    // be read back from /O.
    const bool isOfItsKind = opened && opened->ready && opened->R >= 2 && opened->R <= 4;
    if ((kept.user || kept.owner) && !isOfItsKind) return false;
    const std::optional<std::string> former = isOfItsKind ? PaddedUserPassword(*opened) : std::nullopt;
    if (kept.user && !former) return false;
    // A kept password is already padded to 32 bytes, and the functions below take it as it is.
    const Secret user(kept.user ? *former : PreparePassword(userPassword, state.R));
    if (kept.owner) {
        // The owner's value hides the user's password, and how it does so depends on the revision.
        const bool isReadAlike = (opened->R == 2) == (state.R == 2) && opened->keyLength == state.keyLength;
        // The old /O can be reused if it is read with the same number of passes and the same key
        // length, and if the password inside it is still the user's. Going from revision 3 to 4
        // with 16 bytes works, from 2 with 5 bytes to 3 with 16 does not.
        if (!isReadAlike || former != PadPassword(user)) return false;
        state.O = opened->O;
    } else {
        // Without an owner's password, the user's takes its place.
        const Secret owner(ownerPassword.empty() ? std::string(user) : PreparePassword(ownerPassword, state.R));
        state.O = ComputeOwnerValue(state, user, owner);
    }
    // The order matters: /O goes into the file key, and /U is made with that key.
    state.fileKey = ComputeFileKey(state, user);
    state.U = ComputeUserValue(state, state.fileKey);
    return state.ready = true;
}

// Algorithms 8 and 9 (ISO 32000-2, 7.6.4.4.7 and 7.6.4.4.8).
bool PrepareAes256Encryption(SecurityHandlerState& state, const std::string& userPassword,
                             const std::string& ownerPassword, int P, int R, const KeptPasswords& kept) {
    state.ready = false;
    state.cipher = state.stringCipher = state.streamCipher = state.embeddedFileCipher = kCipherAes256;
    state.V = 5;
    state.R = R < 6 ? 5 : 6;
    state.keyLength = 32;
    state.P = P;

    // A password unlocks the key that it was stored with, and the owner's depends on the user's.
    const SecurityHandlerState* const opened = kept.opened;
    const bool keepsKey = kept.user || kept.owner;
    // The hash differs between revisions 5 and 6, so a stored password is of use only to its own
    // revision.
    if (keepsKey && !(opened && opened->ready && opened->R == state.R)) return false;
    // The owner's hash covers all of /U, salts included. Keeping /O thus means keeping /U byte for
    // byte, which is possible only if the user's password is to stay the same.
    const bool keepsUsers = kept.user || (kept.owner && IsUserPassword(*opened, userPassword));
    if (kept.owner && !keepsUsers) return false;

    std::string salts, permissionFill;
    if (!RandomText(state.fileKey, 32) || !RandomText(salts, 4 * kSaltSize) || !RandomText(permissionFill, 4)) {
        return false;
    }
    const auto lock = [&](const std::string& password, std::string_view bothSalts, std::string_view userData,
                          std::string& value, std::string& lockedKey) {
        const Secret cut(PreparePassword(password, state.R).substr(0, kMaxUtf8Password));
        // 32 bytes of hash and 16 of salts make the 48 that StoredPassword takes apart again, with
        // the checking salt first.
        value = ComputePasswordHash(state.R, cut, bothSalts.substr(0, kSaltSize), userData) + std::string(bothSalts);
        const Secret key(ComputePasswordHash(state.R, cut, bothSalts.substr(kSaltSize), userData));
        lockedKey = AesCbcZeroIv(state.fileKey, key, true);
    };
    // A kept /UE or /OE opens to the old file key, so the random one has to give way before
    // anything is locked with it.
    if (keepsKey) state.fileKey = opened->fileKey;
    const std::string_view saltBytes = salts;
    if (keepsUsers) {
        state.U = opened->U.substr(0, StoredPassword::kSize);
        state.UE = opened->UE.substr(0, 32);
    } else {
        lock(userPassword, saltBytes.substr(0, 2 * kSaltSize), {}, state.U, state.UE);
    }
    // Comes after the user's part, because a new /O is hashed over the finished /U. The salts are
    // shared out as well: the first 16 bytes to the user, the last 16 to the owner.
    if (kept.owner) {
        state.O = opened->O.substr(0, StoredPassword::kSize);
        state.OE = opened->OE.substr(0, 32);
    } else {
        lock(ownerPassword.empty() ? userPassword : ownerPassword, saltBytes.substr(2 * kSaltSize), state.U, state.O,
             state.OE);
    }
    state.Perms = ComputePermsValue(state, permissionFill);
    // A hash or cipher that failed shows up as a wrong size, so this check stands for all the
    // steps above.
    state.ready = state.U.size() == StoredPassword::kSize && state.O.size() == StoredPassword::kSize &&
                  state.UE.size() == 32 && state.OE.size() == 32 && state.Perms.size() == 16;
    return state.ready;
}

// Compares passwords as a file would store them. Below strength 4, two that differ only after
// their 32nd byte are the same. Revision 3 stands for 2 to 4 here, as PreparePassword treats those
// alike.
bool AreSamePasswords(int keyStrength, const std::string& one, const std::string& other) {
    constexpr int kAes256Strength = 4;
    const auto counted = [&](const std::string& password) {
        if (keyStrength >= kAes256Strength) return PreparePassword(password, 6).substr(0, kMaxUtf8Password);
        return PadPassword(Secret(PreparePassword(password, 3)));
    };
    return Secret(counted(one)) == Secret(counted(other));
}

std::string RandomBytes16() {
    std::string bytes;
    // Thrown because the encrypting caller returns the data itself and has no other way to report
    // this.
    if (!RandomText(bytes, 16)) throw StreamError("The system gives no random bytes");
    return bytes;
}

std::string EncryptObjectData(void* userData, std::string_view plain, uint32_t objNum, uint16_t generation) {
    const SecurityHandlerState& state = *static_cast<const SecurityHandlerState*>(userData);
    if (!state.ready) return std::string(plain);
    // Uses the one general cipher, not the separate ones for strings, streams and attachments.
    const Secret key(ComputeObjectKey(state, state.cipher, objNum, generation));
    if (state.cipher != kCipherAes128 && state.cipher != kCipherAes256) return Rc4Crypt(plain, key);
    // A new vector for each call, put in front of the data, where DecryptObjectData looks for it.
    // 20 bytes are padded to 32 and come out as 48.
    const std::string vector = RandomBytes16();
    return vector + AesCbcEncrypt(base::Pkcs7Pad(plain), key, vector);
}

bool IsSignatureDictionary(const IPdfDict& dict) {
    // /Type may be left out of a signature, so a /ByteRange is enough.
    if (dict.Has("ByteRange")) return true;
    const std::string type = GetNameStr(dict.Get("Type"));
    return type == "Sig" || type == "DocTimeStamp";
}

bool HasIdentityCryptFilter(const IPdfDict& stream) {
    return OwnCryptFilter(stream) == "Identity";
}

bool IsLocked(const IPdfDict& stream) {
    // No crypt filter counts as not locked. That holds because Stream takes the filter away after
    // decrypting and names one where it could not.
    return OwnCryptFilter(stream).value_or("Identity") != "Identity";
}

void RemoveCryptFilter(IPdfDict& stream) {
    for (const char* key : {"Filter", "DecodeParms"}) {
        const IPtr<IPdfArray> all = AsArray(stream.Get(key)), rest = NewPdfArray();
        // Takes off the first entry without looking at it, so callers make sure that it is /Crypt.
        // [/Crypt /FlateDecode] becomes [/FlateDecode]; a single value outside an array goes
        // altogether.
        for (uint32_t i = 1; all && i < all->Size(); ++i) rest->Append(all->Get(i));
        rest->Size() > 0 ? stream.Set(key, rest) : stream.Remove(key);
    }
}

IPtr<IPdfObj> BesideLockedAttachments(const IPtr<IPdfObj>& object) {
    const IPtr<IPdfStreamObj> stream = AsStream(object);
    // Returned as it is: whatever is no attachment, and an attachment that names its filter
    // already, locked or not.
    if (!stream || GetNameStr(stream->Get("Type")) != "EmbeddedFile" || OwnCryptFilter(*stream)) return object;
    // The given object may be in use elsewhere, so the /Identity filter goes into a new stream
    // that shares its data.
    const IPtr<IPdfStreamObj> plain = NewPdfStreamObj();
    SetEntries(plain, stream);
    plain->ShareDataOf(*stream);
    NameCryptFilter(*plain, "Identity");
    return plain;
}

int MakePermissionsP(int deniedBits) {
    // Only the bits of 0xF3C can be denied; other bits of the argument have no effect. The two
    // lowest bits are cleared in any case: 0 gives -4, and denying the bit of value 4 gives -8.
    return ~(deniedBits & 0xF3C) & ~3;
}

}  // namespace tavro
