-- Refuses an open bill that isn't paid in full, that leaves a debt without a name, or that a dead card or one with too
-- little on it is to pay.
create or replace function check_tenders(lshh text) returns void
language plpgsql as $$
declare
    bill tmp_pos_mast;
    paid numeric;
    is_nobodys boolean;
    closed text;
    poor text; -- a card that holds too little by now
    dead text; -- one that is blocked or deleted by now
begin
    select * into bill from tmp_pos_mast m where m.lshh = check_tenders.lshh;
    perform check_signs(bill);
    select coalesce(sum(j.sshje), 0),
           coalesce(bool_or(j.jsfsid = book_of('credit') and j.sshje > 0 and trim(j.qianzhrxm) = ''), false)
    into paid, is_nobodys
    from tmp_pos_jels j where j.lshh = check_tenders.lshh;
    select c.CardCode into poor from tmp_pos_jels j join Base_Info_Card c on c.CardID = j.cardid
    where j.lshh = check_tenders.lshh and j.sshje > 0
      and case j.jsfsid when book_of('points') then c.jifen < j.jifen else c.ye < j.sshje end limit 1;
    select c.CardCode into dead
    from (select bill.cardid where bill.djlx <> '814'
          union all select j.cardid from tmp_pos_jels j where j.lshh = check_tenders.lshh and j.sshje > 0) shown
    join Base_Info_Card c using (cardid) where not exists (select from usable_cards u
                                                           where u.CardID = c.CardID) limit 1;
    select j.jsfsmch into closed from tmp_pos_jels j
    where j.lshh = check_tenders.lshh and j.sshje > 0
      and not exists (select from usable_books u where u.jsfsid = j.jsfsid) limit 1;
    if dead is not null then
        perform refuse(6, format('会员卡 %s 已停用或挂失，请换一张卡或去掉会员卡', dead));
    elsif closed is not null then
        perform refuse(6, format('“%s”已停用，请重新选择收款方式', closed));
    elsif poor is not null then
        perform refuse(5, format('会员卡 %s 的余额或积分已经不够，请重新选择收款方式', poor));
    elsif paid is distinct from bill.sshje then
        perform refuse(1, format('收款合计 %s 元与应收 %s 元不一致，请重新核对收款方式', paid, bill.sshje));
    elsif is_nobodys then
        perform refuse(1, '欠款必须有欠款人，请重新选择“欠款”并填写欠款人姓名');
    elsif bill.djlx = '814' then
        perform check_refund(lshh);
    end if;
end $$;
