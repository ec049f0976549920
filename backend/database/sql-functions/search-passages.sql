-- The terms of a question, without the words that only ask. A question made of nothing else keeps them.
drop function if exists termes_demandes;
create function termes_demandes(question text) returns text[] language sql immutable as $$
  select tsvector_to_array(coalesce(nullif(ts_delete(tous, tsvector_to_array(termes(
    'à les quel quelle comment combien quand quoi pourquoi peut peux puis peuvent doit dois doivent faut faire être '
    'été si cette lors dont dans nous vous suis'
  ))), ''), tous))
  from termes(question) as tous
$$;

-- The query that asks for all these terms; null for none.
drop function if exists tous_les_termes;
create function tous_les_termes(liste text[]) returns tsquery language sql immutable as
  $$ select string_agg(quote_literal(terme), ' & ')::tsquery from unnest(liste) as terme $$;

-- A question in the ways in which its amounts may be written: "28931.22" is also "28 931,22", "28931,22" and "28.931,22".
-- Four digits may be a year or the number of an article, unless a currency follows or nothing else was asked.
drop function if exists ecritures;
create function ecritures(question text) returns text[] language plpgsql immutable as $$
declare
  blanc constant text := '[ .\u00a0\u2009\u202f]';
  demande constant text := regexp_replace(question, '^\W*((?!19|20)\d[ .]?\d{3})\W*$', '\1 €');
  uni constant text := regexp_replace(
    demande, format('(?<![\d,.])(\d{1,3})%s(\d{3})(?:%s(\d{3}))?(?![\d.])', blanc, blanc), '\1\2\3', 'g'
  );
  virgule constant text := regexp_replace(uni, '(?<![\d.])(\d{1,9})\.(\d\d)(?![\d.])', '\1,\2', 'g');
  montant constant text := '(?<![\d,.])(?=\d{5}|\d{4}(?:,\d\d| ?€| ?eur))(\d{1,3})(\d{3})';
  million constant text := montant || '(\d{3})(?!\d)';
begin
  return array[
    demande, virgule, regexp_replace(virgule, '(?<![\d.])(\d{1,9}),(\d\d)(?!\d)', '\1.\2', 'g'),
    regexp_replace(regexp_replace(virgule, million, '\1 \2 \3', 'gi'), montant || '(?!\d)', '\1 \2', 'gi'),
    regexp_replace(regexp_replace(virgule, million, '\1.\2.\3', 'gi'), montant || '(?!\d)', '\1.\2', 'gi')
  ];
end $$;

-- The query for the amounts of a question as they are written, their digits one after the other; null for none. Each is
-- compared with every candidate, so a table that is pasted as a question counts by its first amounts alone.
drop function if exists montants_demandes;
create function montants_demandes(question text) returns tsquery language sql immutable as $$
  select string_agg(distinct '(' || suite || ')', ' | ')::tsquery
  from (
    select montant[1] as montant from unnest(ecritures(question)) as ecriture, regexp_matches(
      ecriture,
      '(?<![\d,.])(?:\d{1,3}(?: \d{3})+(?:,\d+)?|\d+[.,]\d+(?:[.,]\d+)*|\d{5,}|\d{4}(?= ?€| ?eur))(?![.,]?\d)', 'gi'
    ) as montant limit 100
  ) as demande, lateral (
    select string_agg(quote_literal(lexeme), ' <-> ' order by place) as suite
    from unnest(termes(montant)), unnest(positions) as place
  ) as ordre
$$;

-- The query that asks for all terms of a question; null for none.
drop function if exists tous_les_mots;
create function tous_les_mots(question text) returns tsquery language sql immutable as $$
  select string_agg(distinct '(' || tous_les_termes(termes_demandes(ecriture))::text || ')', ' | ')::tsquery
  from unnest(ecritures(question)) as ecriture
$$;

