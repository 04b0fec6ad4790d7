create table if not exists cwk (
    djbh text primary key,
    djbs text default '',
    rq text default '',
    dwbh text default '',
    zhy text default '',
    je numeric default 0,
    she numeric default 0,
    hsje numeric default 0,
    ml numeric default 0,
    bm text default '',
    ywy text default '',
    ywyid text default '',
    zydengji text default '',
    dj_chonghong text default '否',  -- 是 = nothing left to reverse
    is_chonghong text default '否',
    chbje numeric default 0,
    lshe numeric default 0,
    thfs text default '',
    username text default '',
    yifahuo text default '否',
    beizhu text default '',
    bezzs text default '',
    yikaifp text default '否',  -- invoices by quantity: begun, finished
    is_fpwc text default '否',
    xzflag integer default 0,
    IssueInvoiceAmount amount default 0,  -- invoices by amount
    IsNo_IssueInvoice text default '否',
    djlx text default '',  -- tells types with one prefix apart
    fdbs text default '',
    bhdjbh text default '',  -- requisition that it ships
    from_fdbs text default '',
    from_fdmch text default '',
    to_fdbs text default '',
    to_fdmch text default '',
    isjs text default '否',  -- 是 = paid at once, sjsz into the book jsfsid
    jsfsid text default '',
    sjsz numeric default 0,
    hw text default '',
    piaohao text default '',
    kaipiaodjbh text default '',
    WarehouseAddress text default '',
    cardcode text default '',
    cardid text default '',
    is_zx text default '否'  -- 是 = the other store has received it
);
comment on table cwk is 'Posted documents';
create index if not exists cwk_partner on cwk (dwbh, rq);
create index if not exists cwk_day on cwk (djbs, rq);

-- What lines keep on their way from the first document to the books: a column that stands here has its place in each of
-- their tables.
create table if not exists kept_line (
    pihao text default '',
    baozhiqi text default '',
    sxrq text default '',
    beizhu text default '',
    shlv numeric default 0,
    spbsm text default '',  -- UDI codes, joined by commas
    Scan_shl numeric default 0,  -- how many were scanned
    msfx_TraceCode text default '',  -- trace codes, joined by commas
    origin text default '',  -- what it has taken and isn't a document's: once, see origin_taken_by
    xgdjbh text default '',  -- where the line came from
    recnum integer default 0,  -- its dj_sn there, for people
    xgRowGuid text default ''  -- its RowGuid there
);
comment on table kept_line is 'Pattern of the lines of stored documents';

create table if not exists ywmxk (
    djbh text,
    dj_sn integer,
    dj_sort integer default 0,
    RowGuid text default '{' || upper(gen_random_uuid()::text) || '}',  -- the line's own, for good: numbers change
    chonghdjbh text default '',  -- number of the reversal
    chonghRowGuid text default '',  -- the line that it takes back
    is_chonghong text default '否',
    xzflag integer default 0,
    spid text default '',
    like kept_line including defaults,
    hw text default '',
    shl quantity default 0,
    dj numeric default 0,
    hshj numeric default 0,
    je numeric default 0,
    she numeric default 0,
    hsje numeric default 0,
    lshje numeric default 0,
    ml numeric default 0,
    koul numeric default 0,
    dw text default '',
    jlgg text default '',
    rq text default '',
    duifbsh text default '',
    yikfapsl quantity default 0,  -- quantity invoiced
    counted_at bigint default 0,  -- when somebody looked at the shelf, see look_serial
    IsNo_Upload text default '否',
    LastModifyDateTime timestamp(0) default localtimestamp,
    fdbs text default '',
    GuidPiCi text default '',
    chbdj numeric default 0,
    chbje numeric default 0,
    lshj numeric default 0,
    dbdj numeric default 0,
    dbje numeric default 0,
    diaorsl quantity default 0,
    diaordj numeric default 0,
    diaorje numeric default 0,
    diaocsl quantity default 0,
    diaocdj numeric default 0,
    diaocje numeric default 0,
    baosshl quantity default 0,
    baoyshl quantity default 0,
    syje numeric default 0,
    zhmshl quantity default 0,
    zhmje numeric default 0,
    shpshl counted default 0,
    shpje numeric default 0,
    psshl quantity default 0,
    psje numeric default 0,
    ydj numeric default 0,
    ndj numeric default 0,
    yhshj numeric default 0,
    nhshj numeric default 0,
    bukccb numeric default 0,  -- part of the correction that changed the stock value
    ychbdj numeric default 0,
    nchbdj numeric default 0,
    yhwje numeric default 0,
    hwje numeric default 0,
    jec numeric default 0,
    jifenzj quantity default 0,
    gsp_check text default '',
    yiwchsl quantity default 0,  -- quantity that later documents took
    is_zx text default '否',  -- 是 = all of it
    to_fdbs text default '',  -- the store that it goes to
    primary key (djbh, dj_sn)
);
comment on table ywmxk is 'Lines of the posted documents, signed: what goes back is negative';
create unique index if not exists ywmxk_guid on ywmxk (RowGuid);
create index if not exists ywmxk_goods on ywmxk (spid);
create index if not exists ywmxk_source on ywmxk (xgdjbh, xgRowGuid);
create index if not exists ywmxk_origin on ywmxk (origin) where origin <> '';
create index if not exists ywmxk_reversal on ywmxk (chonghdjbh) where chonghdjbh <> '';
create index if not exists ywmxk_traced on ywmxk (djbh) where IsNo_Upload = '否' and msfx_TraceCode <> '';

