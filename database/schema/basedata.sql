create table if not exists spkfk (
    spid text primary key,
    spbh text default '',
    spmch text default '',
    shpgg text default '',
    cpbs text default '',  -- UDI-DI, 14 digits
    zjm text default '',
    suming text default '',
    sptm text default '',
    shpchd text default '',
    dw text default '',
    shengccj text default '',
    jixing text default '',
    pizhwh text default '',
    zhucr text default '',
    zhuc text default '',
    gsp_yshshx text default '',
    ybbm text default '',
    hshjj price default 0,
    jj price default 0,
    shj price default 0,
    hshsj price default 0,
    shlv numeric default 0,
    lshj price default 0,
    huiytj price default 0,
    chbjs text default '',  -- 加权移动 or 个别计价; empty = as the setting says
    businessscope text default '',  -- several, joined by &
    chflx text default '',
    yp_yhfs text default '',
    gsp_zhdyhqdshj text default '',
    gsp_zhdyhqdly text default '',
    gsp_zhdyhyhzhd text default '',
    public_hwmch text default '',
    isno_chail text default '否',  -- 是 = units of a split pack
    isno_ShouYing text default '否',
    is_gsp text default '否',
    yibao_ypdm text default '',
    yibao_zxbzshl text default '',
    yibao_shengma text default '',
    PublicCloudUploadState text default '',
    beactive text default '是',  -- 是 in use, 清 deleted, 隐 hidden
    yishj text default '否',
    CreateDateTime timestamp(0) default localtimestamp,
    CreateUser text default '',
    LastModifyDateTime timestamp(0) default localtimestamp,
    LastModifyUser text default '',
    fdbs text default '',
    GuidLock text default '',
    FlfaID text default '',  -- node in S_Info_Flfamx
    FlCodeNameLevel_0 text default '',  -- class names from the top down
    FlCodeNameLevel_1 text default '',
    FlCodeNameLevel_2 text default '',
    FlCodeNameLevel_3 text default '',
    FlCodeNameLevel_4 text default '',
    FlCodeNameLevel_5 text default '',
    koul numeric default 100,
    jfbs numeric default 1,
    is_tjsp text default '否',
    jwh text default '',
    Beizhu text default '',
    beizhu1 text default '',
    shpzt text default '',  -- 停售 = nobody may sell it
    jlgg text default '',
    leibie text default '',
    labelprint text default '',
    msfx_ProductCode text default '',  -- first characters of its trace codes
    drug_ent_base_info_id text default '',  -- as the drug-trace platform knows it
    pkg_spec_crit text default '',
    prepn_spec text default '',
    physic_type_desc text default '',
    prepn_type_desc text default '',
    package_level text default '',
    msfx_IsNo_HintTraceCode text default '否',
    wjy text default '',
    yp_zhucang text default '',  -- 冷 in it = cold chain
    jingd text default '',  -- 联营 = on consignment
    is_hysp text default '否',  -- 是 = members pay huiytj
    IsNo_Card_zhksp text default '是',  -- 是 = discount cards count
    isno_pchfxs text default '',    -- 是 = on prescription only; see prescribe_by_class
    MaxSaleVolume quantity default 0,  -- 0 = no limit
    huiytj2 price default 0,  -- price for the second member level
    huiytj3 price default 0,  -- price for the third
    kcsx quantity default 0,  -- ceiling and floor of the stock
    kcxx quantity default 0,
    zhongbaozhuang quantity default 0,  -- units in a middle pack
    pizhwhyxq text default '',
    zhucyxq text default ''
);
comment on table spkfk is 'Goods. A deleted one keeps its row with beactive 清';
create index if not exists spkfk_search on spkfk
    using gin (spbh gin_trgm_ops, sptm gin_trgm_ops, zjm gin_trgm_ops, spmch gin_trgm_ops, suming gin_trgm_ops);
create unique index if not exists spkfk_code on spkfk (spbh) where spbh <> '';
create index if not exists spkfk_barcode on spkfk (sptm);
create index if not exists spkfk_class on spkfk (FlfaID);
create index if not exists spkfk_device on spkfk (cpbs) where cpbs <> '';

