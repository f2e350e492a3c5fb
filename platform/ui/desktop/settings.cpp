#include "platform/ui/settings.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QSettings>
#include <memory>

#include "platform/base/files.h"
#include "platform/ui/drawing/drawing_objects.h"

namespace desktop {
namespace {

using Texts = std::vector<std::u16string>;

constexpr QLatin1String kText("text:"), kNumber("number:"), kList("list:");

QSettings& Store() {
    static const std::unique_ptr<QSettings> store = [] {
        const std::string path = base::ConfigFolder() + "/settings.ini";
        // The file is created here, so that it is private from the start; later writes keep its mode.
        const int file = open(path.c_str(), O_CREAT | O_WRONLY | O_CLOEXEC, 0600);
        if (file >= 0) {
            fchmod(file, 0600);
            close(file);
        }
        return std::make_unique<QSettings>(QString::fromStdString(path), QSettings::IniFormat);
    }();
    return *store;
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

}  // namespace

std::optional<SettingValue> ReadSetting(const std::u16string& group, const std::u16string& name) {
    const QVariant stored = Store().value(KeyOf(group, name));
    if (!stored.isValid()) return {};
    if (stored.typeId() != QMetaType::QStringList) return ValueOf(stored.toString());
    Texts texts;
    for (const QString& text : stored.toStringList()) texts.push_back(ToText(text));
    return texts;
}

void WriteSetting(const std::u16string& group, const std::u16string& name, const SettingValue& value) {
    Store().setValue(KeyOf(group, name), std::visit([](const auto& typed) { return Stored(typed); }, value));
}

void RemoveSetting(const std::u16string& group, const std::u16string& name) {
    Store().remove(KeyOf(group, name));
}

void RemoveSettings(const std::u16string& group) {
    Store().remove(KeyOf(group));
    SaveSettings();
}

std::vector<std::u16string> SettingNames(const std::u16string& group) {
    Store().beginGroup(KeyOf(group));
    Texts found;
    for (const QString& name : Store().childKeys()) found.push_back(ToText(Unescaped(name)));
    Store().endGroup();
    return found;
}

bool SaveSettings() {
    // A store keeps its first failure for good; another one of the same file shares what was changed.
    QSettings now(Store().fileName(), QSettings::IniFormat);
    now.sync();
    return now.status() != QSettings::AccessError;
}

}  // namespace desktop
