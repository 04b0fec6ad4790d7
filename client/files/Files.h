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

// FrmInfoFile_ShangPin, by "ShangPin&id&name".
void registerFiles(Modules &modules);
