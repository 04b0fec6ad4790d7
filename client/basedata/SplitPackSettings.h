#pragma once

#include "platform/data/Dataset.h"
#include "platform/widgets/Commands.h"
#include "platform/widgets/Dialog.h"

class FieldForm;
class Grid;
class QLineEdit;
class Session;

// Which packs are sold by which units. Opens a pack by hand, and says whether the till does so by itself.
class TInfo_shpchlsz : public Dialog
{
public:
    TInfo_shpchlsz(QWidget *at, Session &session);

    void reject() override;

private:
    QWidget *makeGoods(const QString &title, const QString &suffix, FieldForm *&form);
    QWidget *makePair();
    QWidget *makeBottom();
    void fillGrid();
    void list(const QString &typed = {});
    void choose(FieldForm &form);
    void addPair();
    void removePair();
    void openPack();
    void setAutomatic(bool isOn);

    Session &m_session;
    Dataset m_pairs;
    FieldForm *m_pack = nullptr, *m_unit = nullptr;
    QLineEdit *m_unitsInPack;
    QLineEdit *m_wanted;
    Grid *m_grid;
    Commands m_menu; // of the grid
};
