// A saved document, taken back to be changed. It keeps its number; the save puts it in the place of the old one.

#include "client/documents/DocumentCommand.h"
#include "client/documents/Pull.h"
#include "client/documents/SavedDocuments.h"
#include "client/documents/commands/Commands.h"
#include "client/files/Files.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

namespace {

// Nobody else changes it meanwhile. A lock ends with its window, also when that was lost with its program.
void lock(OpenDocument &document, const QString &number)
{
    Database &database = document.session().database();
    const Values values{ { u"number"_s, number }, { u"gzid"_s, document.id() },
        { u"clientid"_s, document.session().clientId() } };
    database.run(u"delete from tmp_dj_baohu b where b.gzid = :gzid or b.xgdjbh = :number "
                 "and not (document_is_open(b.gzid) and exists (select from dj_gzrec r where r.gzid = b.gzid))"_s,
        values);
    const Rows locked = database.run(u"insert into tmp_dj_baohu (xgdjbh, dj_sn, gzid, clientid) "
                                     "values (:number, 1, :gzid, :clientid) on conflict do nothing"_s,
        values);
    if (locked.affected() == 0)
        throw Refused::titled(u"错误提示！"_s, number + u"此单已经被保护起来，可能有人正在编辑此单！"_s);
}

void change(OpenDocument &document, Clerk &clerk, const QString &)
{
    Session &session = document.session();
    const Definition &definition = document.definition();
    const SavedDocuments saved(session, definition.type());
    ChooserKind kind{ .name = u"Tdj_kpdanjuxg_frm"_s,
        .title = u"开票单据修改"_s,
        .heads =
            [&](const Values &known) { // invoices and inspections are changed by who has made them
                return saved.list(uR"(h.djbh like '%1' || '%' and coalesce(h.is_zx, '否') = '否'
                    and coalesce(to_jsonb(h) ->> 'shenhe', '否') <> '是'
                    and coalesce(to_jsonb(h) ->> 'zydengji', :zydengji ) like :zydengji || '%'
                    and (h.tableoid <> cast('jxdjhz' as regclass) or to_jsonb(h) ->> 'username' = :username )
                    and h.djbh ilike '%' || :number || '%')"_s.arg(definition.prefix()),
                    known);
            },
        .headLayout = { KeptLayout::OwnColumns, u"Tdj_kpdanjuxg_frm"_s + definition.type() },
        .fields = { { .name = u"number"_s, .caption = u"单据编号"_s, .width = 4 } },
        .initial = { { u"number"_s, QString() } },
        .removal = removalOfSaved(session),
        .none = u"没有可以修改的单据！"_s,
        .take =
            [&](const Chosen &chosen) {
                const QString number = chosen.head.value(u"djbh").toString();
                session.database().call(u"refuse_taken"_s, { { u"djbh"_s, number } });
                const Values head = saved.head(number); // as it is now: somebody may have changed it since the list
                QList<Values> lines;
                if (definition.hasLines())
                    for (const Rows rows = saved.lines(number); const Rows::Row line : rows)
                        lines += line.values();
                pullInto(document, clerk, head, lines,
                    { .isAnother = true, .keepsIds = true, .also = [&] { lock(document, number); } });
                document.keepLines();
                for (const QString &box : { u"djbh"_s, u"rq"_s, u"username"_s, u"zydengji"_s }) // it stays whose it is
                    if (document.head().has(box) && head.contains(box))
                        document.head().set(box, head.value(box).toString().trimmed());
                document.replaced = number;
                if (!definition.hasLines()) // it goes on from where it did before
                    document.source = head.value(u"djbh_tiqu").toString();
                document.storeHead(); // what it has taken itself is open for its lines
            } };
    if (definition.hasLines()) {
        kind.lines = [&](const Values &known) { return saved.lines(known.value(u"djbh").toString()); };
        kind.lineColumns = definition.columns();
        kind.lineLayout = { KeptLayout::OwnColumns, u"Tdj_kpdanjuxg_frm_mx"_s + definition.type() };
    }
    clerk.choose(kind);
}

} // namespace

ChooserKind::Removal removalOfSaved(Session &session)
{
    return { .caption = u"删除作废单据"_s,
        .question = u"确定要删除单据%1吗？删除后不能恢复，已执行的部分保留。"_s,
        .statements = { u"select delete_document( :djbh )"_s },
        .done = u"删除成功!"_s,
        .then = [&session](const Values &head) {
            const QString number = head.value(u"djbh").toString();
            if (SavedDocuments::typeOf(session, number).isEmpty())
                removeFiles(session, number);
        } };
}

void addChanges() { addDocumentCommand(u"kpdanjuxg"_s, change); }
