// Unfinished documents, put aside under a name and taken up again, at any workstation.

#include "client/chooser/HeadsAndLines.h"
#include "client/documents/DocumentCommand.h"
#include "client/documents/Pull.h"
#include "client/documents/commands/Commands.h"
#include "client/files/Files.h"
#include "client/shell/CodeNumbers.h"
#include "client/shell/Session.h"
#include "platform/data/Json.h"

using namespace Qt::StringLiterals;

namespace {

QString headAsJson(OpenDocument &document, const QString &number, const QString &name)
{
    QJsonObject head{ { u"zydengji"_s, document.session().user().level } };
    for (const Values::Value &each : document.head().values())
        head.insert(each.name.toLower(), each.value.toString());
    head.insert(u"djbh_tiqu"_s, document.source);
    head.insert(u"plh"_s, number);
    head.insert(u"caogsm"_s, name);
    head.insert(u"zhy"_s, document.definition().description());
    head.insert(u"username"_s, document.session().user().name);
    return asText(head);
}

void saveDraft(OpenDocument &document, Clerk &clerk, const QString &)
{
    Session &session = document.session();
    Database &database = session.database();
    const QString table = document.drafts();
    if (!document.reversed.isEmpty())
        throw Refused(u"冲红单据不能存为草稿，请直接保存，或以后重新选择冲红明细"_s);
    document.head().post();
    if (document.definition().hasLines())
        document.lines().settle();
    const auto check = [&](const QString &name) {
        if (name.trimmed().isEmpty())
            throw Refused::titled(u"提示！"_s, u"新草稿名称不能为空，请重新填写"_s);
        if (!database.run(u"select from %1 where caogsm = :name"_s.arg(table), { { u"name"_s, name.trimmed() } })
                 .isEmpty())
            throw Refused::titled(u"提示！"_s, u"你的草稿名称已经存在，请重新输入！"_s);
    };
    const std::optional<QString> name
        = clerk.write(u"保存草稿"_s, u"操作员："_s + session.user().name + u"\n输入新草稿名称："_s,
            session.now().toString(u"yyyy-MM-dd HH:mm:ss"_s), check);
    if (!name)
        return;
    database.transaction([&] {
        const QString number = nextNumber(session, u"CAO"_s);
        database.run(u"select insert_row(:table, cast(:head as jsonb))"_s,
            { { u"table"_s, table }, { u"head"_s, headAsJson(document, number, name->trimmed()) } });
        if (document.definition().hasLines())
            database.run(
                u"select copy_rows(:work, 'caogaomx', 'gzid', :gzid, jsonb_build_object('plh', cast(:number as text)))"_s,
                { { u"work"_s, document.definition().workTable() }, { u"gzid"_s, document.id() },
                    { u"number"_s, number } });
        shareFiles(session, document.filedUnder(), number);
        document.followDraft(number);
    });
    clerk.tell(u"草稿保存能完成！"_s, Sign::Info);
}

void restoreDraft(OpenDocument &document, Clerk &clerk, const QString &)
{
    Session &session = document.session();
    const QString table = document.drafts();
    const QString about
        = document.definition().hasLines() ? u"danwbh, dwmch, bm, ywy, beizhu"_s : u"spmch, dwmch, bm, ywy"_s;
    ChooserKind kind{ .name = u"Tdj_restcaogao_frm"_s,
        .title = u"提取草稿"_s,
        .key = u"plh"_s,
        .heads = rowsOf(session,
            // Types that share a prefix have other columns: a loss isn't a surplus.
            uR"(
            select plh, caogsm, username, rq, %2, zydengji from %1 where djbh like '%3%'
              and zydengji like :zydengji || '%' and (coalesce(zhy, '') = (select lxsm from djlxfa where djlx = '%4')
                  or coalesce(zhy, '') not in (select lxsm from djlxfa where djbs = '%3'))
            order by plh desc)"_s.arg(table, about, document.definition().prefix(), document.definition().type())),
        .headLayout = { KeptLayout::OwnColumns, u"Tdj_restcaogao_frm"_s },
        .removal = { .caption = u"删除草稿(&D)"_s,
            .question = u"你确定要删除草稿%1吗？"_s,
            .statements
            = { u"delete from %1 where plh = :plh"_s.arg(table), u"delete from caogaomx where plh = :plh"_s },
            .done = u"单据已经删除"_s,
            .then = [&](const Values &draft) { removeFiles(session, draft.value(u"plh").toString()); } },
        .cancel = u"退出(&X)"_s,
        .nothing = u"你没有选择单据，请重新选择"_s,
        .take = [&](const Chosen &chosen) {
            const Rows head = session.database().run(u"select * from %1 where plh = :plh"_s.arg(table), chosen.head);
            if (head.isEmpty())
                throw Refused(u"草稿已被别人删除！"_s);
            const QString number = head.first().text(u"plh");
            pullInto(document, clerk, head.first().values(), chosen.lines, { .isAnother = true, .also = [&] {
                                                                                shareFiles(
                                                                                    session, number, document.guid());
                                                                                document.followDraft(number);
                                                                            } });
            document.keepLines();
            document.source = head.first().text(u"djbh_tiqu");
            document.beOfToday(head.first().text(u"rq"));
        } };
    if (document.definition().hasLines()) {
        kind.lines = rowsOf(session, u"select * from caogaomx where plh = :plh order by dj_sn"_s);
        kind.lineColumns = document.definition().columns();
        kind.lineLayout = { KeptLayout::OwnColumns, u"Tdj_restcaogao_frm_mx"_s + document.definition().type() };
    }
    if (!clerk.choose(kind))
        return;
    clerk.tell(u"提取草稿成功!"_s, Sign::Info);
    if (!document.definition().hasLines() || !document.definition().mayAppend())
        return;
    try {
        document.lines().append(); // ready for the next article
    } catch (const Refused &) { // the head lacks something yet, and she is sent there
    }
}

} // namespace

void addDrafts()
{
    addDocumentCommand(u"savecaogao"_s, saveDraft);
    addDocumentCommand(u"restcaogao"_s, restoreDraft);
}
