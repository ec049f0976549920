-- Tells an announced file from others of the same name and length. Archives give all their files the same time.
alter table envois_reserves add column empreinte text;
