/*
 * Runs sample values through the zod schemas of the SEO contracts and pins what they accept,
 * refuse, fill in, cut or keep. Two tables do the bulk of the work: one lists values that must
 * pass, the other pairs a value with the single refusal it must cause. The tests after them look
 * at the parsed output, where defaults, trimming, truncation or number conversion change what the
 * caller gets back. Cases are built by spreading small base objects and adding the field under
 * test, so a base object has to stay valid in all its other fields.
 */
import { expect, test } from 'vitest';
import type { z } from 'zod';
import {
  IntentionKeywordsOutput,
  SeoBriefCreateRequest,
  SeoBriefUpdateRequest,
  SeoPublicationResult,
  SeoPublishRequest,
} from './briefs-and-publication.ts';
import {
  FanoutThemesOutput,
  RinFindingInput,
  RinFindingsRequest,
  RinModelOutput,
  SeoCoveragePlanRequest,
  SeoFanoutRequest,
} from './coverage-and-findings.ts';
import {
  SeoGateCheckRequest,
  SeoIntentionResolveRequest,
  SeoIntentionTransitionRequest,
  StoredGateVerdict,
} from './gate-and-intentions.ts';
import {
  ArticleCostRow,
  ArticleRoiRequest,
  H1ConfrontationRequest,
  H1PairReviewRequest,
} from './h1-proof-and-returns.ts';
import {
  SeoArticleRoiResponse,
  SeoIdeaResult,
  SeoIdeasCampaignRequest,
  SeoSitesReadResponse,
} from './ideas-and-site-reads.ts';
import { GscOauthExchangeRequest } from './search-console.ts';
import { SeoProviderCredit, SeoSiteConnectRequest, SeoSiteRefreshResponse } from './sites.ts';

/**
 * Serves wherever a contract wants an id. Its fourth group starts with 1, not with 8, 9, a or b as
 * RFC 9562 ids do, so the passing cases need a UUID contract that tolerates this.
 */
const ID = '11111111-1111-1111-1111-111111111111';
const SITE = { site_id: ID };
const INTENTION = { intention_id: ID };
const PAGE = { document_id: ID, site_id: ID };
/**
 * Lacks redirect_uri, which each case adds. The verifier has 43 characters, the shortest that PKCE
 * allows, so the address alone decides the outcome.
 */
const EXCHANGE = { site_id: ID, code: 'c', code_verifier: 'v'.repeat(43) };
const REVIEW = { site_id: ID, pair_kind: 'fantome', disposition: 'ecarte' };
/**
 * Lacks interdit_type, which the case adds. "Le meilleur" has 11 characters, so start 0 and end 11
 * span the whole extract with an exclusive end.
 */
const FINDING = { detecteur: 'regle', extrait: 'Le meilleur', localisation: { start: 0, end: 11 } };
/**
 * This message and the next are matched in full, because a custom issue is compared by its
 * message. Rewording one in the contract means changing it here too.
 */
const LOOPBACK = 'redirect_uri doit être le loopback exact http://127.0.0.1:<port>/gsc-callback';
const HTTPS = 'url doit être une URL https:// valide SANS identifiants (user:pass@…).';
/**
 * Every element is the same reference, which is enough here because the items are only parsed and
 * compared.
 */
const repeated = <T>(count: number, item: T): T[] => Array.from({ length: count }, () => item);

// Each row holds a name for the title, a schema and a value. Several sit on a limit: port 65535 is
// the highest there is, and 3650 days is ten years of 365.
test.each<[string, z.ZodType, unknown]>([
  [
    'a site address with spaces around it',
    SeoSiteConnectRequest,
    { url: ' https://a.fr ', name: 'A', gsc_property: '' },
  ],
  ['a loopback address', GscOauthExchangeRequest, { ...EXCHANGE, redirect_uri: 'http://127.0.0.1:65535/gsc-callback' }],
  ['a gate check with options', SeoGateCheckRequest, { ...SITE, cible: 'divorce', options: { threshold: 1 } }],
  ['a patch of the notes', SeoBriefUpdateRequest, { brief_id: ID, patch: { notes: '' } }],
  ['a fan-out without a number of themes', SeoFanoutRequest, PAGE],
  ['a coverage run', SeoCoveragePlanRequest, { coverage_run_id: ID }],
  ['the latest coverage run of a document', SeoCoveragePlanRequest, PAGE],
  ['a superlative found by a rule', RinFindingInput, { ...FINDING, interdit_type: 'superlatif' }],
  ['ten years of returns', ArticleRoiRequest, { ...SITE, window_days: 3650 }],
])('%s passes', (_, schema, value) => {
  // Comparing the error with undefined, rather than success with true, makes a failing case print
  // the issues that zod found.
  expect(schema.safeParse(value).error).toBeUndefined();
});

