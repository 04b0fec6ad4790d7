#pragma once

#include "exchange/parcel/Errors.h"
#include "platform/data/CodePage.h"

#include <QList>
#include <QStringList>
#include <optional>
#include <variant>

// JSON that keeps the order of its keys and finds them in any letter case. It reads more than the standard allows:
// comments, texts and keys without quotes, ";" for "," and "=" for ":". What it prints is standard.
//
// Files are in the code page of the system, unless another one is told; 65001 is UTF-8.

class ParseException : public ParcelError
{
public:
    ParseException(const QString &text, qsizetype position);
};
class NoSuchElementException : public ParcelError
{
    using ParcelError::ParcelError;
};
class ClassCastException : public ParcelError
{
    using ParcelError::ParcelError;
};
class NumberFormatException : public ParcelError
{
    using ParcelError::ParcelError;
};

class TJSon;
class TJSonTokener;
class TJSonValue;
class TParcel;

// How it is printed. Any other number is indented by 3 from the start.
enum JSonFormat { Compact = 1, Indented = 2 };

// The reads that begin with "Get" or "get" throw when there is no such value or it is of another kind; those with "Opt"
// or "opt" give the default instead. Numbers and true and false may stand there as texts.

class TJSonArray
{
public:
    TJSonArray() = default;
    TJSonArray(std::initializer_list<TJSonValue> values);
    explicit TJSonArray(QStringView text);
    static TJSonArray fromFile(const QString &fileName, bool mustExist = true, quint16 codePage = LocalCodePage());
    static TJSonArray fromParcel(const TParcel &parcel, QStringView name);

    int length() const;
    const TJSonValue *begin() const;
    const TJSonValue *end() const;

    const TJSonValue &get(int index) const;
    QString getString(int index) const;
    bool getBoolean(int index) const;
    double getDouble(int index) const;
    int getInt(int index) const; // without what is behind the decimal point
    qint64 getInt64(int index) const;
    const TJSon &getJSon(int index) const;
    const TJSonArray &getJSonArray(int index) const;

    bool isNull(int index) const;
    const TJSonValue &opt(int index) const;
    QString optString(int index, const QString &otherwise = {}) const;
    bool optBoolean(int index, bool otherwise = false) const;
    double optDouble(int index, double otherwise = 0) const;
    int optInt(int index, int otherwise = 0) const;
    const TJSon *optJSon(int index) const;
    const TJSonArray *optJSonArray(int index) const;

    void put(const TJSonValue &value);
    void put(int index, const TJSonValue &value); // fills up with empty elements
    int appendJSonArray(const TJSonArray &other); // returns how many

    QString join(const QString &separator) const;
    TJSon toJSon(const QStringList &names) const; // each element under its name

    QString toString() const;
    QString ToString3(int step, int indent = 0) const;
    bool SaveToFile(const QString &fileName, int format = Compact, quint16 codePage = LocalCodePage()) const;
    bool SaveToParcel(TParcel &parcel, const QString &name, int format = Compact) const;

    bool operator==(const TJSonArray &other) const;

private:
    QList<TJSonValue> m_values;
};

class TJSon
{
public:
    struct Member;

    TJSon() = default;
    TJSon(std::initializer_list<Member> members);
    TJSon(const TJSon &other, const QStringList &keys); // those of the other that are listed
    explicit TJSon(QStringView text);
    static TJSon fromFile(const QString &fileName, bool mustExist = true, quint16 codePage = LocalCodePage());
    static TJSon fromParcel(const TParcel &parcel, QStringView name);

    int Length() const;
    const Member *begin() const;
    const Member *end() const;

    const TJSonValue &Get(QStringView key) const;
    QString GetString(QStringView key) const;
    bool GetBoolean(QStringView key) const;
    double GetDouble(QStringView key) const;
    int GetInt(QStringView key) const; // a text is rounded, halves to the even number
    qint64 getInt64(QStringView key) const;
    const TJSon &GetJSon(QStringView key) const;
    const TJSonArray &GetJSonArray(QStringView key) const;

