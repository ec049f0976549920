import type { DuplicateCandidate } from '#contract/documents/comparison-and-duplicates.ts';
import type { DuplicateMeasure, DuplicateVerdict } from '#contract/documents/duplicate-verdict.ts';
import type { Work } from '../database/open.ts';
import type { FirmTransaction } from '../database/transaction.ts';
import { is_beginning, is_short, make_likeness, type TextFingerprint, text_fingerprint } from './near-text.ts';
import { KNOWN_DATE } from './search/document-filters.ts';
import { SHORT_TEXT } from './work-on-text.ts';

/** A file to check for duplicates, and its own document if it has one. The beginning of its text is enough. */
export type ComparedFile = {
  file_sha256: string;
  /** Its fingerprint takes several milliseconds: who has made it already gives it too. */
  text?: { sha256: string; prefix: string; fingerprint?: TextFingerprint };
  document_id?: string;
};

export type FoundDuplicates = {
  verdict: DuplicateVerdict['verdict'];
  measure: DuplicateMeasure;
  /** Those with the same file or text first, then the texts that are most alike. */
  candidates: DuplicateCandidate[];
};

/** Maximum number of candidate texts compared. */
const COMPARED_MAX = 200;

type Transact = <T>(work: Work<FirmTransaction, T>) => Promise<T>;

/** Compares texts between its transactions, so as not to block other writers. */
export async function find_duplicates(
  transact: Transact,
  file: ComparedFile,
  threshold: number,
): Promise<FoundDuplicates> {
  const same = await transact((tx) => read_same_content(tx, file));
  const fingerprint = file.text && (file.text.fingerprint ?? text_fingerprint(file.text.prefix.slice(0, SHORT_TEXT)));
  const unmeasured = (motif: DuplicateMeasure['motif']) =>
    found(same, [], { disponible: false, motif, candidats_examines: 0, scan_plafonne: false });
  if (!fingerprint) return unmeasured(file.text ? 'texte_trop_court' : 'texte_indisponible');

  const known = [...same.map(({ document_id }) => document_id), ...(file.document_id ? [file.document_id] : [])];
  const compared = await transact((tx) => read_comparable(tx, fingerprint.bandes, known));
  const likeness_of = make_likeness(fingerprint.prefixe);
  const near = compared
    .map(({ prefixe, ...candidate }) => ({
      ...candidate,
      match: 'near' as const,
      similarite: likeness_of(prefixe),
      debut_seul: [fingerprint.prefixe, prefixe].some(is_beginning),
    }))
    .filter(({ similarite }) => similarite >= threshold)
    .sort((one, other) => other.similarite - one.similarite);
  if (near.length === 0 && is_short(fingerprint.prefixe)) return unmeasured('texte_trop_court');
  return found(same, near, {
    disponible: true,
    motif: null,
    candidats_examines: compared.length,
    scan_plafonne: compared.length + known.length >= COMPARED_MAX,
  });
}

function found(same: SameContent[], near: DuplicateCandidate[], measure: DuplicateMeasure): FoundDuplicates {
  const verdict = same[0]?.verdict ?? (near.length > 0 ? 'quasi' : 'aucun');
  return { verdict, measure, candidates: [...same.map(({ verdict: _, ...candidate }) => candidate), ...near] };
}

type SameContent = DuplicateCandidate & { verdict: DuplicateVerdict['verdict'] };

const NEIGHBOUR = `documents.id as document_id, title as titre, status as statut, deleted_at is not null as en_corbeille,
  documents.created_at as cree_le, ${KNOWN_DATE} as document_date`;

/**
 * Documents with the same bytes, and those outside the trash with the same text. Two files with the same text are near
 * duplicates: a signature, a stamp, photographs and comments are no text. A document that has no file takes the given one
 * as its original. Those that block the deposit come first.
 */
function read_same_content(
  tx: FirmTransaction,
  { file_sha256, text, document_id }: ComparedFile,
): Promise<SameContent[]> {
  return tx.rows<SameContent>(
    `with candidate as (
       select document_id as id from fichiers where sha256 = $1
       union
       select id from documents where text_hash in ($1, $2)
     ), compared as (
       select documents.*, content_hash = $1 or coalesce(sha256 = $1, true) as is_same
       from documents join candidate using (id) left join fichiers on document_id = documents.id
       where (content_hash = $1 or text_hash in ($1, $2)) and documents.id is distinct from $3
     )
     select ${NEIGHBOUR}, 1 as similarite, case content_hash when $1 then 'binary' else 'text' end as match,
       case
         when deleted_at is not null then 'exact_en_corbeille'
         when not is_same then 'quasi'
         when status in ('pending', 'processing') then 'exact_en_cours'
         else 'exact_actif'
       end as verdict
     from compared as documents where is_same or deleted_at is null
     order by deleted_at is not null, is_same desc, status in ('pending', 'processing'), created_at`,
    [file_sha256, text?.sha256 ?? file_sha256, document_id],
  );
}

type Comparable = Omit<DuplicateCandidate, 'match' | 'similarite'> & { prefixe: string };

function read_comparable(tx: FirmTransaction, bands: number[], known: string[]): Promise<Comparable[]> {
  return tx.rows<Comparable>(
    `select ${NEIGHBOUR}, prefixe
     from documents_par_bandes($1, $2) as near
     join documents_empreintes using (document_id) join documents on documents.id = near.document_id
     where deleted_at is null and documents.id <> all ($3)`,
    [bands, COMPARED_MAX, known],
  );
}
