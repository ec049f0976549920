/*
 * Checks the path of a failure from the call to the sentence on screen: which code it gets, which
 * text is shown, whether trying again makes sense and what is kept aside for developers. Most
 * cases build a failed call or a refusal body, pass it through the readers and compare the
 * resulting code and French sentence. Two tests look beyond single errors, one at the back end's
 * table of refusals and one at the source text of the renderer. The language is shared state, so
 * it is put back to French after each test.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { afterEach, describe, expect, test, vi } from 'vitest';
import { z } from 'zod';
import { REFUSAL_STATUS } from '#backend/http/refusals.ts';
import { set_locale } from '#renderer/i18n/locale.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import {
  CapabilityError,
  capability_error_from_body,
  capability_error_from_message,
  capability_error_text,
  error_user_message,
  is_retryable,
  make_capability_error,
  put_into_words,
  refusal_sentence,
} from './capability-error.ts';
import { canonical_error_code, is_technical_message, NON_2XX_GENERIC_MESSAGE } from './error-codes.ts';
import { capability_error_from_invoke } from './invoke-errors.ts';
import { RefusedCall, refused_call as read_refused_call } from './refused-call.ts';

// Some tests switch to English. Resetting here, and not only at their end, keeps a failed
// assertion from leaving the later tests in the wrong language.
afterEach(() => set_locale('fr'));

/**
 * The sentences are written out in French, not read from the catalog, so a changed text or a wrong
 * key shows up as a failure. This one stands for a failure, the next for a refusal that gave no
 * sentence fit to show.
 */
const SERVER_FAILED = 'Le traitement a échoué côté serveur. Réessayez.';
const SERVER_REFUSED = 'Le serveur a refusé cette opération.';

/** A failed call as the client library reports it. */
function refused_call(status: number, body: unknown, message = NON_2XX_GENERIC_MESSAGE) {
  // A string is sent as it stands, which lets a case use a body that is not JSON, such as '<html>'
  // or an empty one.
  const text = typeof body === 'string' ? body : JSON.stringify(body);
  // `context` has to be a real `Response`, because `read_invoke_error_body` ignores anything else.
  return Object.assign(new Error(message), { name: 'FunctionsHttpError', context: new Response(text, { status }) });
}

test('the page knows every code that the back end refuses with', () => {
  // An unknown code is read as `internal_error`, so a refusal added to the back end without an
  // entry in `CANONICAL_CODES` appears in this list beside the one code that belongs there.
  const unknown = Object.keys(REFUSAL_STATUS).filter((code) => canonical_error_code(code) === 'internal_error');
  expect(unknown).toEqual(['internal_error']);
});

