// Who sells, and who buys.

#include "client/basedata/MemberCards.h"
#include "client/basedata/RecordDialog.h"
#include "client/definitions/LookUp.h"
#include "client/retail/screen/BillCommands.h"
#include "client/retail/screen/BillScreen.h"
#include "client/retail/screen/LookupDialogs.h"
#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"

#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QShortcut>

using namespace Qt::StringLiterals;

namespace {

// One line after the other, or all of them at once.
class Tls_pos_update_xshy : public Dialog
{
public:
    explicit Tls_pos_update_xshy(BillScreen &screen)
        : Dialog(&screen, u"零售修改销售员"_s)
        , m_screen(screen)
        , m_form(new FieldForm(
              { { .name = u"plh"_s, .caption = u"序   号："_s, .readOnly = true },
                  { .name = u"shpgg"_s, .caption = u"规格："_s, .readOnly = true },
                  { .name = u"spmch"_s, .caption = u"商品名称："_s, .width = 2, .readOnly = true },
                  { .name = u"shpchd"_s, .caption = u"产地："_s, .width = 2, .readOnly = true },
                  { .name = u"xshy"_s, .caption = u"修改销售员："_s, .width = 2 },
                  { .name = u"all"_s, .caption = u"更新全部销售员(&A)"_s, .kind = FieldSpec::Check, .width = 2 } },
              FieldForm::Dialog))
    {
        content()->addWidget(m_form);
        content()->addWidget(look::makeLabel(u"按F9向上、按F10向下可以移动选择商品"_s, look::Text::Note));
        QPushButton *const confirm = addConfirm(u"确定(&Z)"_s, [this] { change(); });
        addCancel(u"取消(&X)"_s);
        FieldGroup &fields = m_form->fields();
        fields.onKey = [this, confirm](Field &field, const QKeyEvent &key) {
            if (field.name() != u"xshy" || (key.key() != Qt::Key_Return && key.key() != Qt::Key_Enter))
                return false;
            find(field);
            confirm->setFocus();
            return true;
        };
        const auto go = [this](int key, int step) {
            connect(new QShortcut(key, this), &QShortcut::activated, this, [this, step] {
                Dataset &lines = m_screen.lines().rows();
                const int row = lines.currentRow() + step;
                if (row >= 0 && row < lines.count() && guarded(this, [&] { lines.moveTo(row); }))
                    show();
            });
        };
        go(Qt::Key_F9, -1);
        go(Qt::Key_F10, 1);
        show();
        resize(520, sizeHint().height());
        fields.focus(*fields.field(u"xshy"));
    }

    using Dialog::show;

private:
    void show() { m_form->fields().setValues(m_screen.lines().rows().values()); }

    void find(Field &field)
    {
        const auto [scheme, found] = lookUp(m_screen.session(), { .hook = u"LS_xshy"_s, .typed = field.text() + u'%' });
        if (found.isEmpty() || field.text().isEmpty()) {
            m_form->fields().focus(field);
            throw Refused(u"销售员不存在,请重新填写!"_s);
        }
        if (field.text() == m_seller.value(u"xshy2").toString())
            return;
        QList<Values> named;
        for (const Rows::Row each : found)
            if (each.text(u"xshy2") == field.text())
                named += each.values();
        if (found.count() == 1)
            named = { found.first().values() };
        const std::optional<Values> chosen
            = named.count() == 1 ? named.first() : chooseForHead(this, m_screen.session(), scheme, found);
        if (!chosen)
            throw Refused();
        m_seller = *chosen;
        field.setText(m_seller.value(u"xshy2").toString().trimmed());
    }

    void change()
    {
        FieldGroup &fields = m_form->fields();
        find(*fields.field(u"xshy")); // it may not have been left yet
        const bool all = fields.text(u"all") == u"是";
        Session &session = m_screen.session();
        const QString name = fields.text(u"xshy"), id = m_seller.value(u"xshyid").toString();
        session.database().run(u"update tmp_pos_mxls set xshyid = :id, xshy = :name where lshh = :lshh "
                               "and (plh = :plh or :all = '是')"_s,
            { { u"id"_s, id }, { u"name"_s, name }, { u"lshh"_s, m_screen.head().serial() },
                { u"plh"_s, m_screen.lines().rows().value(u"plh") }, { u"all"_s, all ? u"是"_s : u"否"_s } });
        if (all || m_screen.settings().keepsChosenSeller) // then the next lines are hers, too
            m_screen.head().row().set({ { u"xshy2"_s, name }, { u"xshyid"_s, id } });
        session.ini().set(u"界面控制"_s, u"零售收款增加商品后更新销售员"_s, name);
        session.ini().save();
    }

    BillScreen &m_screen;
    FieldForm *m_form;
    Values m_seller; // as chosen
};

} // namespace

void changeSeller(BillScreen &screen)
{
    screen.log(u"更新销售员"_s);
    screen.store();
    if (screen.lines().rows().isEmpty())
        throw Refused(u"没有商品可以修改销售员!"_s);
    if (Tls_pos_update_xshy(screen).exec() == QDialog::Accepted) {
        screen.lines().rows().refresh();
        screen.focusGoods();
    }
}

void addCard(BillScreen &screen)
{
    screen.log(u"会员卡快速录入"_s);
    MasterTable cards(screen.session(), memberCards(screen.session()));
    const MasterClass members = cards.classOf(u"6"_s);
    const QString id = enterRecord(&screen, screen.session(), cards, { .to = members, .place = members.caption });
    if (id.isEmpty())
        return;
    const Rows card = screen.session().database().run(
        u"select CardCode, CardName, jifen from Base_Info_Card where CardID = :id"_s, { { u"id"_s, id } });
    const Values before = screen.head().card();
    screen.head().row().set(card.first().values());
    screen.takeCard(before);
    screen.focusGoods();
}