create table if not exists chlspdymx (
    zhhsp_spid text,
    chlsp_spid text,
    chlxs quantity default 0,  -- units in a pack
    fdbs text default '',
    primary key (zhhsp_spid, chlsp_spid)
);
comment on table chlspdymx is 'Split packs: which pack is opened into which units, and how many';

create table if not exists Chain_ShangPin_PriceList (
    fdbs text,
    spid text,
    fdmch text default '',
    hshjj price default 0,
    lshj price default 0,
    LastModifyDateTime timestamp(0) default localtimestamp,
    yishj text default '否',
    primary key (fdbs, spid)
);
comment on table Chain_ShangPin_PriceList is 'Prices that one branch has for itself';

create table if not exists S_Info_Flfahz (
    FlfaCode text primary key,
    FlfaName text default '',
    FlfaRule text default '',  -- characters a level, such as 2,2
    zjm text default ''
);
comment on table S_Info_Flfahz is 'Class trees: one row a tree';

create table if not exists S_Info_Flfamx (
    ID text primary key,  -- a GUID in braces
    FlfaCode text default '',
    FlCode text default '',
    FlName text default '',
    PID text default 'RootNode',  -- parent, or RootNode
    NodeAbsoluteIndex integer default 0,  -- parents before their children
    NodeLevel integer default 0,
    LastModifyDateTime timestamp(0) default localtimestamp,
    yishj text default '否'
);
comment on table S_Info_Flfamx is 'Nodes of the class trees';
create index if not exists S_Info_Flfamx_tree on S_Info_Flfamx (FlfaCode);

create table if not exists mchk (
    dwbh text primary key,
    danwbh text default '',
    dwmch text default '',
    zjm text default '',
    beactive text default '是',  -- 是 in use, 清 deleted, 隐 hidden
    businessscope text default '',
    OperationMode text default '',
    quyufl text default '',  -- 外阜 = outside the province
    ref_ent_id text default '',
    lxr text default '',
    dzhdh text default '',
    yhzhh text default '',
    shh text default '',
    kehudengji text default '',
    is_gsp text default '否',
    isno_ShouYing text default '否',
    ent_id text default '',
    PublicCloudUploadState text default '',
    ywy text default '',
    ghxde numeric(14, 2) default 0,
    xsxde unsigned default 0,  -- credit limit, 0 = none
    cgyfkye numeric(14, 2) default 0,  -- paid in advance to the supplier
    xsyfkye numeric(14, 2) default 0,  -- paid in advance by the customer
    yshye numeric(14, 2) default 0,  -- owed by the customer
    yfye numeric(14, 2) default 0,  -- owed to the supplier
    yshjzh numeric(14, 2) default 0,  -- yshye at the last closing
    yfjzh numeric(14, 2) default 0,  -- yfye at the last closing
    yishj text default '否',
    CreateDateTime timestamp(0) default localtimestamp,
    CreateUser text default '',
    LastModifyDateTime timestamp(0) default localtimestamp,
    LastModifyUser text default '',
    fdbs text default '',
    GuidLock text default '',
    FlfaID text default '',
    lxrdh text default '',
    WarehouseAddress text default '',
    shhy text default '',
    shhrdh text default '',
    dzcode text default '',
    ent_name text default '',
    EnterpriseType text default '',
    frdb text default '',
    zlfzr text default '',
    lxrsfzh text default '',
    yyzzyxq text default '',  -- certificates, each valid until
    xkzh text default '',
    xkzyxq text default '',
    qxxkzh text default '',
    qxxkzyxq text default '',
    zbxyyxq text default '',
    wtsyxq text default '',  -- letter of authority
    Remark text default ''
);
comment on table mchk is 'Partners: suppliers, customers and the shop''s own branches, with what is owed';
create index if not exists mchk_search on mchk using gin (danwbh gin_trgm_ops, zjm gin_trgm_ops, dwmch gin_trgm_ops);
create unique index if not exists mchk_code on mchk (danwbh) where danwbh <> '';
create index if not exists mchk_name on mchk using hash (dwmch);

