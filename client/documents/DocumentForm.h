#pragma once

#include "client/chooser/WindowClerk.h"
#include "client/documents/DocumentPrint.h"
#include "client/documents/HeadEntry.h"
#include "client/documents/LineEntry.h"
#include "platform/widgets/Page.h"

class DeviceStrip;
class Field;
class Grid;
class TotalsPanel;

// The window in which every business document is keyed in. What it shows and does comes from the definition of its
// type.
class Tdj_design_frm : public Page
{
public:
    Tdj_design_frm(Session &session, const QString &type);

    OpenDocument &document() { return m_document; }

protected:
    void closeEvent(QCloseEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    void makeHead();
    Field *firstToFill() const;
    void openList(Field &field);
    void chooseOneOf(QStringView one, QStringView other);
    void makeShortcuts();
    void makeLines();
    void followTyping();
    void makePopupMenu();
    void addToPopupMenu(const QString &caption, const std::function<void()> &work, const QKeySequence &shortcut = {});

    void payAtOnce(); // 现结
    void keepPayment();
    void openPayment(bool isPaid); // how, and how much
    void showHead(const QString &name);
    void goToLines();
    bool isDevice(const QString &code) const;
    void addScanned(const QString &code);
    void goToGap();
    QString gapIn(int row); // the first column that is still to be typed
    bool leaveCell(const QString &column); // Enter
    bool takeKey(const QString &column, const QKeyEvent &key);
    bool keepsWholeLine();

    void run(const QString &name);
    void requireAgain(const QStringList &signatures);
    [[noreturn]] static void sayNotYet(const QString &caption);
    void save();
    void discard();
    void leave();
    bool isBegun() const; // also when its first text is still in its box
    void calculator();
    void keepWidths();
    void setPlaceOfAll(); // 整单设定货位
    void showSaved(const QString &number);
    void startAnew();

    Report report(Templates templates);
    void preview();
    void design();
    void designColdChain();

    Session &m_session;
    Definition m_definition;
    OpenDocument m_document;
    WindowClerk m_clerk;
    LineEntry m_lineEntry;
    HeadEntry m_headEntry;
    FieldForm *m_head;
    Grid *m_grid = nullptr;
    DeviceStrip *m_devices = nullptr;
    TotalsPanel *m_totals = nullptr;
};
