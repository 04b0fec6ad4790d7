-- What somebody gets follows from the other columns of her line, whoever changes them. An emptied one is nothing.
create or replace function sum_pay() returns trigger
language plpgsql as $$
begin
    new.TiCheng := round(coalesce(new.SaleMoney * new.TiChengRate / 100, 0), 2);
    new.TotalPay := coalesce(new.BasePay, 0) + coalesce(new.PostPay, 0) + coalesce(new.Allowance, 0) + new.TiCheng
                    + coalesce(new.OtherAdd, 0);
    new.RealPay := new.TotalPay - coalesce(new.SocialInsurance, 0) - coalesce(new.OtherSubtract, 0);
    return new;
end $$;

create or replace trigger sum_pay before insert or update on temp_ZhiYuan_PaySheetDetail
for each row execute function sum_pay();
