#pragma once

#include <QString>
#include <memory>

class Dataset;

// Rows as a JSON text, so that a saved bill outlives the database: field definitions, then one object a row. Numbers
// keep all their digits. False when the file can't be written; an old one then stays.
bool SaveDataSetToJsonFile(const Dataset &rows, const QString &fileName);

// In memory only. Null when there is no such file, or it isn't one of these.
std::unique_ptr<Dataset> LoadDataSetFromJsonFile(const QString &fileName);
