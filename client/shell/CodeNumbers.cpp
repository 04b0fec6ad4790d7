#include "client/shell/CodeNumbers.h"

#include "client/shell/Session.h"
#include "platform/widgets/Message.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

bool isDigit(QChar letter) { return letter >= u'0' && letter <= u'9'; }

// How many of the last characters are digits.
qsizetype digitsAtEnd(const QString &code)
{
    const auto letter = std::find_if_not(code.crbegin(), code.crend(), isDigit);
    return letter - code.crbegin();
}

// What all codes of a series begin with, and the number of the first one.
struct Series
{
    QString beginning;
    QString first;
};

// A first number may carry the branch, as WWW0001: so branches never give the same code.
Series seriesOf(const Rows::Row &rule, const QString &head, const QString &branch)
{
    const QString number = rule.text(u"FirstCodeNumber");
    const qsizetype digits = digitsAtEnd(number);
    QString letters = number.chopped(digits);
    if (!branch.isEmpty())
        letters.replace(u"WWW"_s, branch);
    const QString ownHead = rule.text(u"CodeHead");
    const QString beginning = !head.isEmpty() ? head : ownHead == u"FlCode"_s ? QString() : ownHead;
    return { beginning + letters,
        number.last(digits).rightJustified(rule.integer(u"NumberLength") - (number.size() - digits), u'0') };
}

} // namespace

QString nextCode(Session &session, const QString &table, const QString &head)
{
    Database &database = session.database();
    const Rows rules = database.run(uR"(
        select r.*, t.codefld,
               exists (select from pg_attribute
                       where attrelid = to_regclass(lower(t.tbname)) and attname = 'beactive') as marksdeleted
        from S_InfoCodeRule r join tblist t on lower(t.tbname) = lower(r.InfoCodeRuleName)
        where lower(r.InfoCodeRuleName) = lower(:table))"_s,
        { { u"table"_s, table } });
    if (rules.isEmpty() || digitsAtEnd(rules.first().text(u"FirstCodeNumber")) == 0)
        throw Refused(u"找不到编号编码规则"_s);
    const Series series = seriesOf(rules.first(), head.trimmed(), session.branch().id);
    const QString code = quotedName(rules.first().text(u"codefld")), rows = quotedName(table);

    // The index of codes leaves out empty ones.
    QString sql = uR"(
        select max(%1 collate "C") as code from %2
        where %1 <> '' and %1 ^@ :beginning and length(%1) = :length and right(%1, :digits) !~ '[^0-9]')"_s;
    if (rules.first().value(u"marksdeleted").toBool())
        sql += u" and beactive = '是'"_s;
    const Values wanted{ { u"beginning"_s, series.beginning },
        { u"length"_s, series.beginning.size() + series.first.size() }, { u"digits"_s, series.first.size() } };
    const QString greatest = database.run(sql.arg(code, rows), wanted).first().text(u"code");

    QString number = greatest.isEmpty() ? series.first : IncrementTrailingNumber(greatest.last(series.first.size()));
    for (;; number = IncrementTrailingNumber(number)) {
        const Values candidate{ { u"tbl"_s, table }, { u"code"_s, series.beginning + number },
            { u"within_transaction"_s, database.inTransaction() } };
        if (database.call(u"reserve_code"_s, candidate).first().value(0).toBool()
            && database.run(u"select from %1 where %2 = :code limit 1"_s.arg(rows, code), candidate).isEmpty())
            return series.beginning + number;
    }
}

QString nextNumber(const Session &session, const QString &series)
{
    return session.database()
        .call(u"SOF_getmaxbh"_s, { { u"biaoshi"_s, series }, { u"addflag"_s, 3 } })
        .first()
        .text(u"maxbh");
}

QString IncrementTrailingNumber(const QString &code)
{
    QString next = code;
    for (qsizetype i = next.size() - 1; i >= 0; --i) {
        if (!isDigit(next.at(i)))
            continue;
        if (next.at(i) != u'9') {
            next[i] = QChar(next.at(i).unicode() + 1);
            return next;
        }
        next[i] = u'0';
    }
    throw Refused(u"编号 %1 之后已经没有可用的编号,请检查编码规则!"_s.arg(code));
}

QString NextCodeNumber(const QString &code, int step, QWidget *at)
{
    QString last = code.trimmed();
    if (last.isEmpty()) {
        tell(at, u"编号不能为空，启用默认编号，根据需要自己修改！"_s);
        last = u"bh0001"_s;
    }
    const qsizetype digits = digitsAtEnd(last);
    if (digits < last.size() && digits > 0 && isDigit(last.front()))
        return {};
    QString number = last.last(digits); // any length, so digit by digit
    int carry = step;
    for (qsizetype i = digits - 1; i >= 0 && carry > 0; --i) {
        carry += number.at(i).digitValue();
        number[i] = QChar(u'0' + carry % 10);
        carry /= 10;
    }
    return (last.chopped(digits) + (carry > 0 ? QString::number(carry) : QString()) + number).toUpper();
}

QString branchMark(const QString &typed)
{
    static const QRegularExpression mark(u"^[A-Z0-9]{3}$"_s);
    const QString kept = typed.trimmed().toUpper();
    if (!mark.match(kept).hasMatch())
        throw Refused(u"分店标识必须是3位字母或数字!"_s);
    return kept;
}