    bool Has(QStringView key) const { return indexOf(key) >= 0; }
    bool IsNull(QStringView key) const;
    const TJSonValue &Opt(QStringView key) const;
    QString OptString(QStringView key, const QString &otherwise = {}) const;
    bool OptBoolean(QStringView key, bool otherwise = false) const;
    double OptDouble(QStringView key, double otherwise = 0) const;
    int OptInt(QStringView key, int otherwise = 0) const;
    const TJSon *OptJSon(QStringView key) const;
    const TJSonArray *OptJSonArray(QStringView key) const;

    void Put(const QString &key, const TJSonValue &value); // an empty value removes the key
    void PutOpt(const QString &key, const TJSonValue &value); // an empty value changes nothing
    void Accumulate(const QString &key, const TJSonValue &value); // a second value makes it an array
    TJSonValue Remove(QStringView key);
    void RemoveByKeyHeader(QStringView prefix); // in exactly these letters
    void Clean();
    void SetAsString(QStringView text); // empties it first; a text of less than 3 characters is none
    void AssignTo(TJSon &target) const;

    QStringList Keys() const;
    TJSonArray Names() const;
    QString GetKeyByIndex(int index) const;
    QString GetValByIndex(int index) const;
    QString KeyByVal(QStringView text) const; // the first one
    TJSonArray ToJSonArray(const QStringList &keys) const;
    QString GetCascadeValue(const QStringList &path) const; // through objects in objects
    void SetCascadeValue(const QString &text, const QStringList &path);
    TJSon GetDiffFrom(const TJSon &source) const; // the source's texts that are others here

    QString toString() const;
    QString ToString3(int step, int indent = 0) const;
    bool SaveToFile(const QString &fileName, int format = Compact, quint16 codePage = LocalCodePage()) const;
    bool SaveToParcel(TParcel &parcel, const QString &name, int format = Compact) const;

    bool operator==(const TJSon &other) const;

private:
    friend TJSonTokener;
    int indexOf(QStringView key) const;

    QList<Member> m_members; // a text may tell a key twice; the first one counts
};

class TJSonValue
{
public:
    TJSonValue() = default; // an element that was left out
    TJSonValue(std::nullptr_t)
        : m_value(nullptr)
    {
    }
    TJSonValue(bool value)
        : m_value(value)
    {
    }
    TJSonValue(int value)
        : m_value(qint64(value))
    {
    }
    TJSonValue(qint64 value)
        : m_value(value)
    {
    }
    TJSonValue(double value);
    TJSonValue(const QString &value)
        : m_value(value)
    {
    }
    TJSonValue(const TJSon &value)
        : m_value(value)
    {
    }
    TJSonValue(const TJSonArray &value)
        : m_value(value)
    {
    }
    template <class Other> TJSonValue(const Other *) = delete;

    QString kind() const; // as other programs name it
    bool isEmpty() const { return std::holds_alternative<std::monostate>(m_value); }
    bool isNull() const { return isEmpty() || std::holds_alternative<std::nullptr_t>(m_value); }
    bool isNumber() const;
    const QString *text() const { return std::get_if<QString>(&m_value); }
    const TJSon *object() const { return std::get_if<TJSon>(&m_value); }
    const TJSonArray *array() const { return std::get_if<TJSonArray>(&m_value); }

    // Nothing when it is no such value, nor a text that says one.
    std::optional<bool> toBoolean() const;
    std::optional<double> toDouble() const;
    std::optional<qint64> toInteger() const; // without what is behind the decimal point
    std::optional<qint64> toRounded() const; // halves to the even number

    QString toString() const; // a text as it is, the others as they are printed
    QString print(int step = 0, int indent = 0) const; // without a step in one line

    // As they would read back: numbers are equal when they are worth the same, and what was left out is null.
    bool operator==(const TJSonValue &other) const;

private:
    std::optional<qint64> whole(double (*how)(double)) const;

    std::variant<std::monostate, std::nullptr_t, bool, qint64, double, QString, TJSon, TJSonArray> m_value;
};

struct TJSon::Member
{
    QString key;
    TJSonValue value;

    bool operator==(const Member &) const = default;
};
