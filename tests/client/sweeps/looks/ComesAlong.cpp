/*
 * Reads the head of the document that this one was made from and reports an editable field that is
 * still empty although the head has a value of that name. A field with another value passes.
 * Windows that aren't documents, and documents without a source, are left alone.
 */
#include "client/documents/DocumentForm.h"
#include "client/documents/SavedDocuments.h"
#include "platform/widgets/Field.h"
#include "tests/client/sweeps/Typist.h"
#include "tests/client/sweeps/looks/Look.h"

namespace {

// A document that is made from another one has what that one says: nobody types it twice.
class ComesAlong : public Look
{
    using Look::Look;

    void see(QWidget &window) override
    {
        auto *const form = dynamic_cast<Tdj_design_frm *>(&window);
        if (!form)
            return;
        OpenDocument &document = form->document();
        // Lines with the column xgdjbh decide, even when it is empty there; document.source counts
        // only without that column.
        const QString source = document.lines().has(u"xgdjbh") ? document.lines().text(u"xgdjbh") : document.source;
        if (source.isEmpty())
            return;
        const SavedDocuments saved(*walk.session, SavedDocuments::typeOf(*walk.session, source));
        const Values head = saved.head(source);
        eachField(window, [&](const Field &field) {
            const QString before = head.value(field.name()).toString();
            if (!field.isReadOnly() && !before.isEmpty() && field.text().isEmpty())
                walk.fault(u"%1 doesn't come along: %2"_s.arg(keyOf(field), before));
        });
    }
};

} // namespace

std::unique_ptr<Look> comesAlong(Walk &walk) { return std::make_unique<ComesAlong>(walk); }
