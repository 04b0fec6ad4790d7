#pragma once

#include <QCheckBox>

class Page;
class Session;

// Switches a setting of the tills, at once and for the whole shop.
class SettingBox : public QCheckBox
{
public:
    // The setting has the name of the box unless another one is given.
    SettingBox(Session &session, const QString &caption, const QString &name = {});

    void standIn(Page &page); // at the right end of its toolbar
};
