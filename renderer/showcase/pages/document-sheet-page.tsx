/*
 * Renders the record sheet of one invented document without a back end. A query client is seeded
 * once, when the module loads, with the entries the sheet would otherwise request, and
 * `FicheDocumentAutonome` puts that client and a matching company id around the sheet. The sheet
 * takes its values from one constant record, apart from the description, which lives in component
 * state so that an edit can be seen. Field definitions come from a single function used both for
 * seeding and for display, which keeps the two in step.
 */
import { useState } from 'react';
import { make_query_keys } from '#renderer/app/backend/query-keys.ts';
import {
  attach_cell_provenance,
  cell_provenance_key,
  cell_provenance_targets,
} from '#renderer/core/records/sheet/cell-provenance.ts';
import { MetaRow } from '#renderer/core/records/sheet/field-list.tsx';
import type { ProjectionInputCheck } from '#renderer/core/records/sheet/projection-checks.ts';
import { MetaLigneHorsGraphe } from '#renderer/core/records/sheet/projection-sheet.tsx';
import { SHEET_GRID_CLASSES } from '#renderer/core/views/cells/sheet-row.tsx';
import { format_date_pattern } from '#renderer/core/views/model/date-patterns.ts';
import { field_type_icon } from '#renderer/core/views/model/field-types.ts';
import { group_label, group_subpath } from '#renderer/core/views/model/group-paths.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { value_text } from '#renderer/core/views/model/unknown-values.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { projection_owner } from '#renderer/manifest/projection-lookups.ts';
import { DOCUMENT_STATUS_VALUES, document_field } from '#renderer/modules/documentation/data/document-fields.ts';
import { DOCUMENT_FIELD_KEYS, DOCUMENTS_TABLE_ID } from '#renderer/modules/documentation/data/document-tables.ts';
import { text_sections } from '#renderer/modules/documentation/reader/metadata-panel.tsx';
import type { DocumentMeta } from '#renderer/modules/documentation/reader/metadata-record.ts';
import { FieldRow } from '#renderer/modules/documentation/reader/metadata-technical.tsx';
import { DOCUMENT_PROJECTION } from '#renderer/modules/documentation/reader/metadata-writes.ts';
import { useAppearanceOrDefaults } from '#renderer/shell/state/shell-accessors.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { make_seeded_client } from '../fixture-cache.ts';
import { FixtureScope } from '../fixture-scope.tsx';
import { do_nothing, PAGE_CLASSES, PAGE_TITLE_CLASSES } from '../showcase-section.tsx';

const COMPANY_ID = 'showcase-fiche-document-local';
const USER_ID = 'showcase-fiche-document-user';
/**
 * Matched by index to the sections that `text_sections` returns, so the order here must follow the
 * order there.
 */
const TEXT_SECTION_SLOTS = ['meta-sub-resume', 'meta-sub-description', 'meta-sub-themes'];

/**
 * `satisfies` checks the record against `DocumentMeta` while keeping its own narrower types, so
 * `description` is known to be a string when it initialises the state below. The hash is 16
 * characters repeated 4 times, giving 64. `lot` is null on purpose of the empty row in
 * `RecordFacts`.
 */
const FICHE_DOCUMENT_FIXTURE = {
  id: '44444444-4444-4444-a444-444444444444',
  title: 'Note interne sur la résiliation du bail commercial',
  document_date: '2025-03-14',
  metadata: {
    summary:
      'La note examine les conditions de mise en œuvre de la clause résolutoire. Elle recommande de délivrer un commandement de payer avant toute assignation.',
  },
  description: 'Note préparée pour le rendez-vous avec le bailleur.',
  themes: ['Bail commercial', 'Clause résolutoire', 'Loyers impayés'],
  format: 'pdf',
  content_hash: '3f9a1c7be2d04865'.repeat(4),
  created_at: '2025-03-15T09:30:00Z',
  processed_at: '2025-03-15T09:31:12Z',
  updated_at: '2025-03-18T16:05:00Z',
  status: 'processed',
  categories_primary: [],
  categories_source: [],
  tags: [],
  dossiers: [],
  lot: null,
} satisfies DocumentMeta;

/**
 * Runs while the module loads. The function itself is hoisted, but the ids and the fixture it
 * reads are constants, so this line has to stay below them or loading throws a ReferenceError.
 */
const CLIENT = seeded_client();

