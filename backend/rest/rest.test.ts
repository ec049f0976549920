import type { SupabaseClient } from '@supabase/supabase-js';
import { beforeAll, expect, test } from 'vitest';
import { make_client, open_firm, open_test_backend, type TestBackend } from '#e2e/test-backend.ts';
import { parse_query } from './parse-query.ts';

let backend: TestBackend;
let client: SupabaseClient;

beforeAll(async () => {
  backend = await open_test_backend();
  client = await open_firm(backend, 'Cabinet', 'anne@cabinet.fr');
  await backend.database.as_owner(async (tx) => {
    await tx.run(`insert into lists_referentiels (code, label) values ('essai', 'Essai'), ('autre', 'Autre')`);
    await tx.run(
      `insert into lists_valeurs (referentiel_id, code, label, ordre, actif)
       select id, value.code, value.code, ordre, value.code <> 'vieux' from lists_referentiels as list
       join (values ('essai', 'un', 2), ('essai', 'deux', 1), ('essai', 'vieux', 3), ('autre', 'a,b', 1), ('autre', 'c(d)', 2))
         as value (list, code, ordre) on value.list = list.code`,
    );
  });
});

const values = () => client.from('lists_valeurs').select('code,lists_referentiels!inner(code)');
const codes = (answer: { data: { code: string }[] | null }) => answer.data?.map(({ code }) => code);

test('rows come with the row they refer to, filtered, ordered and cut as asked', async () => {
  const active = await values().eq('lists_referentiels.code', 'essai').is('actif', true).order('ordre');
  expect(active.data).toEqual([
    { code: 'deux', lists_referentiels: { code: 'essai' } },
    { code: 'un', lists_referentiels: { code: 'essai' } },
  ]);
  const few = ['a,b', 'c(d)', 'un'];
  expect(codes(await values().in('code', few).order('code'))).toEqual(few);
  expect(codes(await values().not('company_id', 'is', null))).toEqual([]);
  expect(codes(await values().in('code', few).order('code', { ascending: false }).range(1, 2))).toEqual([
    'c(d)',
    'a,b',
  ]);
  const page = await client.from('lists_valeurs').select('code', { count: 'exact' }).in('code', few).limit(2);
  expect([page.data?.length, page.count]).toEqual([2, 3]);
  const loose = client.from('lists_valeurs').select('code,lists_referentiels(code)');
  expect((await loose.eq('lists_referentiels.code', 'essai').eq('code', 'a,b')).data).toEqual([
    { code: 'a,b', lists_referentiels: null },
  ]);
});

test('one row, no row, and what is refused', async () => {
  const relation = client.from('types_relations').select('label_forward');
  expect((await relation.eq('code', 'cite').single()).data).toEqual({ label_forward: 'cite' });
  expect((await client.from('types_relations').select('id').eq('code', 'x').maybeSingle()).data).toBeNull();

  const cases: [PromiseLike<{ error: { code: string } | null; status: number }>, string, number][] = [
    [client.from('types_relations').select('id').eq('code', 'x').single(), 'PGRST116', 406],
    [client.from('types_relations').select('company_id'), '42703', 400],
    [client.from('documents').select('id'), 'PGRST205', 404],
    [client.from('lists_valeurs').select('id').like('code', 'f%'), 'PGRST100', 400],
    [client.from('lists_valeurs').select('id').eq('id', 'no-uuid'), '22P02', 400],
    [client.from('companies').update({ name: 'x' }).eq('name', 'Cabinet'), '42501', 403],
    [client.rpc('drop_everything'), 'PGRST202', 404],
    [client.rpc('set_profil_cabinet', { p_champs: { country: 'France' } }), '22023', 400],
    [make_client(backend.origin).from('companies').select('id'), '42501', 401],
  ];
  for (const [call, code, status] of cases) {
    const answer = await call;
    expect([answer.error?.code, answer.status]).toEqual([code, status]);
  }
});

test('the firm’s profile is written field by field and comes back whole', async () => {
  const save = (p_champs: object) => client.rpc('set_profil_cabinet', { p_champs });
  const identifiants = [{ type: 'siren', valeur: '123456789', pays: 'fr' }];
  await save({ denomination: 'Lenoir', adresse_siege: { ville: 'Lyon' }, langues_travail: ['fr', 'it'], identifiants });
  const { data } = await save({ denomination: null, telephone: '01 02' });
  expect(data).toMatchObject({
    ...{ denomination: null, telephone: '01 02', country: 'fr', adresse_siege: { ville: 'Lyon' } },
    ...{ langues_travail: ['fr', 'it'], domaines_specialite: [], identifiants },
  });
  expect((await save({ identifiants: null })).data.identifiants).toEqual([]);
});

test.each(['id;drop table companies', 'id,(select 1)', 'id::text', 'a->>b', 't(id', '"id"'])(
  'a selection like %j is refused',
  (select) => expect(() => parse_query(new URLSearchParams({ select }))).toThrow(),
);
