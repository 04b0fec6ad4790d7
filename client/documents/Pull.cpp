#include "client/documents/Pull.h"

#include "client/documents/Signatures.h"
#include "client/shell/Session.h"

#include <QSet>
#include <QUuid>

using namespace Qt::StringLiterals;

namespace {

const QStringList ownBoxes{ u"djbh"_s, u"rq"_s, u"ontime"_s, u"username"_s, u"zydengji"_s, u"fdbs"_s, u"guid"_s };
const QStringList ownKeys{ u"gzid"_s, u"dj_sn"_s, u"dj_sort"_s, u"clientid"_s, u"RowGuid"_s };

Values asLine(const Values &source, const PullRules &rules)
{
    Values line;
    for (const auto &[from, to] : rules.copy.renamed)
        if (source.contains(from))
            line.set(to, source.value(from));
    for (const Values::Value &each : source)
        if (!line.contains(each.name))
            line.set(
                each.name, rules.turned.contains(each.name, Qt::CaseInsensitive) ? -each.value.toDouble() : each.value);
    return line;
}

// Whether what is brought in fills this box of the head.
bool isTaken(OpenDocument &document, const QString &box, const CopyRules &rules)
{
    return document.head().has(box) && !ownBoxes.contains(box, Qt::CaseInsensitive)
        && !rules.keptBoxes.contains(box, Qt::CaseInsensitive);
}

// `what` has been typed, and goes.
void mustBeSure(const OpenDocument &document, Clerk &clerk, const QString &what, const PullRules &rules)
{
    const QString question = rules.isAnother && !document.replaced.isEmpty()
        ? u"放弃对%1的修改吗？已保存的单据不会删除。"_s.arg(document.replaced)
        : what + u"将被替换，确定要提取吗？"_s;
    if (clerk.ask(question, {}) != true)
        throw Refused();
}

void mustMayReplaceHead(OpenDocument &document, Clerk &clerk, const Values &head, const PullRules &rules)
{
    QStringList taken;
    bool loses = false;
    for (const Values::Value &each : head) {
        if (!isTaken(document, each.name, rules.copy))
            continue;
        const QString box = each.name.toLower(), text = document.text(box);
        taken += box;
        loses |= document.typedInto.contains(box) && !text.isEmpty() && text != each.value.toString().trimmed();
    }
    if (loses)
        mustBeSure(document, clerk, u"已录入的内容"_s, rules);
    for (const QString &box : std::as_const(taken))
        document.typedInto.remove(box);
}

// What came from another document is there to be brought in again.
void mustMayReplaceLines(OpenDocument &document, Clerk &clerk, const PullRules &rules)
{
    const Dataset &lines = document.lines();
    int typed = 0;
    for (int row = 0; row < lines.count(); ++row)
        typed += !lines.has(u"xgdjbh") || lines.textAt(row, u"xgdjbh").isEmpty()
            || document.typedInto.contains(lines.textAt(row, u"RowGuid"));
    if (typed > 0)
        mustBeSure(document, clerk, u"已录入的 %1 行商品"_s.arg(typed), rules);
}

// A document is for one partner, in or out of the house: what joins its lines is for the same one.
void mustBeForTheSame(const OpenDocument &document, const Values &head, const CopyRules &rules)
{
    for (const QString &partner : { u"dwbh"_s, u"to_fdbs"_s, u"from_fdbs"_s }) {
        const QString mine = document.text(partner), other = head.value(partner).toString().trimmed();
        if (!mine.isEmpty() && !other.isEmpty() && mine != other && !rules.keptBoxes.contains(partner))
            throw Refused(u"本单是“%1”的，不能再提取“%2”的单据，请另开一张"_s.arg(
                document.text(u"dwmch"), head.value(u"dwmch").toString().trimmed()));
    }
}

} // namespace

