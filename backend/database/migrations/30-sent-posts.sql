-- The marks of the texts that zelu itself may have left in an article's WordPress post. Any other text is somebody's work.
-- Posts that were sent before have none: their text counts as such, too.
alter table seo_sendings add column sent_texts text[] not null default '{}';
