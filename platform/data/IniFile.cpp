/*
 * Keeps a settings file as a list of lines and touches only those that a change concerns. read()
 * finds out encoding and line end and splits the text; lookups walk from a section's title to the
 * next title. set() changes the lines at once and notes the change; save() reads the file afresh,
 * replays the notes on it and writes the result.
 */
#include "platform/data/IniFile.h"

#include "platform/data/Errors.h"
#include "platform/data/Files.h"

#include <QFile>
#include <QScopeGuard>
#include <QStringConverter>

using namespace Qt::StringLiterals;

namespace {

constexpr auto utf8 = "UTF-8";
constexpr auto gbk = "GB18030"; // holds all of GBK

QStringView keyOf(QStringView line)
{
    const bool comment = line.startsWith(u';') || line.startsWith(u'#');
    return comment ? QStringView() : line.first(qMax(0, line.indexOf(u'='))).trimmed();
}

} // namespace

IniFile::IniFile(const QString &path)
    : m_path(path)
    , m_lineEnd(u"\r\n"_s)
    , m_encoding(utf8)
{
    read();
}

void IniFile::read()
{
    QFile file(m_path);
    // Without a file the members stay as they are: the constructor's defaults, or during save()
    // the lines known before.
    if (!file.exists())
        return;
    if (!file.open(QIODevice::ReadOnly))
        throw Refused(u"不能读取设置文件 %1：%2"_s.arg(m_path, file.errorString()));
    const QByteArray bytes = file.readAll();
    m_marked = bytes.startsWith("\xEF\xBB\xBF");
    // Plain ASCII is valid UTF-8 as well; whatever isn't valid is read as GB18030.
    m_encoding = QByteArrayView(bytes).isValidUtf8() ? utf8 : gbk;
    QStringDecoder decode(m_encoding.constData());
    const QString text = decode(bytes);
    // A single CRLF decides for all lines that save() writes, and so does a text without any line
    // break.
    m_lineEnd = text.contains(u"\r\n") || !text.contains(u'\n') ? u"\r\n"_s : u"\n"_s;
    m_lines = text.split(u'\n');
    for (QString &line : m_lines)
        if (line.endsWith(u'\r')) // of some lines only, when different programs have written them
            line.chop(1);
    // A final line break leaves an empty last piece; save() adds the break again.
    if (m_lines.last().isEmpty())
        m_lines.removeLast();
}

qsizetype IniFile::sectionStart(QStringView section) const
{
    for (qsizetype i = 0; i < m_lines.size(); ++i) {
        const QStringView line = QStringView(m_lines.at(i)).trimmed();
        if (line.startsWith(u'[') && line.endsWith(u']')
            && line.sliced(1).chopped(1).trimmed().compare(section, Qt::CaseInsensitive) == 0)
            return i + 1;
    }
    return -1;
}

qsizetype IniFile::sectionEnd(qsizetype start) const
{
    while (start < m_lines.size() && !QStringView(m_lines.at(start)).trimmed().startsWith(u'['))
        ++start;
    return start;
}

qsizetype IniFile::keyLine(QStringView section, QStringView key) const
{
    const qsizetype start = sectionStart(section);
    // start is tested first, since sectionEnd(-1) would index before the list.
    for (qsizetype i = start; start >= 0 && i < sectionEnd(start); ++i)
        if (keyOf(m_lines.at(i)).compare(key, Qt::CaseInsensitive) == 0)
            return i;
    return -1;
}

QString IniFile::value(QStringView section, QStringView key, const QString &fallback) const
{
    const qsizetype at = keyLine(section, key);
    // Only the first = parts key and value: a=b=c gives b=c.
    return at < 0 ? fallback : m_lines.at(at).section(u'=', 1).trimmed();
}

Values IniFile::section(QStringView section) const
{
    Values values;
    const qsizetype start = sectionStart(section);
    for (qsizetype i = start; start >= 0 && i < sectionEnd(start); ++i) {
        const QString key = keyOf(m_lines.at(i)).toString();
        // The first of equal keys counts, as in keyLine().
        if (!key.isEmpty() && !values.contains(key))
            values.set(key, m_lines.at(i).section(u'=', 1).trimmed());
    }
    return values;
}

void IniFile::set(const QString &section, const QString &key, const QString &value)
{
    m_changes += { section, key, value };
    put(m_changes.constLast());
}

void IniFile::put(const Change &change)
{
    const auto &[section, key, value] = change;
    // A line break within the value would begin a line of its own in the file.
    const QString line = key + u'=' + QString(value).replace(u'\r', u' ').replace(u'\n', u' ');
    const qsizetype at = keyLine(section, key);
    if (at >= 0) {
        m_lines[at] = line;
        return;
    }
    const qsizetype start = sectionStart(section);
    if (start < 0) {
        m_lines += { u'[' + section + u']', line };
        return;
    }
    qsizetype end = sectionEnd(start);
    // The new line goes above the blank ones that part this section from the next.
    while (end > start && m_lines.at(end - 1).trimmed().isEmpty())
        --end;
    m_lines.insert(end, line);
}

void IniFile::save()
{
    // Comes before the notes are taken: if reading throws, they wait for the next save().
    read();
    const QList<Change> changes = std::exchange(m_changes, {});
    // Copied before put() runs: when saving throws, the lines go back to what was read, and the
    // noted changes are gone.
    auto forget = qScopeGuard([this, written = m_lines] { m_lines = written; }); // what can't be kept doesn't count
    for (const Change &change : changes)
        put(change);
    QStringEncoder encode(
        m_encoding.constData(), m_marked ? QStringConverter::Flag::WriteBom : QStringConverter::Flag::Default);
    const QByteArray bytes = encode(m_lines.join(m_lineEnd) + m_lineEnd);
    saveFile(m_path, bytes, u"不能保存设置文件 "_s);
    forget.dismiss();
}