test('no error puts a code before its sentence, where a screen would show it', () => {
  // The path is relative, so the tests have to be started from the directory that contains
  // `renderer`. The lookbehind leaves test files out.
  const sources = readdirSync('renderer', { recursive: true, encoding: 'utf8' }).filter((name) =>
    /(?<!\.test)\.tsx?$/.test(name),
  );
  // Looks for a template inside `Error(` or `super(` where a value ending in `code` is followed by
  // a dash or a colon, as in `${body.code}: ${text}`. A code in brackets after the sentence does
  // not match. `match` gives null when nothing is found, hence the empty list, and a file is named
  // once for each match.
  const joined = sources.flatMap((name) =>
    (readFileSync(`renderer/${name}`, 'utf8').match(/(?:Error|super)\([^;]*\$\{[\w.]*code\} ?[—:-]/g) ?? []).map(
      () => name,
    ),
  );
  expect(joined).toEqual([]);
});

describe('the refusal of the back end', () => {
  // A message with a code prefix stays for `refus_metier`, a business refusal. The known codes
  // `internal_error` and `service_busy` show their own sentence instead of the server's. The
  // unknown `quota_atteint` shows its message unless that is technical, and a blank message counts
  // as none.
  test.each([
    ['refus_metier', 'RELANCE_IMPOSSIBLE: le lot est clos.', 'invalid_input', 'RELANCE_IMPOSSIBLE: le lot est clos.'],
    ['internal_error', 'La base est pleine.', 'internal_error', SERVER_FAILED],
    ['service_busy', 'La base est pleine.', 'service_busy', 'Service occupé, réessayez'],
    ['quota_atteint', 'duplicate key value violates unique constraint "x"', 'internal_error', SERVER_REFUSED],
    ['quota_atteint', 'Le quota du cabinet est atteint.', 'internal_error', 'Le quota du cabinet est atteint.'],
    ['forbidden', ' ', 'no_tenant', 'Accès refusé : vos droits ne permettent pas cette opération.'],
    [undefined, undefined, 'internal_error', SERVER_REFUSED],
  ])('%s with %j is %s: %s', (code, message, canonical, shown) => {
    const error = capability_error_from_body({ code, message });
    expect([error.code, capability_error_text(error)]).toEqual([canonical, shown]);
  });

  test('says whether trying again makes sense, and keeps that and the technical text out of copies', () => {
    const busy = capability_error_from_body({ code: 'service_busy', message: 'Plus tard.' });
    expect([is_retryable(busy), busy.technical_message]).toEqual([true, 'Plus tard.']);
    // The spread copies enumerable properties only, so `technical_message`, which was readable
    // just above, must not be among the keys.
    expect(Object.keys({ ...busy })).toEqual(['code', 'message', 'message_key']);
    // An explicit `retryable: false` from the server outweighs a code that is normally worth
    // another try.
    expect(is_retryable(capability_error_from_body({ code: 'service_busy', details: { retryable: false } }))).toBe(
      false,
    );
    // The code is read as `internal_error`, which is a retryable one, yet a refusal that the page
    // does not know must not invite another try.
    expect(is_retryable(capability_error_from_body({ code: 'quota_atteint', message: 'Non.' }))).toBe(false);
  });
});

// The status does not decide: `disk_full` and `service_busy` both come with 503, but only the
// first is pointless to repeat and so speaks for itself.
test.each([
  [403, 'forbidden', 'Cette action est réservée aux administrateurs du cabinet.', true],
  [422, 'refus_metier', 'Le module est désactivé.', true],
  [503, 'disk_full', 'Le disque est plein.', true],
  [503, 'service_busy', 'Le cabinet vient d’être modifié. Réessayez.', false],
  [500, 'internal_error', 'La base est pleine.', false],
  [502, undefined, undefined, false],
])(
  'the refusal %i %s replaces the general sentence of a screen only if trying again is no help',
  async (status, code, message, speaks) => {
    // Without a code the body is not JSON, so the error has to be derived from the status alone.
    const refusal = refused_call(status, code ? { error: { code, message } } : '<html>');
    const shown = speaks ? message : undefined;
    expect(refusal_sentence(await capability_error_from_invoke(refusal))).toBe(shown);
    // The same call is read a second time here, which works because the readers take a clone of
    // the response.
    expect(refusal_sentence(await read_refused_call(refusal, 'Impossible.', RefusedCall))).toBe(shown);
  },
);

test('a validation error is shown in the application’s own sentences', () => {
  const contract = z.object({
    term: z.string().max(3),
    day: z.string().refine((day) => day === '', 'Jour inconnu.'),
  });
  // The result is either a descriptor of a catalog text or a finished sentence, which is why the
  // two expectations differ in form.
  const message_of = (value: object) => error_user_message(contract.safeParse(value).error);
  expect(message_of({ term: 'long', day: '' })).toEqual(describe_message('app.invoke_errors.invalid_request'));
  // Both fields fail now, 'long' having four characters where three are allowed, and the sentence
  // written in the contract is preferred to the library's own.
  expect(message_of({ term: 'long', day: '1' })).toBe('Jour inconnu.');
});

// A code prefix alone does not get a message replaced here: 'DOCUMENT_GONE: …' stays, although
// `is_technical_message` would match it. Database errors and texts with a correlation id do give
// way to the general sentence.
test.each([
  [new TypeError('Failed to fetch'), 'Serveur injoignable. Vérifiez votre connexion, puis réessayez.'],
  [new TypeError("Cannot read properties of undefined (reading 'id')"), "Une erreur inattendue s'est produite."],
  [z.string().max(3).safeParse('long').error, 'Requête invalide — les champs envoyés ont été refusés.'],
  [new Error('OWNER_MODULE_INACTIVE'), 'OWNER_MODULE_INACTIVE'],
  [new Error('DOCUMENT_GONE: le document n’existe plus.'), 'DOCUMENT_GONE: le document n’existe plus.'],
  [new Error('permission denied for table noeuds'), SERVER_FAILED],
  [new Error('Le traitement a échoué côté serveur (correlation_id=5).'), SERVER_FAILED],
  [new Error('Cette fiche n’existe plus.'), 'Cette fiche n’existe plus.'],
])('a screen that prints %s shows a sentence', (error, shown) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // `put_into_words` changes the error in place, so the expectation reads the same object. The
  // substitute only satisfies the type, since `safeParse` may return no error.
  put_into_words(error ?? new Error('no error'));
  expect(error?.message).toBe(shown);
});

test('a refusal that is thrown as a plain record keeps its sentence', () => {
  const refusal = capability_error_from_body({ code: 'content_conflict', message: 'Ce texte existe déjà.' });
  put_into_words(refusal);
  expect(refusal.message).toBe('Ce texte existe déjà.');
});

test.each([
  ['label dépasse 200 octets (UTF-8)', 'Ce texte est trop long. Raccourcissez-le.'],
  ['api_key ne doit pas dépasser 8 000 caractères Unicode', 'Ce champ ne doit pas dépasser 8 000 caractères Unicode'],
  ['Au moins un champ doit être modifié.', 'Au moins un champ doit être modifié.'],
  ['RELATIONS_COLONNE_TERME_INVALIDE', 'Requête invalide — les champs envoyés ont été refusés.'],
])('the rule "%s" of a contract is told as "%s"', (message, shown) => {
  // The outer message 'Input validation failed' counts as technical, so the sentence has to come
  // from the issues in the details.
  const details = { issues: [{ code: 'custom', message }] };
  const body = { code: 'invalid_input', message: 'Input validation failed', details };
  expect(capability_error_text(capability_error_from_body(body))).toBe(shown);
});

