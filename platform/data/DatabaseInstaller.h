#pragma once

#include "platform/data/Database.h"

#include <QDir>

// Installs a folder of scripts into an empty database, or brings an older database up to date: whole or not at all, and
// no row is lost. The README of database/ says how the scripts are laid out.
class DatabaseInstaller
{
public:
    using Progress = std::function<void(int done, int of)>;

    DatabaseInstaller(Database &database, const QDir &folder);

    // A new database gets the example rows, unless this completes it without them.
    std::function<void()> completeNew;
    bool isNew(); // nothing is in it yet

    // Refuses a database that a newer program has brought up to date, and one that isn't a shop's.
    bool isUpToDate();
    // Of several clients that start at once, the first does it and the others wait.
    void bringUpToDate(const Progress &progress = {});

private:
    void installOrUpdate(const Progress &progress);
    void install();
    void update();
    void holdTables();
    void run(const QStringList &scripts);
    void runScript(const QString &path);

    Database &m_database;
    QDir m_folder;
    QStringList m_structure; // scripts
    QStringList m_definitions; // rows that follow the program
    QStringList m_first, m_example; // rows for a new shop only
    QString m_version; // the time of the last change, yyyy-mm-ddThh:mm
    QString m_fingerprint; // of all files
    std::function<void()> m_afterScript;
};
