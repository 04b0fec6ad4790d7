-- A document of this shop that others know and a backup didn't: it is stored again, and goods that it sent away leave
-- the stock again.
create or replace function put_back(djbh text, content jsonb) returns void
language plpgsql as $$
declare
    rule constant S_BillPosting := rule_of(djbh);
    part record;
    head jsonb;
    line jsonb;
begin
    for part in select key as tab, value as rows from jsonb_each(content) order by key loop
        if rule.movement <> 'send' then
            execute format('delete from %I where djbh = $1', part.tab) using djbh;
            perform insert_row(part.tab, r) from jsonb_array_elements(part.rows) r;
        elsif part.tab = lower(rule.headtb) then
            head := part.rows -> 0;
            perform insert_row(part.tab, head, replaces => true);
        else
            for line in select r from jsonb_array_elements(part.rows) r
            where r ->> 'rowguid' not in (select l.RowGuid from ywmxk l where l.djbh = put_back.djbh) loop
                -- at the value that it left with
                perform post_line(rule, head || '{"dj_chonghong": "是"}',
                                  jsonb_populate_record(null::tmp_dj_line, line));
                perform insert_row(part.tab, line);
            end loop;
        end if;
    end loop;
    perform mark_all(array(select l ->> 'xgdjbh' from jsonb_array_elements(content -> lower(rule.linetb)) l
                           where l ->> 'xgdjbh' <> '') || djbh);
end $$;