create table if not exists lsdtxb (
    duifbsh text primary key,
    duifname text default '',
    beactive text default '是',
    duifbh text default '',
    zjm text default ''
);
comment on table lsdtxb is 'Counterparts of transfers inside the firm';

create table if not exists huoweizl (
    hw text primary key,
    hwbh text default '',
    huowname text default '',
    duifbsh text default '',
    beactive text default '是',
    is_gsp text default '否',  -- 是 = can't be hidden
    fdbs text default '',
    zjm text default '',
    yishj text default '否',
    FlfaID text default '',
    zydengji text default '',  -- who sees it: data levels match by their beginning
    hwlx text default ''  -- 陈列区 = on display, 拆零区 = for loose goods; places says from which kinds goods are sold
);
comment on table huoweizl is 'Storage locations';
update huoweizl set zydengji = '总部' where zydengji = ''; -- nobody saw what lies there
update huoweizl h set hwlx = k.kind        -- older shops know them by id
from (values ('HWI00001000', '拆零区'), ('HWI00001001', '不合格品区')) k(hw, kind)
where h.hw = k.hw and h.hwlx is distinct from k.kind;

create table if not exists Base_Info_jwh (
    jwhID text primary key,
    jwhCode text default '',
    jwhName text default '',
    zjm text default '',
    beactive text default '是',
    yishj text default '否',
    fdbs text default '',
    GuidLock text default '',
    FlfaID text default '',
    CreateDateTime timestamp(0) default localtimestamp,
    CreateUser text default '',
    LastModifyDateTime timestamp(0) default localtimestamp,
    LastModifyUser text default ''
);
comment on table Base_Info_jwh is 'Shelves';

create table if not exists jwh_vs_hw (
    RowGuid text default '{' || upper(gen_random_uuid()::text) || '}' primary key,
    jwhID text default '',
    hw text default ''
);
comment on table jwh_vs_hw is 'Which shelf stands in which location';

create table if not exists jwh_vs_spid (
    RowGuid text default '{' || upper(gen_random_uuid()::text) || '}' primary key,
    jwhID text default '',
    spid text default ''
);
comment on table jwh_vs_spid is 'Which goods lie on which shelf';
create index if not exists jwh_vs_spid_goods on jwh_vs_spid (spid, jwhID);

create table if not exists hwjwsp (
    hw text,
    jwh text,
    xlh integer,
    primary key (hw, jwh, xlh)
);
comment on table hwjwsp is 'The next free place on a shelf';

create table if not exists bmdoc (
    bmid text primary key,
    bmbh text default '',
    bm text default '',
    zjm text default '',
    beactive text default '是',
    zydengji text default ''
);
comment on table bmdoc is 'Departments';
update bmdoc set zydengji = '总部' where zydengji = '';

create table if not exists S_Info_ZhiYuan (
    ZhyID text primary key,
    ZhyCode text default '',
    ZhyName text default '',
    zjm text default '',
    LoginName text default '',  -- empty = may not log in
    pass text default '',  -- enciphered
    isno_czy text default '否',  -- 是 = may log in and sign
    beactive text default '是',
    InfoLevel text default '',  -- the data level that the person sees
    suoshubumen text default '',
    custom_bzname text default '',
    isno_shky text default '否',
    isno_xshy text default '否',
    PermissionType text default '',  -- 中药 = sells herbs, with a discount limit of its own
    SexID text default '',
    fdbs text default '',
    yishj text default '否',
    GuidLock text default '',
    FlfaID text default '',
    CreateDateTime timestamp(0) default localtimestamp,
    CreateUser text default '',
    LastModifyDateTime timestamp(0) default localtimestamp,
    LastModifyUser text default '',
    PhoneNumber text default '',
    isno_bgy text default '否',
    isno_fhy text default '否',
    isno_ywy text default '否',
    birthday text default '',
    idcard text default '',
    HomeAddress text default '',
    Education text default '',
    JobTitle text default '',
    Post text default '',
    HireDate text default '',
    LicenseNo text default '',
    LicenseValidDate text default '',
    Remark text default ''
);
comment on table S_Info_ZhiYuan is 'Staff, and who of them may log in';
create unique index if not exists S_Info_ZhiYuan_login on S_Info_ZhiYuan (lower(LoginName)) where LoginName <> '';

