#include "client/chooser/Filters.h"

#include "client/chooser/HeadsAndLines.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Session.h"

#include <QDate>

using namespace Qt::StringLiterals;

void askForPeriod(ChooserKind &kind, const Session &session, int days)
{
    kind.fields += { { .name = u"start_rq"_s, .caption = u"起始日期"_s, .kind = FieldSpec::Date, .width = 3 },
        { .name = u"end_rq"_s, .caption = u"终止日期"_s, .kind = FieldSpec::Date, .width = 3 } };
    const QDate today = QDate::fromString(session.today(), Qt::ISODate);
    kind.initial.set(
        { { u"start_rq"_s, today.addDays(-days).toString(Qt::ISODate) }, { u"end_rq"_s, session.today() } });
}

void askForDocument(ChooserKind &kind, const Session &session)
{
    kind.fields += { .name = u"number"_s, .caption = u"单据编号"_s, .width = 3 };
    askForPeriod(kind, session, 30);
}

// A code, mnemonic or name stands for a partner; of several the user chooses. Nobody's id stays behind another text.
static void findPartner(Session &session, HeadsAndLines &window, const Field &typed)
{
    FieldGroup &fields = *window.fields();
    if (typed.name() != u"danwbh" && typed.name() != u"dwmch")
        return;
    fields.setText(u"dwbh", {});
    if (typed.text().isEmpty())
        return fields.setValues({ { u"danwbh"_s, QString() }, { u"dwmch"_s, QString() } });
    Dataset partners(session.database());
    partners.open(u"select danwbh, dwmch, zjm, dwbh from mchk where beactive = '是' "
                  "and (danwbh ilike :typed or zjm ilike :typed or dwmch ilike :typed) order by danwbh"_s,
        { { u"typed"_s, u'%' + typed.text() + u'%' } });
    if (!partners.isEmpty() && pickRecord(&window, session, partners, u"mchk"_s, u"单位名称选择"_s, typed.text()))
        fields.setValues(partners.values());
}

void askForPartner(ChooserKind &kind, Session &session, const Values &first)
{
    kind.fields += { { .name = u"danwbh"_s, .caption = u"单位编号"_s, .width = 3 },
        { .name = u"dwmch"_s, .caption = u"单位名称"_s, .width = 6 }, { .name = u"dwbh"_s, .width = 0 } };
    for (const QString &name : { u"danwbh"_s, u"dwmch"_s, u"dwbh"_s })
        kind.initial.set(name, first.value(name));
    kind.onField = [&session](HeadsAndLines &window, Field &typed) { findPartner(session, window, typed); };
}