// The fourth column is an issue code of zod or, for a rule of the contracts' own, its full
// message. The byte limits are tried with "€", which takes 3 bytes in UTF-8: 700 of them make 2100
// bytes, over 2000 although the character count is well below, and 200 make 600, over 512.
test.each<[string, z.ZodType, unknown, string]>([
  ['an http site', SeoSiteConnectRequest, { url: 'http://a.fr', name: 'A' }, HTTPS],
  ['a site address with a password', SeoSiteConnectRequest, { url: 'https://a:b@a.fr', name: 'A' }, HTTPS],
  ['a site without a name', SeoSiteConnectRequest, { url: 'https://a.fr', name: '  ' }, 'too_small'],
  ['another reason not to refresh', SeoSiteRefreshResponse, { ...SITE, queued: false, reason: 'x' }, 'invalid_value'],
  ['a credit in words', SeoProviderCredit, { available: true, credits: { a: '1' }, checked_at: '' }, 'invalid_type'],
  ['a named host', GscOauthExchangeRequest, { ...EXCHANGE, redirect_uri: 'http://localhost:1/gsc-callback' }, LOOPBACK],
  [
    'a port of six digits',
    GscOauthExchangeRequest,
    { ...EXCHANGE, redirect_uri: 'http://127.0.0.1:123456/gsc-callback' },
    LOOPBACK,
  ],
  [
    'a target of 2100 bytes',
    SeoGateCheckRequest,
    { ...SITE, cible: '€'.repeat(700) },
    'cible dépasse 2000 octets (UTF-8)',
  ],
  [
    'a keyword of 2100 bytes',
    SeoIntentionResolveRequest,
    { ...INTENTION, mot_cle: '€'.repeat(700) },
    'mot_cle dépasse 2000 octets (UTF-8)',
  ],
  ['a blank target', SeoGateCheckRequest, { ...SITE, cible: '  ' }, 'too_small'],
  ['an unknown option', SeoGateCheckRequest, { ...SITE, cible: 'a', options: { top: 1 } }, 'unrecognized_keys'],
  ['a status that only work brings', SeoIntentionTransitionRequest, { ...INTENTION, to_statut: 'qa' }, 'invalid_value'],
  [
    'an empty patch',
    SeoBriefUpdateRequest,
    { brief_id: ID, patch: { notes: undefined } },
    'patch vide : au moins une colonne éditable requise',
  ],
  [
    'a patch of the main keyword',
    SeoBriefUpdateRequest,
    { brief_id: ID, patch: { primary: 'a' } },
    'unrecognized_keys',
  ],
  [
    '21 secondary keywords',
    SeoBriefCreateRequest,
    { ...INTENTION, overrides: { secondary: repeated(21, 'a') } },
    'too_big',
  ],
  ['a private post', SeoPublishRequest, { ...INTENTION, status: 'private' }, 'invalid_value'],
  ['13 keywords of a model', IntentionKeywordsOutput, { mots_cles: repeated(13, 'a') }, 'too_big'],
  ['a blank theme', FanoutThemesOutput, { themes: ['a', ' '] }, 'too_small'],
  ['101 themes', FanoutThemesOutput, { themes: repeated(101, 'a') }, 'too_big'],
  ['a run and a document', SeoCoveragePlanRequest, { coverage_run_id: ID, document_id: ID }, 'unrecognized_keys'],
  [
    'a superlative found by a model',
    RinModelOutput,
    { findings: [{ interdit_type: 'superlatif', extrait: 'a' }] },
    'invalid_value',
  ],
  ['findings of a page without its site', RinFindingsRequest, { document_id: ID }, 'invalid_type'],
  [
    'a pair key of 600 bytes',
    H1PairReviewRequest,
    { ...REVIEW, pair_key: '€'.repeat(200) },
    'pair_key dépasse 512 octets (UTF-8)',
  ],
  ['half a year and a day', H1ConfrontationRequest, { ...SITE, window_days: 181 }, 'too_big'],
  ['a campaign of 51 ideas', SeoIdeasCampaignRequest, { ...SITE, max: 51 }, 'too_big'],
  ['1001 sites', SeoSitesReadResponse, repeated(1001, {}), 'too_big'],
])('%s: refused', (_, schema, value, refusal) => {
  // A value that passes has no error and gives an empty list, which then differs from the expected
  // one, so wrongly accepted input fails the test.
  const issues = schema.safeParse(value).error?.issues ?? [];
  // The list must hold exactly one entry. A value that breaks a second rule fails the case, which
  // shows that the refusal comes from the intended field.
  expect(issues.map(({ code, message }) => (code === 'custom' ? message : code))).toEqual([refusal]);
});

