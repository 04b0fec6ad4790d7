/*
 * Shows a setting of the tills as a checkbox and writes each click back through the session. When
 * the change fails the tick is put back, so that the box doesn't show what wasn't stored.
 */
#include "client/promotions/SettingBox.h"

#include "client/shell/Session.h"
#include "platform/widgets/CommandCheck.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Page.h"

#include <QToolBar>

using namespace Qt::StringLiterals;

SettingBox::SettingBox(Session &session, const QString &caption, const QString &name)
    : QCheckBox(caption)
{
    const QString section = u"零售控制"_s, setting = name.isEmpty() ? caption : name;
    setChecked(session.isOn(section, setting));
    // clicked comes from the user and not from setChecked, so putting the tick back stores
    // nothing.
    connect(this, &QCheckBox::clicked, this, [=, this, &session](bool isOn) {
        if (!commanded(this, [&] { session.changeSetting(section, setting, isOn ? u"是"_s : u"否"_s); }))
            setChecked(!isOn);
    });
}

void SettingBox::standIn(Page &page)
{
    auto *const bar = page.findChild<QToolBar *>({}, Qt::FindDirectChildrenOnly);
    // Asked before this box is added: the first gap expands and pushes the boxes to the right,
    // later ones are fixed.
    const bool isFirst = !bar->findChild<SettingBox *>();
    auto *const gap = new QWidget;
    gap->setMinimumWidth(look::fieldGap);
    gap->setSizePolicy(isFirst ? QSizePolicy::Expanding : QSizePolicy::Fixed, QSizePolicy::Preferred);
    bar->addWidget(gap);
    bar->addWidget(this);
}