create table if not exists Info_banzu (
    bzid text primary key,
    bzcode text default '',
    bzname text default '',
    zjm text default '',
    beactive text default '是',
    yishj text default '否',
    fdbs text default '',
    GuidLock text default '',
    FlfaID text default '',
    CreateDateTime timestamp(0) default localtimestamp,
    CreateUser text default '',
    LastModifyDateTime timestamp(0) default localtimestamp,
    LastModifyUser text default ''
);
comment on table Info_banzu is 'Teams at the tills';

create table if not exists Base_Info_wjy (
    wjyID text default gen_random_uuid()::text primary key,
    wjyCode text default '',
    wjy text default '',
    zjm text default '',
    from_mll numeric default 0,  -- margin in percent, from here
    to_mll numeric default 0,  -- to below this
    beactive text default '是',
    yishj text default '否',
    fdbs text default '',
    GuidLock text default '',
    FlfaID text default '',
    CreateDateTime timestamp(0) default localtimestamp,
    CreateUser text default '',
    LastModifyDateTime timestamp(0) default localtimestamp,
    LastModifyUser text default ''
);
comment on table Base_Info_wjy is 'Price officers, each for a band of margins';

create table if not exists Chain_Info_FenDian (
    fdID text primary key,
    fdbs text default '' check (fdbs = upper(fdbs)),  -- its mark: 3 letters or digits, mostly WWW for the head office
    fdmch text default '',
    zjm text default '',
    beactive text default '是',
    IsNo_BenDian text default '否',  -- 是 on one row: the shop of this database
    IsNo_ZongDian text default '否',  -- 是 on one row: head office
    CompanyName text default '',
    CompanyAddress text default '',
    PhoneNumber text default '',
    ref_ent_id text default '',
    ent_id text default '',
    FlfaID text default '',
    GuidLock text default '',
    CreateDateTime timestamp(0) default localtimestamp,
    CreateUser text default '',
    LastModifyDateTime timestamp(0) default localtimestamp,
    LastModifyUser text default '',
    ent_name text default '',
    fdbh text default ''
);
comment on table Chain_Info_FenDian is 'The shops of the chain, head office among them';

-- In older databases marks were typed in any case, and the row of every own shop had the same key.
do $$
declare
    place record;
begin
    if exists (select from Chain_Info_FenDian where fdbs <> upper(fdbs)) then
        for place in
            select t.tablename as tab, c.column_name as col
            from pg_tables t join information_schema.columns c
                on (c.table_schema, c.table_name) = (t.schemaname, t.tablename)
            where t.schemaname = 'public' and c.column_name in ('fdbs', 'from_fdbs', 'to_fdbs')
        loop
            execute format('update %I set %2$I = upper(%2$I) where %2$I <> upper(%2$I)', place.tab, place.col);
        end loop;
    end if;
    update Chain_Info_FenDian set fdID = 'FDI' || fdbs || '00001000', GuidLock = 'FDI' || fdbs || '00001000'
    where fdID = 'FDIWWW00001000' and fdbs <> 'WWW';
end $$;

create table if not exists Chain_FenDianVSBanZu (
    RowGuid text default '{' || upper(gen_random_uuid()::text) || '}' primary key,
    fdbs text default '',
    bzid text default '',
    rwl unsigned default 0,
    LastModifyDateTime timestamp(0) default localtimestamp
);
comment on table Chain_FenDianVSBanZu is 'Sales targets of the teams, by shop';

create table if not exists Chain_FenDianVSZhiYuan (
    RowGuid text default '{' || upper(gen_random_uuid()::text) || '}' primary key,
    fdbs text default '',
    ZhyID text default ''
);
comment on table Chain_FenDianVSZhiYuan is 'Who works in which shop';

