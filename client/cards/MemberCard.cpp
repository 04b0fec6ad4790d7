/*
 * Finds a member's card by typed text, scan or search and fills the card fields of a FieldGroup.
 * showCard() takes an exact number, chooseCard() offers a list, and findCard() runs one after the
 * other. Blocked or inactive cards count as not found in both queries.
 */
#include "client/cards/MemberCard.h"

#include "client/shell/GoodsScan.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Session.h"
#include "platform/data/Dataset.h"
#include "platform/data/Statement.h"
#include "platform/widgets/FieldGroup.h"
#include "platform/widgets/Scans.h"

using namespace Qt::StringLiterals;

static const QString usable = u"beactive = '是' and IsNo_blocked = '否'"_s;

// An empty one leaves nothing of the card before.
static void show(FieldGroup &fields, const Values &card)
{
    for (const QString &column :
        { u"CardID"_s, u"CardName"_s, u"CardType"_s, u"PhoneNumber"_s, u"ye"_s, u"jifen"_s, u"BenDianJiFen"_s })
        fields.setText(column, card.value(column).toString().trimmed());
    // When nothing was found the typed number stays, so it can be corrected.
    if (!card.isEmpty())
        fields.setText(u"CardCode", card.value(u"CardCode").toString().trimmed());
}

Values chooseCard(QWidget *at, Session &session, const QString &typed, const CardSearch &search)
{
    Dataset found(session.database());
    found.open(uR"(
        select * from Base_Info_Card
        where %1 and (zjm ilike :part or CardName ilike :part or CardCode = upper(:typed) or PhoneNumber like :part)
        order by CardCode = upper(:typed) desc, CardName, CardCode limit 500)"_s.arg(usable),
        { { u"typed"_s, typed }, { u"part"_s, u'%' + likePart(typed) + u'%' } });
    if (found.isEmpty())
        throw Refused(search.none);
    // Cancelling gives empty Values, while finding nothing has already thrown.
    return pickRecord(at, session, found, search.layout, search.title, typed) ? found.values() : Values();
}

bool findCard(QWidget *at, Session &session, FieldGroup &fields, const CardSearch &search)
{
    if (fields.text(u"CardCode").isEmpty())
        return false;
    // Empties the former card's fields unless the number fits exactly, so a cancelled or failed
    // search leaves no stale balance behind.
    showCard(session, fields);
    fields.focus(*fields.field(u"CardCode"));
    const Values card = chooseCard(at, session, fields.text(u"CardCode"), search);
    if (!card.isEmpty())
        show(fields, card);
    return !card.isEmpty();
}

void takeCards(QWidget *window, Session &session, FieldGroup &fields, const std::function<void()> &find)
{
    // find is copied; the session and the fields are held by reference and must live as long as
    // scans are taken.
    const auto take = [&session, &fields, find](const QString &code) {
        fields.setText(u"CardCode", code);
        find();
    };
    takeKnownScans(window, take, [&session](const QString &code) { return isCard(session, code); });
}

void showCard(Session &session, FieldGroup &fields)
{
    // Typing ab12 finds AB12. The test for '' keeps an empty number from matching a card stored
    // without one.
    const Rows found = session.database().run(
        u"select * from Base_Info_Card where CardCode = upper(:code) and CardCode <> '' and "_s + usable,
        { { u"code"_s, fields.text(u"CardCode") } });
    show(fields, found.isEmpty() ? Values() : found.first().values());
}
