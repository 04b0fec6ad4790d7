/*
 * Compiles the expressions of a report template into trees of closures, which are then evaluated
 * for one scope after another. The compiler is a recursive descent parser: each grammar level
 * calls the next tighter one and wraps the results in a Node. Names are resolved while compiling,
 * against the report's data, whereas rows, sums and page numbers are read from the scope at
 * evaluation. Parse errors travel as an exception up to the Expression constructor, which turns
 * them into an entry in the list of problems. TextTemplate cuts a text into plain pieces and
 * expressions and joins their results.
 */
#include "platform/reports/Expression.h"

#include "platform/data/Format.h"
#include "platform/data/Rounding.h"
#include "platform/reports/ReportData.h"

#include <QDateTime>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

using Node = std::function<QVariant(const ReportScope &)>;

struct Unreadable
{
    QString what;
};

// Texts that read as numbers count as numbers, and so do the booleans that comparisons give. Empty
// values and other texts give nothing, which is not the same as 0.
std::optional<double> numberOf(const QVariant &value)
{
    bool reads = false;
    const double number = value.toDouble(&reads);
    return reads ? std::optional(number) : std::nullopt;
}

double numberOrZero(const QVariant &value) { return numberOf(value).value_or(0); }

// The number comes first, so the text "0" is false like 0 itself. Of other texts, only a blank one
// and 否 are false.
bool isTrue(const QVariant &value)
{
    if (const auto number = numberOf(value))
        return *number != 0;
    const QString text = value.toString().trimmed();
    return !text.isEmpty() && text != u"否";
}

// Numeric only when both sides are numbers: "10" is greater than "9", but "10" against "9a" is
// compared as text and comes first. An empty value is therefore not equal to 0.
int compared(const QVariant &left, const QVariant &right)
{
    const auto one = numberOf(left), other = numberOf(right);
    if (one && other)
        return *one < *other ? -1 : *one > *other;
    return left.toString().trimmed().compare(right.toString().trimmed());
}

// Two texts that read as numbers are added too: '1' + '2' is 3. To join them, a template has to
// use &.
QVariant added(const QVariant &left, const QVariant &right)
{
    const auto one = numberOf(left), other = numberOf(right);
    return one && other ? QVariant(*one + *other) : QVariant(formatted(left) + formatted(right));
}

enum class Function { Sum, Count, Average, Least, Greatest, If, Format, Round };

struct FunctionWord
{
    QStringView name;
    QStringView chinese;
    Function function;
    // The least number that a call must have; further ones are parsed but not used.
    int arguments;
};

constexpr FunctionWord functions[] = {
    { u"sum", u"合计", Function::Sum, 1 },
    { u"count", u"计数", Function::Count, 0 },
    { u"avg", u"平均", Function::Average, 1 },
    { u"min", u"最小", Function::Least, 1 },
    { u"max", u"最大", Function::Greatest, 1 },
    { u"if", u"如果", Function::If, 3 },
    { u"format", u"格式", Function::Format, 2 },
    { u"round", u"舍入", Function::Round, 2 },
};

// The value of `each` over the rows that the scope's sums run over. The last answer is kept: a row that shows its share
// of the whole asks for the same sum again and again.
Node aggregate(Function function, int source, const Node &each)
{
    // The rows are kept as a list and not just as an address: holding the list keeps its memory
    // from being reused, so an equal address below does mean the same rows.
    struct Kept
    {
        QList<int> rows;
        int from = -1, to = -1;
        QVariant answer;
    };
    // Copies of the closure share one Kept through the pointer, which also lets a const call
    // change it.
    return [=, kept = std::make_shared<Kept>()](const ReportScope &scope) -> QVariant {
        const ReportScope::Place &place = scope.places.at(source);
        // Counts rows, whether or not they hold a value; the argument is never evaluated.
        if (function == Function::Count)
            return place.to - place.from;
        // Compares the address of the row list instead of its contents, which stays cheap for long
        // lists. As `from` starts at -1, a range from 0 on can't match before something was
        // computed.
        if (kept->from == place.from && kept->to == place.to && kept->rows.constData() == place.rows.constData())
            return kept->answer;

        double sum = 0, least = 0, greatest = 0;
        int filled = 0;
        // A copy, so that moving through the rows leaves the caller's current row where it is.
        ReportScope inner = scope;
        for (int at = place.from; at < place.to; ++at) {
            inner.places[source].row = place.rows.at(at);
            // Values that aren't numbers are skipped and not taken as 0: the average of 4, blank
            // and 8 is 12 / 2 = 6, and the least is 4.
            const auto number = numberOf(each(inner));
            if (!number)
                continue;
            sum += *number;
            least = filled == 0 ? *number : std::min(least, *number);
            greatest = filled == 0 ? *number : std::max(greatest, *number);
            ++filled;
        }
        const double answer = function == Function::Sum ? sum
            : function == Function::Average             ? sum / std::max(filled, 1)
            : function == Function::Least               ? least
                                                        : greatest;
        // Rows without a single number give an empty value, but a range without any rows gives 0.
        const bool isBlank = filled == 0 && place.to > place.from; // as all that it would add up
        *kept = { place.rows, place.from, place.to, isBlank ? QVariant() : QVariant(answer) };
        return kept->answer;
    };
}

