#include "platform/ui/settings.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QLockFile>
#include <QSettings>
#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstring>
#include <map>
#include <memory>
#include <utility>

#include "platform/base/files.h"
#include "platform/ui/drawing/drawing_objects.h"

namespace desktop {
namespace {

using Texts = std::vector<std::u16string>;

constexpr QLatin1String kText("text:"), kNumber("number:"), kList("list:");

// Qt reads the file. It writes none: on a full disk it would put half a file in the place of the old one.
QSettings& File() {
    static const std::unique_ptr<QSettings> file = [] {
        const std::string path = base::ConfigFolder() + "/settings.ini";
        // The file is created here, so that it is private from the start; later writes keep its mode.
        const int created = open(path.c_str(), O_CREAT | O_WRONLY | O_CLOEXEC, 0600);
        if (created >= 0) {
            fchmod(created, 0600);
            close(created);
        }
        return std::make_unique<QSettings>(QString::fromStdString(path), QSettings::IniFormat);
    }();
    return *file;
}

using Values = std::map<QString, QVariant>;

// Changes that the file does not hold yet. A value that is not valid was removed.
Values& Changes() {
    static Values changes;
    return changes;
}

QVariant Value(const QString& key) {
    const auto changed = Changes().find(key);
    return changed == Changes().end() ? File().value(key) : changed->second;
}

Values AllValues() {
    Values all;
    for (const QString& key : File().allKeys()) all[key] = File().value(key);
    for (const auto& [key, value] : Changes()) all[key] = value;
    std::erase_if(all, [](const auto& entry) { return !entry.second.isValid(); });
    return all;
}

// Names may hold the signs that separate groups: some are paths of files.
QString Escaped(QString name) {
    return name.isEmpty() ? QString("%") : name.replace('%', "%25").replace('/', "%2F").replace('\\', "%5C");
}
QString Unescaped(QString name) {
    return name == "%" ? QString() : name.replace("%5C", "\\").replace("%2F", "/").replace("%25", "%");
}

QString KeyOf(const std::u16string& group) {
    QStringList parts = QString::fromStdU16String(group).split('\\', Qt::SkipEmptyParts);
    for (QString& part : parts) part = Escaped(part);
    return parts.join('/');
}
QString KeyOf(const std::u16string& group, const std::u16string& name) {
    return KeyOf(group) + '/' + Escaped(QString::fromStdU16String(name));
}

// In the file a value is a text, or a list of several, and what a text looks like is its type. What that would mistake
// has its type in front; so did every value in earlier versions.
SettingValue ValueOf(const QString& stored) {
    if (stored.startsWith(kText)) return ToText(stored.mid(kText.size()));
    if (stored.startsWith(kNumber)) return static_cast<int32_t>(stored.mid(kNumber.size()).toLongLong());
    if (stored.startsWith(kList)) {
        Texts texts;
        for (QString& text : stored.mid(kList.size()).split('\n', Qt::SkipEmptyParts)) {
            texts.push_back(ToText(text.replace("%0A", "\n").replace("%25", "%")));
        }
        return texts;
    }
    if (stored == "true" || stored == "false") return stored == "true";
    if (const int number = stored.toInt(); QString::number(number) == stored) return number;
    return ToText(stored);
}

QVariant Stored(bool value) {
    return value;
}
QVariant Stored(int32_t value) {
    return value;
}
QVariant Stored(const std::u16string& value) {
    const QString text = QString::fromStdU16String(value);
    return ValueOf(text) == SettingValue(value) ? text : kText + text;
}
QVariant Stored(const Texts& value) {
    QStringList texts;
    for (const std::u16string& text : value) texts << QString::fromStdU16String(text);
    if (texts.size() > 1) return texts;
    return kList + texts.join("").replace('%', "%25").replace('\n', "%0A");
}

// A name in the form that QSettings reads, which knows "/" as a sign between groups alone.
std::string WrittenName(const QString& name) {
    std::string written;
    for (const QChar sign : name) {
        const char16_t code = sign.unicode();
        char escaped[8];
        std::snprintf(escaped, sizeof escaped, code > 0xFF ? "%%U%04X" : "%%%02X", static_cast<unsigned>(code));
        const bool isPlain = code < 0x80 && (std::isalnum(code) || code == '_' || code == '-' || code == '.');
        written += sign == '/' ? "\\" : isPlain ? std::string(1, static_cast<char>(code)) : std::string(escaped);
    }
    return written;
}

std::string WrittenText(const QString& text) {
    const std::string bytes = (text.startsWith('@') ? '@' + text : text).toStdString();
    const auto isPlain = [](char sign) {
        return static_cast<unsigned char>(sign) >= ' ' && !std::strchr(";,=\"\\", sign);
    };
    if (!bytes.empty() && bytes.front() != ' ' && bytes.back() != ' ' && std::ranges::all_of(bytes, isPlain))
        return bytes;
    std::string written = "\"";
    for (const char sign : bytes) {
        if (sign == '"' || sign == '\\') written += '\\';
        if (sign == '\n') {
            written += "\\n";
        } else if (sign == '\r') {
            written += "\\r";
        } else if (sign == '\0') {
            written += "\\0\"\"";  // the quotes part it from a digit
        } else {
            written += sign;
        }
    }
    return written + '"';
}

std::string WrittenValue(const QVariant& value) {
    if (value.typeId() != QMetaType::QStringList) return WrittenText(value.toString());
    std::string written;
    for (const QString& text : value.toStringList()) written += (written.empty() ? "" : ", ") + WrittenText(text);
    return written;
}

// Qt reads a file again when its size or its time differs, down to milliseconds. A disk in memory tells fewer times.
void MakeNewerThan(timespec old, const std::string& path) {
    constexpr long kMillisecond = 1'000'000, kSecond = 1'000 * kMillisecond;
    struct stat now {};
    if (stat(path.c_str(), &now) != 0) return;
    const auto milliseconds = [](const timespec& time) { return time.tv_sec * 1000 + time.tv_nsec / kMillisecond; };
    if (milliseconds(now.st_mtim) > milliseconds(old)) return;
    old.tv_nsec += kMillisecond;
    if (old.tv_nsec >= kSecond) old = {old.tv_sec + 1, old.tv_nsec - kSecond};
    const timespec times[] = {{0, UTIME_OMIT}, old};
    utimensat(AT_FDCWD, path.c_str(), times, 0);
}

}  // namespace

std::optional<SettingValue> ReadSetting(const std::u16string& group, const std::u16string& name) {
    const QVariant stored = Value(KeyOf(group, name));
    if (!stored.isValid()) return {};
    if (stored.typeId() != QMetaType::QStringList) return ValueOf(stored.toString());
    Texts texts;
    for (const QString& text : stored.toStringList()) texts.push_back(ToText(text));
    return texts;
}

void WriteSetting(const std::u16string& group, const std::u16string& name, const SettingValue& value) {
    Changes()[KeyOf(group, name)] = std::visit([](const auto& typed) { return Stored(typed); }, value);
}

void RemoveSetting(const std::u16string& group, const std::u16string& name) {
    Changes()[KeyOf(group, name)] = {};
}

void RemoveSettings(const std::u16string& group) {
    for (const auto& [key, value] : AllValues()) {
        if (key.startsWith(KeyOf(group) + '/')) Changes()[key] = {};
    }
    SaveSettings();
}

std::vector<std::u16string> SettingNames(const std::u16string& group) {
    const QString start = KeyOf(group) + '/';
    Texts found;
    for (const auto& [key, value] : AllValues()) {
        if (key.startsWith(start) && !key.mid(start.size()).contains('/'))
            found.push_back(ToText(Unescaped(key.mid(start.size()))));
    }
    return found;
}

bool SaveSettings() {
    const std::string path = File().fileName().toStdString();
    // Another process of the program may write its own changes. Where there is no room for a lock, it goes without.
    constexpr int kPatience = 1000;
    QLockFile lock(File().fileName() + ".lock");
    if (!Changes().empty()) lock.tryLock(kPatience);
    File().sync();
    if (Changes().empty()) return true;
    std::string text;
    QString section;
    for (const auto& [key, value] : AllValues()) {
        const qsizetype end = std::max<qsizetype>(key.indexOf('/'), 0);  // a key without a group comes from elsewhere
        const QString group = end ? key.left(end) : "General";
        if (group != std::exchange(section, group)) text += "[" + WrittenName(group) + "]\n";
        text += WrittenName(key.mid(end ? end + 1 : 0)) + '=' + WrittenValue(value) + '\n';
    }
    struct stat old {};
    stat(path.c_str(), &old);
    if (!base::WriteFileSafely(path, text)) return false;
    MakeNewerThan(old.st_mtim, path);
    Changes().clear();
    File().sync();
    return true;
}

}  // namespace desktop