describe('a failed call', () => {
  const fallback = describe_message('app.process_models.network_error');

  // The code in a body outranks the status: the envelope comes with 422 but stays `not_found`.
  // Where no refusal can be read from the body, the status gives the code, and also the sentence
  // if the error carries only the library's generic message.
  test.each([
    [
      'envelope',
      refused_call(422, { error: { code: 'not_found', message: 'Ce dossier est clos.' } }),
      'not_found',
      'Ce dossier est clos.',
    ],
    ['flat body', refused_call(422, { error: 'lot_annule', message: 'Lot annulé.' }), 'lot_annule', 'Lot annulé.'],
    ['status alone', refused_call(403, 'x'), 'no_tenant', 'Accès refusé à ce document.'],
    [
      'status with a sentence',
      refused_call(403, '{}', 'Ce document est réservé.'),
      'no_tenant',
      'Ce document est réservé.',
    ],
    [
      'busy service',
      refused_call(503, ''),
      'provider_unavailable',
      "Service d'extraction occupé — réessayez dans quelques minutes.",
    ],
    ['status line', refused_call(500, '', 'HTTP 500'), 'internal_error', SERVER_FAILED],
    [
      'HTML too large',
      refused_call(413, {
        error: { code: 'html_too_large', message: 'x', details: { markdown_chars: 12, limit_chars: 10 } },
      }),
      'payload_too_large',
      'Le Markdown extrait du HTML (12 caractères) dépasse la limite de 10 caractères par document. Découpez le document.',
    ],
    [
      'HTML too large without figures',
      refused_call(413, {
        error: {
          code: 'html_too_large',
          message: 'Fichier trop long.',
          details: { markdown_chars: 12, limit_chars: 0 },
        },
      }),
      'payload_too_large',
      'Fichier trop long.',
    ],
    [
      'unrouted source named in the message',
      refused_call(422, { error: 'source_not_routed', message: 'INGEST_SOURCE_NOT_ROUTED: email; aucun extracteur' }),
      'source_not_routed',
      'Source non routée : Courriel',
    ],
    [
      'routed source',
      refused_call(422, { error: { code: 'source_not_routed', message: 'x', details: { route: 'docx' } } }),
      'source_not_routed',
      "Cette source n'est pas encore routée pour l'extraction.",
    ],
  ])('%s', async (_name, call, code, shown) => {
    const error = await capability_error_from_invoke(call, fallback, 'document');
    expect([error.code, capability_error_text(error)]).toEqual([code, shown]);
    // The caller must still be able to read the body, so reading the refusal may not consume it.
    expect(call.context.bodyUsed).toBe(false);
  });

  test('without an answer shows what the caller says of it, in the language of the moment', async () => {
    const call = Object.assign(new Error('Failed to send a request to the Edge Function'), {
      name: 'FunctionsFetchError',
      context: new TypeError('Failed to fetch'),
    });
    const error = await capability_error_from_invoke(call, fallback);
    // Taken before the switch to English, because `message` is worked out anew at each reading.
    const french = capability_error_text(error);
    set_locale('en');
    expect([error.code, is_retryable(error)]).toEqual(['network_error', true]);
    expect([french, error.message]).toEqual([
      'Serveur injoignable. Vérifiez votre connexion, puis réessayez.',
      expect.not.stringContaining('Serveur'),
    ]);
    set_locale('fr');
    expect((await capability_error_from_invoke(call)).message).toBe(french);
    expect((await capability_error_from_invoke(undefined)).code).toBe('network_error');
  });
});

test('an exception follows the language too', () => {
  // The descriptor given here wins over the sentence that `not_found` has by default.
  const error = new CapabilityError(
    make_capability_error('not_found', describe_message('app.invoke_errors.server_refused')),
  );
  expect([error.message, error_user_message(error)]).toEqual([
    SERVER_REFUSED,
    { cle: 'app.invoke_errors.server_refused', parametres: undefined },
  ]);
  set_locale('en');
  expect(error.message).not.toBe(SERVER_REFUSED);
});

// The cases come in near pairs that mark the limits of the patterns: a space before the colon, a
// prefix without underscore, a quoted name that is not at the start, a three-digit number that is
// no status.
test.each([
  ['DOCUMENT_VERROUILLE: non', true],
  ['DOCUMENT_VERROUILLE : le document est ouvert ailleurs.', false],
  ['write_failed: x', true],
  ['note: à relire', false],
  ['Échec correlation_id=42', true],
  ['HTTP/1.1 502 Bad Gateway', true],
  ['La requête a échoué (status 500) ', true],
  ['Gateway time-out.', true],
  ['relation "noeuds" does not exist', true],
  ['La relation "bail" does not exist', false],
  ['Le document compte 503 pages.', false],
])('%j is technical: %s', (text, technical) => {
  expect(is_technical_message(text)).toBe(technical);
  expect(capability_error_from_message('not_found', text).technical_message).toBe(technical ? text : undefined);
});
