-- Card money, as the branch keeps it. Called together with SPC_ZD_Update_Card_ChuZhi; the movement counts once.
create or replace function SBP_ls_Card_ChongZhi(
    djbh text, CardCode text, CashMoney numeric, GiveMoney numeric, username text, Remark text,
    IsNo_ZongDian text default '是', fdbs text default '', mkbh text default 'A', CardID text default '') returns void
language sql as $$
    select move_card_money(djbh, CardCode, CashMoney, GiveMoney, username, Remark, fdbs, CardID);
$$;
