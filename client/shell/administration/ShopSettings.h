#pragma once

#include "platform/data/Dataset.h"
#include "platform/widgets/Page.h"

class Grid;
class QLineEdit;
class Session;

// 系统设置: every setting of the shop and of this computer, with what it may be.
class ShopSettings : public Page
{
public:
    explicit ShopSettings(Session &session);

private:
    void read();
    void change();
    void store(const QString &section, const QString &name, const QString &value);
    void tellOfWaitingSales();

    Session &m_session;
    Dataset m_settings;
    Grid *m_grid;
    QLineEdit *m_wanted;
};