create table if not exists GSP_ZhiYuan_JianKang (
    RowID bigint generated by default as identity primary key,
    ZhyCode text default '',
    ZhyName text default '',
    SexID text default '',
    birthday text default '',
    suoshubumen text default '',
    CheckDate text default '',
    Hospital text default '',
    CheckItem text default '',
    CheckResult text default '',
    CuoShi text default '',
    NextCheckDate text default '',
    Remark text default '',
    beactive text default '是',
    zjm text default '',
    fdbs text default '',
    yishj text default '否',
    FlfaID text default '',
    RowGuid text default '',
    CreateDateTime timestamp(0) default localtimestamp,
    CreateUser text default '',
    LastModifyDateTime timestamp(0) default localtimestamp,
    LastModifyUser text default ''
);
comment on table GSP_ZhiYuan_JianKang is 'Health files of the staff';

create table if not exists GSP_ZhiYuan_PeiXun (
    RowID bigint generated by default as identity primary key,
    ZhyCode text default '',
    ZhyName text default '',
    suoshubumen text default '',
    PeiXunDate text default '',
    PeiXunContent text default '',
    Teacher text default '',
    Hours numeric default 0,
    ExamResult text default '',
    Remark text default '',
    beactive text default '是',
    zjm text default '',
    fdbs text default '',
    yishj text default '否',
    FlfaID text default '',
    RowGuid text default '',
    CreateDateTime timestamp(0) default localtimestamp,
    CreateUser text default '',
    LastModifyDateTime timestamp(0) default localtimestamp,
    LastModifyUser text default ''
);
comment on table GSP_ZhiYuan_PeiXun is 'Training files of the staff';

create table if not exists Base_Info_YiShi (
    YshID text primary key,
    YshCode text default '',
    YshName text default '',
    koul rate default 100,  -- percent, 100 = no discount
    beactive text default '是',
    zjm text default '',
    yishj text default '否',
    fdbs text default '',
    GuidLock text default '',
    FlfaID text default '',
    CreateDateTime timestamp(0) default localtimestamp,
    CreateUser text default '',
    LastModifyDateTime timestamp(0) default localtimestamp,
    LastModifyUser text default '',
    kebie text default '',
    yljgname text default '',
    PhoneNumber text default ''
);
comment on table Base_Info_YiShi is 'Doctors whose prescriptions come to the till';

create table if not exists binglimxls (
    djbh text,
    dj_sn integer,
    rq text default '',
    cardid text default '',
    doctor text default '',
    maixiang text default '',
    shexiang text default '',
    erxiang text default '',
    bianzheng text default '',
    lunzhi text default '',
    beizhu text default '',
    primary key (djbh, dj_sn)
);
comment on table binglimxls is 'Medical records of members';
create index if not exists binglimxls_card on binglimxls (cardid);

create table if not exists Info_Car (
    CarID text primary key,
    PlateNumber text default '',
    CarCode text default '',
    CarName text default '',
    beactive text default '是',
    zjm text default ''
);
comment on table Info_Car is 'Vehicles';

create table if not exists Info_SiJi (
    sjID text primary key,
    sjCode text default '',
    sjName text default '',
    PhoneNumber text default '',
    DrivingLicenseNo text default '',
    sexid text default '',
    QuasiDrivingType text default '',
    beactive text default '是',
    zjm text default ''
);
comment on table Info_SiJi is 'Drivers';

create table if not exists S_InfoFileLibrary (
    RowGuid text primary key,
    ObjectID text default '',  -- dwbh, spid, or spid&pihao
    ObjectName text default '',
    CertificateName text default '',
    InfoFileName text default '',
    LastModifyDateTime timestamp(0) default localtimestamp
);
comment on table S_InfoFileLibrary is 'Certificates and papers of partners, goods and batches';
create index if not exists S_InfoFileLibrary_object on S_InfoFileLibrary (ObjectID);

create table if not exists S_StoredFile (
    FileName text primary key,
    FileData bytea
);
comment on table S_StoredFile is 'Files of documents, partners and goods, where no shared folder keeps them';

-- The names without S_ are the same trees.
create or replace view Info_Flfahz as select * from S_Info_Flfahz;
create or replace view Info_Flfamx as select * from S_Info_Flfamx;
