-- Card money, as the head office keeps it. Called together with SBP_ls_Card_ChongZhi; the movement counts once.
create or replace function SPC_ZD_Update_Card_ChuZhi(
    djbh text, CardCode text, CashMoney numeric, GiveMoney numeric, username text, Remark text, fdbs text,
    mkbh text default 'A', CardID text default '') returns void
language sql as $$
    select move_card_money(djbh, CardCode, CashMoney, GiveMoney, username, Remark, fdbs, CardID);
$$;
