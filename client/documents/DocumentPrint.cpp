#include "client/documents/DocumentPrint.h"

#include "client/definitions/WithheldColumns.h"
#include "client/documents/SavedDocuments.h"
#include "client/shell/GridRows.h"
#include "client/shell/Session.h"
#include "client/shell/WithheldValues.h"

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

// Those that are kept cold, with the columns that the window shows: the sheet goes to the customer.
RowSource coldLines(const Grid *grid)
{
    RowSource lines = grid ? rowsOf(*grid) : RowSource();
    const int condition = lines.column(u"yp_zhucang");
    QList<int> cold;
    for (int row = 0; condition >= 0 && row < lines.count(); ++row)
        if (lines.value(row, condition).toString().contains(u'冷'))
            cold += row;
    lines.count = [cold] { return int(cold.size()); };
    lines.value = [cold, all = lines.value](int row, int column) { return all(cold.at(row), column); };
    return lines;
}

} // namespace

PrintedDocument printed(OpenDocument &document, const Grid *lines)
{
    Database &database = document.session().database();
    PrintedDocument printed{ .definition = document.definition(), .head = {}, .lines = lines };
    const Rows head = database.run(
        u"select trim(fieldname) as name, trim(chnname) as caption, fieldvalue from tmp_dj_mast where gzid = :gzid "
        "order by gzid, fieldname"_s,
        { { u"gzid"_s, document.id() } });
    Values texts;
    for (const Rows::Row value : head)
        texts.set(value.text(u"name"), value.text(u"fieldvalue"));
    texts = inBoxes(texts); // a save has put the stored words there
    for (const Rows::Row value : head)
        printed.head += { value.text(u"name"), value.text(u"caption"), texts.value(value.text(u"name")).toString() };
    return printed;
}

bool hasColdSheet(const Session &session, const Definition &definition)
{
    return !session.database()
                .run(u"select from S_Report where ReportCode = :code and ReportName like :name limit 1"_s,
                    { { u"code"_s, definition.type() }, { u"name"_s, coldChain } })
                .isEmpty();
}

bool hasColdLines(const Grid *grid)
{
    const RowSource lines = coldLines(grid);
    for (int row = 0; row < lines.count(); ++row) // 避免冷冻 alone needs no cold chain
        if (lines.value(row, lines.column(u"yp_zhucang")).toString().startsWith(u'冷'))
            return true;
    return false;
}

Report documentReport(Session &session, const PrintedDocument &document, Templates templates)
{
    Report report(session, codeOf(document.definition, templates));
    if (templates == Templates::ColdChain)
        report.data.setRows(u"mx"_s, coldLines(document.lines), document.definition.title());
    else if (document.lines)
        report.addRows(u"mx"_s, *document.lines, document.definition.title());
    for (const PrintedDocument::Word &word : document.head)
        report.data.setVariable(category, word.name.toLower() + u'#' + word.caption.toLower(), word.text);
    withhold(report.data, withheldColumns(session, document.definition));
    return report;
}
