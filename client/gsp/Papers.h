#pragma once

class QString;
class QWidget;
class Session;

// Procedures, forms, certificates: text documents that the database keeps and the desktop's program edits.
QWidget *papers(Session &session, const QString &table);
QWidget *onePaper(Session &session, const QString &code); // to be read only
