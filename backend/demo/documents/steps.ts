/*
 * Turns the pieces into an ordered list of requests that fill the demonstration library, then one
 * step that lets their reading begin. A step's `body` is a function of what is already known,
 * because it needs ids that exist only once earlier steps have run. Order therefore matters: a
 * document is deposited before it is deleted, reported as failed or named as a duplicate, and a
 * batch is filled before it is cancelled.
 */
import { randomUUID } from 'node:crypto';
import { release_runs } from '../held-runs.ts';
import { MATTERS } from '../matters.ts';
import type { Known, Step } from '../step.ts';
import { DISMISSAL_PIECES, RECOVERY_PIECES, SALE_PIECES } from './businesses.ts';
import { DIVORCE_PIECES, ESTATE_PIECES } from './families.ts';
import { MISTAKEN_PIECES, papers_of } from './firm-papers.ts';
import type { Piece } from './piece.ts';
import { BUILDING_PIECES, LEASE_DRAFT, LEASE_PIECES, PERMIT_PIECES } from './property.ts';
import { content_of } from './write-file.ts';

type Matter = keyof typeof MATTERS;

/**
 * The category is sent with the matter's own pieces only; the letter and invoice from papers_of
 * are deposited without one.
 */
const FILED: [matter: Matter, category: string, pieces: Piece[]][] = [
  ['bail', 'Baux commerciaux', LEASE_PIECES],
  ['succession', 'Successions', ESTATE_PIECES],
  ['licenciement', 'Licenciements', DISMISSAL_PIECES],
  ['divorce', 'Droit de la famille, des personnes et de leur patrimoine', DIVORCE_PIECES],
  ['cession', 'Droit des sociétés', SALE_PIECES],
  ['redressement', 'Entreprises en difficulté', RECOVERY_PIECES],
  ['chantier', 'Construction', BUILDING_PIECES],
  ['permis', 'Droit public', PERMIT_PIECES],
];

const UNREADABLE = 'Photographies des fissures (numérisation)';

/** A batch's id is chosen by the client. These are made from a record's id, so that every start finds the same. */
const batch = ({ id_of }: Known, matter: Matter, libelle: string) => ({ id: id_of(matter), libelle });
/**
 * The two batches borrow the ids of different matters, so cancelling the mistaken one leaves this
 * one alone.
 */
const expert_batch = (known: Known) => batch(known, 'chantier', 'Pièces de la résidence Les Gentianes');
const mistaken_batch = (known: Known) => batch(known, 'permis', 'Dossier Secrétariat, importé par erreur');

/**
 * The step is named after the piece's title, which later steps pass to `id_of`; titles must
 * therefore be unique. Without a matter, the author falls back to 'ines' and no `dossier_id` is
 * sent.
 */
const deposit = (piece: Piece, matter: Matter | null, fields: (known: Known) => object = () => ({})): Step => ({
  ...{ name: piece.title, path: 'ingest-document', made: 'document_id', is_held: true },
  author: matter ? MATTERS[matter].author : 'ines',
  body: (known) => ({
    ...{ title: piece.title, ...content_of(piece), ...fields(known) },
    ...(matter && { dossier_id: known.id_of(matter) }),
  }),
});

/**
 * Relies on the signed lease being the first of LEASE_PIECES.
 */
const LEASE = LEASE_PIECES[0]?.title ?? '';
/**
 * Must equal, dash included, the title papers_of builds for this client.
 */
const TRASHED = 'Facture – Coteaux Vivants';

/** They are in the library at once, and are read from `READING_STEP` on. */
export const DOCUMENT_STEPS: Step[] = [
  ...MISTAKEN_PIECES.map((piece) => deposit(piece, null, (known) => ({ lot: mistaken_batch(known) }))),
  {
    ...{ name: 'Lot annulé', path: 'document-lifecycle' },
    body: (known) => ({ action: 'annuler-lot', lot_id: mistaken_batch(known).id }),
  },
  ...FILED.flatMap(([matter]) => papers_of(matter).map((piece) => deposit(piece, matter))),
  {
    ...{ name: `${TRASHED} à la corbeille`, path: 'document-lifecycle' },
    body: ({ id_of }) => ({ action: 'delete', document_id: id_of(TRASHED) }),
  },
  {
    ...{ name: UNREADABLE, path: 'ingest-document', author: 'hugo', made: 'document_ids.0' },
    // Reserves a place for a file without sending its bytes; the next step reports the upload as
    // failed, which needs the id obtained here.
    body: (known) => ({
      ...{ reserve_uploads: true, lot: expert_batch(known) },
      items: [{ title: UNREADABLE, size_bytes: 3_480_000, file_mime: 'image/tiff', cle: randomUUID() }],
    }),
  },
  {
    ...{ name: `${UNREADABLE} en échec`, path: 'ingest-document', author: 'hugo' },
    body: ({ id_of }) => ({
      report_uploads: true,
      items: [{ document_id: id_of(UNREADABLE), etat: 'echec', code: 'ENVOI_REFUSE_FORMAT' }],
    }),
  },
  ...FILED.flatMap(([matter, category, pieces]) =>
    pieces.map((piece) =>
      deposit(piece, matter, (known) => ({
        categories_primary: [category],
        ...(matter === 'chantier' && { lot: expert_batch(known) }),
      })),
    ),
  ),
  deposit(LEASE_DRAFT, 'bail', ({ id_of }) => ({ doublon_acquitte: { documents_ecartes: [id_of(LEASE)] } })),
];

/** The worker processes them like any other deposit: dates, tags and mentions are what it finds in them. */
export const READING_STEP: Step = { name: 'Lecture des documents', work: release_runs };