create table if not exists jxjhhz (
    djbh text primary key,
    djbs text default '',
    piaohao text default '',
    rq text default '',
    dwbh text default '',
    beizhu text default '',
    hsje numeric default 0,
    je numeric default 0,
    she numeric default 0,
    bm text default '',
    ywy text default '',
    ywyid text default '',
    is_zx text default '否',
    username text default '',
    zydengji text default '',
    shenhe text default '否'
);
comment on table jxjhhz is 'Purchase plans';
create index if not exists jxjhhz_open on jxjhhz (djbs, djbh) where is_zx = '否';

create table if not exists jxjhmx (
    djbh text,
    dj_sn integer,
    dj_sort integer default 0,
    RowGuid text default '{' || upper(gen_random_uuid()::text) || '}',
    spid text default '',
    like kept_line including defaults,
    is_zx text default '否',
    hw text default '',
    shl quantity default 0,
    dj price default 0,
    hshj price default 0,
    je numeric default 0,
    she numeric default 0,
    hsje numeric default 0,
    yiwchsl quantity default 0,  -- quantity that later documents took
    zuofshl quantity default 0,  -- quantity that none will take any more
    primary key (djbh, dj_sn)
);
comment on table jxjhmx is 'Lines of the purchase plans';
create unique index if not exists jxjhmx_guid on jxjhmx (RowGuid);
create index if not exists jxjhmx_source on jxjhmx (xgdjbh, xgRowGuid);

create table if not exists jxddhz (
    djbh text primary key,
    djbs text default '',
    piaohao text default '',
    rq text default '',
    dwbh text default '',
    hsje numeric default 0,
    je numeric default 0,
    she numeric default 0,
    bm text default '',
    ywy text default '',
    ywyid text default '',
    username text default '',
    beizhu text default '',
    zydengji text default '',
    is_zx text default '否',
    dhrq text default '',
    thfs text default '',
    WarehouseAddress text default '',
    shenhe text default '否',
    shenhr text default '',
    shenhrq text default '',
    shenhyj text default '',
    LastModifyDateTime timestamp(0) default localtimestamp
);
comment on table jxddhz is 'Orders, from suppliers and of customers';
create index if not exists jxddhz_open on jxddhz (djbs, djbh) where is_zx = '否';

create table if not exists jxddmx (
    djbh text,
    dj_sn integer,
    dj_sort integer default 0,
    RowGuid text default '{' || upper(gen_random_uuid()::text) || '}',
    spid text default '',
    like kept_line including defaults,
    is_zx text default '否',
    hw text default '',
    shl quantity default 0,
    dj price default 0,
    hshj price default 0,
    je numeric default 0,
    she numeric default 0,
    hsje numeric default 0,
    yiwchsl quantity default 0,  -- quantity that later documents took
    zuofshl quantity default 0,  -- quantity that none will take any more
    chbdj numeric default 0,
    primary key (djbh, dj_sn)
);
comment on table jxddmx is 'Lines of the orders';
create unique index if not exists jxddmx_guid on jxddmx (RowGuid);
create index if not exists jxddmx_goods on jxddmx (spid);
create index if not exists jxddmx_source on jxddmx (xgdjbh, xgRowGuid);