// Lives only while one text is parsed. The closures it returns outlive it, so they must capture
// values and never `this` or the references held here.
class Compiler
{
public:
    Compiler(const QString &text, const ReportData &data, const ReportScope &scope)
        : m_text(text)
        , m_data(data)
        , m_scope(scope)
    {
    }

    Node compile()
    {
        if (m_text.size() > 10'000)
            fail(u"太长"_s);
        if (Node whole = named({}, m_text.trimmed())) // a caption may have any sign in it
            return whole;
        Node root = alternative();
        // What the grammar left over is an error: in "1 2" the 2 is reported instead of being
        // dropped.
        if (!atEnd())
            fail(u"“%1”多余"_s.arg(m_text.mid(m_at)));
        return root;
    }

    bool needsPageCount = false;

private:
    // --- grammar, from the loosest to the tightest ---

    Node alternative()
    {
        // The right side is parsed where the closure is created, so the text is consumed now and
        // only the evaluation waits. This holds for all the levels below. When evaluated, the
        // right side is skipped if the left one decides.
        Node left = conjunction();
        while (takeWord(u"or") || takeWord(u"或"))
            left = [left, right = conjunction()](const ReportScope &s) { return isTrue(left(s)) || isTrue(right(s)); };
        return left;
    }

    Node conjunction()
    {
        Node left = comparison();
        while (takeWord(u"and") || takeWord(u"且"))
            left = [left, right = comparison()](const ReportScope &s) { return isTrue(left(s)) && isTrue(right(s)); };
        return left;
    }

    Node comparison()
    {
        Node left = sum();
        // Signs of two characters must stand before those of one. With "<" first, "<=" would be
        // taken as "<" and the "=" left behind.
        static const QList<std::pair<QStringView, bool (*)(int)>> signs{
            { u"<>", [](int order) { return order != 0; } },
            { u"<=", [](int order) { return order <= 0; } },
            { u">=", [](int order) { return order >= 0; } },
            { u"=", [](int order) { return order == 0; } },
            { u"<", [](int order) { return order < 0; } },
            { u">", [](int order) { return order > 0; } },
        };
        // Takes one comparison at most, so a < b < c isn't a chain: the second sign is left over
        // and ends in an error.
        for (const auto &[sign, holds] : signs)
            if (take(sign))
                return
                    [left, right = sum(), holds](const ReportScope &s) { return holds(compared(left(s), right(s))); };
        return left;
    }

    Node sum()
    {
        // Wrapping the left side again in each round makes equal signs work from left to right: 10
        // - 3 - 2 is 7 - 2 = 5. Only the minus takes texts as 0; + and & join them.
        Node left = product();
        while (true) {
            if (take(u"+"))
                left = [left, right = product()](const ReportScope &s) { return added(left(s), right(s)); };
            else if (take(u"-"))
                left = [left, right = product()](
                           const ReportScope &s) { return numberOrZero(left(s)) - numberOrZero(right(s)); };
            else if (take(u"&"))
                left = [left, right = product()](
                           const ReportScope &s) { return formatted(left(s)) + formatted(right(s)); };
            else
                return left;
        }
    }

    Node product()
    {
        Node left = single();
        while (true) {
            if (take(u"*"))
                left = [left, right = single()](
                           const ReportScope &s) { return numberOrZero(left(s)) * numberOrZero(right(s)); };
            else if (take(u"/"))
                left = [left, right = single()](const ReportScope &s) -> QVariant {
                    // A divisor that is 0, empty or not a number gives 0 instead of infinity.
                    const double divisor = numberOrZero(right(s));
                    return divisor == 0 ? 0 : numberOrZero(left(s)) / divisor;
                };
            else
                return left;
        }
    }

    Node single()
    {
        // Each bracket, sign, negation and call argument comes through here again, so this one
        // counter bounds the recursion and with it the stack. On an error the count isn't
        // restored, as the compiler ends with it.
        if (++m_depth > 100)
            fail(u"括号太多"_s);
        Node node = readSingle();
        --m_depth;
        return node;
    }

    Node readSingle()
    {
        // Minus and not bind to the next single value, tighter than any other sign. So "not 1 = 2"
        // compares (not 1) with 2 and is false, while "not (1 = 2)" is true.
        if (take(u"-"))
            return [inner = single()](const ReportScope &s) { return -numberOrZero(inner(s)); };
        if (takeWord(u"not") || takeWord(u"非"))
            return [inner = single()](const ReportScope &s) { return !isTrue(inner(s)); };
        if (take(u"("))
            return closed(u")");
        // Square brackets inside an expression group like round ones.
        if (take(u"["))
            return closed(u"]");
        // There is no escape: the next ' ends the text. Blanks after the opening one belong to it.
        if (take(u"'"))
            return [text = quotedUntil(u'\'')](const ReportScope &) { return text; };
        if (!atEnd() && m_text[m_at].isDigit())
            return [number = number()](const ReportScope &) { return number; };
        return nameOrCall();
    }

    Node closed(QStringView bracket)
    {
        Node inner = alternative();
        if (!take(bracket))
            fail(u"缺少“%1”"_s.arg(bracket));
        return inner;
    }

    Node nameOrCall()
    {
        const QString first = name();
        if (take(u"("))
            return call(first);
        // After a dot the first name is a source, and then the column is looked for in that source
        // alone.
        const QString second = take(u".") ? name() : QString();
        if (Node node = second.isEmpty() ? named({}, first) : named(first, second))
            return node;
        fail(u"没有这个字段或变量"_s);
    }

    Node call(const QString &name)
    {
        const auto *word = std::ranges::find_if(functions, [&](const FunctionWord &each) {
            return each.name.compare(name, Qt::CaseInsensitive) == 0 || each.chinese == name;
        });
        if (word == std::end(functions))
            fail(u"没有函数“%1”"_s.arg(name));

        // Cleared so that after the arguments m_source tells which source they named, apart from
        // columns read before this call.
        const int outerSource = std::exchange(m_source, -1);
        QList<Node> arguments;
        if (!take(u")")) {
            do
                arguments.append(alternative());
            while (take(u","));
            if (!take(u")"))
                fail(u"缺少“)”"_s);
        }
        // A sum runs over the source that its argument named last; without a column, as in
        // count(), over the nearest one.
        const int source = m_source < 0 ? m_scope.nearest : m_source;
        // An enclosing call must still learn of the source found in here. If both are set, the
        // higher index stays.
        m_source = std::max(outerSource, m_source);
        if (arguments.size() < word->arguments)
            fail(u"“%1”的参数不够"_s.arg(name));

        switch (word->function) {
        case Function::If:
            // Only the chosen branch is evaluated.
            return [=](const ReportScope &s) { return isTrue(arguments[0](s)) ? arguments[1](s) : arguments[2](s); };
        case Function::Format:
            return [=](const ReportScope &s) { return formatted(arguments[0](s), arguments[1](s).toString()); };
        case Function::Round:
            return
                [=](const ReportScope &s) { return rounded(numberOrZero(arguments[0](s)), arguments[1](s).toInt()); };
        default:
            if (source >= m_scope.places.size())
                fail(u"没有数据"_s);
            // For a count without arguments this passes an empty Node, which is fine because
            // counting never calls it.
            return aggregate(word->function, source, arguments.value(0));
        }
    }

    // --- names ---

    // Empty when nothing has this name.
    Node named(const QString &source, const QString &name)
    {
        // The order below decides who wins when names clash: the nearest source inside a row,
        // variables, built-in names, the other sources, and last the report's callback.
        if (!source.isEmpty())
            return column(m_data.source(source), name);
        if (m_scope.inRow && name != u"行号") // of the printed row, whatever number it has where it is kept
            if (Node node = column(m_scope.nearest, name))
                return node;
        if (const ReportData::Variable *variable = m_data.variable(name))
            return [value = variable->value](const ReportScope &) { return value; };
        if (Node node = known(name))
            return node;
        // Starts at the nearest source and wraps around: with three sources and nearest 1, the
        // order is 1, 2, 0.
        for (int i = 0; i < m_data.sources.size(); ++i)
            if (Node node = column((m_scope.nearest + i) % int(m_data.sources.size()), name))
                return node;
        // Asked here just to learn whether the name exists, and again at each evaluation, so the
        // value is the current one. If it is gone by then, the result is empty.
        if (m_data.valueOf && m_data.valueOf(name))
            return [ask = m_data.valueOf, name](const ReportScope &) { return ask(name).value_or(QVariant()); };
        return {};
    }

    Node column(int source, const QString &name)
    {
        // A source index out of range counts as not found, so callers can pass on a failed lookup
        // unchecked.
        const int column
            = source < 0 || source >= m_data.sources.size() ? -1 : m_data.sources[source].rows.column(name);
        if (column < 0)
            return {};
        m_source = source;
        const RowSource &rows = m_data.sources[source].rows;
        return [count = rows.count(), value = rows.value, source, column](const ReportScope &scope) {
            // An empty source still has its current row at 0, so the check against the count makes
            // its columns blank instead of reading past the end.
            const int row = scope.places.at(source).row;
            return row < count ? value(row, column) : QVariant();
        };
    }

    Node known(const QString &name)
    {
        if (name == u"页码")
            return [](const ReportScope &scope) { return scope.page; };
        if (name == u"总页数") {
            // The total is known only once all pages are laid out, so users of the text have to
            // learn that it depends on it.
            needsPageCount = true;
            return [](const ReportScope &scope) { return scope.pages; };
        }
        if (name == u"行号")
            return [](const ReportScope &scope) { return scope.places.value(scope.nearest).number; };
        // Date and time are fixed at compiling, so one expression shows the same moment on every
        // page.
        if (name == u"打印日期")
            return [now = QDateTime::currentDateTime()](const ReportScope &) { return now.toString(u"yyyy-MM-dd"); };
        if (name == u"打印时间")
            return [now = QDateTime::currentDateTime()](const ReportScope &) { return now.toString(u"HH:mm:ss"); };
        return {};
    }

    // --- characters ---

    QString name()
    {
        if (take(u"\""))
            return quotedUntil(u'"');
        skipBlanks();
        const qsizetype begin = m_at;
        // Other signs end the name, so a - b is a subtraction unless the whole stands in double
        // quotes.
        while (m_at < m_text.size() && (m_text[m_at].isLetterOrNumber() || u"_#"_s.contains(m_text[m_at])))
            ++m_at;
        if (begin == m_at)
            fail(atEnd() ? u"没有写完"_s : u"不认识“%1”"_s.arg(m_text[m_at]));
        return m_text.sliced(begin, m_at - begin);
    }

    double number()
    {
        const qsizetype begin = m_at;
        while (m_at < m_text.size() && (m_text[m_at].isDigit() || m_text[m_at] == u'.'))
            ++m_at;
        return QStringView(m_text).sliced(begin, m_at - begin).toDouble();
    }

    QString quotedUntil(QChar end)
    {
        const qsizetype to = m_text.indexOf(end, m_at);
        if (to < 0)
            fail(u"引号没有结束"_s);
        const QString text = m_text.sliced(m_at, to - m_at);
        m_at = to + 1;
        return text;
    }

    // On failure only blanks have been skipped, so callers can try one sign after another from the
    // same place.
    bool take(QStringView sign)
    {
        skipBlanks();
        if (!QStringView(m_text).sliced(m_at).startsWith(sign))
            return false;
        m_at += sign.size();
        return true;
    }

    bool takeWord(QStringView word)
    {
        skipBlanks();
        const QStringView rest = QStringView(m_text).sliced(m_at);
        // The word must end there, or a column called "order" would be read as "or" followed by
        // "der".
        if (!rest.startsWith(word, Qt::CaseInsensitive)
            || (rest.size() > word.size() && rest[word.size()].isLetterOrNumber()))
            return false;
        m_at += word.size();
        return true;
    }

    void skipBlanks()
    {
        while (m_at < m_text.size() && m_text[m_at].isSpace())
            ++m_at;
    }

    bool atEnd()
    {
        skipBlanks();
        return m_at >= m_text.size();
    }

    [[noreturn]] void fail(const QString &what) const { throw Unreadable{ what }; }

    const QString m_text;
    const ReportData &m_data;
    const ReportScope &m_scope;
    qsizetype m_at = 0;
    int m_depth = 0;
    int m_source = -1; // of the last column that was named
};

} // namespace

