/*
 * Renders the record comparison twice over one fixed payload, once read-only and once in merge
 * mode. A single field list feeds both the payload and the descriptor map, which keeps codes,
 * merge modes and labels in step. Each case owns its displayed column, kept record and choices,
 * passes them down with their setters, and prints them in a caption. A change therefore goes from
 * the comparison up to its case and comes back as props, without touching the other case.
 */
import { useState } from 'react';
import type { ComparisonCell, ComparisonField } from '#contract/documents/comparison-and-duplicates.ts';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import type { ComparisonChoices, RecordComparisonPayload } from '../comparison-rows.ts';
import { RecordComparison } from '../record-comparison.tsx';
import { Caption, PAGE_TITLE_CLASSES } from '../showcase-section.tsx';

/**
 * A `key` is also the name of a cell in the records below, so renaming one means renaming it in
 * `file_cells` and in the `cells` objects too. Each entry joins a display descriptor with its
 * `merge_mode`; the list covers `content`, `choice` and `union`.
 */
const FIELDS: readonly (FieldDescriptor & Pick<ComparisonField, 'merge_mode'>)[] = [
  { key: 'taille', label: 'Taille', type: 'number', numberFormat: 'file_size', merge_mode: 'content' },
  { key: 'pages', label: 'Pages', type: 'number', numberFormat: 'raw', merge_mode: 'content' },
  { key: 'date_fichier', label: 'Date du fichier', type: 'date', localeDate: true, merge_mode: 'content' },
  {
    key: 'type_fichier',
    label: 'Type',
    type: 'enum',
    enumValues: [
      { value: 'pdf', label: 'PDF' },
      { value: 'markdown', label: 'Markdown' },
    ],
    merge_mode: 'content',
  },
  { key: 'titre', label: 'Titre', type: 'text', merge_mode: 'choice' },
  { key: 'date_doc', label: 'Date du document', type: 'date', localeDate: true, merge_mode: 'choice' },
  { key: 'auteurs', label: 'Auteurs', type: 'text_array', icon: Icon.User, merge_mode: 'union' },
  { key: 'rubriques', label: 'Catégories', type: 'text_array', icon: Icon.Star, merge_mode: 'choice' },
  { key: 'mots_cles', label: 'Étiquettes', type: 'text_array', icon: Icon.Tag, merge_mode: 'choice' },
  { key: 'resume', label: 'Résumé', type: 'text', merge_mode: 'choice' },
  { key: 'rattachements', label: 'Rattachements', type: 'text_array', merge_mode: 'union' },
  { key: 'relations', label: 'Relations', type: 'text_array', merge_mode: 'union' },
];
/**
 * The same objects, indexed by `key`: `DESCRIPTORS.taille` is the entry labelled « Taille ». If
 * two fields shared a key, the later one would win silently.
 */
const DESCRIPTORS = Object.fromEntries(FIELDS.map((field) => [field.key, field]));

/**
 * Has to match a `record_id` of PAYLOAD: it is the record kept at the start, and the caption
 * prints 1 for it and 2 for any other id.
 */
const FIRST_ID = '11111111-1111-4111-a111-111111111111';
const SECOND_ID = '22222222-2222-4222-a222-222222222222';

/**
 * `origin` and `human` move together: `process` with false here, `person` with true in `typed`.
 */
const computed = (value: unknown): ComparisonCell => ({ state: 'value', value, origin: 'process', human: false });
const typed = (value: unknown): ComparisonCell => ({ state: 'value', value, origin: 'person', human: true });
/**
 * A cell with no `value`, whose `state` tells why. The payload uses `pending_processing`, `empty`
 * and `not_readable`.
 */
const absent = (state: ComparisonCell['state']): ComparisonCell => ({ state, origin: null, human: false });
/**
 * Covers the four fields whose merge mode is `content`, which each record fills as computed.
 */
const file_cells = (size: number, pages: number, date: string, type: string) => ({
  taille: computed(size),
  pages: computed(pages),
  date_fichier: computed(date),
  type_fichier: computed(type),
});
/**
 * Spread first in each record, so that a later property can override it: the last record ends with
 * `in_trash: true`, the other two keep false.
 */
const COMMON = { status: null, revision: null, in_trash: false };

/**
 * The new record first marks every field as pending, then overwrites some: of 12 fields, the four
 * file cells and the typed title are replaced, and seven stay pending. With the spreads reversed,
 * the pending cells would erase the real ones. The existing records add a similarity of 0.92 and a
 * null one, and a truncated `relations` cell that lists three values for a `total` of 4.
 */