-- The passages that answer a question best, scored from 0 to 1 in the manner of BM25. Scoring is the slow part, so
-- only 3,000 candidates are scored however large the library: those that hold the rarest combinations of terms.
-- `parmi` and `sauf` are documents to search in (null: all) and to leave out. Where there are more than `nombre`
-- passages, the `par_document` best of each document are kept first.
-- It runs as the owner because row-level security would keep Postgres from using the word index.
drop function if exists passages_par_mots;
create function passages_par_mots(
  question text,
  parmi uuid[] default null,
  sauf uuid[] default '{}',
  par_document integer default 3,
  nombre integer default 100,
  exige_tous boolean default false
) returns table (id uuid, document_id uuid, score float8)
language plpgsql stable security definer
set search_path = public, pg_temp set enable_seqscan = off set jit = off as $$
#variable_conflict use_column
declare
  cabinet constant uuid := auth.company();
  demandes constant text[] := termes_demandes(array_to_string(ecritures(question), ' '));
  montants constant tsquery := montants_demandes(question);
  total constant float8 := (select passages from frequences where company_id = cabinet and terme = '');
  retenus text[];
  raretes float8[];
  requetes tsquery[];
  candidats tid[];
begin
  select array_agg(terme order by passages, terme),
    array_agg(ln(1 + (total - passages + 0.5) / (passages + 0.5)) order by passages, terme)
  into retenus, raretes
  from (
    select terme, passages from frequences where company_id = cabinet and terme = any (demandes)
    order by passages, terme limit 12
  ) as connu;
  if retenus is null then return; end if;

  -- Each subset of the five rarest terms is one query; the bits of `choix` say which terms it has.
  requetes := case when exige_tous then array[tous_les_mots(question)] else array_remove(array[montants], null) || array(
    select tous_les_termes(array_agg(retenus[place]))
    from generate_series(1, (1 << least(5, cardinality(retenus))) - 1) as choix, generate_series(1, 5) as place
    where choix & (1 << (place - 1)) <> 0
    group by choix order by sum(raretes[place]) desc, choix
  ) end;

  -- "is true" keeps the b-tree indexes from competing with the word index.
  candidats := array(
    select trouve.ctid from unnest(requetes) as requete, lateral (
      select ctid from documents_chunks
      where recherche @@ requete and (company_id = cabinet) is true and document_id <> all (sauf)
        and (parmi is null or document_id in (select unnest(parmi)))
      limit 1500
    ) as trouve
    limit 3000
  );

  -- The score favours short passages, which finds the right documents but would show the letterhead of each. So a
  -- document keeps its best score, and gives it to the passage that says most, for which length counts little.
  -- "88" and "20" may stand anywhere: a passage that doesn't hold the amount "88,20" counts half.
  return query
    with note as materialized (
      select id, document_id, index_chunk, somme, dit from documents_chunks, lateral (
        select case when montants is null or recherche @@ montants then 1 else 0.5 end::float8 as part
      ) as exact, lateral (
        select part * sum(rarete * fois / (fois + 0.4::float8 + 0.02::float8 * length(recherche))) as somme,
          part * sum(rarete * fois / (fois + 0.4::float8 + 0.003::float8 * length(recherche))) as dit
        from (
          select raretes[array_position(retenus, lexeme)] as rarete, cardinality(positions) as fois
          from unnest(ts_filter(setweight(recherche, 'A', retenus), '{a}')) offset 0
        ) as terme
      ) as terme
      where ctid = any (candidats)
    ), classe as (
      select id, document_id, rang, case rang when 1 then meilleure else somme end as somme from (
        select *, max(somme) over (partition by document_id) as meilleure,
          row_number() over (partition by document_id order by dit desc, index_chunk) as rang
        from note where somme is not null
      ) as passage
    )
    select id, document_id, somme / (select sum(rarete) from unnest(raretes) as rarete) from classe
    order by rang > par_document, somme desc, document_id, rang
    limit nombre;
end $$;
