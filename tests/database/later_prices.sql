-- A purchase price agreed later leaves the books as if it had been the price from the start, whatever was bought, sold,
-- carried and brought back meanwhile. When all that was sold has come back, it has cost nothing.
\ir posting/invariants.sql
\ir posting/documents.sql
\ir posting/till.sql
\ir posting/expect.sql
\o /dev/null
update mchk set xsxde = 0;
create temp table bought (djbh text, paid numeric, agreed numeric);
create temp table sold (n serial, djbh text);

create function agree(number text) returns void
language sql as $$
    select save('117', jsonb_build_object('dwbh', c.dwbh), jsonb_build_array(jsonb_build_object(
        'spid', y.spid, 'shl', y.shl, 'yhshj', b.paid, 'nhshj', b.agreed, 'hsje', y.shl * (b.agreed - b.paid),
        'je', y.shl * (b.agreed - b.paid), 'hw', y.hw, 'guidpici', y.GuidPiCi, 'xgdjbh', y.djbh, 'xgrowguid', y.RowGuid)))
    from bought b join ywmxk y using (djbh) join cwk c using (djbh) where b.djbh = number and b.paid <> b.agreed;
    update bought set paid = agreed where djbh = number;
$$;

-- So many pieces of a sale come back, or it is taken back.
create function come_back(number text, pieces numeric, reversal boolean) returns void
language plpgsql as $$
declare
    line ywmxk;
begin
    select * into line from ywmxk y where y.djbh = number and y.is_chonghong = '否' and y.chonghRowGuid = '' and y.shl > y.yiwchsl;
    if found and reversal and line.yiwchsl = 0 then
        perform red_reverse(number);
    elsif found then
        perform save('223', jsonb_build_object('dwbh', c.dwbh), jsonb_build_array(jsonb_build_object(
                     'spid', line.spid, 'shl', least(pieces, line.shl - line.yiwchsl), 'hshj', 50, 'hw', line.hw, 'guidpici',
                     line.GuidPiCi, 'xgdjbh', number, 'recnum', line.dj_sn, 'xgrowguid', line.RowGuid)))
        from cwk c where c.djbh = number;
    end if;
end $$;

-- One of several, always the same for the same chance.
create function one_of(these text[], chance numeric) returns text
language sql as $$ select these[1 + floor(chance * cardinality(these))] $$;

-- What twelve random steps leave: the value at each place, and the cost of what is sold.
create function live(method text, seed integer, later boolean) returns numeric[]
language plpgsql as $$
declare
    head constant jsonb := jsonb_build_object('dwbh', (select min(dwbh) from mchk where dwbh <> 'DWI00010000'));
    goods text;
    does text;
    chance numeric[];
    place text;
    pieces integer;
    price numeric;
    lot record;
begin
    insert into spkfk (spid, spbh, spmch, jingd, chbjs) select 'NEW' || n, 'N' || n, '新品' || n, '经销', method
    from (select count(*) as n from spkfk) c returning spid into goods;
    truncate bought, sold restart identity;
    perform setseed(seed / 1000.0);
    for step in 1 .. 12 loop
        does := one_of('{buy, buy, sell, sell, refund, reverse, carry, agree}', random()::numeric);
        chance := array(select random() from generate_series(1, 4));
        pieces := 1 + floor(chance[1] * 20);
        place := 'HWI0000000' || 1 + floor(chance[2] * 3);
        if does = 'buy' or step = 1 then
            price := 1 + floor(chance[3] * 40);
            insert into bought
            select save('120', head || jsonb_build_object('hw', place), jsonb_build_array(jsonb_build_object(
                       'spid', goods, 'shl', pieces, 'hshj', paid, 'hsje', pieces * paid, 'je', pieces * paid, 'dj', paid,
                       'hw', place, 'pihao', 'P' || 10 + step, 'sxrq', '2090-01'))), paid, price
            from (select case when later then 1 + floor(chance[4] * 40) else price end as paid) p;
        elsif does in ('sell', 'carry') then
            select b.*, least(pieces, b.shl) as part into lot from Store_pihao_pici b
            where b.GuidPiCi = one_of(array(select o.GuidPiCi from Store_pihao_pici o where o.spid = goods and o.shl > 0
                                            order by o.pihao, o.hw), chance[3]);
            if does = 'sell' and found then
                insert into sold (djbh) select save('220', head, jsonb_build_array(jsonb_build_object(
                    'spid', goods, 'shl', lot.part, 'hshj', 50, 'hw', lot.hw, 'guidpici', lot.GuidPiCi)));
            elsif found and lot.hw <> place then
                perform save('314', jsonb_build_object('dchw', lot.hw, 'drhw', place), jsonb_build_array(jsonb_build_object(
                    'spid', goods, 'shl', lot.part, 'hshj', 0, 'hw', lot.hw, 'guidpici', lot.GuidPiCi)));
            end if;
        elsif does in ('refund', 'reverse') then
            perform come_back(one_of(array(select s.djbh from sold s order by s.n), chance[3]), pieces, does = 'reverse');
        elsif later then
            perform agree(one_of(array(select b.djbh from bought b order by b.djbh), chance[3]));
        end if;
    end loop;
    perform agree(b.djbh) from bought b;
    return array(select h.hwje from hwsp h where h.spid = goods order by h.hw) || (select sum(k.chkje) from splsk k where k.spid = goods);
end $$;
create function cost_of_sales() returns numeric
language sql as $$ select sum(chkje) from splsk where spid = (select spid from ywmxk where djbh = (select min(djbh) from bought)) $$;

do $$
declare
    way text;
    then_known numeric[];
    known_later numeric[];
begin
    for seed in 1 .. 12 loop
        foreach way in array array['加权移动', '个别计价'] loop
            then_known := live(way, seed, false);
            known_later := live(way, seed, true);
            perform expect(concat(way, seed), known_later::text, then_known::text)
            where exists (select from unnest(known_later, then_known) v(a, b) where abs(a - b) > 0.05 or (a is null) <> (b is null));
            perform come_back(s.djbh, 1000, false) from sold s;
            perform expect(concat(way, seed, ', all came back'), round(cost_of_sales(), 1), 0.0);
        end loop;
    end loop;
end $$;

-- So does a refund at the till.
truncate bought;
insert into bought
select save('120', jsonb_build_object('dwbh', min(dwbh), 'hw', 'HWI00000001'),
            jsonb_build_array(jsonb_build_object('spid', 'SPH00000002', 'shl', 50, 'hshj', 40, 'hsje', 2000, 'je', 2000, 'dj', 40,
                              'hw', 'HWI00000001', 'sxrq', to_char(current_date + 60, 'yyyy-mm-dd')))), 40, 4     -- sold first
from mchk where dwbh <> 'DWI00010000';
select open_bill() as bill \gset
select scan(:'bill', spbh, 20) from spkfk where spid = 'SPH00000002';
select pay(:'bill');
select agree(djbh) from bought;
select give_back(xiaoph) as refund from retmast where lshh = :'bill' \gset
select pay(:'refund');
select expect('back at the till', (select sum(chkje) from splsk where spid = 'SPH00000002'), 0.00);
select after('prices agreed later');
\o
select * from faults;
