#pragma once

#include "exchange/nodes/RemoteUniDac.h"
#include "platform/data/Rows.h"

class ClientMiddleware;
class QWidget;
class Session;

// A database that a node serves: that of the shop, or the one that its chain shares at the head office. While it is
// asked the window lives on; after a second it says so, and 取消 ends the command. What fails, or isn't answered, is
// refused.
//
//     const NodeDatabase office(this, session, NodeDatabase::HeadOffice);
//     const Rows drugs = office.read(u"select * from msfx_Goods where msfx_ProductCode = :code"_s, values,
//     u"加载数据失败"_s);
//
// A shop that works without nodes asks its own database in the same words.
class NodeDatabase
{
public:
    enum Place { Own, Shop, HeadOffice };

    NodeDatabase(QWidget *at, Session &session, Place place);
    bool isRemote() const { return !m_id.isEmpty(); }
    bool isConnected() const;

    struct Statement
    {
        QString sql;
        Values values;
    };
    Rows read(const QString &sql, const Values &values, const QString &problem) const;
    void run(const QList<Statement> &steps, const QString &problem) const; // all or none
    // The rows of this workstation in a table that is keyed by it.
    void replace(const QString &table, const QStringList &columns, const QList<QVariantList> &rows,
        const QString &problem) const;

    // The types of the columns as the node has them; asks no other.
    ParcelTable table(const QString &sql, const Values &values, const QString &problem) const;
    // Whatever else a node does. The question may go on after it was given up, so it owns what it needs.
    using Question = std::function<bool(TRemoteUniDac &database)>;
    void ask(const Question &question, const QString &problem) const;

private:
    QWidget *m_at;
    Session &m_session;
    ClientMiddleware *m_nodes;
    QString m_node, m_id;
};
