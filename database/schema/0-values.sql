-- Kinds of numbers. What isn't one gets into no table, whichever way it comes, and whoever typed it is told.
create or replace function refuse_value(words text, value numeric) returns boolean
language plpgsql immutable strict as $$
begin
    raise exception using errcode = 'RF001', detail = '1', message = format(words || '，请重新填写', trim_scale(value));
end $$;

-- Not valid: what older programs have let in stays.
do $$
declare
    kind text;
    rule text;
    fits text;
    words text;
begin
    for kind, rule, fits, words in values
        ('quantity', 'quantity_digits', 'value = round(value, 2)', '数量 %s 最多两位小数'),
        ('counted', 'counted_digits', 'value >= 0 and value = round(value, 2)', '实盘数量 %s 不能小于零，最多两位小数'),
        ('wanted', 'wanted_digits', 'value >= 0 and value = round(value, 2)', '报货数量 %s 不能小于零，最多两位小数'),
        ('amount', 'amount_digits', 'value = round(value, 2)', '金额 %s 最多两位小数'),
        ('wage', 'wage_sign', 'value >= 0 and value = round(value, 2)', '工资项目 %s 不能小于零，最多两位小数'),
        ('commission', 'commission_range', 'value between 0 and 100', '提成比例 %s%% 不在 0 到 100 之间'),
        ('price', 'price_sign', 'value >= 0', '单价 %s 不能小于零'),
        ('unsigned', 'unsigned_sign', 'value >= 0', '%s 不能小于零'),
        ('celsius', 'celsius_range', 'value between -90 and 60', '温度 %s ℃ 填写有误'),
        ('humidity', 'humidity_range', 'value between 0 and 100', '相对湿度 %s%% 不在 0 到 100 之间'),
        ('rate', 'rate_range', 'value between 1 and 100', '折扣率 %s 不在 1 到 100 之间：100 不打折，88 是八八折') loop
        if to_regtype(kind) is null then
            execute format('create domain %I as numeric', kind);
        end if;
        if not exists (select from pg_constraint where contypid = to_regtype(kind) and conname = rule) then
            execute format('alter domain %I add constraint %I check (%s or refuse_value(%L, value)) not valid', kind,
                           rule, fits, words);
        end if;
    end loop;
end $$;
