/*
 * Fetches the official notices published about a company, newest first, and reshapes them for the
 * contract. The prepare step filters the register by SIREN; the run step converts each record and
 * compares the page with the source's total. A notice's text is pieced together from several
 * fields of encoded JSON, then cut to a maximum length and marked as unreliable. Each notice also
 * says whether its own register numbers agree with the SIREN that was asked for.
 */
import { NOTICE_TEXT_MAX, PUBLIC_NOTICES_CALL, type PublicNotice } from '#contract/directory/open-data.ts';
import { define_operation } from '../../http/operation.ts';
import { type Json, number_or_null, objects_in, read_allowed_source, text_or_null } from './public-source.ts';

/** The official bulletin of civil and commercial notices. */
const ADDRESS =
  'https://bodacc-datadila.opendatasoft.com/api/explore/v2.1/catalog/datasets/annonces-commerciales/records';
const RESULTS_DEFAULT = 25;

export const public_notices = define_operation({
  ...PUBLIC_NOTICES_CALL,
  rights: 'member',
  action: 'entites_opendata.annonces_publiques',
})
  .prepare(({ request: { siren, limite = RESULTS_DEFAULT }, transact }) => {
    // Only digits are kept, so "123 456 789" becomes registre="123456789" and no quotation mark
    // from the request can end the quoted value early.
    const where = `registre="${siren.replace(/\D/g, '')}"`;
    return read_allowed_source(transact, ADDRESS, { where, order_by: 'dateparution desc', limit: limite });
  })
  .run(async ({ request, prepared }) => {
    if (!prepared.disponible) return { annonces: [], total_source: null, tronque: false, ...prepared };
    const annonces = objects_in(prepared.data['results']).map((record) => public_notice(record, request.siren));
    const total_source = number_or_null(prepared.data['total_count']);
    // A total of 40 with 25 notices returned gives true. Without a numeric total nothing can be
    // concluded, and the result is false.
    const tronque = total_source !== null && total_source > annonces.length;
    return { annonces, total_source, tronque, disponible: true, motif: null };
  });

/**
 * Both sides of the SIREN comparison must be bare digits, hence the clean-up of `siren` here. The
 * text is null when no field yields any, and `tronque` is measured on the full text, before the
 * cut.
 */
export function public_notice(record: Json, siren: string): PublicNotice {
  const content = notice_text(record);
  return {
    id: text_or_null(record['id']),
    date_parution: text_or_null(record['dateparution']),
    famille: text_or_null(record['familleavis_lib']),
    famille_code: text_or_null(record['familleavis']),
    type_avis: text_or_null(record['typeavis_lib']),
    numero_annonce: number_or_null(record['numeroannonce']),
    tribunal: text_or_null(record['tribunal']),
    commercant: text_or_null(record['commercant']),
    ville: text_or_null(record['ville']),
    code_postal: text_or_null(record['cp']),
    url: text_or_null(record['url_complete']),
    texte:
      content === ''
        ? null
        : {
            contenu: content.slice(0, NOTICE_TEXT_MAX),
            source: 'bodacc',
            fiable: false,
            tronque: content.length > NOTICE_TEXT_MAX,
          },
    concordance_siren: agreement(record['registre'], siren.replace(/\D/g, '')),
  };
}

/** Whether the notice mentions the requested SIREN, with or without spaces. */
function agreement(register: unknown, siren: string): PublicNotice['concordance_siren'] {
  // The register field may be a list or a single value; a missing one becomes a list with one
  // empty string.
  const numbers = (Array.isArray(register) ? register : [register]).map((value) =>
    (text_or_null(value) ?? '').replace(/\D/g, ''),
  );
  // This test has to come first: without any digits to compare, the next line would answer
  // 'divergent' for a notice that simply names no number.
  if (numbers.every((number) => number === '')) return 'non_verifiable';
  return numbers.includes(siren) ? 'concordant' : 'divergent';
}

/** The fields of a notice that describe the event. Each is a JSON object encoded as a string. */
const CONTENT_FIELDS = ['jugement', 'modificationsgenerales', 'acte', 'radiationaurcs', 'depot', 'divers'];

/**
 * The order of `CONTENT_FIELDS` is the order of the text. An absent field yields nothing, so it
 * leaves no blank line.
 */
const notice_text = (record: Json) => CONTENT_FIELDS.flatMap((field) => texts_in(parsed(record[field]))).join('\n');

function parsed(value: unknown): unknown {
  if (typeof value !== 'string') return value;
  try {
    return JSON.parse(value);
  } catch {
    return value; // Some notices hold plain text there.
  }
}

/** Notices are nested a few levels deep; thousands would overflow the stack. */
const DEPTH_MAX = 10;

/**
 * Collects the strings of a nested value depth first, in key order, and ignores numbers, booleans
 * and strings under two characters. The string test precedes the depth test, so text found at the
 * depth limit is kept while an object there is dropped.
 */
function texts_in(value: unknown, depth = 0): string[] {
  if (typeof value === 'string') return value.trim().length > 1 ? [value.trim()] : [];
  if (typeof value !== 'object' || value === null || depth === DEPTH_MAX) return [];
  return Object.values(value).flatMap((part) => texts_in(part, depth + 1));
}
