-- Keeps a case history; the case number is its key.
create or replace function SPClinic_CasesSave(
    chfdjbh text, CardCode text, GeRenShi text, XianBingShi text, ZhuSu text, JiWangShi text, TiWen text, XinLv text,
    HuXi text, XueYa text, XueTang text, TiGeJianCha text, LinChuangZhenDuan text, ShiYanShiJianCha text,
    IsNo_ChuanRanBing text, IsNo_ChuZhen text, FaBingShiJian text, XueXing text, LiaoXiao text, ShenHeRen text,
    ChuLiYiJian text, Remark text, username text, fdbs text, mkbh text default 'A', CardID text default '',
    out strresult text)
language plpgsql as $$
begin
    if coalesce(trim(chfdjbh), '') = '' then
        perform refuse(1, '病历编号不能为空，请先新建病历');
    end if;
    delete from Clinic_PatientcaseHistory_Master c where c.chfdjbh = SPClinic_CasesSave.chfdjbh;
    insert into Clinic_PatientcaseHistory_Master (
        chfdjbh, CardCode, CardID, GeRenShi, XianBingShi, ZhuSu, JiWangShi, TiWen, XinLv, HuXi, XueYa, XueTang, TiGeJianCha,
        LinChuangZhenDuan, ShiYanShiJianCha, IsNo_ChuanRanBing, IsNo_ChuZhen, FaBingShiJian, XueXing, LiaoXiao,
        ShenHeRen, ChuLiYiJian, Remark, username, fdbs)
    values (
        chfdjbh, CardCode, CardID, GeRenShi, XianBingShi, ZhuSu, JiWangShi, TiWen, XinLv, HuXi, XueYa, XueTang, TiGeJianCha,
        LinChuangZhenDuan, ShiYanShiJianCha, IsNo_ChuanRanBing, IsNo_ChuZhen, FaBingShiJian, XueXing, LiaoXiao,
        ShenHeRen, ChuLiYiJian, Remark, username, fdbs);
    strresult := format('病历 %s 保存成功！', chfdjbh);
end $$;
