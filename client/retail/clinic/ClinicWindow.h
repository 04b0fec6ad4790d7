#pragma once

#include "platform/data/Dataset.h"
#include "platform/widgets/FieldForm.h"

#include <QTabWidget>

class BillScreen;
class Grid;
class MasterTable;
class Session;
struct ModuleCall;

// A doctor sees a patient, writes the case and prescribes. The patient stays in sight at the left; the prescription is
// a priced slip, which is paid at a till.
class TFrmClinicDiagnose : public QWidget
{
public:
    TFrmClinicDiagnose(Session &session, const ModuleCall &call);

    BillScreen &prescription() { return *m_prescription; }

protected:
    void closeEvent(QCloseEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    QWidget *makePatient();
    QWidget *makeCase();
    QWidget *makeHistory();
    FieldGroup &patient() { return m_patient->fields(); }

    bool findPatient();
    bool takePatient(const Values &card); // or nobody
    void showPatient();
    void askWhoseGoods();
    void goOn(); // to what is done for her
    bool prescribesForAnother();
    void warnOfAnother();
    bool fillsPrescription();
    void writeHead(); // of the prescription: which case, and whose
    void enterCard(bool isNew);
    void readHistory();

    bool beginCase();
    void startAnew(); // 新开单据
    void copyCase(); // from the history
    void saveCase();
    Rows storeCase();
    std::function<void()> missingCase();
    Values prescriber(const Values &written);
    void requirePatient(const QString &goods);
    void printCase(bool designs);
    bool mayLoseCase();

    Session &m_session;
    QString m_doctor; // who has prescribed last
    Dataset m_history;
    BillScreen *m_prescription;
    QWidget *m_side; // with the patient
    FieldForm *m_patient, *m_case;
    Grid *m_cases;
    QTabWidget *m_pages;
    Values m_card; // of the patient; empty until one is found
    QString m_day; // on which the case was begun
    QString m_billed; // the number of the case as the prescription has it
    std::optional<QString> m_owner; // whose card that number belongs to, or nobody's, since something left under it
    bool m_hasLeft = false; // something did
    bool m_mayHaveLeft = false; // the patient, with her slip
};
