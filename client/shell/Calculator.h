#pragma once

class QString;
class Session;

// The calculator of this computer, or the program that the shop has named in its settings file.
void startCalculator(const Session &session);

// A program of the shop's own that tells more about goods: picture/查询调用 in the folder of the client. It gets their
// code.
void startGoodsTool(const QString &code);
QString missingGoodsTool(); // why it can't be started
