-- The series of numbers that postings draw from. Made beforehand: who makes one holds it until the end of his
-- transaction.
do $$
begin
    perform number_series(s.name)
    from (select djbs as name from S_BillPosting
          union select unnest(array['CXS', 'CXL', 'CMZ', 'CKB', 'CJL', 'CLJ', 'CBJ', 'CZK', 'LGZ', 'YFK', 'NEC', 'LCZ',
                                    'JFD', 'JZH', 'FPH', 'MDJ', 'KYJ', 'HJD', 'GZH', 'CAO', 'DEL', 'CID', 'POS'])) s
    order by 1;
end $$;
