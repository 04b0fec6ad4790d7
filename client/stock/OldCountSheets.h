#pragma once

class QWidget;
class Session;
class QString;

// Count sheets as they were before they came in three steps: made from the stock of a location, counted and posted in
// one window. `type` is that of the document whose definition gives the boxes and columns.
QWidget *newOldCount(Session &session, const QString &type);
QWidget *chooseOldCount(Session &session, const QString &type); // refuses when there is none to count
QWidget *countOldSheet(Session &session, const QString &sheet); // type and number
