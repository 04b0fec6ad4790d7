#include "client/shell/StartPage.h"

#include "platform/widgets/Look.h"

#include <QGridLayout>
#include <QLabel>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

struct Key
{
    QString key, does;
};

// A key as it stands on the keyboard.
class KeyCap : public QWidget
{
public:
    explicit KeyCap(const QString &text)
        : m_text(text)
    {
        QFont small = font();
        small.setPixelSize(look::smallSize);
        setFont(small);
        setFixedSize(qMax(26, fontMetrics().horizontalAdvance(text) + 16), 24);
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(look::line);
        painter.setBrush(look::panel);
        painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), look::radius, look::radius);
        painter.setPen(look::ink);
        painter.drawText(rect(), Qt::AlignCenter, m_text);
    }

private:
    QString m_text;
};

class KeyCard : public QWidget
{
public:
    KeyCard(const QString &title, const QList<Key> &keys)
    {
        setFixedSize(244, 272);
        auto *const grid = new QGridLayout(this);
        grid->setContentsMargins(16, 10, 12, 12);
        grid->setColumnMinimumWidth(0, 76);
        grid->setColumnStretch(1, 1);
        auto *const heading = new QLabel(u"<font color='%1'>%2</font>"_s.arg(look::accent.name(), title));
        heading->setFixedHeight(24);
        grid->addWidget(heading, 0, 0, 1, 2);
        for (int i = 0; i < keys.size(); ++i) {
            grid->addWidget(new KeyCap(keys[i].key), i + 1, 0);
            grid->addWidget(new QLabel(keys[i].does), i + 1, 1);
        }
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(look::line);
        painter.setBrush(look::surface);
        painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), look::radius, look::radius);
    }
};

} // namespace

StartPage::StartPage(const QString &program, QWidget *parent)
    : QWidget(parent)
{
    auto *const title = new QLabel(program);
    look::setText(title, look::Text::Total);
    auto *const hint
        = new QLabel(u"在左侧主菜单中选择功能，双击或按回车键打开；第一次使用，请看“帮助”里的“帮助文件”"_s);
    look::setText(hint, look::Text::Label);

    auto *const cards = new QHBoxLayout;
    cards->setSpacing(16);
    cards->addWidget(new KeyCard(u"所有窗口"_s,
        { { u"Enter"_s, u"到下一格"_s }, { u"↑ ↓"_s, u"上一格、下一格"_s }, { u"F4"_s, u"打开下拉列表"_s },
            { u"F10"_s, u"到工具栏"_s }, { u"Alt+字母"_s, u"按钮上括号里的字母"_s },
            { u"Esc"_s, u"取消并关闭对话框"_s } }));
    cards->addWidget(new KeyCard(u"零售POS收款"_s,
        { { u"F2"_s, u"选择销售员"_s }, { u"F3"_s, u"会员卡选择"_s }, { u"F8"_s, u"单品折扣"_s },
            { u"F10"_s, u"零售挂账"_s }, { u"Ctrl+L"_s, u"录入处方"_s }, { u"F12"_s, u"收款"_s } }));
    cards->addWidget(new KeyCard(u"单据与资料"_s,
        { { u"F6"_s, u"商品帐页"_s }, { u"双击"_s, u"编辑当前记录"_s }, { u"Ctrl+A"_s, u"全选"_s },
            { u"Alt+A"_s, u"增加"_s }, { u"Alt+S"_s, u"保存"_s }, { u"Alt+Q"_s, u"退出"_s } }));

    auto *const grid = new QGridLayout(this);
    grid->setRowStretch(0, 2);
    grid->setColumnStretch(0, 1);
    grid->addWidget(title, 1, 1);
    grid->addWidget(hint, 2, 1);
    grid->setRowMinimumHeight(3, 24);
    grid->addLayout(cards, 4, 1);
    grid->setRowStretch(5, 5);
    grid->setColumnStretch(2, 1);
}
