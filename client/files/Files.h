#pragma once

#include <QString>

class Dataset;
class Modules;
class QWidget;
class Session;

// What files belong to. Certificates have the kinds that the registry lists for it.
struct FiledObject
{
    enum Kind { Document, Partner, Goods, Batch };

    Kind kind;
    QString id; // number or guid of a document, dwbh, spid, spid&pihao
    QString name;
    bool readOnly = false;
};

// Its files: to add, replace, look at, take along, delete.
void showFiles(QWidget *at, Session &session, const FiledObject &object);

// Inspection reports of the batch in a line; refuses one without goods or batch.
void showBatchFiles(QWidget *at, Session &session, const Dataset &line);

// What was scanned for a document belongs to what is made of it, too: a draft, another document.
void shareFiles(Session &session, const QString &from, const QString &to);
bool hasFiles(Session &session, const QString &document);
void removeFiles(Session &session, const QString &document);

// FrmInfoFile_ShangPin, by "ShangPin&id&name".
void registerFiles(Modules &modules);
