-- A firm's library gets another revision with each transaction that changes it, so that a list that was read before
-- need not be read again. Written by triggers only (`library-revisions.sql`). Random, because a number would come back
-- after a copy was restored.
create table revisions_du_fonds (
  company_id uuid primary key references companies on delete cascade,
  revision uuid not null default gen_random_uuid()
) with (fillfactor = 50);

insert into revisions_du_fonds (company_id) select id from companies;
