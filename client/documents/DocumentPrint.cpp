#include "client/documents/DocumentPrint.h"

#include "client/definitions/WithheldColumns.h"
#include "client/documents/SavedDocuments.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

namespace {

const QString coldChain = u"冷链运输%"_s, category = u"单据变量"_s;

ReportCode codeOf(const Definition &definition, Templates templates)
{
    return { .code = definition.type(),
        .type = u"单据报表"_s,
        .nameLike = templates == Templates::ColdChain ? coldChain : QString(),
        .nameUnlike = templates == Templates::Ordinary ? coldChain : QString() };
}

} // namespace

PrintedDocument printed(OpenDocument &document, const Grid *lines)
{
    Database &database = document.session().database();
    PrintedDocument printed{ .definition = document.definition(), .head = {}, .lines = lines, .keptLike = {} };
    const Rows head = database.run(
        u"select trim(fieldname) as name, trim(chnname) as caption, fieldvalue from tmp_dj_mast where gzid = :gzid "
        "order by gzid, fieldname"_s,
        { { u"gzid"_s, document.gzid() } });
    Values texts;
    for (const Rows::Row value : head)
        texts.set(value.text(u"name"), value.text(u"fieldvalue"));
    texts = inBoxes(texts); // a save has put the stored words there
    for (const Rows::Row value : head)
        printed.head += { value.text(u"name"), value.text(u"caption"), texts.value(value.text(u"name")).toString() };
    printed.keptLike = [&document, &database](const QString &condition) -> Rows {
        if (!document.lines().has(u"yp_zhucang"))
            return {};
        return database.run(
            u"select * from %1 where yp_zhucang like :condition and gzid = :gzid order by gzid, dj_sn"_s.arg(
                document.definition().workTable()),
            { { u"condition"_s, condition }, { u"gzid"_s, document.gzid() } });
    };
    return printed;
}

bool hasColdLines(const PrintedDocument &document) { return !document.keptLike(u"冷%"_s).isEmpty(); }

Report documentReport(Session &session, const PrintedDocument &document, Templates templates)
{
    Report report(session, codeOf(document.definition, templates));
    if (templates == Templates::ColdChain)
        report.data.setRows(u"mx"_s, RowSource::of(document.keptLike(u"%冷%"_s)), document.definition.title());
    else if (document.lines)
        report.addRows(u"mx"_s, *document.lines, document.definition.title());
    const QStringList withheld = withheldColumns(session, document.definition);
    for (const PrintedDocument::Word &word : document.head)
        if (!withheld.contains(word.name, Qt::CaseInsensitive))
            report.data.setVariable(category, word.name.toLower() + u'#' + word.caption.toLower(), word.text);
    return report;
}
