/*
 * Parses sample values with the firm's schemas to pin down what they refuse, with which message,
 * and how they change what they accept. The first table checks exact messages. The second pairs an
 * accepted value with one change that spoils it, which ties the refusal to that change. The last
 * test looks at the parsed output. The constants are valid samples that rows spread and alter, so
 * a new required field in a schema must be added to them too.
 */
import { expect, test } from 'vitest';
import type { z } from 'zod';
import { ColumnLayoutConfig, ModuleTableRef } from './column-defaults.ts';
import { FirmIdentifier, FirmProfilePatch } from './firm-profile.ts';
import { CompanyRenameResponse, McpToolSetRequest } from './installation-and-switches.ts';
import { InvitationCreateRequest, McpConsumptionResponse, TeamResponse } from './team-and-mcp.ts';
import { VocabularyAddValueRequest, VocabularyUpdateValueRequest } from './vocabulary-values.ts';

const ID = '11111111-1111-1111-1111-111111111111';
const MEMBER = { user_id: ID, email: 'camille.durand@cabinet.fr', role: 'admin', created_at: '2026-01-31' };
const IDENTIFIER = { type: 'siren', valeur: '552 100 554' };
/**
 * Names a value but changes nothing in it. It is therefore refused as it stands by the update
 * request, and accepted once a row adds `description: null`.
 */
const VALUE = { table_id: 'tons', code: 'fr.cordial' };
const LAYOUT = { column_layout: [], columnVisibility: {}, relation_mode: 'entity_type' };
/**
 * An empty `columns` is allowed, since the list has an upper bound only.
 */
const GROUP = { group: 'dates', label: 'Dates', columns: [] };

/**
 * Gives an empty list for a value that parses, so that acceptance and refusal can both be compared
 * as arrays.
 */
function issues_of(schema: z.ZodType, value: unknown) {
  return schema.safeParse(value).error?.issues ?? [];
}

test.each<[message: string, schema: z.ZodType, value: unknown]>([
  ['settings.firm_profile_settings.invalid_country', FirmProfilePatch, { country: 'FR' }],
  ['settings.firm_profile_settings.invalid_country', FirmProfilePatch, { country: 'ca-' }],
  ["type d'identifiant invalide", FirmIdentifier, { ...IDENTIFIER, type: 'SIREN' }],
  ['code pays invalide', FirmIdentifier, { ...IDENTIFIER, pays: 'FR' }],
  ['Au moins un champ doit être modifié.', VocabularyUpdateValueRequest, VALUE],
])('refuses with the one issue "%s", case %#', (message, schema, value) => {
  // An array in `toMatchObject` must also agree in length, so a second issue would fail the test.
  expect(issues_of(schema, value)).toMatchObject([{ message }]);
});

// Several changes go just one past a limit: 13 languages for 12, 501 characters of address for
// 500. For the table id, 80 characters pass in the accepted value and 81 fail, as the pattern
// takes one letter and up to 79 more signs.
test.each<[string, z.ZodType, accepted: object, change: object]>([
  ['an empty country', FirmProfilePatch, { country: 'ca-qc', telephone: null }, { country: null }],
  ['a field that the profile has not', FirmProfilePatch, {}, { siret: '1' }],
  ['13 languages', FirmProfilePatch, { langues_travail: ['fra'] }, { langues_travail: Array(13).fill('fr') }],
  ['a long line of the address', FirmProfilePatch, {}, { adresse_siege: { ligne_1: 'a'.repeat(501) } }],
  ['a blank identifier', FirmIdentifier, { ...IDENTIFIER, pays: null }, { valeur: ' ' }],
  ['1001 members', TeamResponse, { members: [MEMBER], invitations: [] }, { members: Array(1001).fill(MEMBER) }],
  ['a third list in the team', TeamResponse, { members: [], invitations: [] }, { guests: [] }],
  ['a nameless tool', McpToolSetRequest, { tool_name: 'a', actif: true }, { tool_name: ' ' }],
  ['a renaming that failed', CompanyRenameResponse, { ok: true }, { ok: false }],
  ['a long value code', VocabularyUpdateValueRequest, { ...VALUE, description: null }, { code: 'a'.repeat(61) }],
  [
    'a long vocabulary table',
    VocabularyAddValueRequest,
    { table_id: 'tons', label: 'Cordial' },
    { table_id: 'a'.repeat(33) },
  ],
  ['a long table', ModuleTableRef, { module_id: 'seo', table_id: 'a'.repeat(80) }, { table_id: 'a'.repeat(81) }],
  [
    'a column that is a group as well',
    ColumnLayoutConfig,
    { ...LAYOUT, column_layout: [{ column: 'title', format: 'chips' }, GROUP] },
    { column_layout: [{ column: 'title', ...GROUP }] },
  ],
  ['201 columns', ColumnLayoutConfig, LAYOUT, { column_layout: Array(201).fill({ column: 'title' }) }],
  ['a long column key', ColumnLayoutConfig, LAYOUT, { columnVisibility: { ['a'.repeat(201)]: true } }],
])('refuses %s', (_, schema, accepted, change) => {
  // Comes first because a base that is already refused would make the next check pass for the
  // wrong reason.
  expect(issues_of(schema, accepted)).toEqual([]);
  // The spread is shallow: a changed key replaces the whole value under it, such as the full
  // `column_layout`.
  expect(issues_of(schema, { ...accepted, ...change })).toHaveLength(1);
});

test('texts are sent trimmed, and answers keep or drop what the contract does not name', () => {
  const label = 'a'.repeat(200);
  // The label is sent with 202 characters and comes back with 200, the outer spaces gone.
  expect(VocabularyAddValueRequest.parse({ table_id: 'tons', label: ` ${label} ` }).label).toBe(label);
  expect(InvitationCreateRequest.parse({ email: ' Camille@Cabinet.FR ', role: 'membre' }).email).toBe(
    'camille@cabinet.fr',
  );
  // The extra `phone` doesn't cause a refusal; it is dropped from the member.
  expect(TeamResponse.parse({ members: [{ ...MEMBER, phone: '1' }], invitations: [] }).members).toEqual([MEMBER]);
  const consumption = { fenetre_debut: '2026-01-01', lignes: [{ appels: 5 }], total: 5 };
  // Here the answer comes back with the same content, the fields of its lines included.
  expect(McpConsumptionResponse.parse(consumption)).toEqual(consumption);
});
