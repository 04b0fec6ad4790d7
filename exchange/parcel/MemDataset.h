#pragma once

#include "exchange/parcel/Errors.h"
#include "exchange/parcel/ParcelTable.h"

#include <functional>

class MDSError : public ParcelError
{
    using ParcelError::ParcelError;
};

// The memory dataset of other programs: records of a fixed length with nulls, edited one at a time. It can keep itself
// in a file. Use ParcelTable for what only our own programs read.
class TMemDataset
{
public:
    struct FieldDef
    {
        QString name;
        TFieldType type = ftString;
        int size = 0; // of a text, in bytes of the system's code page
        bool required = false;

        bool operator==(const FieldDef &) const = default;
    };

    // After the definitions have changed, CreateTable() drops the records and lays them out anew.
    QList<FieldDef> FieldDefs;
    void CreateTable();
    void Clear(bool clearDefs = true);

    void Open(); // reads FileName, if there is one
    void Close(); // writes what has changed to FileName
    bool Active() const { return m_open; }
    QString FileName;
    bool FileModified() const { return m_modified; }

    int RecordCount() const; // without regard to the filter
    int DataSize() const { return int(m_store.size()); }

    // Records count from 1; without records RecNo() is 1. Moving stores the record that is being edited.
    int RecNo() const { return qMax(m_current, 0) + 1; }
    void SetRecNo(int recNo);
    void First();
    void Last();
    void Next();
    void Prior();
    bool Bof() const { return m_bof; }
    bool Eof() const { return m_eof; }
    // Called with the record in question as the current one. Empty: all records.
    std::function<bool()> OnFilterRecord;
    bool Filtered = false;

    // New records are added at the end.
    void Append();
    void Edit();
    void Post();
    void Cancel();
    void Delete();

    // An invalid value is null.
    QVariant value(QStringView field) const;
    void setValue(QStringView field, const QVariant &value);

    int GetBookmark() const { return m_current; }
    bool BookmarkValid(int bookmark) const { return bookmark >= 0 && bookmark < m_count; }
    void GotoBookmark(int bookmark);

    // Without the data the form tells the definitions only, and can't be loaded.
    QByteArray SaveToStream(bool saveData = true) const;
    void LoadFromStream(const QByteArray &form);
    void SaveToFile(const QString &fileName, bool saveData = true);
    void LoadFromFile(const QString &fileName);

    void CopyFromDataset(const ParcelTable &source, bool copyData = true);

private:
    enum class State { Browse, Edit, Insert };

    struct Layout
    {
        QList<FieldDef> fields;
        QList<int> offsets;
        int recordSize = 0;
    };
    static Layout layoutOf(const QList<FieldDef> &fields);
    int indexOf(QStringView field) const;
    void show(); // opens without looking at FileName
    void requireOpen() const;
    void leaveRecord();
    bool accepts(int record);
    bool move(int from, int step);

    Layout m_layout;
    QByteArray m_store;
    QByteArray m_record; // the one being edited
    State m_state = State::Browse;
    int m_count = 0;
    int m_current = -1;
    bool m_created = false;
    bool m_open = false;
    bool m_bof = true;
    bool m_eof = true;
    bool m_modified = false;
};
