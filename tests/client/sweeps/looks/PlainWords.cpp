/*
 * Reads the texts that a window shows and reports those with something of the program's insides in
 * them. Patterns find ids, paths and the like; the names of tables and columns come from the
 * shop's database, are read at the first window and kept for later ones. Names of keys and of
 * files are cut out first, as they would match.
 */
#include "tests/client/sweeps/Shown.h"
#include "tests/client/sweeps/looks/Look.h"

#include <QRegularExpression>

namespace {

// Nobody reads a mark of the program: an id, the name of a table or column, English, a path.
class PlainWords : public Look
{
    using Look::Look;

    QSet<QString> names; // of tables and columns

    void readNames()
    {
        for (const Rows rows = walk.shop->database().run(uR"(
                 select lower(table_name) as name from information_schema.tables where table_schema = 'public'
                 union select lower(column_name) from information_schema.columns where table_schema = 'public')"_s);
             const Rows::Row row : rows)
            names += row.text(u"name");
    }

    bool isMark(const QString &text) const
    {
        static const QRegularExpression mark(u"\\{?[0-9A-F]{8}-[0-9A-F]{4}|\\w+_\\w+|/\\w+/|<-+>|\\d\\.\\d+e\\+\\d"_s),
            word(u"[A-Za-z]{3,}"_s), chinese(u"\\p{Han}"_s),
            key(u"(Ctrl|Alt|Shift) *\\+ *[^ )]+|PgUp|PgDown|Insert|Esc"_s);
        static const QSet<QString> known{ u"excel"_s, u"mmol"_s, u"mmhg"_s };
        const QString said = QString(text).remove(key);
        if (said.contains(mark))
            return true;
        for (auto found = word.globalMatch(said); found.hasNext();) {
            const QString each = found.next().captured();
            // “导出 Table” is reported: small letters within Chinese. “导出 Excel” passes as a known
            // word, and “ABC” as capitals. Longer capitals still fail when they name a table or
            // column.
            const bool isEnglish = said.contains(chinese) && each != each.toUpper(); // else it is what people type
            if ((isEnglish && !known.contains(each.toLower())) || (each.size() > 3 && names.contains(each.toLower())))
                return true;
        }
        return false;
    }

    void see(QWidget &window) override
    {
        if (names.isEmpty())
            readNames();
        for (QString text : shownIn(window)) {
            static const QRegularExpression file(u"/\\S+\\.(xls|pdf|frf)\\b"_s); // that somebody has named
            text.remove(file);
            if (isMark(text))
                walk.fault(text);
        }
    }
};

} // namespace

std::unique_ptr<Look> plainWords(Walk &walk) { return std::make_unique<PlainWords>(walk); }
