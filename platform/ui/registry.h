#pragma once

// Settings of the user, kept in a file that only the user can read. Keys are paths with "\", values have types. Names
// count with their case, because some of them are paths of files. Changes are on disk when the key is closed.

#include <string>
#include <vector>

#include "platform/ui/types.h"

using HKEY = struct RegistryKey*;
using LSTATUS = int32_t;
inline const HKEY HKEY_CURRENT_USER = reinterpret_cast<HKEY>(UINT_PTR{0x80000001});
constexpr LSTATUS ERROR_SUCCESS = 0, ERROR_FILE_NOT_FOUND = 2, ERROR_INVALID_HANDLE = 6, ERROR_MORE_DATA = 234,
                  ERROR_NO_MORE_ITEMS = 259;
constexpr DWORD REG_SZ = 1, REG_BINARY = 3, REG_DWORD = 4, REG_MULTI_SZ = 7;
constexpr DWORD KEY_QUERY_VALUE = 0x0001, KEY_SET_VALUE = 0x0002, KEY_READ = 0x20019, KEY_WRITE = 0x20006;

LSTATUS RegOpenKeyExW(HKEY parent, LPCWSTR path, DWORD options, DWORD access, HKEY* key);
LSTATUS RegCreateKeyExW(HKEY parent, LPCWSTR path, DWORD reserved, LPWSTR className, DWORD options, DWORD access,
                        void* security, HKEY* key, DWORD* disposition);
LSTATUS RegCloseKey(HKEY key);
// `size` is in bytes: the room at `data`, then what the value takes. Null data asks for the size only.
LSTATUS RegQueryValueExW(HKEY key, LPCWSTR name, DWORD* reserved, DWORD* type, BYTE* data, DWORD* size);
LSTATUS RegSetValueExW(HKEY key, LPCWSTR name, DWORD reserved, DWORD type, const BYTE* data, DWORD size);
LSTATUS RegDeleteValueW(HKEY key, LPCWSTR name);
LSTATUS RegDeleteTreeW(HKEY key, LPCWSTR path);
// The keys directly below that one.
std::vector<std::u16string> RegSubkeyNames(HKEY parent, LPCWSTR path);
// In the order of the names. `nameLength` is in characters: the room with the zero, then the length without it.
LSTATUS RegEnumValueW(HKEY key, DWORD index, LPWSTR name, DWORD* nameLength, DWORD* reserved, DWORD* type, BYTE* data,
                      DWORD* size);
