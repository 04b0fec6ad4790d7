-- Account books that postings know by their kind; some are also ways to pay. Older shops get those that are new.
-- iskzf: tills offer it. isno_yfk: partners pay in advance with it, so it must hold money.
\copy zhbuzl (jsfsid, jsfsbh, kind, jsfsmch, zjm, iskzf, isno_yfk, IsNo_MobilePay, PrintCopies, RowID, isnode) from 'books.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
