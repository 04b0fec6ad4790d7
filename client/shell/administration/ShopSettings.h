#pragma once

#include "platform/data/Dataset.h"
#include "platform/widgets/Page.h"

class Grid;
class QLineEdit;
class Session;

// 系统设置: every setting of the shop with its value. One that has a list takes only what stands there.
class ShopSettings : public Page
{
public:
    explicit ShopSettings(Session &session);

private:
    void read();
    void change();

    Session &m_session;
    Dataset m_settings;
    Grid *m_grid;
    QLineEdit *m_wanted;
};
