-- Open lists follow what colleagues change. Each part of a firm's data (`domaine`) has a revision: the time of its latest
-- change in microseconds, which never comes back, not even after a copy was restored. `page` is the window that made
-- this change, and `avant` the latest revision that another one had made.
alter table revisions_du_fonds rename to revisions;
alter table revisions
  drop constraint revisions_du_fonds_pkey,
  drop column revision,
  add column domaine text not null default 'fonds',
  add column revision bigint not null default extract(epoch from clock_timestamp()) * 1000000,
  add column page text,
  add column avant bigint,
  -- The changes of single documents are known from this revision on.
  add column depuis bigint,
  add primary key (company_id, domaine);
alter table revisions alter column domaine drop default;

-- The revision in which a document, or what lists show of it, changed last. A purged document keeps its row.
create table documents_modifies (
  document_id uuid primary key,
  company_id uuid not null references companies on delete cascade,
  revision bigint not null
);
create index on documents_modifies (company_id, revision);