create table if not exists gsp_jxdjhz (
    djbh text primary key,
    djbs text default '',
    piaohao text default '',
    rq text default '',
    dwbh text default '',
    beizhu text default '',
    hsje numeric default 0,
    je numeric default 0,
    she numeric default 0,
    bm text default '',
    ywy text default '',
    ywyid text default '',
    is_zx text default '否',
    username text default '',
    ysfs text default '',
    dhwd text default '',
    zydengji text default '',
    shenhe text default '否'
);
comment on table gsp_jxdjhz is 'Goods received, not yet checked';
create index if not exists gsp_jxdjhz_open on gsp_jxdjhz (djbs, djbh) where is_zx = '否';

create table if not exists gsp_jxdjmx (
    djbh text,
    dj_sn integer,
    dj_sort integer default 0,
    RowGuid text default '{' || upper(gen_random_uuid()::text) || '}',
    spid text default '',
    like kept_line including defaults,
    hw text default '',
    is_zx text default '否',
    shl quantity default 0,
    dj price default 0,
    hshj price default 0,
    je numeric default 0,
    she numeric default 0,
    hsje numeric default 0,
    yiwchsl quantity default 0,  -- quantity that later documents took
    zuofshl quantity default 0,  -- quantity that none will take any more
    GuidPiCi text default '',
    dhshl quantity default 0,  -- arrived
    jshshl quantity default 0,  -- rejected
    ddshl quantity default 0,
    jshyy text default '',
    primary key (djbh, dj_sn)
);
comment on table gsp_jxdjmx is 'Lines of the goods received';
create unique index if not exists gsp_jxdjmx_guid on gsp_jxdjmx (RowGuid);
create index if not exists gsp_jxdjmx_goods on gsp_jxdjmx (spid);
create index if not exists gsp_jxdjmx_source on gsp_jxdjmx (xgdjbh, xgRowGuid);
create index if not exists gsp_jxdjmx_origin on gsp_jxdjmx (origin) where origin <> '';

create table if not exists jxdjhz (
    djbh text primary key,
    djbs text default '',
    rq text default '',
    dwbh text default '',
    hsje numeric default 0,
    bm text default '',
    ywy text default '',
    ywyid text default '',
    username text default '',
    beizhu text default '',
    zydengji text default '',
    is_zx text default '否',
    shenhe text default '否',
    huowname text default '',
    piaohao text default '',
    ysfs text default '',
    dhwd text default '',
    she numeric default 0,
    je numeric default 0,
    hw text default '',
    kaipiaodjbh text default '',
    thfs text default '',
    WarehouseAddress text default '',
    from_fdbs text default '',
    from_fdmch text default '',
    to_fdbs text default '',
    to_fdmch text default ''
);
comment on table jxdjhz is 'Documents before stock moves: acceptance, returns, sales orders being picked';
create index if not exists jxdjhz_open on jxdjhz (djbs, djbh) where is_zx = '否';

create table if not exists jxdjmx (
    djbh text,
    dj_sn integer,
    dj_sort integer default 0,
    RowGuid text default '{' || upper(gen_random_uuid()::text) || '}',
    spid text default '',
    like kept_line including defaults,
    hw text default '',
    shl quantity default 0,
    yiwchsl quantity default 0,  -- quantity that later documents took
    zuofshl quantity default 0,  -- quantity that none will take any more
    is_zx text default '否',
    dj price default 0,
    hshj price default 0,
    je numeric default 0,
    she numeric default 0,
    hsje numeric default 0,
    GuidPiCi text default '',
    dhshl quantity default 0,
    jshshl quantity default 0,
    gsp_check text default '',
    jshyy text default '',
    chbdj numeric default 0,
    primary key (djbh, dj_sn)
);
comment on table jxdjmx is 'Their lines';
create unique index if not exists jxdjmx_guid on jxdjmx (RowGuid);
create index if not exists jxdjmx_goods on jxdjmx (spid);
create index if not exists jxdjmx_source on jxdjmx (xgdjbh, xgRowGuid);
create index if not exists jxdjmx_origin on jxdjmx (origin) where origin <> '';

