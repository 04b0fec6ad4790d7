#include "client/documents/Pull.h"

#include "client/shell/Session.h"

#include <QSet>
#include <QUuid>

using namespace Qt::StringLiterals;

namespace {

const QStringList ownBoxes{ u"djbh"_s, u"rq"_s, u"ontime"_s, u"username"_s, u"zydengji"_s, u"fdbs"_s, u"guid"_s };
const QStringList ownKeys{ u"gzid"_s, u"dj_sn"_s, u"dj_sort"_s, u"clientid"_s, u"RowGuid"_s };

} // namespace

void copyHead(OpenDocument &document, const Values &source, const CopyRules &rules)
{
    Dataset &head = document.head();
    for (const Values::Value &each : source)
        if (head.has(each.name) && !ownBoxes.contains(each.name, Qt::CaseInsensitive)
            && !rules.keptBoxes.contains(each.name, Qt::CaseInsensitive))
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

PullScheme::PullScheme(OpenDocument &document, const QString &code)
    : m_document(document)
{
    const Rows rows
        = document.session().database().run(u"select * from djselefa where fangabh = :code"_s, { { u"code"_s, code } });
    if (rows.isEmpty())
        throw Refused(u"没有单子可以选择！"_s);
    m_list = rows.first().text(u"sql_text");
    m_head = rows.first().text(u"m_sql");
    m_lines = rows.first().text(u"d_sql");
    if (m_list.isEmpty())
        throw Refused(u"检索方案内容为空没有找到！请定义检索方案"_s + code);
}

StatementValues PullScheme::names() const
{
    return StatementValues(m_document.session())
        .withFields(u"hz"_s, [this](const QString &field) { return m_document.text(field); })
        .with(u"djbs"_s, m_document.definition().prefix())
        .with(u"djlx"_s, m_document.definition().type())
        .with(u"dwbh"_s, m_document.text(u"dwbh"));
}

Rows PullScheme::list() const { return names().run(m_list); }

void PullScheme::pull(const Values &chosen, const CopyRules &rules)
{
    const auto ofChosen = [&chosen](const QString &name) {
        return chosen.contains(name) ? std::optional(chosen.value(name).toString()) : std::nullopt;
    };
    Rows head, lines;
    if (!m_head.isEmpty())
        head = names().with(ofChosen).run(m_head);
    if (!m_lines.isEmpty())
        lines = names().with(ofChosen).run(m_lines);
    if (!head.isEmpty())
        copyHead(m_document, head.first().values(), rules);
    addLines(lines);
}

// They were complete where they come from, so they aren't asked about one by one.
void PullScheme::addLines(const Rows &lines)
{
    Dataset &open = m_document.lines();
    open.settle();
    QStringList columns{ u"gzid"_s, u"clientid"_s, u"RowGuid"_s, u"dj_sn"_s, u"dj_sort"_s };
    QList<int> sources;
    for (int i = 0; i < lines.columns().size(); ++i) {
        const QString &name = lines.columns().at(i);
        if (open.has(name) && !columns.contains(name, Qt::CaseInsensitive)) {
            columns += name;
            sources += i;
        }
    }
    int number = m_document.nextLine();
    QList<QVariantList> rows;
    for (const Rows::Row line : lines) {
        QVariantList row{ m_document.gzid(), m_document.session().clientId(),
            QUuid::createUuid().toString(QUuid::WithoutBraces), number, number };
        for (const int source : std::as_const(sources))
            row += line.value(source);
        rows += row;
        ++number;
    }
    if (!rows.isEmpty())
        m_document.session().database().copyIn(m_document.definition().workTable(), columns, rows);
    open.reopen();
    m_document.down_hsje_hz();
}
