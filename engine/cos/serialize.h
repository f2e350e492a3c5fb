#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/cos/object.h"

namespace tavro {

// The PDF text of any object; IPdfObj::Serialize of every kind ends here. The same object always gives the same bytes.
void SerializeObject(const IPdfObj& object, const IPtr<IPdfStream>& out);
std::string SerializedText(const IPtr<IPdfObj>& object);  // none for null

// "12 0 obj ... endobj". Strings and stream data inside pass through the thread's encryptor.
void WriteIndirectObject(const IPtr<IPdfStream>& out, uint32_t objNum, uint16_t generation,
                         const IPtr<IPdfObj>& object);
// Writes an object past the encryptor.
void WritePlainObject(const IPtr<IPdfStream>& out, uint32_t objNum, uint16_t generation, const IPtr<IPdfObj>& object);
void WriteToStream(const IPtr<IPdfStream>& out, const std::string& text);

// Takes the plain bytes and the number of the object that holds them; the result may differ in length.
using StringEncryptFn = std::string (*)(void* userData, std::string_view plain, uint32_t objNum, uint16_t generation);

// Holds for the calling thread until it is set back with null and null.
void SetStringEncryptor(StringEncryptFn callback, void* userData);
// Up to four objects, such as the encryption dictionary, stay plain.
void ExcludeObjectFromEncryption(uint32_t objNum);
std::string EncryptForCurrentObject(std::string_view bytes);

}  // namespace tavro
