-- The values of an own table's row, with each hour as the firm's clock shows it: "2026-07-06T09:00+02:00". The page used to
-- store the hours that people entered in UTC, as "2026-07-06T07:00:00.000Z". Now it writes "2026-07-06T09:00", as assistants do.
drop function if exists heures_en_france;
create function heures_en_france(valeurs jsonb, fuseau text) returns jsonb language plpgsql stable strict as $$
declare
  written text := valeurs::text;
  moment text;
  clock timestamp;
  ahead interval;
begin
  for moment in select part[1] from regexp_matches(written, '"(\d{4}-\d\d-\d\dT\d\d:\d\d(?::\d\d(?:\.\d+)?)?Z)"', 'g') as part loop
    begin
      clock := moment::timestamptz at time zone fuseau;
      ahead := clock - moment::timestamp;
      written := replace(written, moment, to_char(clock, 'YYYY-MM-DD"T"HH24:MI')
        || case when ahead < '0' then '-' else '+' end || to_char(greatest(ahead, -ahead), 'HH24:MI'));
    exception when data_exception then -- a text that only looks like an hour
    end;
  end loop;
  return written;
end $$;
