#pragma once

#include "exchange/parcel/JSon.h"

#include <QJsonObject>
#include <mutex>

class TParcel;

// Answers of a service from a JSON file, for tests and for trying things out:
//
//     { "UDI_D003": [ { "when": { "ZXXSDYCPBS": "0690*" }, "reply": { "msg_code": "1", "cpmctymc": "..." } } ] }
//
// The first one that fits is given. It may be given only so often ("times"), and take its milliseconds ("after").
// {name} in a reply stands for what was asked. With "same": "client_sn" at the top (or several names; the first that is
// there counts), a request knows what earlier ones with the same client_sn have said, also after the program has ended:
// who asks for a payment finds it.
class RecordedAnswers
{
public:
    RecordedAnswers(const QString &file, const QString &memory);

    TParcel operator()(const QString &function, const TParcel &request);

private:
    TParcel answer(const QString &function, const TParcel &request, int &after);

    std::mutex m_turn;
    const TJSon m_answers;
    const QString m_memory; // a file
    QJsonObject m_said; // by what is the same
};
