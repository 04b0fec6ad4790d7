// Makes the shop that the sweeps copy: it has something to show in every window. The crowded one has much of it.

#include "client/promotions/kinds/PromotionKind.h"
#include "client/shell/Login.h"
#include "platform/data/IniFile.h"
#include "tests/client/documents/AnyDocument.h"
#include "tests/client/query/PostedMonth.h"

#include <QApplication>
#include <QTextStream>

namespace {

// Everybody can log in with the password “secret”, and one may do everything and sees what head office writes.
void hire(Database &database)
{
    const Rows staff = database.run(u"select ZhyID from S_Info_ZhiYuan where LoginName <> ''"_s);
    for (const Rows::Row each : staff)
        storePassword(database, each.text(u"ZhyID"), u"secret"_s);
    database.run(u"insert into S_JueSe_UserList (jsID, ZhyID) "
                 "select 'admin', ZhyID from S_Info_ZhiYuan where LoginName = 'yxm'"_s);
    database.run(u"update S_Info_ZhiYuan set InfoLevel = '总部' where LoginName = 'yxm'"_s);
}

// What somebody has written, and once more what it was taken from: for the next one.
void keyIn(Session &session, AnyDocument &any, const AnyDocument::Road &road)
{
    any.goWhereItIsMade(road.type);
    KeyedDocument keyed(session, road.type);
    any.fill(keyed, road.source);
    const QString taken = !keyed.definition.hasLines() ? keyed.document.source
        : keyed.document.lines().has(u"xgdjbh")        ? keyed.document.lines().text(u"xgdjbh")
                                                       : QString();
    keyed.save();
    for (const AnyDocument::Road &before : AnyDocument::roads())
        if (!taken.isEmpty() && Definition(session, before.type).prefix() == taken.first(3))
            return keyIn(session, any, before);
}

// Each is written, and there is a draft of it.
void writeDocuments(Session &session)
{
    session.setUser(checkedLogin(session, u"yxm"_s, u"secret"_s));
    AnyDocument any(session);
    any.addPartners();
    for (const AnyDocument::Road &road : AnyDocument::roads()) {
        keyIn(session, any, road);
        any.goWhereItIsMade(road.type);
        KeyedDocument draft(session, road.type);
        any.fill(draft, road.source);
        if (std::ranges::any_of(
                draft.definition.commands(), [](const Command &each) { return each.name == u"savecaogao"; }))
            draft.command(u"savecaogao"_s);
        draft.document.discard();
    }
    any.goHome();
}

// One of each kind.
void offer(Database &database)
{
    database.run(u"update S_ConfigList set ChildItemInputValue = '是' where ChildItemName = '启用商品促销'"_s);
    for (const PromotionKind &scheme : promotionKinds()) {
        const Values known{ { u"number"_s, scheme.series + u"0000001"_s }, { u"kind"_s, scheme.kind },
            { u"name"_s, (scheme.page.isEmpty() ? u"多盒"_s : scheme.page) + u"促销"_s } };
        database.run(uR"(
            insert into temp_cuxfamx (cxfabh, plh, spid, spbh, spmch, shpgg, shpchd, shengccj, lshj, cxjg, koul)
            select :number, row_number() over (order by spbh), spid, spbh, spmch, shpgg, shpchd, shengccj, lshj, round(lshj * 0.9, 2), 90
            from spkfk where spbh like '0103000_')"_s,
            known);
        database.run(uR"(
            select SPRetail_PromotionManage('', :number, :name, :kind, '', 2, 1, own_branch(), 'A', 1, 90,
                to_char(current_date, 'yyyy-mm-dd'), '00:00:00', to_char(current_date + 30, 'yyyy-mm-dd'), '23:59:59'))"_s,
            known);
    }
}

// Lists have them in this order: each run finds the same shop.
void numberBatches(Database &database)
{
    database.runScript(R"(
        create sequence guids;
        create or replace function new_guid() returns text language sql volatile as $$
            select '{' || lpad(cast(nextval('guids') as text), 8, '0') || '-0000-4000-8000-000000000000}'
        $$;)");
}

void runScript(Database &database, const QString &name)
{
    QFile script(TestShop::checkout(u"tests/client/sweeps/shop/"_s + name));
    if (!script.open(QIODevice::ReadOnly))
        qFatal("No script");
    database.runScript(script.readAll());
}

} // namespace

int main(int count, char **arguments)
{
    const QApplication program(count, arguments);
    try {
        TestShop::copy(u"starter"_s, u"busy"_s);
        {
            Database busy(TestShop::server(u"busy"_s));
            numberBatches(busy);
            postMonth(busy);
            hire(busy);
            IniFile ini{ {} };
            Session session(busy, ini);
            writeDocuments(session);
            offer(busy);
            runScript(busy, u"lists.sql"_s);
            busy.run(u"vacuum full"_s); // it is copied a thousand times
        }
        TestShop::copy(u"busy"_s, u"crowded"_s);
        Database crowded(TestShop::server(u"crowded"_s));
        runScript(crowded, u"crowded.sql"_s);
        return 0;
    } catch (const DatabaseFault &fault) {
        QTextStream(stderr) << fault.text << '\n' << fault.details << '\n';
    } catch (const Refused &refused) {
        QTextStream(stderr) << refused.text << '\n';
    }
    return 1;
}
