import { createServer } from 'node:http';
import { expect, onTestFinished, test, vi } from 'vitest';
import { AddressCandidate, CompanyProposal, ParcelCandidate, PublicNotice } from '#contract/directory/open-data.ts';
import { address_candidate } from './addresses.ts';
import { company_proposal } from './companies.ts';
import { parcel_candidate } from './parcels.ts';
import { public_notice } from './public-notices.ts';
import { read_source } from './public-source.ts';

test('a notice keeps its words and says whether it is about the company', () => {
  const record = {
    ...{ id: 'B202600010001', dateparution: '2026-01-15', familleavis: 'collective', numeroannonce: 12 },
    ...{ registre: ['552 100 554', '552100554'], url_complete: 'http://ailleurs.fr' },
    jugement: '{"nature": "Jugement d’ouverture", "date": "2026-01-08", "type": "initial"}',
    divers: 'Texte libre',
    acte: null,
  };
  const notice = PublicNotice.parse(public_notice(record, '552.100.554'));
  expect(notice).toMatchObject({ id: 'B202600010001', concordance_siren: 'concordant', url: null, tribunal: null });
  expect(notice.texte?.contenu).toBe('Jugement d’ouverture\n2026-01-08\ninitial\nTexte libre');
  const others = [{ ...record, registre: ['111111111'] }, {}].map(
    (one) => public_notice(one, '552100554').concordance_siren,
  );
  expect(others).toEqual(['divergent', 'non_verifiable']);
});

test('a company, an address and a parcel are mapped to our attributes', () => {
  const siege = {
    siret: '55210055400013',
    adresse: '1 RUE A 69001 LYON',
    nom_commercial: 'Chez Roux',
    liste_enseignes: ['Chez Roux', 'Roux'],
  };
  const company = {
    siren: '552100554',
    nom_raison_sociale: 'ROUX',
    nature_juridique: '5710',
    etat_administratif: 'C',
    siege,
  };
  expect(CompanyProposal.parse(company_proposal(company))).toMatchObject({
    ...{
      forme_juridique: 'sas',
      etat_administratif: 'cesse',
      trade_names: ['Chez Roux', 'Roux'],
      siege_siret: siege.siret,
    },
    tva_intra: null,
  });
  const address = {
    geometry: { coordinates: [2.35, 48.85] },
    properties: {
      score: 0.95,
      type: 'housenumber',
      housenumber: '12',
      street: 'Rue de Rivoli',
      banId: 'x',
      postcode: '75004',
    },
  };
  expect(AddressCandidate.parse(address_candidate(address))).toMatchObject({
    appariee: true,
    ban_id: null,
    geolocalisation: '48.85, 2.35',
  });
  const parcel = {
    properties: { idu: '75104000AE0003', contenance: 15168, com_abs: '000', section: 'AE', numero: '0003' },
  };
  expect(ParcelCandidate.parse(parcel_candidate(parcel))).toMatchObject({
    reference_cadastrale: '75104000AE0003',
    superficie: 15168,
  });
});

test('values that no register should send are dropped', () => {
  const acte = `${'['.repeat(10_000)}"Texte"${']'.repeat(10_000)}`;
  const notice = public_notice({ acte, divers: 'Texte libre', registre: [{ toString: 1 }] }, '552100554');
  expect(notice).toMatchObject({ texte: { contenu: 'Texte libre' }, concordance_siren: 'non_verifiable' });
});

test('a source that is down, fails or sends invalid data still gives a result; a good one is cached for its firm', async () => {
  vi.stubEnv('ZELU_SORTANT_LOCAL', '1');
  let asked = 0;
  const server = createServer((request, response) => {
    asked += 1;
    response.statusCode = request.url?.startsWith('/panne') ? 500 : 200;
    response.end(request.url?.startsWith('/html') ? '<html>' : '{"total_count": 0}');
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  const address = server.address();
  const origin = `http://127.0.0.1:${typeof address === 'object' && address ? address.port : 0}`;

  const away = { disponible: false, motif: 'La source publique n’a pas répondu.' };
  expect(await read_source('firm', `${origin}/panne`)).toEqual(away);
  expect(await read_source('firm', `${origin}/html`)).toEqual(away);
  expect(await read_source('firm', 'http://127.0.0.1:9/')).toEqual(away);
  asked = 0;
  for (const firm of ['firm', 'firm', 'other firm'])
    expect(await read_source(firm, `${origin}/`, { q: 'a b' })).toMatchObject({ data: { total_count: 0 } });
  expect(asked).toBe(2);
});