create table if not exists dbkpcrkhz (
    djbh text primary key,
    djbs text default '',
    rq text default '',
    duifbsh text default '',
    bm text default '',
    ywy text default '',
    username text default '',
    zydengji text default '',
    shenhe text default '否',
    is_zx text default '否',
    huowname text default '',
    beizhu text default '',
    je numeric default 0,
    hw text default ''
);
comment on table dbkpcrkhz is 'Transfers in and out, before stock moves';

create table if not exists dbkpcrkmx (
    djbh text,
    dj_sn integer,
    dj_sort integer default 0,
    RowGuid text default '{' || upper(gen_random_uuid()::text) || '}',
    spid text default '',
    like kept_line including defaults,
    hw text default '',
    is_zx text default '否',
    GuidPiCi text default '',
    diaorsl quantity default 0,
    diaordj numeric default 0,
    diaorje numeric default 0,
    diaocsl quantity default 0,
    diaocdj numeric default 0,
    diaocje numeric default 0,
    yiwchsl quantity default 0,  -- quantity that later documents took
    zuofshl quantity default 0,  -- quantity that none will take any more
    chbdj numeric default 0,
    primary key (djbh, dj_sn)
);
comment on table dbkpcrkmx is 'Their lines';
create unique index if not exists dbkpcrkmx_guid on dbkpcrkmx (RowGuid);

create table if not exists dbhz (
    djbh text primary key,
    rq text default '',
    dchw text default '',
    drhw text default '',
    dbje numeric default 0,
    ml numeric default 0,
    username text default '',
    bm text default '',
    ywy text default '',
    ontime text default '',
    djlx text default '',
    djbs text default '',
    fdbs text default '',
    zydengji text default '',
    beizhu text default ''
);
comment on table dbhz is 'Moves between locations';

create table if not exists dbmx (
    djbh text,
    dj_sn integer,
    spid text default '',
    dw text default '',
    shl quantity default 0,
    chbdj numeric default 0,
    dbdj numeric default 0,
    dbje numeric default 0,
    ml numeric default 0,
    dj_sort integer default 0,
    hw text default '',
    pihao text default '',
    sxrq text default '',
    GuidPiCi text default '',
    fdbs text default '',
    primary key (djbh, dj_sn)
);
comment on table dbmx is 'Their lines';
update dbhz h set dbje = m.dbje        -- which was once left out
from (select djbh, round(sum(dbje), 2) as dbje from dbmx group by djbh) m
where m.djbh = h.djbh and h.dbje = 0 and m.dbje <> 0;

create table if not exists shpbskpm (
    djbh text primary key,
    djbs text default '',
    rq text default '',
    hw text default '',
    bm text default '',
    ywy text default '',
    username text default '',
    zydengji text default '',
    shenhe text default '否',
    is_zx text default '否',
    beizhu text default ''
);
comment on table shpbskpm is 'Requests to write off losses or book surpluses';

create table if not exists shpbskpd (
    djbh text,
    dj_sn integer,
    dj_sort integer default 0,
    RowGuid text default '{' || upper(gen_random_uuid()::text) || '}',
    spid text default '',
    like kept_line including defaults,
    is_zx text default '否',
    GuidPiCi text default '',
    baosshl quantity default 0,
    baoyshl quantity default 0,
    syje numeric default 0,
    yiwchsl quantity default 0,  -- quantity that later documents took
    zuofshl quantity default 0,  -- quantity that none will take any more
    chbdj numeric default 0,
    hw text default '',
    primary key (djbh, dj_sn)
);
comment on table shpbskpd is 'Their lines';
create unique index if not exists shpbskpd_guid on shpbskpd (RowGuid);

create table if not exists rec_ftphhz (
    djbh text primary key,
    rq text default '',
    ontime text default '',
    khbhdj text default '',  -- data level of the store that ships
    dwbh text default '',
    yitiqu text default '否',  -- 是 = taken into a delivery
    is_zx text default '否',
    djbs text default '',
    fdbs text default '',
    to_fdbs text default '',
    to_fdmch text default '',
    bm text default '',
    ywy text default '',
    username text default '',
    Remark text default '',
    zydengji text default ''
);
comment on table rec_ftphhz is 'Requisitions as the store that ships sees them';

create table if not exists rec_ftphmx (
    djbh text,
    dj_sn integer,
    spid text default '',
    hw text default '',
    shl quantity default 0,
    dj_sort integer default 0,
    spbh text default '',
    spmch text default '',
    shpgg text default '',
    dw text default '',
    beizhu text default '',
    RowGuid text default '',  -- of the line in SmartPleaseGoodsDetail
    primary key (djbh, dj_sn)
);
comment on table rec_ftphmx is 'Their lines';

