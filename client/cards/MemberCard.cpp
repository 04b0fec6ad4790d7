#include "client/cards/MemberCard.h"

#include "client/shell/RecordPicker.h"
#include "client/shell/Session.h"
#include "platform/data/Dataset.h"
#include "platform/data/Statement.h"
#include "platform/widgets/FieldGroup.h"

using namespace Qt::StringLiterals;

namespace {

const QString columns = u"CardID, CardCode, CardName, CardType, PhoneNumber, ye, jifen, BenDianJiFen"_s;

} // namespace

bool findCard(QWidget *at, Session &session, FieldGroup &fields, const CardSearch &search)
{
    const QString typed = fields.text(u"CardCode");
    Dataset found(session.database());
    found.open(uR"(
        select %1 from Base_Info_Card
        where beactive = '是' and IsNo_blocked = '否'
          and (zjm ilike :part or CardCode = upper(:typed) or PhoneNumber like :part)
        order by CardCode = upper(:typed) desc, CardName, CardCode limit 500)"_s.arg(columns),
        { { u"typed"_s, typed }, { u"part"_s, u'%' + likePart(typed) + u'%' } });
    if (found.isEmpty())
        throw Refused(search.none);
    if (!pickRecord(at, session, found, search.layout, search.title, typed))
        return false;
    fields.setValues(found.values());
    return true;
}

void showCard(Session &session, FieldGroup &fields)
{
    const Rows found = session.database().run(
        u"select %1 from Base_Info_Card where CardCode = upper(:code) and CardCode <> '' order by beactive desc limit 1"_s
            .arg(columns),
        { { u"code"_s, fields.text(u"CardCode") } });
    if (!found.isEmpty())
        return fields.setValues(found.first().values());
    for (const QString &column : columns.split(u", "_s))
        if (column != u"CardCode")
            fields.setText(column, {});
}
