-- A document of another shop, as it stands now. What it takes from documents here is marked there, and the other way
-- round.
create or replace function take_document(djbh text, content jsonb) returns void
language plpgsql as $$
declare
    rule constant S_BillPosting := rule_of(djbh);
    lines constant jsonb := coalesce(content -> lower(rule.linetb), '[]');
    here jsonb;
    sources text[];
    unknown text;
    part record;
begin
    execute format('select coalesce(jsonb_agg(to_jsonb(l)), ''[]'') from %I l where l.djbh = $1',
                   lower(rule.linetb)) into here using djbh;
    if not rule.comesin and lines <> '[]' and exists (
            select from jsonb_array_elements(here) h where h ->> 'rowguid' not in (select l ->> 'rowguid'
                    from jsonb_array_elements(lines) l)) then
        if not exists (select from jsonb_array_elements(lines) l where coalesce(l ->> 'is_chonghong', '') <> '是') then
            return;     -- it has been taken back instead
        end if;
        perform refuse(3, format('%s已有另一张编号是 %s 的单据，请冲红后重新录入', shop_label(own_branch()), djbh));
    end if;
    select string_agg(distinct l ->> 'goods', '、') into unknown
    from jsonb_array_elements(lines) l where not rule.comesin
      and not exists (select from spkfk g where g.spid = l ->> 'spid');
    if unknown is not null then
        perform refuse(2, format('%s没有这些商品的档案：%s', shop_label(own_branch()), unknown));
    end if;

    sources := array(select distinct l ->> 'xgdjbh' from jsonb_array_elements(here || lines) l
                     where l ->> 'xgdjbh' <> '') || djbh;
    perform lock_for_posting('', sources);
    -- inspections of others aren't gone on with here
    for part in select key as tab, value as rows from jsonb_each(content) where key <> 'jxdjhz' loop
        if part.tab not in (lower(rule.headtb), 'rec_ftphhz') or part.rows = '[]' then
            execute format('delete from %I where djbh = $1', part.tab) using djbh;
        end if;
        perform insert_row(part.tab, r, replaces => true) from jsonb_array_elements(part.rows) r;
    end loop;
    perform mark_all(sources);
    perform hold_back(djbh, array(select jsonb_array_elements_text(l.content) from recalls(djbh) l
                                  where l.answered is not null and l.fault = ''));
    perform tell_shop(r.djbh)       -- what was received of it before the shops wrote each other
    from (select distinct l.djbh from jxdjmx l where l.xgdjbh = take_document.djbh) r
    where not exists (select from Chain_Letters l where l.djbh = r.djbh);
end $$;

drop function if exists mark_taken() cascade;       -- rows of other shops came one by one
drop function if exists take_reversal() cascade;
