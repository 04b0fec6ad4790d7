-- Why a partner may not deal in a goods; null when it may, and for documents that begin nothing with one.
create or replace function scope_fault(rule S_BillPosting, head jsonb, spid text, dwbh text) returns text
language sql stable as $$
    select format('%s所属经营范围“%s”不在单位“%s”的经营范围中，请联系质管部', goods_label(g.spid), g.businessscope, d.dwmch)
    from spkfk g, mchk d
    where rule.partner <> 'own' and begins_business(rule, head) and g.spid = scope_fault.spid and d.dwbh = scope_fault.dwbh
      and not in_scope(g, d);
$$;
