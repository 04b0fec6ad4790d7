-- Goods and partners that come from the head office's database keep their codes: a row of the shop's own that has the
-- same one gets the shop's mark behind it. Arguments of the trigger: the columns with key and code.
create or replace function free_code() returns trigger
language plpgsql set search_path = public as $$
declare
    sent constant jsonb := to_jsonb(new);
begin
    execute format('update %I set %2$I = %2$I || $1 where %2$I = $2 and %2$I <> '''' and %3$I <> $3', tg_table_name,
                   tg_argv[1], tg_argv[0])
    using own_branch(), sent ->> tg_argv[1], sent ->> tg_argv[0];
    return new;
end $$;

create or replace trigger free_code before insert
  or update on spkfk for each row execute function free_code('spid', 'spbh');
alter table spkfk enable replica trigger free_code;
create or replace trigger free_code before insert
  or update on mchk for each row execute function free_code('dwbh', 'danwbh');
alter table mchk enable replica trigger free_code;
