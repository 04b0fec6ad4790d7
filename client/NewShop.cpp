#include "client/NewShop.h"

#include "client/ServerLogin.h"
#include "client/shell/CodeNumbers.h"
#include "client/shell/text/PinyinInitials.h"
#include "platform/data/Database.h"
#include "platform/widgets/FieldGroup.h"
#include "platform/widgets/Look.h"

#include <QApplication>
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

NewShop::NewShop(IniFile &ini)
    : Dialog(nullptr, u"第一次使用"_s)
    , m_ini(ini)
    , m_own(new QRadioButton(u"建立自己的药店(&O)"_s))
    , m_example(new QRadioButton(u"先试用示例药店(&E)：带有商品、库存、往来单位和职员，这些资料以后不能清除"_s))
    , m_name(new TextField(u"name"_s))
    , m_mark(new TextField(u"mark"_s))
{
    m_mark->QLineEdit::setText(u"WWW"_s);
    content()->addWidget(look::makeLabel(u"这个数据库是空的。请选择怎样开始："_s, look::Text::Value));
    content()->addWidget(m_own);
    auto *const form = new QFormLayout;
    auto *const fields = new FieldGroup(this);
    form->setContentsMargins(28, 0, 0, look::windowEdge);
    form->setHorizontalSpacing(look::labelGap);
    for (const auto &[caption, edit, note] : { std::tuple(u"药店名称"_s, m_name, QString()),
             std::tuple(u"分店标识"_s, m_mark, u"3位字母或数字，连锁里每家店不同；以后不能修改"_s) }) {
        fields->add(edit);
        edit->setFixedSize(edit == m_name ? 280 : 80, look::dialogField);
        auto *const row = new QHBoxLayout;
        row->addWidget(edit);
        row->addWidget(look::makeLabel(note, look::Text::Note));
        row->addStretch();
        form->addRow(look::makeLabel(caption), row);
    }
    content()->addLayout(form);
    content()->addWidget(m_example);
    connect(m_own, &QRadioButton::toggled, this, [this](bool isOwn) {
        m_name->setEnabled(isOwn);
        m_mark->setEnabled(isOwn);
    });
    m_own->setChecked(true);
    QPushButton *const start = addConfirm(u"开始(&Z)"_s, [this] { check(); });
    fields->onEnd = [start] { start->setFocus(); }; // what it makes is for good
    addButton(u"连接药店的服务器(&S)"_s, [this] { connectElsewhere(); });
    addCancel(u"退出(&X)"_s);
    m_name->setFocus();
}

bool NewShop::isExample() const { return m_example->isChecked(); }

void NewShop::connectElsewhere()
{
    if (TFrmServerConfigTools(m_ini, this).exec() != QDialog::Accepted)
        return;
    qApp->setProperty("startsAgain", true);
    reject();
}

void NewShop::check()
{
    if (isExample())
        return;
    if (m_name->text().trimmed().isEmpty()) {
        m_name->setFocus();
        throw Refused(u"请填写药店名称!"_s);
    }
    m_mark->setFocus();
    m_mark->selectAll();
    m_mark->QLineEdit::setText(branchMark(m_mark->text()));
}

void NewShop::name(Database &database) const
{
    const QString name = m_name->text().trimmed();
    const Values shop{ { u"name"_s, name }, { u"initials"_s, GetPinyinInitials(name) }, { u"mark"_s, m_mark->text() } };
    database.run(
        u"update Chain_Info_FenDian set fdID = 'FDI' || :mark || '00001000', GuidLock = 'FDI' || :mark || '00001000', "
        "fdmch = :name, CompanyName = :name, zjm = :initials, CompanyAddress = '', PhoneNumber = ''"_s,
        shop);
    const Rows marked = database.run(uR"(
        select c.relname as name from pg_class c join pg_attribute a on a.attrelid = c.oid
        where c.relkind = 'r' and c.relnamespace = 'public'::regnamespace and a.attname = 'fdbs' and not a.attisdropped
        order by c.relname = 'chain_info_fendian')"_s); // whose mark stays while others carry it
    for (const Rows::Row table : marked)
        database.run(u"update %1 set fdbs = :mark where fdbs = 'WWW'"_s.arg(quotedName(table.text(u"name"))), shop);
}
