-- What a branch sends to its head office: its requests, what it has received, and what it sends back; and what it gets.
\set ON_ERROR_STOP on
create publication requests for table SmartPleaseGoodsMaster, SmartPleaseGoodsDetail, rec_ftphhz, rec_ftphmx,
    jxdjmx where (djbh like 'MRB%'), cwk where (djbh like 'MTB%'), ywmxk where (djbh like 'MTB%')
    with (publish = 'insert, delete');

select lower(own_branch()) as mark \gset
select format('create subscription %I connection %L publication chain', :'mark' || '_goods', :'head') \gexec
select format('create subscription %I connection %L publication %I with (copy_data = false)', :'mark' || '_deliveries', :'head', 'to_' || :'mark') \gexec
