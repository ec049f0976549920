-- Null until WordPress has answered about the account: a site that can't be reached neither accepts nor refuses it.
alter table seo_sites alter column wp_refused drop not null;
