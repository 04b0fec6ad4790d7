#pragma once

#include "tests/support/TestShop.h"

#include <QFile>

using namespace Qt::StringLiterals;

// What a shop does in a month, all of it today: goods come and go, are returned, moved, lost and corrected, and sold at
// the till, also before they have come or their packs are opened.
inline void postMonth(Database &database)
{
    for (const QString &script : { u"documents"_s, u"till"_s }) {
        QFile file(TestShop::checkout(u"tests/database/posting/"_s + script + u".sql"_s));
        if (!file.open(QIODevice::ReadOnly))
            qFatal("No script");
        database.runScript(file.readAll());
    }
    database.runScript(R"(
        update mchk set xsxde = 0;
        create function line(spid text, shl numeric, hshj numeric, hw text default 'HWI00000001') returns jsonb
        language sql as $$ select jsonb_build_array(jsonb_build_object('spid', spid, 'shl', shl, 'hshj', hshj, 'hw', hw)) $$;
        do $$
        declare
            one constant text := (select min(dwbh) from mchk where dwbh <> 'DWI00010000');
            two constant text := (select max(dwbh) from mchk where dwbh <> 'DWI00010000');
            bought constant text := save('120', jsonb_build_object('dwbh', one, 'hw', 'HWI00000001'),
                                         line('SPH00000001', 100, 9.99));
            sale text;
            bill text;
        begin
            perform save('120', jsonb_build_object('dwbh', two, 'hw', 'HWI00000002'), line('SPH00000002', 7, 3.33, 'HWI00000002'));
            sale := save('220', jsonb_build_object('dwbh', two, 'ywy', '孙悦'), line('SPH00000001', 7, 19.99));
            perform save('220', jsonb_build_object('dwbh', one, 'ywy', '周凯'), line('SPH00000002', 3, 7.77, 'HWI00000002'));
            perform red_reverse(sale);
            sale := save('220', jsonb_build_object('dwbh', two), line('SPH00000001', 11, 18.88));
            perform save('217', jsonb_build_object('dwbh', two), jsonb_build_array(jsonb_build_object('spid', 'SPH00000001',
                'shl', 5, 'yhshj', 18.88, 'nhshj', 17.75, 'je', -5, 'hsje', -5.65, 'hw', 'HWI00000001', 'xgdjbh', sale, 'recnum', 1)));
            perform save('314', jsonb_build_object('dchw', 'HWI00000001', 'drhw', 'HWI00000002'), line('SPH00000001', 12, 0));
            perform save('316', '{"hw": "HWI00000001"}', '[{"spid": "SPH00000001", "baosshl": 2, "syje": 17.68, "hw": "HWI00000001"}]');
            for n in 1 .. 3 loop
                bill := open_bill();
                perform scan(bill, '01010001', n);
                perform scan(bill, '01010005');
                perform pay(bill);
            end loop;
            perform save('117', jsonb_build_object('dwbh', one), jsonb_build_array(jsonb_build_object('spid', spid, 'shl', 100,
                'yhshj', 9.99, 'nhshj', 11.12, 'je', 100, 'hsje', 113, 'hw', hw, 'guidpici', GuidPiCi, 'xgdjbh', djbh, 'xgrowguid', RowGuid)))
            from ywmxk where djbh = bought;
            update gsetup set shurz = '否' where shezmc = '启用商品自动拆零';
            bill := open_bill();
            perform scan(bill, '01020002', stock('01020002') + 3), scan(bill, '990001', stock('990001') + 5);
            perform pay(bill);
            perform save('120', jsonb_build_object('dwbh', one, 'hw', 'HWI00000001'), line(spid, 10, 99))
            from spkfk where spbh in ('01020001', '01020002');
            update gsetup set shurz = '是' where shezmc = '启用商品自动拆零';
            perform split_pack(spid, 1) from spkfk where spbh = '01020001';
        end $$;)");
}