/**
 * Called without an argument when the cache is seeded, since no translation hook can run at module
 * load, and with the translated lock reason when the sheet renders. `traced` is the two head
 * fields followed by the three texts, five in all; a field added to either group is therefore
 * seeded and displayed together.
 */
function sheet_fields(title_lock?: string) {
  const champs = [
    document_field(DOCUMENT_FIELD_KEYS.title, { editable: false, lockedReason: title_lock }),
    document_field(DOCUMENT_FIELD_KEYS.document_date, { type: 'date_precision', editable: false }),
  ];
  // The description is the one field made editable here, with its lock reason cleared. It has to
  // agree with `validate_description_input`, which accepts that same key and refuses the rest.
  const texts = {
    summary: document_field('resume_llm'),
    description: document_field(DOCUMENT_FIELD_KEYS.description, { editable: true, lockedReason: undefined }),
    themes: document_field('themes'),
  };
  return { champs, texts, traced: [...champs, ...Object.values(texts)] };
}

/** The origin of every traced field is seeded as unavailable, so that the sheet asks the back end for none. */
function seeded_client() {
  const client = make_seeded_client();
  // The same company id is given to `FixtureScope`. Keys built from another id would leave these
  // entries in the cache without the sheet ever finding them.
  const keys = make_query_keys(COMPANY_ID);
  client.setQueryData(keys.moduleFlags, {});
  client.setQueryData(keys.utilisateurCourantId, USER_ID);
  const traced = attach_cell_provenance(DOCUMENTS_TABLE_ID, sheet_fields().traced);
  // Query keys are compared by content, so the user and role must be serialised in exactly this
  // order: `["showcase-fiche-document-user","member"]`. A different role or order makes another
  // key, and the seeded origins would be missed.
  const scope = [...keys.cellProvenance.root, JSON.stringify([USER_ID, 'member'])];
  // One entry per target, for this document's id alone. A second document shown on this client
  // would need its own targets seeded too.
  for (const target of cell_provenance_targets(traced, [FICHE_DOCUMENT_FIXTURE.id])) {
    client.setQueryData([...scope, 'current_cell', cell_provenance_key(target)], { state: 'unavailable' });
  }
  return client;
}

/**
 * An accepted description is handed on as text through `value_text`. Any other key is refused with
 * a null reason, so no message accompanies the refusal.
 */
function validate_description_input(key: string, value: unknown): ProjectionInputCheck {
  return key === DOCUMENT_FIELD_KEYS.description ? { ok: true, valeur: value_text(value) } : { ok: false, motif: null };
}

export function FicheDocumentShowcase() {
  return (
    <Tooltip.Provider>
      <section id="fiche-document" className={PAGE_CLASSES}>
        <h2 className={PAGE_TITLE_CLASSES}>Documentation : fiche d’un document (Général, Technique ouvert)</h2>
        <div
          data-showcase="fiche-document"
          className="w-(--row-panel-width) border border-border-subtle bg-surface-core"
        >
          <FicheDocumentAutonome />
        </div>
      </section>
    </Tooltip.Provider>
  );
}

/** The sheet of the fixture document on its own cache and firm, for any gallery page to mount. */
export function FicheDocumentAutonome() {
  // The client belongs to the module, so two sheets mounted at once share one cache. The edited
  // description does not travel with it: it is state of the inner component, and a new mount
  // starts again from the fixture text.
  return (
    <FixtureScope client={CLIENT} company_id={COMPANY_ID}>
      <FicheDocumentVitrine />
    </FixtureScope>
  );
}

