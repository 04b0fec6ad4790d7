/*
 * Maps names of columns, sources and variables to their captions and back, and swaps such words
 * inside the bracketed parts of a template. The constructor fills both tables through add, and
 * replaced works in either direction, depending on the table it is given.
 */
#include "platform/reports/FieldNames.h"

namespace {

// The same signs that an unquoted name may have in an expression.
bool isPartOfWord(QChar each) { return each.isLetterOrNumber() || each == u'_' || each == u'#'; }

} // namespace

FieldNames::FieldNames(const ReportData &data)
{
    // The first to claim a caption keeps it, so the order matters: columns before their source,
    // variables last.
    for (const ReportData::NamedRows &source : data.sources) {
        for (const RowSource::Column &column : source.rows.columns)
            add(column.name, column.title);
        add(source.name, source.title);
    }
    for (const ReportData::Variable &variable : data.variables)
        add(variable.name, variable.caption);
}

// Only captions that lead back to their name, and to no other.
void FieldNames::add(const QString &name, const QString &caption)
{
    // A caption that begins with a digit would be read as a number in an expression.
    const bool isWord = !caption.isEmpty() && !caption.at(0).isDigit() && std::ranges::all_of(caption, isPartOfWord);
    if (!isWord || caption == name || m_captions.contains(name.toLower()) || m_names.contains(caption))
        return;
    m_captions.insert(name.toLower(), caption);
    m_names.insert(caption, name);
}

// Words between [ and ], but not the 'texts' among them.
QString FieldNames::replaced(const QString &text, const QHash<QString, QString> &words)
{
    QString result;
    int open = 0;
    bool isQuoted = false;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const QChar each = text.at(i);
        // Copied as it is, since it stands for a plain bracket and opens no expression.
        if (open == 0 && text.sliced(i).startsWith(u"[[")) {
            result += text.sliced(i++, 2);
            continue;
        }
        if (open > 0 && !isQuoted && isPartOfWord(each)) {
            qsizetype end = i;
            while (end < text.size() && isPartOfWord(text.at(end)))
                ++end;
            const QString word = text.sliced(i, end - i);
            // The exact word is tried before its lower case, and unknown words stay: with price
            // known as 单价, "[Price * 2]" becomes "[单价 * 2]".
            result += words.value(word, words.value(word.toLower(), word)); // templates write names in any case
            i = end - 1;
            continue;
        }
        // Quotes count only inside brackets, and brackets inside quotes don't count.
        if (open > 0 && each == u'\'')
            isQuoted = !isQuoted;
        else if (!isQuoted && each == u'[')
            ++open;
        else if (!isQuoted && each == u']' && open > 0)
            --open;
        result += each;
    }
    return result;
}
