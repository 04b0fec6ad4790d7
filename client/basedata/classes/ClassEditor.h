/*
 * Declares the page through which the classes of one ClassScheme are shown and changed. The scheme
 * is held by value and keeps a reference to the session, so the session must outlive the page.
 * places() yields the order and the parents as the ClassPlace list that ClassScheme::arrange() and
 * save() take.
 */
#pragma once

#include "client/basedata/classes/ClassScheme.h"
#include "platform/widgets/Page.h"

class QLabel;
class QPushButton;
class QTreeWidgetItem;
class Tree;

// The classes of one table, and the rule of their codes.
class TFrmInfo_Flfa : public Page
{
public:
    TFrmInfo_Flfa(Session &session, const QString &scheme);

private:
    void addCommands();
    QWidget *makeTree();
    QWidget *makeHead();

    void showClasses(const QString &selected = {});
    Rows readClasses(const QString &selected);
    void showHead();
    QList<ClassPlace> places() const;
    bool mayHaveChildren(const QTreeWidgetItem *node) const;

    void addBeside();
    void addBelow();
    void add(const QTreeWidgetItem *above, const QString &code);
    void edit();
    void remove();
    void clear();
    void move(bool up);
    QStringList shown() const;
    void save();
    void store();
    void leave();
    void changeHead();
    void setHeadOpen(bool open);

    ClassScheme m_scheme;
    Tree *m_tree;
    FieldGroup *m_head;
    QPushButton *m_change;
    QLabel *m_levels;
    QStringList m_saved; // what was shown then
    bool m_isHeadOpen = false;
};
