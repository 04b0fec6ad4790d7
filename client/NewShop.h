#pragma once

#include "platform/widgets/Dialog.h"

class Database;
class IniFile;
class QRadioButton;
class TextField;

// What a new database is to hold: the example shop, or nothing but the shop's own name and what every shop needs. A
// further workstation goes to the shop's server from here.
class NewShop : public Dialog
{
public:
    explicit NewShop(IniFile &ini);

    bool isExample() const;
    void name(Database &database) const; // the shop in a database that was installed without the example

private:
    void connectElsewhere();
    void check();

    IniFile &m_ini;
    QRadioButton *m_own, *m_example;
    TextField *m_name, *m_mark;
};
