-- The approval that goes on from one, or from the registration before it.
create or replace function later_approval(djbh text) returns text
language sql stable as $$
    select max(a.djbh) from (
        select a.djbh, a.djbh_tiqu from GSP_ShouYingQiYe_YeWuShenHe a union all select a.djbh, a.djbh_tiqu
        from GSP_ShouYingQiYe_ZhiGuanShenHe a
        union all select a.djbh, a.djbh_tiqu from GSP_ShouYingQiYe_Info a
        union all select a.djbh, a.djbh_tiqu from GSP_ShouYingYaoPin_YeWuShenHe a union all select a.djbh, a.djbh_tiqu
        from GSP_ShouYingYaoPin_ZhiGuanShenHe a
        union all select a.djbh, a.djbh_tiqu from GSP_ShouYingYaoPin_Info a
        union all select a.djbh, a.djbh_tiqu from GSP_bhgyp_shenpi a) a
    where a.djbh_tiqu = later_approval.djbh;
$$;
