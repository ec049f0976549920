-- The pages of a PDF whose text is recognised from their picture, until the document has its text. `lecture` is null
-- for a page that waits; afterwards it holds what was recognised, or why nothing could be.
create table pages_scannees (
  company_id uuid not null references companies on delete cascade,
  document_id uuid not null,
  page integer not null,
  lecture jsonb,
  primary key (company_id, document_id, page),
  foreign key (company_id, document_id) references documents (company_id, id) on delete cascade
);
