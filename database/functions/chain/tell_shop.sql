-- Tells the shop that a document concerns how it stands now: a delivery the one that it goes to, a request the one that
-- is to ship, an inspection the one whose delivery it takes.
create or replace function tell_shop(djbh text) returns void
language plpgsql as $$
declare
    rule constant S_BillPosting := rule_of(djbh);
    shop text;
    rows jsonb;
    content jsonb := jsonb_build_object();
    tab text;
begin
    if rule.partner is distinct from 'store' or not exists (select from Chain_Lines) then
        return;
    end if;
    for shop in
        select distinct s.fdbs
        from (select c.to_fdbs as fdbs from cwk c where c.djbh = tell_shop.djbh and rule.movement = 'send'
              union all select h.to_fdbs from rec_ftphhz h where h.djbh = tell_shop.djbh
              union all select c.from_fdbs from jxdjmx l join cwk c on c.djbh = l.xgdjbh
              where l.djbh = tell_shop.djbh and rule.comesin
              -- once told, told to the end
              union all select l.receiver from Chain_Letters l where l.djbh = tell_shop.djbh and l.kind = 'document') s
        where is_elsewhere(s.fdbs) loop
        if content = '{}' then
            perform refuse_unjoined();
            foreach tab in array array[rule.headtb, rule.linetb]
                || case when rule.requests then '{rec_ftphhz, rec_ftphmx}'::text[] end loop
                execute format($f$
                    select coalesce(jsonb_agg(case when r ? 'spid' then r || jsonb_build_object(
                                                                            'goods', goods_label(r ->> 'spid'))
                                                   else r end), '[]')
                    from (select to_jsonb(t) as r from %I t where t.djbh = $1) t
                    $f$, lower(tab)) into rows using djbh;
                content := content || jsonb_build_object(lower(tab), rows);
            end loop;
        end if;
        insert into Chain_Letters (sender, receiver, kind, djbh, content) values (own_branch(), shop, 'document', djbh,
                content);
    end loop;
end $$;
