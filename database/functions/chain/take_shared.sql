-- A row from the head office that is here already takes over what it says: the line must not stop at it.
create or replace function take_shared() returns trigger
language plpgsql set search_path = public as $$
declare
    sent constant jsonb := to_jsonb(new);
    is_here boolean;
begin
    execute format('select exists (select from %I where %I = $1)', tg_table_name,
                   tg_argv[0]) into is_here using sent ->> tg_argv[0];
    if not is_here then
        return new;
    end if;
    perform insert_row(tg_table_name, (select jsonb_object_agg(c, sent -> c) from unnest(shared_columns(tg_relid)) c),
                       replaces => true);
    return null;
end $$;

create or replace trigger take_shared before insert
    on spkfk for each row when (pg_trigger_depth() = 0) execute function take_shared('spid');
alter table spkfk enable replica trigger take_shared;
create or replace trigger take_shared before insert
    on mchk for each row when (pg_trigger_depth() = 0) execute function take_shared('dwbh');
alter table mchk enable replica trigger take_shared;
create or replace trigger take_shared before insert on Chain_Info_FenDian for each row when (pg_trigger_depth()
        = 0) execute function take_shared('fdid');
alter table Chain_Info_FenDian enable replica trigger take_shared;
