/*
 * Keeps the Windows registry calls working on an INI file in the configuration folder, through one
 * shared QSettings. A key is just the path of a group: GroupOf builds it from a parent and a path,
 * and values are stored under it as text that Encode writes and Decode reads back. Changes reach
 * the file at the latest when the key that made them is closed, so each opened or created key
 * needs its RegCloseKey.
 */
#include "platform/ui/registry.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QSettings>
#include <cstring>
#include <memory>

#include "platform/base/files.h"
#include "platform/base/text.h"
#include "platform/ui/drawing/drawing_objects.h"

using namespace desktop;

// Made by RegOpenKeyExW and RegCreateKeyExW and deleted by RegCloseKey. HKEY_CURRENT_USER is only
// a marker for the root and must not be dereferenced.
struct RegistryKey {
    QString path;  // the group of its values, ending with "/"
    bool changed = false;
};

namespace {

QSettings& Store() {
    static const std::unique_ptr<QSettings> store = [] {
        const std::string path = base::ConfigFolder() + "/settings.ini";
        // The file is created here, so that it is private from the start; later writes keep its mode.
        const int file = open(path.c_str(), O_CREAT | O_WRONLY | O_CLOEXEC, 0600);
        if (file >= 0) {
            // The mode given to open counts only for a new file; this narrows one that was there
            // before.
            fchmod(file, 0600);
            close(file);
        }
        return std::make_unique<QSettings>(QString::fromStdString(path), QSettings::IniFormat);
    }();
    return *store;
}

// Names may hold the signs that separate groups: some are paths of files.
QString Escaped(QString name) {
    // The percent sign goes first, or those of the new codes would be escaped again: "a/b%"
    // becomes "a%2Fb%25". A lone "%" can thus stand for the empty name, since a real one turns
    // into "%25".
    return name.isEmpty() ? QString("%") : name.replace('%', "%25").replace('/', "%2F").replace('\\', "%5C");
}
// The opposite order, with "%25" last: "%252F" has to give back "%2F" and not "/".
QString Unescaped(QString name) {
    return name == "%" ? QString() : name.replace("%5C", "\\").replace("%2F", "/").replace("%25", "%");
}

// The result is empty for the root and otherwise ends with "/", which callers cut off with
// chopped(1). "Software\App" under the root gives "Software/App/"; an empty path gives the group
// of the key itself.
QString GroupOf(HKEY parent, LPCWSTR path) {
    QString group = parent == HKEY_CURRENT_USER ? QString() : parent->path;
    for (const QString& part : ToQString(path).split('\\', Qt::SkipEmptyParts)) group += Escaped(part) + '/';
    return group;
}

// A group exists only through what is in it, so a key that was created but never given a value is
// not found.
bool Exists(const QString& group) {
    QSettings& store = Store();
    store.beginGroup(group.chopped(1));
    const bool some = !store.childKeys().isEmpty() || !store.childGroups().isEmpty();
    store.endGroup();
    return some;
}

// A value is kept as text with its type in front, so that the file can be read and mended by hand.
struct Kind {
    DWORD type;
    const char* name;
};
// The names are part of the file format: values written under a name that is no longer here cannot
// be read.
constexpr Kind kKinds[] = {{REG_SZ, "text:"}, {REG_DWORD, "number:"}, {REG_MULTI_SZ, "list:"}, {REG_BINARY, "bytes:"}};

QString Encode(DWORD type, const QByteArray& data) {
    const auto* units = reinterpret_cast<const QChar*>(data.constData());
    QString text(units, data.size() / qsizetype{sizeof(QChar)});
    switch (type) {
        case REG_SZ:
            return text.left(text.indexOf(QChar(0)) < 0 ? text.size() : text.indexOf(QChar(0)));
        case REG_MULTI_SZ:
            while (text.endsWith(QChar(0))) text.chop(1);
            // Items end with a zero in memory and are separated by line breaks in the file:
            // "a\0b\0\0" is kept as "a\nb". Line breaks inside an item are escaped first, so the
            // two cannot be confused.
            return text.replace('%', "%25").replace('\n', "%0A").replace(QChar(0), "\n");
        case REG_DWORD: {
            uint32_t number = 0;
            std::memcpy(&number, data.constData(), std::min<size_t>(sizeof number, static_cast<size_t>(data.size())));
            return QString::number(number);
        }
    }
    return QString::fromLatin1(data.toHex());
}

QByteArray Decode(DWORD type, QString text) {
    if (type == REG_DWORD) {
        const uint32_t number = text.toUInt();
        return {reinterpret_cast<const char*>(&number), sizeof number};
    }
    if (type == REG_BINARY) return QByteArray::fromHex(text.toLatin1());
    if (type == REG_MULTI_SZ) {
        // Together with the zero added below, this restores the double end of a list: "a\nb" gives
        // "a\0b\0\0", and an empty list a single zero.
        if (!text.isEmpty()) text += QChar(0);
        text.replace('\n', QChar(0)).replace("%0A", "\n").replace("%25", "%");
    }
    text += QChar(0);
    return {reinterpret_cast<const char*>(text.constData()), text.size() * qsizetype{sizeof(QChar)}};
}

LSTATUS Give(const QString& stored, DWORD* type, BYTE* data, DWORD* size) {
    for (const Kind& kind : kKinds) {
        if (!stored.startsWith(kind.name)) continue;
        if (type) *type = kind.type;
        const QByteArray value = Decode(kind.type, stored.mid(qsizetype(std::strlen(kind.name))));
        const DWORD needed = static_cast<DWORD>(value.size());
        const DWORD room = size ? *size : 0;
        // The needed size is reported even when the room is too small, so a caller can ask first
        // and then fetch. "text:ab" needs 3 units, 6 bytes; with room for 4 it returns
        // ERROR_MORE_DATA and sets the size to 6.
        if (size) *size = needed;
        if (!data) return ERROR_SUCCESS;
        if (room < needed) return ERROR_MORE_DATA;
        std::memcpy(data, value.constData(), needed);
        return ERROR_SUCCESS;
    }
    return ERROR_FILE_NOT_FOUND;
}

}  // namespace