function FicheDocumentVitrine() {
  const t = useTranslate();
  const { id, title, document_date } = FICHE_DOCUMENT_FIXTURE;
  const [description, set_description] = useState(FICHE_DOCUMENT_FIXTURE.description);
  const { champs, texts, traced } = sheet_fields(t('documentation.document_meta_panel.title_locked'));

  // Takes the place of the write to the back end: it receives the `p_description` argument, stores
  // it as text and returns an empty result. The new state then reaches the text section, the row
  // and the writer context in the same render, so the three cannot disagree.
  function update_document_taxonomy({ p_description }: Row) {
    set_description(value_text(p_description));
    return {};
  }

  // The spread puts the edited description over the fixture's. Slots are then given by position:
  // index 1 receives `meta-sub-description`, and a section at index 3 would receive undefined.
  // Leaving a section out earlier in the list would shift the names of those after it.
  const general = text_sections({ ...FICHE_DOCUMENT_FIXTURE, description }, texts, t).map((section, index) => ({
    ...section,
    'data-slot': TEXT_SECTION_SLOTS[index],
  }));
  // These two subsections are ready-made elements that read the constant record directly, so an
  // edit of the description does not change them.
  const technical = [
    { titre: group_subpath(group_label('technical › file')), 'data-slot': 'meta-sub-fichier', contenu: <FileFacts /> },
    { titre: t('core.meta_field_groups.technical'), 'data-slot': 'meta-sub-record', contenu: <RecordFacts /> },
  ];
  // The adapter's name is the link between an edit and `update_document_taxonomy` above, so both
  // must be renamed together. The date is passed as an object with its precision because
  // `sheet_fields` declares that field as `date_precision`. Results, refusals and errors go to
  // `do_nothing`; the visible effect of an edit comes from the state alone.
  return (
    <MetaLigneHorsGraphe
      module_id={projection_owner(DOCUMENT_PROJECTION)}
      projection_id={DOCUMENT_PROJECTION}
      record_key={id}
      table={DOCUMENTS_TABLE_ID}
      panels_in_inspector
      presentation="groups"
      champs={champs}
      provenance_fields={traced}
      row={{ title, document_date: { date: document_date, precision: 'jour' }, description }}
      writer_context={{ id, document_id: id, date_source: 'user', categories_primary: [], tags: [], description }}
      writer_adapters={{ update_document_taxonomy }}
      valider_saisie={validate_description_input}
      on_refus={do_nothing}
      on_ecriture={do_nothing}
      on_erreur={do_nothing}
      on_en_cours={do_nothing}
      group_props={{
        regime: 'consultation',
        filetHaut: false,
        typeDeTable: 'entites',
        groupesOuverts: ['general', 'technical'],
        extras: { general: { sousSections: general }, technical: { sousSections: technical } },
      }}
    />
  );
}

function FileFacts() {
  const t = useTranslate();
  // The badge's text is written out in the markup, whereas the rows below read the fixture;
  // changing `format` there changes the row and not the badge.
  const { id, format, content_hash } = FICHE_DOCUMENT_FIXTURE;
  return (
    <dl className={SHEET_GRID_CLASSES}>
      <MetaRow label={t('documentation.document_meta_panel.source_file')} icone={field_type_icon('enum')}>
        <span data-slot="fichier-source">
          <Badge size="compact" tone="success">
            PDF
          </Badge>
        </span>
      </MetaRow>
      <FieldRow field="format">{format}</FieldRow>
      <FieldRow field="id" label={t('documentation.document_meta_panel.identifier')} code>
        <code data-slot="meta-document-id">{id}</code>
      </FieldRow>
      <FieldRow field="content_hash" code>
        <code data-slot="meta-empreinte">{content_hash}</code>
      </FieldRow>
    </dl>
  );
}

function RecordFacts() {
  const t = useTranslate();
  const { dateFormat } = useAppearanceOrDefaults();
  // Undefined when the status is not among the known values. The badge then has no tone and shows
  // the raw status code in place of a label.
  const status = DOCUMENT_STATUS_VALUES.find(({ value }) => value === FICHE_DOCUMENT_FIXTURE.status);
  // The first 10 characters keep the day as written: `2025-03-15T09:30:00Z` becomes `2025-03-15`,
  // with no shift to the local time zone. `relative: false` comes after the user's format in the
  // spread, so it wins and the output stays an absolute date.
  return (
    <dl className={SHEET_GRID_CLASSES}>
      {(['created_at', 'processed_at', 'updated_at'] as const).map((field) => (
        <FieldRow key={field} field={field}>
          {format_date_pattern(FICHE_DOCUMENT_FIXTURE[field].slice(0, 10), { ...dateFormat, relative: false })}
        </FieldRow>
      ))}
      <FieldRow field="status">
        <Badge size="compact" tone={status?.tone} className="self-start">
          {status?.label ?? FICHE_DOCUMENT_FIXTURE.status}
        </Badge>
      </FieldRow>
      <FieldRow field="lot" empty={t('documentation.document_meta_panel.no_batch')}>
        {FICHE_DOCUMENT_FIXTURE.lot}
      </FieldRow>
    </dl>
  );
}
