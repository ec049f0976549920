-- The cosine of two vectors of length 1 with the same number of dimensions. pgvector computes it about eight times
-- faster than plain SQL, so it is used where the database has it.
drop function if exists proximite;
do $$
declare
  extension_schema constant regnamespace := (select extnamespace from pg_extension where extname = 'vector');
  body constant text := case
    when extension_schema is null then 'select sum(x::float8 * y) from unnest(a, b) as pair (x, y)'
    else format('select %1$s.inner_product(a::%1$s.vector, b::%1$s.vector)', extension_schema)
  end;
begin
  execute format(
    'create function proximite(a real[], b real[]) returns float8 language sql immutable parallel safe as %L', body
  );
end $$;