LSTATUS RegOpenKeyExW(HKEY parent, LPCWSTR path, DWORD, DWORD, HKEY* key) {
    const QString group = GroupOf(parent, path);
    *key = nullptr;
    if (!Exists(group)) return ERROR_FILE_NOT_FOUND;
    *key = new RegistryKey{group};
    return ERROR_SUCCESS;
}

// Nothing is written yet; the key appears in the store with its first value.
LSTATUS RegCreateKeyExW(HKEY parent, LPCWSTR path, DWORD, LPWSTR, DWORD, DWORD, void*, HKEY* key, DWORD*) {
    *key = new RegistryKey{GroupOf(parent, path)};
    return ERROR_SUCCESS;
}

LSTATUS RegCloseKey(HKEY key) {
    if (!key || key == HKEY_CURRENT_USER) return key ? ERROR_SUCCESS : ERROR_INVALID_HANDLE;
    if (key->changed) Store().sync();
    delete key;
    return ERROR_SUCCESS;
}

LSTATUS RegQueryValueExW(HKEY key, LPCWSTR name, DWORD*, DWORD* type, BYTE* data, DWORD* size) {
    const QVariant stored = Store().value(GroupOf(key, u"") + Escaped(ToQString(name)));
    return stored.isValid() ? Give(stored.toString(), type, data, size) : ERROR_FILE_NOT_FOUND;
}

LSTATUS RegSetValueExW(HKEY key, LPCWSTR name, DWORD, DWORD type, const BYTE* data, DWORD size) {
    const Kind* found =
        std::find_if(std::begin(kKinds), std::end(kKinds), [&](const Kind& k) { return k.type == type; });
    // The root is refused before key->path is touched, as there is no RegistryKey behind it.
    if (found == std::end(kKinds) || key == HKEY_CURRENT_USER) return ERROR_INVALID_HANDLE;
    const QByteArray value(reinterpret_cast<const char*>(data), qsizetype{size});
    Store().setValue(key->path + Escaped(ToQString(name)), QString(found->name) + Encode(type, value));
    key->changed = true;
    return ERROR_SUCCESS;
}

LSTATUS RegDeleteValueW(HKEY key, LPCWSTR name) {
    const QString path = GroupOf(key, u"") + Escaped(ToQString(name));
    if (!Store().contains(path)) return ERROR_FILE_NOT_FOUND;
    Store().remove(path);
    if (key != HKEY_CURRENT_USER) key->changed = true;
    return ERROR_SUCCESS;
}

LSTATUS RegDeleteTreeW(HKEY key, LPCWSTR path) {
    const QString group = GroupOf(key, path);
    // An empty group is the root, and removing it would clear the whole store.
    if (group.isEmpty() || !Exists(group)) return ERROR_FILE_NOT_FOUND;
    Store().remove(group.chopped(1));
    Store().sync();
    return ERROR_SUCCESS;
}

std::vector<std::u16string> RegSubkeyNames(HKEY parent, LPCWSTR path) {
    QSettings& store = Store();
    std::vector<std::u16string> names;
    // beginGroup changes the shared store for everybody, so endGroup must follow before anything
    // else uses it.
    store.beginGroup(GroupOf(parent, path).chopped(1));
    for (const QString& name : store.childGroups()) names.push_back(ToText(Unescaped(name)));
    store.endGroup();
    return names;
}

LSTATUS RegEnumValueW(HKEY key, DWORD index, LPWSTR name, DWORD* nameLength, DWORD*, DWORD* type, BYTE* data,
                      DWORD* size) {
    QSettings& store = Store();
    const QString group = GroupOf(key, u"");
    store.beginGroup(group.chopped(1));
    // The names are read afresh on each call, so deleting a value during the enumeration moves the
    // later ones down by one.
    const QStringList names = store.childKeys();
    store.endGroup();
    if (index >= static_cast<DWORD>(names.size())) return ERROR_NO_MORE_ITEMS;
    const QString& stored = names[static_cast<qsizetype>(index)];
    const QString shown = Unescaped(stored);
    // The length counts the closing zero as well: "abc" needs room for 4.
    if (static_cast<DWORD>(shown.size()) >= *nameLength) return ERROR_MORE_DATA;
    *nameLength = static_cast<DWORD>(CopyText(shown, name, static_cast<int>(*nameLength)));
    // The lookup uses the name as stored; the readable one could contain a "/" and lead to another
    // group.
    return type || data || size ? Give(store.value(group + stored).toString(), type, data, size) : ERROR_SUCCESS;
}
