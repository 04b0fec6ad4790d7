-- Null: this call comes for the first time, do the work. Else the answer that the first one left in S_FunctionCalls.
-- A second call at the same moment waits here until the first has ended.
create or replace function call_once(call_id text) returns text
language plpgsql as $$
declare
    first_answer text;
begin
    if coalesce(call_id, '') = '' then
        return null;
    end if;
    insert into S_FunctionCalls (call_id) values (call_once.call_id) on conflict do nothing;
    if found then
        return null;
    end if;
    select coalesce(c.answer, '') into first_answer from S_FunctionCalls c where c.call_id = call_once.call_id;
    return first_answer;
end $$;