create table if not exists GSP_ShouYingQiYe_DengJi (
    djbh text primary key,
    djbs text default '',
    djbh_tiqu text default '',         -- the stage before
    rq text default '',
    dwmch text default '',
    bm text default '',
    username text default '',
    ywy text default '',
    is_zx text default '否',
    EnterpriseType text default '',
    jingyinqy text default '',
    shh text default '',
    yyzzyxq text default '',
    xkzh text default '',
    xkzyxq text default '',
    qxxkzh text default '',
    qxxkzyxq text default '',
    frdb text default '',
    zlfzr text default '',
    dzhdh text default '',
    yhzhh text default '',
    WarehouseAddress text default '',
    lxr text default '',
    lxrdh text default '',
    lxrsfzh text default '',
    wtsyxq text default '',
    zbxyyxq text default '',
    businessscope text default '',
    sqyy text default '',
    CG_Signature text default '',
    CG_SignatureDate text default '',
    zydengji text default ''
);
comment on table GSP_ShouYingQiYe_DengJi is 'First supplier, step 1: application';

create table if not exists GSP_ShouYingQiYe_YeWuShenHe (
    like GSP_ShouYingQiYe_DengJi including defaults,
    YW_Opinion text default '',
    YW_Signature text default '',
    YW_SignatureDate text default '',
    primary key (djbh)
);
comment on table GSP_ShouYingQiYe_YeWuShenHe is 'First supplier, step 2: opinion of the buyers';

create table if not exists GSP_ShouYingQiYe_ZhiGuanShenHe (
    like GSP_ShouYingQiYe_YeWuShenHe including defaults,
    QC_Opinion text default '',
    QC_Signature text default '',
    QC_SignatureDate text default '',
    primary key (djbh)
);
comment on table GSP_ShouYingQiYe_ZhiGuanShenHe is 'First supplier, step 3: opinion of quality control';

create table if not exists GSP_ShouYingQiYe_Info (
    like GSP_ShouYingQiYe_ZhiGuanShenHe including defaults,
    is_gsp text default '否',
    GSP_Agree_QS text default '',
    GSP_Disagree_QS text default '',
    QS_Opinion text default '',
    QS_Signature text default '',
    QS_SignatureDate text default '',
    primary key (djbh)
);
comment on table GSP_ShouYingQiYe_Info is 'First supplier, step 4: approval';

create table if not exists GSP_ShouYingYaoPin_DengJi (
    djbh text primary key,
    djbs text default '',
    djbh_tiqu text default '',         -- the stage before
    rq text default '',
    spmch text default '',
    bm text default '',
    username text default '',
    ywy text default '',
    is_zx text default '否',
    suming text default '',
    shpgg text default '',
    dw text default '',
    jixing text default '',
    sptm text default '',
    shengccj text default '',
    zhucr text default '',
    pizhwh text default '',
    pizhwhyxq text default '',
    shpchd text default '',
    youxq text default '',
    zhlbz text default '',
    chflx text default '',
    gsp_yshshx text default '',
    yp_zhucang text default '',
    shlv numeric,
    businessscope text default '',
    dwmch text default '',
    hshjj price,
    lshj price,
    sqyy text default '',
    CG_Signature text default '',
    CG_SignatureDate text default '',
    zydengji text default ''
);
comment on table GSP_ShouYingYaoPin_DengJi is 'First drug, step 1: application';

create table if not exists GSP_ShouYingYaoPin_YeWuShenHe (
    like GSP_ShouYingYaoPin_DengJi including defaults,
    YW_Opinion text default '',
    YW_Signature text default '',
    YW_SignatureDate text default '',
    primary key (djbh)
);
comment on table GSP_ShouYingYaoPin_YeWuShenHe is 'First drug, step 2: opinion of the buyers';

create table if not exists GSP_ShouYingYaoPin_ZhiGuanShenHe (
    like GSP_ShouYingYaoPin_YeWuShenHe including defaults,
    QC_Opinion text default '',
    QC_Signature text default '',
    QC_SignatureDate text default '',
    primary key (djbh)
);
comment on table GSP_ShouYingYaoPin_ZhiGuanShenHe is 'First drug, step 3: opinion of quality control';

