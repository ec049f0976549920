import { expect, test } from 'vitest';
import { address_marks, type CopyMarks, marks_after_copy } from './copy-marks.ts';
import { check_mcp_label, map_mcp_error, parse_mcp_consumption } from './mcp-client.ts';
import { mcp_server_address } from './server-address.ts';

test.each([
  [' https://Zelu.cabinet.fr/mcp ', 'https://Zelu.cabinet.fr/mcp'],
  ['http://127.8.0.255:54321/mcp', 'http://127.8.0.255:54321/mcp'],
  ['http://[::1]/mcp', 'http://[::1]/mcp'],
  ['http://LOCALHOST./mcp', 'http://LOCALHOST./mcp'],
  ['http://192.168.1.4/mcp', null],
  ['http://127.0.0.1.cabinet.fr/mcp', null],
  ['https://anne:secret@zelu.cabinet.fr/mcp', null],
  ['https://zelu.cabinet.fr/m\tcp', null],
  ['/mcp', null],
])('the address %j is shown as %j', (setting, shown) => expect(mcp_server_address(setting)).toBe(shown));

test('a consumption report is read whole or not at all', () => {
  const line = {
    mcp_identifiant: 'a',
    model: 'm',
    provider: 5,
    appels: '',
    prompt_tokens: ' 12 ',
    completion_tokens: 3,
  };
  const report = { fenetre_debut: '2026-03-01T00:00:00Z', lignes: [line], amounts_restricted: 'true' };
  expect(parse_mcp_consumption(report)).toEqual({
    fenetre_debut: report.fenetre_debut,
    lignes: [{ ...line, provider: null, appels: 0, prompt_tokens: 12 }],
  });
  for (const prompt_tokens of [-1, 'abc', 'Infinity', null]) {
    expect(parse_mcp_consumption({ ...report, lignes: [line, { ...line, prompt_tokens }] })).toBeUndefined();
  }
  expect(parse_mcp_consumption({ ...report, fenetre_debut: 'hier' })).toBeUndefined();
});

test.each([
  [{ code: 'PGRST202' }, 'internal_error', /mise à jour de la base/],
  [{ code: '42501', message: 'denied' }, 'no_tenant', /administrateur du cabinet/],
  [{ code: '22023', message: 'Trop long.' }, 'invalid_input', /^Trop long\.$/],
  [{ code: '22023' }, 'invalid_input', /refusé cette valeur/],
  [undefined, 'internal_error', /a échoué/],
])('the failure %j becomes %s', (failure, code, message) => {
  const error = map_mcp_error(failure, 'app.errors.admin_only_firm');
  expect([error.code, error.message]).toEqual([code, expect.stringMatching(message)]);
});

test('a label is trimmed before it is measured', () => {
  expect(check_mcp_label(' \n')).toEqual({ ok: true, label: undefined });
  expect(check_mcp_label(` ${'a'.repeat(120)} `)).toEqual({ ok: true, label: 'a'.repeat(120) });
  expect(check_mcp_label('a'.repeat(121))).toMatchObject({ motif: expect.stringContaining('(121 saisis)') });
});

test('a failed copy stays marked until that value is copied, and only the address outlives a secret', () => {
  const failed = marks_after_copy({ copied: 'url', failed: null }, 'secret', false);
  const next: CopyMarks = marks_after_copy(failed, 'identifiant', true);
  expect(next).toEqual({ copied: 'identifiant', failed: 'secret' });
  expect(marks_after_copy(next, 'secret', true)).toEqual({ copied: 'secret', failed: null });
  expect(address_marks({ copied: 'ligne', failed: 'url' })).toEqual({ copied: null, failed: 'url' });
});
