#pragma once

#include "client/nodes/NodeDatabase.h"

class Dataset;

// The papers of partners, goods and batches that a whole chain shares: listed in the database of the head office, kept
// on its server. What is shown here was read once and goes back row by row.
class HeadOffice
{
public:
    // Only a shop whose nodes know a database of the head office has one.
    static bool isUsed(const Session &session);
    HeadOffice(QWidget *at, Session &session);

    void list(Dataset &rows, const QString &object); // and stores there what changes in them
    QStringList fieldValues(const QString &field);

    QString store(const QString &path); // answers where it lies
    QByteArray stored(const QString &place);
    bool isAtHand(const QString &place) const; // it was fetched before

private:
    void commit(const std::function<void(ClientDataset &rows)> &change);
    QByteArray download(const QString &place, const QString &path);
    int rowOf(const ClientDataset &rows, const Dataset &current) const;

    QWidget *m_at;
    ClientMiddleware &m_nodes;
    NodeDatabase m_database;
    ClientDataset m_rows;
    QString m_folder;
};
