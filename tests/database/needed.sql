-- Nothing is deleted under those that need it: wherever another table has a column with its key or name, the deletion is
-- refused, or nothing refers to it afterwards. What has happened keeps naming it: papers, and the tables below.
create temp table history (thing text, tab text);
insert into history values
    ('spkfk', 'closed_stock'), ('spkfk', 'tejia'), ('spkfk', 'tejia_cx'), ('spkfk', 'spkfjc'), ('spkfk', 'xs_spxsphb'),
    ('mchk', 'gjymjzhk'), ('mchk', 'xshymjzhk'), ('mchk', 'tejia'), ('mchk', 'tejia_cx'),
    ('huoweizl', 'closed_stock'), ('huoweizl', 'ymhwjzhz'), ('huoweizl', 'hwjwsp'),
    ('s_info_zhiyuan', 'dat_zhiyuan_pay'), ('s_info_zhiyuan', 's_juese_userlist'), -- who has left is still paid, but may do nothing
    ('base_info_card', 'clinic_patientcasehistory_master'), -- a patient stays one without the card
    ('base_info_card', 'lscard'), ('base_info_card', 'lsczk'); -- cards of older shops, which have ids of their own

create temp table place as
with col as (
    select c.relname as tab, a.attname as col
    from pg_class c join pg_attribute a on a.attrelid = c.oid and a.attnum > 0
    where c.relkind = 'r' and c.relnamespace = 'public'::regnamespace
), paper as (
    select distinct tab from col where col in ('djbh', 'lshh', 'gzid', 'plh', 'clientid', 'rq', 'guidlock')
)
select lower(t.tbname) as thing, c.col, c.tab, c.col as tab_col
from tblist t join col c on c.col = lower(t.idkey) and c.col <> 'rowid' and c.tab <> lower(t.tbname)
where (c.tab not in (select tab from paper) or c.tab in (select lower(tbname) from tblist))
  and lower(t.tbname) not in ('dat_zhiyuan_pay', 'lscard', 'lsczk')
  and exists (select from col o where (o.tab, o.col) = (lower(t.tbname), lower(t.idkey)))
  and not exists (select from history h where (h.thing, h.tab) = (lower(t.tbname), c.tab))
  and c.tab !~ '^(temp_)?gsp_|^bill_line$'
union
select thing, col, tab, tab_col from needed_by where way <> 'removed'
union
select 's_info_flfamx', 'id', lower(r.InfoCodeRuleName), 'flfaid' from S_InfoCodeRule r where r.IsNo_TreeView = '是';

-- A row of a table with these values; the others are those of some row that is there.
create function pg_temp.add(tab text, given jsonb) returns void
language plpgsql as $$
declare
    sample jsonb;
    keys jsonb;
begin
    execute format('select to_jsonb(t) from %I t limit 1', tab) into sample;
    select jsonb_object_agg(a.attname, case t.typcategory when 'N' then to_jsonb(900001) else '"ZZ1"' end) into keys
    from pg_index i join pg_attribute a on a.attrelid = i.indrelid and a.attnum = any (i.indkey)
    join pg_type t on t.oid = a.atttypid where i.indrelid = to_regclass(tab) and i.indisunique;
    execute format('insert into %I select (jsonb_populate_record(null::%1$I, $1)).*', tab)
    using coalesce(sample, '{"cxjsrq": ""}') || coalesce(keys, '{}') || given
          || '{"beactive": "是", "is_zx": "否", "loginname": "", "kind": "", "isno_bendian": "否", "isno_zongdian": "否"}';
end $$;

do $$
declare
    p record;
    remains boolean;
begin
    for p in select * from place loop
        begin
            set local session_replication_role = replica; -- just these rows
            perform pg_temp.add(p.thing, jsonb_build_object(p.col, 'ZZ1'));
            perform pg_temp.add(p.tab, jsonb_build_object(p.tab_col, 'ZZ1'));
            set local session_replication_role = origin;
            if exists (select from pg_attribute a where a.attrelid = to_regclass(p.thing) and a.attname = 'beactive') then
                execute format('update %I set beactive = ''清'' where %I = ''ZZ1''', p.thing, p.col);
            else
                execute format('delete from %I where %I = ''ZZ1''', p.thing, p.col);
            end if;
            execute format('select exists (select from %I where %I = ''ZZ1'')', p.tab, p.tab_col) into remains;
            raise exception using errcode = 'ZZ001', message = remains::text;
        exception when sqlstate 'RF001' then null;
                  when sqlstate 'ZZ001' then
            if sqlerrm = 'true' then
                raise warning '% is deleted under %', p.thing, p.tab;
            end if;
        end;
    end loop;
end $$;