ReportScope ReportScope::of(const ReportData &data)
{
    ReportScope scope;
    for (const ReportData::NamedRows &each : data.sources) {
        // Row numbers in their stored order: three rows give 0, 1, 2 with a range from 0 until
        // before 3.
        Place place{ .rows = QList<int>(each.rows.count()), .to = each.rows.count() };
        std::iota(place.rows.begin(), place.rows.end(), 0);
        scope.places.append(place);
    }
    return scope;
}

Expression::Expression(const QString &text, const ReportData &data, const ReportScope &scope, QStringList &problems)
{
    // Blank text leaves the root empty, which isEmpty() reports. Unreadable text gets a root that
    // returns nothing, so it doesn't pass for blank.
    if (text.trimmed().isEmpty())
        return;
    try {
        Compiler compiler(text, data, scope);
        m_root = compiler.compile();
        m_needsPageCount = compiler.needsPageCount;
    } catch (const Unreadable &unreadable) {
        problems.append(u"[%1]：%2"_s.arg(text, unreadable.what));
        m_root = [](const ReportScope &) { return QVariant(); };
    }
}

// A missing condition holds, but one that couldn't be read doesn't, since its empty value counts
// as false.
bool Expression::holds(const ReportScope &scope) const { return !m_root || isTrue(m_root(scope)); }