const PAYLOAD: RecordComparisonPayload = {
  version: 1,
  fields: FIELDS.map(({ key, merge_mode }) => ({ code: key, merge_mode })),
  records: [
    {
      ...COMMON,
      role: 'new',
      record_id: null,
      label: 'conclusions-vasselin-v3.pdf',
      meta: { size_bytes: 412_000, date: '2026-11-02' },
      match: null,
      cells: {
        ...Object.fromEntries(FIELDS.map(({ key }) => [key, absent('pending_processing')])),
        ...file_cells(412_000, 18, '2026-11-02', 'pdf'),
        titre: typed('Conclusions récapitulatives'),
      },
    },
    {
      ...COMMON,
      role: 'existing',
      record_id: FIRST_ID,
      label: 'Conclusions en réponse',
      meta: { size_bytes: 288_000, date: '2026-10-14' },
      match: { kind: 'near', similarity: 0.92 },
      cells: {
        ...file_cells(288_000, 14, '2026-10-14', 'pdf'),
        titre: computed('Conclusions en réponse'),
        date_doc: computed('2026-10-12'),
        auteurs: computed(['Odile Marceau']),
        rubriques: typed(['Baux commerciaux']),
        mots_cles: computed(['bail', 'congé', 'éviction']),
        resume: computed('Le preneur conteste le congé et demande…'),
        rattachements: typed(['Vasselin c/ Tilleuls']),
        relations: {
          ...typed(['Minoterie Vasselin', 'SCI des Trois Tilleuls', 'Basile Thouvenot']),
          truncated: true,
          total: 4,
        },
      },
    },
    {
      ...COMMON,
      role: 'existing',
      record_id: SECOND_ID,
      label: 'Projet de conclusions',
      meta: { size_bytes: 250_000, date: '2026-09-01' },
      match: { kind: 'near', similarity: null },
      in_trash: true,
      cells: {
        ...file_cells(250_000, 11, '2026-09-01', 'markdown'),
        titre: computed('Projet de conclusions'),
        date_doc: computed('2026-08-28'),
        auteurs: absent('empty'),
        rubriques: computed(['Baux commerciaux', 'Procédure civile']),
        mots_cles: computed(['bail']),
        resume: absent('empty'),
        rattachements: typed(['Vasselin c/ Tilleuls']),
        relations: absent('not_readable'),
      },
    },
  ],
};

export function ComparaisonShowcase() {
  return (
    <Tooltip.Provider>
      <main
        id="comparaison-showcase"
        data-density="compact"
        className="mx-auto flex max-w-(--reading-width) flex-col gap-5 p-6"
      >
        <h1 className={PAGE_TITLE_CLASSES}>Comparaison de fiches — vitrine (brique dormante)</h1>
        <ComparisonCase id="lecture" title="Hors fusion — lecture seule" fusion={false} />
        <ComparisonCase id="fusion" title="En fusion — fiche gardée, valeurs à garder" fusion />
      </main>
    </Tooltip.Provider>
  );
}

/** Holds the user's choices, and prints them under the comparison. */
function ComparisonCase({ id, title, fusion }: { id: string; title: string; fusion: boolean }) {
  const [view, set_view] = useState(0);
  const [kept, set_kept] = useState(FIRST_ID);
  // Maps a field code to the chosen index. `onChoose` copies the map before writing, so React sees
  // a new object and the other choices survive: 1 for `titre`, then 2 for `resume`, prints
  // {"titre":1,"resume":2}. Choosing again for `titre` replaces its entry.
  const [choices, set_choices] = useState<ComparisonChoices>({});
  return (
    <section data-case={id} className="flex flex-col gap-2">
      <h2 className="font-semibold text-small">{title}</h2>
      <div className="w-[420px] max-w-full border border-border-subtle">
        <RecordComparison
          comparison={PAYLOAD}
          fieldDescriptor={DESCRIPTORS}
          fusion={fusion}
          view={view}
          onView={set_view}
          kept={kept}
          onKeep={set_kept}
          choices={choices}
          onChoose={(code, index) => set_choices({ ...choices, [code]: index })}
        />
      </div>
      <Caption>{`Colonne affichée : ${view} · fiche gardée : ${kept === FIRST_ID ? 1 : 2} · choix : ${JSON.stringify(choices)}`}</Caption>
    </section>
  );
}
