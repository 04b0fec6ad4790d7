#pragma once

class QString;
class QWidget;
class Session;

// Which of the drugs in stock the drug trace platform knows by a resource code.
QWidget *traceCodeCheck(Session &session, const QString &);
// Supervision codes of packs, scanned for the document that they came or went with.
QWidget *supervisionCodes(Session &session, const QString &);
// Those that were saved, to be written to a file for the authority.
QWidget *savedSupervisionCodes(Session &session, const QString &);
