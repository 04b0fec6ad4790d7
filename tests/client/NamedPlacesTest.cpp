/*
 * Reads the sources, tables and SQL of the program as text and checks that the places it sends
 * people to exist. initTestCase() collects the literals, the names that can be meant, and the
 * windows of each menu group. places() then picks the quoted, bold and described names out of the
 * texts and looks each of them up.
 */
#include "tests/support/TestShop.h"

#include <QDirIterator>
#include <QFile>
#include <QRegularExpression>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

QString contentOf(const QString &path)
{
    QFile file(path);
    return file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

QStringList captured(const QString &text, const QRegularExpression &pattern)
{
    QStringList found;
    for (const QRegularExpressionMatch &match : pattern.globalMatch(text))
        found += match.captured(1);
    return found;
}

// 提取单据(&T) is called 提取单据.
QString nameOf(QString caption)
{
    // Takes away what a caption has beyond its name: a key in brackets such as (F7) or (&T), a
    // single &, and a colon at the end.
    static const QRegularExpression keys(u"\\((&?[A-Z]|F\\d+|Ctrl\\+.*|\\d步)\\)|&|[:：]$"_s);
    return caption.remove(keys).trimmed();
}

} // namespace

// Whatever sends somebody to a window, a menu, a button or a setting calls it by the name that it has, and where it is.
class NamedPlacesTest : public QObject
{
    Q_OBJECT

    QStringList texts; // what the program says
    QSet<QString> names;
    QMap<QString, QStringList> menu; // windows by group

private slots:
    void initTestCase()
    {
        // goesOn matches the seam between two adjacent literals. Removing it first makes one text
        // of a sentence that is broken over several lines, so a name across the break is still
        // found.
        static const QRegularExpression cells(u"[\\t\\n]"_s), goesOn(u"\"(_s)?\\s*u?\""_s),
            literals(u"\"((?:[^\"\\\\\\n]|\\\\.)*)\""_s), strings(u"'([^'\\n]*)'"_s);
        for (const QString &folder : { u"client"_s, u"platform"_s, u"database"_s })
            for (QDirIterator files(TestShop::checkout(folder), QDir::Files, QDirIterator::Subdirectories);
                 files.hasNext();) {
                const QString path = files.next();
                if (path.endsWith(u".tsv"))
                    for (const QString &cell : contentOf(path).split(cells))
                        names += nameOf(cell);
                else if (path.endsWith(u".cpp") || path.endsWith(u".h"))
                    texts += captured(contentOf(path).remove(goesOn), literals);
                else if (path.endsWith(u".sql"))
                    texts += captured(contentOf(path), strings);
            }
        for (const QString &text : std::as_const(texts))
            names += nameOf(text);
        // The manual comes in after the names were taken from the texts: it is checked, but what
        // only the manual mentions doesn't count as existing.
        texts += contentOf(TestShop::checkout(u"client/shell/manual.md"_s)).split(u'\n');
        for (const QString &line : contentOf(TestShop::checkout(u"database/starter/menu/modules.tsv"_s)).split(u'\n'))
            if (const QString group = line.section(u'\t', 4, 4); !group.isEmpty())
                menu[group] += line.section(u'\t', 2, 2);
        // With a wrong path nothing would be read, and places() would pass without having checked
        // anything.
        QVERIFY(texts.size() > 5000 && menu.size() > 10);
    }

    void places()
    {
        // A quotation with % is left out, because its name is filled in only at run time.
        const QRegularExpression quoted(u"“(\\p{Han}[^”%]+)”"_s), bold(u"\\*\\*(\\p{Han}[^*]+)\\*\\*"_s),
            sentTo(u"请先?(?:去|到|在)[->]*([\\p{Han}A-Z]{3,16}?) ?里"_s),
            inMenu(u"(%1)(?:里做|的“|里的“|：)([^，。”| ]+)"_s.arg(menu.keys().join(u'|')));
        // Collected to the end, so that one run shows all the wrong names.
        QStringList wrong;
        for (const QString &text : std::as_const(texts)) {
            for (const QString &name : captured(text, quoted) + captured(text, bold) + captured(text, sentTo))
                if (!names.contains(nameOf(name)))
                    wrong += name + u" in: "_s + text;
            for (const QRegularExpressionMatch &path : inMenu.globalMatch(text))
                if (!menu[path.captured(1)].contains(path.captured(2)))
                    wrong += path.captured();
        }
        for (const QString &each : std::as_const(wrong))
            qWarning().noquote() << each;
        QVERIFY(wrong.isEmpty());
    }
};

QTEST_GUILESS_MAIN(NamedPlacesTest)
#include "NamedPlacesTest.moc"