TextTemplate::TextTemplate(
    const QString &text, const QString &format, const ReportData &data, const ReportScope &scope, QStringList &problems)
    : m_format(format)
{
    QString plain;
    const auto keepPlain = [&] {
        // Empty pieces are never stored; value() relies on this to recognise a text that is a
        // single expression.
        if (!plain.isEmpty())
            m_pieces.append({ std::exchange(plain, {}), {} });
    };
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] != u'[' || text.mid(i, 2) == u"[[") {
            plain += text[i];
            // Steps over the second bracket of a pair, so "a[[b" becomes "a[b".
            i += text[i] == u'[';
            continue;
        }
        const qsizetype begin = i + 1;
        // Counts nested brackets, so "[x + [y]]" is one expression. Afterwards i stands on the
        // closing bracket, or at the end of the text if that is missing; then the rest is reported
        // and not printed.
        int open = 1;
        while (open > 0 && ++i < text.size())
            open += text[i] == u'[' ? 1 : text[i] == u']' ? -1 : 0;
        keepPlain();
        if (open > 0)
            problems.append(u"%1：缺少“]”"_s.arg(text.mid(begin - 1)));
        else
            m_pieces.append({ {}, Expression(text.sliced(begin, i - begin), data, scope, problems) });
    }
    keepPlain();
}

QString TextTemplate::text(const ReportScope &scope) const
{
    QString text;
    for (const Piece &piece : m_pieces)
        text += piece.expression.isEmpty() ? piece.text : formatted(piece.expression.value(scope), m_format);
    return text;
}

QVariant TextTemplate::value(const ReportScope &scope) const
{
    // The single value keeps its type and isn't formatted; anything else comes as the joined text.
    return m_pieces.size() == 1 && !m_pieces.first().expression.isEmpty() ? m_pieces.first().expression.value(scope)
                                                                          : QVariant(text(scope));
}

bool TextTemplate::needsPageCount() const
{
    return std::ranges::any_of(m_pieces, [](const Piece &piece) { return piece.expression.needsPageCount(); });
}
