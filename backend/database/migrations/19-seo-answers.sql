-- What WordPress last said of a site's account.
alter table seo_sites add column wp_refused boolean not null default false;

-- How many themes an analysis was asked for, and of which text. Unknown for earlier ones: they are made again.
alter table seo_coverage_runs add column themes_max integer, add column text_hash text;
