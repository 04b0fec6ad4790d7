-- Gives every line of an open document that takes from stock, or brings something back, its batch. A line that needs several batches becomes several
-- lines: amounts are shared by quantity, the last one takes the rest, and all lines are numbered anew.
create or replace function spread_over_batches(lines jsonb[], rule S_BillPosting, head jsonb) returns jsonb[]
language plpgsql as $$
declare
    line jsonb;
    part jsonb;
    lot record;
    batch Store_pihao_pici;
    spread jsonb[] := array[]::jsonb[];
    field text;
    quantity numeric;
    open numeric;
    shared constant text[] := array(select distinct f from unnest(array[rule.shlfld, rule.jefld, 'je', 'she', 'hsje', 'lshje']) f);
begin
    foreach line in array lines loop
        quantity := leaving(rule, line);
        if coalesce(line ->> 'guidpici', '') <> '' or quantity = 0 or (rule.movement in ('receipt', 'arrive') and quantity < 0)
           or exists (select from spkfk g where g.spid = line ->> 'spid' and g.jingd = '联营') then
            spread := spread || line;
            continue;
        end if;
        open := quantity;
        for lot in select * from pick_batches(rule.takes, line ->> 'spid',
                                              coalesce(nullif(line ->> 'hw', ''), head ->> 'dchw'), quantity, '',
                                              coalesce(line ->> 'pihao', ''), head ->> 'dwbh') loop
            part := line;
            if lot.quantity <> quantity then
                foreach field in array shared loop
                    if line ? field then
                        part := jsonb_set(part, array[field], to_jsonb(round(line_number(line, field) * lot.quantity / open, 2)));
                        line := jsonb_set(line, array[field], to_jsonb(line_number(line, field) - line_number(part, field)));
                    end if;
                end loop;
                open := open - lot.quantity;
                part := part || jsonb_build_object('rowguid', new_guid());
            end if;
            select * into batch from Store_pihao_pici b where b.GuidPiCi = lot.batch;
            if found then
                part := part || jsonb_build_object('guidpici', batch.GuidPiCi, 'hw', lot.place, 'pihao', batch.pihao,
                                                   'sxrq', batch.sxrq, 'baozhiqi', batch.baozhiqi);
            end if;
            spread := spread || part;
        end loop;
    end loop;
    if cardinality(spread) > cardinality(lines) then
        for i in 1 .. cardinality(spread) loop
            spread[i] := spread[i] || jsonb_build_object('dj_sn', i, 'dj_sort', i);
        end loop;
    end if;
    return spread;
end $$;