create table if not exists GSP_ShouYingYaoPin_Info (
    like GSP_ShouYingYaoPin_ZhiGuanShenHe including defaults,
    is_gsp text default '否',
    GSP_Agree_QS text default '',
    GSP_Disagree_QS text default '',
    QS_Opinion text default '',
    QS_Signature text default '',
    QS_SignatureDate text default '',
    primary key (djbh)
);
comment on table GSP_ShouYingYaoPin_Info is 'First drug, step 4: approval';

create table if not exists GSP_bhgyp_shenpi (
    djbh text primary key,
    djbs text default '',
    djbh_tiqu text default '',         -- the stage before
    djlx text default '',
    rq text default '',
    spid text default '',
    spbh text default '',
    spmch text default '',
    shpgg text default '',
    shengccj text default '',
    dwmch text default '',
    pihao text default '',
    sxrq text default '',
    shl quantity default 0,
    YuanYin text default '',
    ChuLiYiJian text default '',
    bm text default '',
    ywy text default '',
    username text default '',
    is_zx text default '否',
    dw text default '',
    huowname text default '',
    QC_Opinion text default '',
    QC_Signature text default '',
    QC_SignatureDate text default '',
    GuidPiCi text default '',
    hw text default '',
    zydengji text default '',
    GSP_Agree_QS text default '',
    GSP_Disagree_QS text default '',
    QS_Opinion text default '',
    QS_Signature text default '',
    QS_SignatureDate text default '',
    xhfs text default '',
    xhdd text default '',
    jxr text default ''
);
comment on table GSP_bhgyp_shenpi is 'Rejected drugs: confirmation, write-off, destruction';

create table if not exists tejia (
    dwbh text,
    spid text,
    lasthshsj price default 0,
    lastshj price default 0,
    primary key (dwbh, spid)
);
comment on table tejia is 'Last price of a goods to a customer';

create table if not exists tejia_cx (
    dwbh text,
    spid text,
    zydengji text,
    lasthshsj price default 0,
    lastshj price default 0,
    primary key (dwbh, spid, zydengji)
);
comment on table tejia_cx is 'Last promotion price of a goods to a customer';

create table if not exists S_PictureLibrary_File (
    RowID bigint generated by default as identity primary key,
    ObjectID text default '',
    ObjectName text default '',
    CertificateName text default '',
    PictureName text default '',
    PicturePath text default ''
);
comment on table S_PictureLibrary_File is 'Pictures kept with a document';
create index if not exists S_PictureLibrary_File_object on S_PictureLibrary_File (ObjectID);

create table if not exists caogaohz (
    plh text primary key,
    caogsm text default '',
    zhy text default '',
    username text default '',
    zydengji text default '',
    djbh text default '',
    rq text default '',
    danwbh text default '',
    dwmch text default '',
    bm text default '',
    ywy text default '',
    beizhu text default '',
    savedas text default ''  -- the last document that came of it
);
comment on table caogaohz is 'Drafts of documents. The installation adds a column for every head box';

create table if not exists caogaohz_djgsp (
    plh text primary key,
    caogsm text default '',
    zhy text default '',
    username text default '',
    zydengji text default '',
    djbh text default '',
    djbh_tiqu text default '',         -- the stage before
    rq text default '',
    spmch text default '',
    dwmch text default '',
    bm text default '',
    ywy text default '',
    savedas text default ''
);
comment on table caogaohz_djgsp is 'Drafts of approvals. The installation adds a column for every head box';

create table if not exists dj_gzrec (
    gzid text primary key,
    clientid text default '',
    gzdesc text default '',
    djbhbs text default '',  -- prefix and type
    djbh text default '',  -- number under which it was stored
    draft text default ''  -- that it was taken up from, or put aside as
);
comment on table dj_gzrec is 'Open documents, by workstation';
create index if not exists dj_gzrec_workstation on dj_gzrec (clientid);

create table if not exists tmp_dj_mast (
    gzid text,
    fieldname text,
    fieldvalue text default '',
    readflag text default '',  -- N = can't be changed
    fieldtype text default '',
    chnname text default '',
    clientid text default '',
    djbhbs text default '',  -- prefix and type
    indjfa text default '',
    fieldlength integer default 0,
    fielddot integer default 0,
    primary key (gzid, fieldname)
);
comment on table tmp_dj_mast is 'Head of an open document, one row a value';

