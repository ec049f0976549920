-- A short text too has a fingerprint, by which the same text in another layout is found: its letters, and the beginning
-- of their hash. Those of scans have none: many begin with the same cover sheet.
insert into documents_empreintes (company_id, document_id, prefixe, bandes)
select company_id, id, lettres, array[('x' || left(md5(lettres), 8))::bit(32)::integer]
from documents, lateral (
  select lower(regexp_replace(normalize(content_markdown, nfkd), '[\s\\\u0300-\u036f\ufeff]+', '', 'g')) as lettres
) as texte
where characters < 2000 and length(lettres) between 1 and 499 and unread_pages = '{}' and metadata -> 'scan' is null
on conflict do nothing;
