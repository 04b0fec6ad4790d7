#include "client/documents/DocumentPrint.h"

#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

namespace {

const QString coldChain = u"冷链运输%"_s, category = u"单据变量"_s;

ReportCode codeOf(const OpenDocument &document, Templates templates)
{
    return { .code = document.definition().type(),
        .type = u"单据报表"_s,
        .nameLike = templates == Templates::ColdChain ? coldChain : QString(),
        .nameUnlike = templates == Templates::Ordinary ? coldChain : QString() };
}

Rows coldLines(OpenDocument &document, const QString &condition)
{
    if (!document.lines().has(u"yp_zhucang"))
        return {};
    return document.session().database().run(
        u"select * from %1 where yp_zhucang like :condition and gzid = :gzid order by gzid, dj_sn"_s.arg(
            document.definition().workTable()),
        { { u"condition"_s, condition }, { u"gzid"_s, document.gzid() } });
}

} // namespace

bool hasColdLines(OpenDocument &document) { return !coldLines(document, u"冷%"_s).isEmpty(); }

Report documentReport(OpenDocument &document, const Grid *lines, Templates templates)
{
    Session &session = document.session();
    Report report(session, codeOf(document, templates));
    if (templates == Templates::ColdChain)
        report.data.setRows(u"mx"_s, RowSource::of(coldLines(document, u"%冷%"_s)), document.definition().title());
    else if (lines)
        report.addRows(u"mx"_s, *lines, document.definition().title());

    const Rows head = session.database().run(
        u"select trim(fieldname) as name, trim(chnname) as caption, fieldvalue from tmp_dj_mast where gzid = :gzid "
        "order by gzid, fieldname"_s,
        { { u"gzid"_s, document.gzid() } });
    for (const Rows::Row value : head)
        report.data.setVariable(category, value.text(u"name").toLower() + u'#' + value.text(u"caption").toLower(),
            value.text(u"fieldvalue"));
    const Branch &own = session.branch();
    report.data.setVariable(category, u"CompanyName#公司名称"_s, own.company);
    report.data.setVariable(category, u"CompanyAddress#公司地址"_s, own.address);
    report.data.setVariable(category, u"PhoneNumber#公司电话"_s, own.phone);
    return report;
}