create table if not exists tmp_dj_baohu (
    xgdjbh text primary key,
    dj_sn integer default 0,
    gzid text default '',
    clientid text default ''
);
comment on table tmp_dj_baohu is 'Saved documents that somebody is changing';

create table if not exists msfx_temp_lsyd_listupout_detail (
    RowGuid text primary key,
    clientid text default '',
    bill_code text default '',
    bill_type text default '',
    bill_type_name text default '',
    ent_recv_id text default '',
    ent_recv_name text default '',
    ent_send_id text default '',
    ent_send_name text default '',
    store_out_date text default '',
    drug_ent_base_info_id text default '',
    least_pkg_amount text default '',
    least_prepn_amount text default '',
    package_spec text default '',
    prepn_spec text default '',
    prepn_unit text default '',
    prod_name text default '',
    prod_seq_no text default '',
    produce_batch_no text default '',
    produce_date text default '',
    product_ent_name text default '',
    valid_end_date text default '',
    code text default ''
);
comment on table msfx_temp_lsyd_listupout_detail is
    'Lines of a supplier''s delivery, fetched from the drug-trace platform';
create index if not exists msfx_temp_lsyd_listupout_detail_workstation on msfx_temp_lsyd_listupout_detail (clientid);

-- Every column that the line of an open document can have. The work tables tmp_dj_<prefix><type>, one for each
-- document type, are made from its definition and take the column types from here.
create table if not exists tmp_dj_line (
    dj_sn integer,
    dj_sort integer,
    clientid text default '',
    RowGuid text default '{' || upper(gen_random_uuid()::text) || '}',
    spid text default '',
    like kept_line including defaults,
    spbh text default '',
    spmch text default '',
    shpgg text default '',
    shpchd text default '',
    shl quantity default 0,
    dj numeric default 0,
    hshj numeric default 0,
    je numeric default 0,
    hsje amount default 0,
    she numeric default 0,
    koul numeric default 0,
    chbdj numeric default 0,
    chbje numeric default 0,
    ml numeric default 0,
    lshj numeric default 0,
    lshje numeric default 0,
    pcxlh text default '',
    yp_zhucang text default '',
    hw text default '',
    hwbh text default '',
    huowname text default '',
    dchw text default '',
    drhw text default '',
    jwh text default '',
    xlh integer default 0,
    gsp_check text default '',
    chonghRowGuid text default '',
    xuanze integer default 0,
    canssl numeric default 0,
    quxsl numeric default 0,
    dhshl quantity default 0,
    ddshl quantity default 0,
    jshshl quantity default 0,
    jshyy text default '',
    yshbhgshl quantity default 0,
    GUIDPici text default '',
    ydj numeric default 0,
    ndj numeric default 0,
    yhshj numeric default 0,
    nhshj numeric default 0,
    bukccb numeric default 0,
    ychbdj numeric default 0,
    nchbdj numeric default 0,
    xpcje numeric default 0,
    yhwje numeric default 0,
    hwje numeric default 0,
    hwshl numeric default 0,
    jec numeric default 0,
    baosshl quantity default 0,
    baoyshl quantity default 0,
    syje numeric default 0,
    jifenzj quantity default 0,
    dbdj numeric default 0,
    dbje numeric default 0,
    diaorsl quantity default 0,
    diaordj numeric default 0,
    diaorje numeric default 0,
    diaocsl quantity default 0,
    diaocdj numeric default 0,
    diaocje numeric default 0,
    shpshl counted default 0,
    shpje numeric default 0,
    zhmshl quantity default 0,
    zhmje numeric default 0,
    psshl quantity default 0,
    psje numeric default 0,
    shplsje numeric default 0,
    pdbz text default '否',
    after_plh text default '',
    counted_at bigint default 0,
    chbjs text default '',
    dw text default '',
    shengccj text default '',
    kcshl numeric default 0,
    jixing text default '',
    pizhwh text default '',
    bhshl quantity default 0,
    ywyfyl text default '',
    drug_ent_base_info_id text default '',
    sshje numeric default 0
);
comment on table tmp_dj_line is 'Pattern of the work tables of the document types';

create table if not exists caogaomx (
    plh text,
    like tmp_dj_line including defaults,
    primary key (plh, dj_sn)
);
comment on table caogaomx is 'Lines of the drafts';
