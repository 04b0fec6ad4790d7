create table if not exists tmp_dj_line (
    gzid text,
    dj_sn integer,
    dj_sort integer default 0,
    clientid text default '',
    RowGuid text default '',
    spid text default '',
    spbh text default '',
    spmch text default '',
    shpgg text default '',
    shpchd text default '',
    shl numeric default 0,
    dj numeric default 0,
    hshj numeric default 0,
    je numeric default 0,
    hsje numeric default 0,
    she numeric default 0,
    shlv numeric default 0,
    koul numeric default 0,
    chbdj numeric default 0,
    chbje numeric default 0,
    ml numeric default 0,
    lshj numeric default 0,
    lshje numeric default 0,
    pihao text default '',
    pcxlh text default '',
    baozhiqi text default '',
    sxrq text default '',
    yp_zhucang text default '',
    hw text default '',
    hwbh text default '',
    huowname text default '',
    dchw text default '',
    drhw text default '',
    jwh text default '',
    xlh integer default 0,
    gsp_check text default '',
    xgdjbh text default '',
    recnum integer default 0,
    xuanze integer default 0,
    canssl numeric default 0,
    quxsl numeric default 0,
    dhshl numeric default 0,
    ddshl numeric default 0,
    jshshl numeric default 0,
    jshyy text default '',
    yshbhgshl numeric default 0,
    Scan_shl numeric default 0,
    spbsm text default '',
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
    baosshl numeric default 0,
    baoyshl numeric default 0,
    syje numeric default 0,
    jifenzj numeric default 0,
    dbdj numeric default 0,
    dbje numeric default 0,
    diaorsl numeric default 0,
    diaordj numeric default 0,
    diaorje numeric default 0,
    diaocsl numeric default 0,
    diaocdj numeric default 0,
    diaocje numeric default 0,
    shpshl numeric default 0,
    shpje numeric default 0,
    zhmshl numeric default 0,
    zhmje numeric default 0,
    psshl numeric default 0,
    psje numeric default 0,
    shplsje numeric default 0,
    pdbz text default '',
    chbjs text default '',
    dw text default '',
    shengccj text default '',
    kcshl numeric default 0,
    beizhu text default '',
    pizhwh text default '',
    bhshl numeric default 0,
    ywyfyl text default '',
    drug_ent_base_info_id text default '',
    primary key (gzid, dj_sn)
);

create table if not exists tmp_dj_JHE100 (like tmp_dj_line including all);

create table if not exists tmp_dj_JHF110 (like tmp_dj_line including all);

create table if not exists tmp_dj_JHH111 (like tmp_dj_line including all);

create table if not exists tmp_dj_JHG112 (like tmp_dj_line including all);

create table if not exists tmp_dj_JHA120 (like tmp_dj_line including all);

create table if not exists tmp_dj_JHB113 (like tmp_dj_line including all);

create table if not exists tmp_dj_JHB117 (like tmp_dj_line including all);

create table if not exists tmp_dj_JHK121 (like tmp_dj_line including all);

create table if not exists tmp_dj_JHT122 (like tmp_dj_line including all);

create table if not exists tmp_dj_JHC123 (like tmp_dj_line including all);

create table if not exists tmp_dj_JCL130 (like tmp_dj_line including all);

create table if not exists tmp_dj_JHJ140 (like tmp_dj_line including all);

create table if not exists tmp_dj_JHJ141 (like tmp_dj_line including all);

create table if not exists tmp_dj_XSF210 (like tmp_dj_line including all);

create table if not exists tmp_dj_XSG212 (like tmp_dj_line including all);

create table if not exists tmp_dj_XSA220 (like tmp_dj_line including all);

create table if not exists tmp_dj_XSA228 (like tmp_dj_line including all);

create table if not exists tmp_dj_XSB213 (like tmp_dj_line including all);

create table if not exists tmp_dj_XSB217 (like tmp_dj_line including all);

create table if not exists tmp_dj_XSK221 (like tmp_dj_line including all);

create table if not exists tmp_dj_XST222 (like tmp_dj_line including all);

create table if not exists tmp_dj_XSC223 (like tmp_dj_line including all);

create table if not exists tmp_dj_XSJ240 (like tmp_dj_line including all);

create table if not exists tmp_dj_XSJ241 (like tmp_dj_line including all);

create table if not exists tmp_dj_CDB314 (like tmp_dj_line including all);

create table if not exists tmp_dj_RKD351 (like tmp_dj_line including all);

create table if not exists tmp_dj_CRK352 (like tmp_dj_line including all);

create table if not exists tmp_dj_CKD353 (like tmp_dj_line including all);

create table if not exists tmp_dj_CCK354 (like tmp_dj_line including all);

create table if not exists tmp_dj_BSD315 (like tmp_dj_line including all);

create table if not exists tmp_dj_CBS316 (like tmp_dj_line including all);

create table if not exists tmp_dj_CBS317 (like tmp_dj_line including all);

create table if not exists tmp_dj_CPD323 (like tmp_dj_line including all);

create table if not exists tmp_dj_CPD324 (like tmp_dj_line including all);

create table if not exists tmp_dj_CBD330 (like tmp_dj_line including all);

create table if not exists tmp_dj_MQH410 (like tmp_dj_line including all);

create table if not exists tmp_dj_MCB420 (like tmp_dj_line including all);

create table if not exists tmp_dj_MRB421 (like tmp_dj_line including all);

create table if not exists tmp_dj_MRC422 (like tmp_dj_line including all);

create table if not exists tmp_dj_MTA430 (like tmp_dj_line including all);

create table if not exists tmp_dj_MTB431 (like tmp_dj_line including all);

create table if not exists tmp_dj_MTE432 (like tmp_dj_line including all);

create table if not exists tmp_dj_MTF433 (like tmp_dj_line including all);

create table if not exists tmp_dj_XSL810 (like tmp_dj_line including all);

create table if not exists tmp_dj_LHJ813 (like tmp_dj_line including all);

create table if not exists tmp_dj_XSQ814 (like tmp_dj_line including all);

create table if not exists tmp_dj_CFD812 (like tmp_dj_line including all);

create table if not exists tmp_dj_LJF888 (like tmp_dj_line including all);

create table if not exists tmp_dj_LJF889 (like tmp_dj_line including all);
