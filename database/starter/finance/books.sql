-- Account books, which are also the ways to pay. Postings know them by their kind.
\copy zhbuzl (jsfsid, jsfsbh, kind, jsfsmch, zjm, iskzf, isno_yfk, IsNo_MobilePay, PrintCopies, RowID, isnode) from 'books.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