test('a publication is a dry run unless the caller says otherwise', () => {
  // Only intention_id is given, so dry_run and status can come from nowhere but the schema's
  // defaults. A changed default would let a bare request publish for real.
  expect(SeoPublishRequest.parse(INTENTION)).toEqual({ ...INTENTION, dry_run: true, status: 'draft' });
  const payload = { title: 'T', content: 'C', slug: 's', status: 'draft', date: null, meta: { rank_math_title: 'T' } };
  const result = {
    ...INTENTION,
    dry_run: true,
    wp_status: 'simulated',
    wp_post_id: null,
    wp_link: null,
    is_update: false,
    rank_math: true,
    content_hash: 'h',
    payload,
    transitioned: false,
  };
  // Comparing with the input shows that no key is dropped or altered on the way, the nested
  // payload and its null date included.
  expect(SeoPublicationResult.parse(result)).toEqual(result);
});

test('long answers of a model are cut', () => {
  // Thirty themes are trimmed from " a " to "a" and cut to 12, not refused. The cut has its own
  // ceiling: 101 themes are refused in the table above.
  expect(FanoutThemesOutput.parse({ themes: repeated(30, ' a ') })).toEqual({ themes: repeated(12, 'a') });
  const finding = { interdit_type: 'promesse_resultat', extrait: 'Nous gagnons toujours' };
  // Sixty findings come back as 50. Only the number is checked, not the content.
  expect(RinModelOutput.parse({ findings: repeated(60, finding) }).findings).toHaveLength(50);
});

test('a stored verdict keeps the columns that the contract does not know', () => {
  // company_id is the extra column. A contract that strips unknown keys would lose it and one that
  // forbids them would throw, so either change breaks the comparison below.
  const verdict = {
    id: ID,
    site_id: ID,
    cible: 'divorce',
    verdict: 'creer',
    etage_decisionnaire: 'embeddings',
    pages: [],
    preuves: [],
    signaux: { score_max: 0.4 },
    cross_site: [],
    latence_ms: null,
    created_at: '2026-01-31',
    company_id: ID,
  };
  expect(StoredGateVerdict.parse(verdict)).toEqual(verdict);
});

// Number() would turn both "" and null into 0, so these rows matter: null has to stay null, and
// the empty string has to be refused. The undefined row shows that the column itself is required.
test.each([
  ['12', 12],
  [12, 12],
  [null, null],
  ['douze', 'refused'],
  ['1.5', 'refused'],
  ['', 'refused'],
  [undefined, 'refused'],
])('tokens written %j by the database are read as %j', (written, read) => {
  const row = {
    document_id: ID,
    page: null,
    title: null,
    inference_prompt_tokens: written,
    inference_completion_tokens: 0,
    inference_detail: null,
    first_cost_at: null,
    last_cost_at: null,
  };
  const result = ArticleCostRow.safeParse(row);
  // A failed parse is mapped to the word "refused", so one comparison serves both outcomes. The
  // other columns are the same in each row, so the tokens alone decide.
  expect(result.success ? result.data.inference_prompt_tokens : 'refused').toBe(read);
});

test('an article without a cost parses; an idea with an unknown verdict does not', () => {
  // Costs, baseline, deltas and window are null while the current figures are set, so an article
  // without a cost or a comparison must still get through.
  const article = {
    document_id: ID,
    page: null,
    title: 'A',
    inference_cost_eur: null,
    baseline_clicks: null,
    baseline_impressions: null,
    baseline_position: null,
    current_clicks: 3,
    current_impressions: 40,
    current_position: 7.5,
    delta_clicks: null,
    delta_impressions: null,
    delta_position: null,
    window_start: null,
    window_end: null,
  };
  const answer = { window_days: 90, articles: [article] };
  expect(SeoArticleRoiResponse.parse(answer)).toEqual(answer);

  const idea = {
    entite_noeud_id: ID,
    label: 'Divorce',
    status: 'created',
    intention_id: ID,
    verdict: 'creer',
    brief_id: null,
    positionnement: null,
    reason: null,
  };
  // Shows first that the idea is valid as it stands, so that the refusal below can only come from
  // its verdict.
  expect(SeoIdeaResult.safeParse(idea).success).toBe(true);
  expect(SeoIdeaResult.safeParse({ ...idea, verdict: 'attendre' }).success).toBe(false);
});
