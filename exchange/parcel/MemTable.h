#pragma once

#include "exchange/parcel/Field.h"

#include <functional>

// The memory tables of other programs: records of a fixed length in one block of bytes, which is at any time the form
// in which the table travels. Use ParcelTable for what only our own programs read.
//
// The cursor is -1 before the first record and RecordCount() behind the last. What isn't possible is ignored.
class RecordTable
{
public:
    // Fields are found by name in any letter case; of two with one name the first counts.
    int FindFieldDef(QStringView name) const; // -1 when there is none
    struct Field
    {
        QString name;
        TFieldType type;
        int size; // as given; 0 for those of a fixed width
        int width; // in bytes
        int offset; // in the record
    };
    const QList<Field> &fields() const { return m_fields; }
    // The size counts for texts only. All fields come before Open().
    void AddFieldDef(const QString &name, TFieldType type, int size = 0);

    bool Active() const { return m_active; }
    void Open(); // needs a field
    void Close(); // forgets the fields and records of an open table
    void Clear(); // and of any
    void ClearRecords();

    int FieldCount() const { return int(m_fields.size()); }
    int RecordCount() const { return m_recordCount; }
    int RecordSize() const { return m_recordSize; }
    bool InAppend() const { return m_mode == Mode::Append; }
    bool InEdit() const { return m_mode == Mode::Edit; }

    // A value is written and read as its field's type says; only while appending or editing can it be written. A text
    // is cut at the size of its field.
    QVariant value(int field) const;
    QVariant value(QStringView field) const { return value(FindFieldDef(field)); }
    void setValue(int field, const QVariant &value);
    void setValue(QStringView field, const QVariant &value) { setValue(FindFieldDef(field), value); }
    QByteArray GetRecord() const;
    void PutRecord(QByteArrayView record);

    void Append();
    void Edit();
    void Post(); // there is no way back from Append() and Edit()
    void Delete();

    // None of them moves while a record is open.
    int RecNo() const { return m_recNo; }
    void SetRecNo(int recNo);
    void First();
    void Last();
    void Next();
    void Prior();
    void MoveBy(int distance);
    bool Bof() const { return !m_active || m_recordCount == 0 || m_recNo < 0; }
    bool Eof() const { return !m_active || m_recordCount == 0 || m_recNo >= m_recordCount; }

    // Both ask OnCompareRecord about each record, with the cursor on it.
    bool Locate(int conditionTag);
    int SetFilter(int conditionTag); // returns how many match
    void GotoFilteredFirst();
    void GotoFilteredNext();
    void GotoFilteredPrior();
    void GotoFilteredLast();
    void GotoFilteredRecord(int match);
    void StopFilter() { m_matches.clear(); }
    int MatchedCount() const { return int(m_matches.size()); }

    QByteArray SaveToStream() const; // empty when the table isn't open
    bool LoadFromStream(const QByteArray &form); // a refused form leaves the table as it was
    bool SaveToFile(const QString &fileName) const;
    bool LoadFromFile(const QString &fileName);

    std::function<void()> OnTableOpened;
    std::function<void()> OnTableClosed;
    std::function<bool(int conditionTag)> OnCompareRecord;

protected:
    enum class Kind { Narrow, Wide };
    explicit RecordTable(Kind kind)
        : m_kind(kind)
    {
        forget();
    }

private:
    enum class Mode { Browse, Append, Edit };

    bool wide() const { return m_kind == Kind::Wide; }
    int slotSize() const { return wide() ? 64 : 40; }
    int nameRoom() const { return wide() ? 54 : 30; }
    bool knows(TFieldType type) const;
    qsizetype recordAt(int recNo) const;
    bool onRecord() const { return m_recNo >= 0 && m_recNo < m_recordCount; }
    bool browsing() const { return m_active && m_mode == Mode::Browse; }
    QByteArray slot(const Field &field) const;
    Field fieldOf(QByteArrayView slot) const;
    bool fits(const Field &field, int recordSize) const;
    void forget();
    void writeHead();
    void begin(Mode mode);
    void contentChanged();
    void goToMatch(int match);

    Kind m_kind;
    QByteArray m_form;
    QList<Field> m_fields;
    int m_recordCount = 0;
    int m_recordSize = 0;
    int m_recNo = -1;
    bool m_active = false;
    Mode m_mode = Mode::Browse;
    QList<int> m_matches;
    int m_currentMatch = -1;
};

// Names and texts in bytes: names in the code page of the system, texts in UTF-8.
class TMemTable : public RecordTable
{
public:
    TMemTable()
        : RecordTable(Kind::Narrow)
    {
    }
};

// Names and texts in UTF-16, the size of a text in characters, and more kinds of whole numbers. Every change ends the
// filter.
class TMBTable2 : public RecordTable
{
public:
    TMBTable2()
        : RecordTable(Kind::Wide)
    {
    }
};
