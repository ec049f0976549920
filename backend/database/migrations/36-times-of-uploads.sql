-- When an announced file was last changed, in milliseconds: tells it from others of the same name and length.
alter table envois_reserves add column modifie_le bigint;
