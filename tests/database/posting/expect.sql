-- Collects what went wrong; a test ends with: select * from faults.
create temp table faults (flow text, what text, detail text);

create function after(flow text) returns void
language sql as $$ insert into faults select flow, rule, what from broken() $$;

create function expect(what text, got anycompatible, wanted anycompatible) returns void
language sql as $$ insert into faults select 'expected', what, format('%s, not %s', got, wanted) where got is distinct
    from wanted $$;

-- The call must be refused with this code, in words that contain this text.
create function refused(call text, code text, words text) returns void
language plpgsql as $$
declare
    detail text;
begin
    execute call;
    insert into faults values ('refused', call, 'went through');
exception when sqlstate 'RF001' then
    get stacked diagnostics detail = pg_exception_detail;
    if detail <> code or position(words in sqlerrm) = 0 then
        insert into faults values ('refused', call, detail || ' ' || sqlerrm);
    end if;
end $$;