void addLines(OpenDocument &document, const QList<Values> &lines, const PullRules &rules)
{
    const Dataset &open = document.lines();
    QStringList columns{ u"gzid"_s, u"clientid"_s, u"RowGuid"_s, u"dj_sn"_s, u"dj_sort"_s };
    const qsizetype own = columns.size();
    if (!lines.isEmpty())
        for (const Values::Value &each : asLine(lines.first(), rules))
            if (open.has(each.name) && !columns.contains(each.name, Qt::CaseInsensitive))
                columns += each.name;
    int number = document.nextLine();
    QList<QVariantList> rows;
    for (const Values &source : lines) {
        const Values line = asLine(source, rules);
        QString id = rules.keepsIds ? line.value(u"RowGuid").toString() : QString();
        if (id.isEmpty())
            id = QUuid::createUuid().toString(QUuid::WithoutBraces);
        QVariantList row{ document.id(), document.session().clientId(), id, number, number };
        for (qsizetype i = own; i < columns.size(); ++i)
            row += line.value(columns.at(i));
        rows += row;
        ++number;
    }
    if (!rows.isEmpty())
        document.session().database().copyIn(document.definition().workTable(), columns, rows);
}

void copyHead(OpenDocument &document, const Values &source, const CopyRules &rules)
{
    Dataset &head = document.head();
    for (const Values::Value &each : source)
        if (isTaken(document, each.name, rules))
            head.set(each.name, each.value.toString().trimmed());
}

void copyLine(Dataset &line, const Values &source, const CopyRules &rules)
{
    QSet<QString> filled;
    const auto fill = [&](const QString &column, const QVariant &value) {
        if (!line.has(column) || ownKeys.contains(column, Qt::CaseInsensitive) || filled.contains(column.toLower()))
            return;
        filled.insert(column.toLower());
        line.set(column, value);
    };
    for (const Values::Value &each : source) {
        for (const auto &[from, to] : rules.renamed)
            if (each.name.compare(from, Qt::CaseInsensitive) == 0)
                fill(to, each.value);
        fill(each.name, each.value);
    }
}

void pullInto(
    OpenDocument &document, Clerk &clerk, const Values &head, const QList<Values> &lines, const PullRules &rules)
{
    if (head.isEmpty())
        throw Refused(u"单据已被别人删除，请重新选择！"_s);
    Dataset &open = document.lines();
    const bool hasLines = document.definition().hasLines();
    const QString reversed = document.reversed;
    if (hasLines)
        open.settle(); // may ask; inside the transaction nothing does
    else
        mustMayReplaceHead(document, clerk, head, rules);
    if (hasLines && rules.replaces && reversed.isEmpty())
        mustMayReplaceLines(document, clerk, rules);
    if (hasLines && !rules.replaces && reversed.isEmpty() && !open.isEmpty())
        mustBeForTheSame(document, head, rules.copy);
    QString lacking;
    document.refill(rules.isAnother, [&] {
        if (rules.replaces || !reversed.isEmpty()) // what takes others back stands alone
            document.dropLines();
        document.reversed = rules.reverses;
        if (hasLines) {
            const int first = document.nextLine();
            addLines(document, lines, rules);
            lacking = document.session()
                          .database()
                          .call(u"follow_goods"_s,
                              { { u"gzid"_s, document.id() }, { u"djlx"_s, document.definition().type() },
                                  { u"first_line"_s, first }, { u"is_same"_s, rules.keepsIds } })
                          .first()
                          .text(u"follow_goods");
        }
        if (rules.also)
            rules.also();
    });
    if (!reversed.isEmpty() && document.reversed.isEmpty()) // a new document, which nobody has paid yet
        document.head().set({ { u"djbh"_s, document.newNumber() }, { u"isjs"_s, u"否"_s } });
    if (rules.replaces || !reversed.isEmpty()) // in memory, so it can't fail any more
        document.sources.leave(document.head());
    if (rules.source.isEmpty()) {
        copyHead(document, head, rules.copy);
    } else {
        Values said;
        for (const Values::Value &each : head)
            if (isTaken(document, each.name, rules.copy))
                said.set(each.name, each.value);
        document.sources.hear(document.head(), rules.source, said);
    }
    document.source.clear();
    dropOwnSignatures(document);
    if (!hasLines)
        return;
    document.readLines();
    if (!lacking.isEmpty())
        clerk.tell(lacking);
}
