#pragma once

#include "platform/data/Dataset.h"
#include "platform/widgets/Dialog.h"

#include <QSet>

class Grid;
class QListWidget;
class Session;
class Tree;

// Which windows of the menu a group of rights opens.
class TFrmPermissionSettings_CaoZuo : public Dialog
{
public:
    TFrmPermissionSettings_CaoZuo(Session &session, const QString &groupId, QWidget *at);

private:
    void fillTree();
    QSet<QString> ticked() const;
    void save();

    Session &m_session;
    QString m_group;
    Tree *m_tree;
    QSet<QString> m_given; // functions, when they were read
};

// What a group of rights may do in each of these windows.
class TFrmPermissionList_gnbh_CaoZuo : public Dialog
{
public:
    TFrmPermissionList_gnbh_CaoZuo(Session &session, const QString &groupId, QWidget *at);

private:
    // Of one function: what was there when it was read, and what is ticked.
    struct Ticks
    {
        QSet<QString> before, now;
    };

    void showOperations();
    void keepTicks();
    void save();
    void tickAll(bool ticked);

    Session &m_session;
    QString m_group;
    Dataset m_functions;
    QListWidget *m_operations;
    QString m_shown; // the function whose operations are shown
    QSet<QString> m_given; // of them, when they were read
    QHash<QString, Ticks> m_changed; // by function, until they are saved
};
