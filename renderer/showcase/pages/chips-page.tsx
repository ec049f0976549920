/*
 * Shows chips in the places where they appear: table cells, vertical sheets, a metadata panel and
 * a picker. The samples are built once at load from the chip fixtures, and the page maps over
 * them. Nearly all of it is static; the picker block at the end holds the one piece of state, the
 * chosen picker state, and feeds that state's props to a single picker. Sections for proposed
 * values and relations come from a neighbouring module.
 */
import { useState } from 'react';
import { LignesDeFamille } from '#renderer/core/records/sheet/family-rows.tsx';
import { chip_icon } from '#renderer/core/views/cells/cell-rules.ts';
import { ChipList } from '#renderer/core/views/cells/chip-list.tsx';
import { ChipPicker, type ChipPickerProps } from '#renderer/core/views/cells/chip-picker.tsx';
import { CHIP_TEXT_CLASSES, SHRINKING_CHIP_CLASSES } from '#renderer/core/views/cells/value-chip.tsx';
import type { ValueChip } from '#renderer/core/views/model/types.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import type { BadgeTone } from '#renderer/ui/badge-tones.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Tag } from '#renderer/ui/tag.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { derive_badge_colors, format_oklch } from '../badge-colors.ts';
import {
  Caption,
  do_nothing,
  PAGE_CLASSES,
  PAGE_TITLE_CLASSES,
  ROW_CLASSES,
  ShowcaseSection,
} from '../showcase-section.tsx';
import { BadgeCellFrame, CellWidthRow, SHEET_BOX_CLASSES, SHEET_ROW_CLASSES } from './badge-cells.tsx';
import { CATEGORY_FIELD, chips_of, ORIGINS, RELATION_DESCRIPTORS, SHEET_ROW, TAG_FIELD } from './chip-fixtures.ts';
import { RelationProposalsSection, ValueProposalsSection } from './proposals-page.tsx';

/**
 * The tone is the React key of each cell, so a tone may appear once.
 */
const TONE_SAMPLES: readonly { tone: BadgeTone; label: string }[] = [
  { tone: 'success', label: 'Traité' },
  { tone: 'warning', label: 'En attente' },
  { tone: 'error', label: 'Échec' },
  { tone: 'info', label: 'Information' },
  { tone: 'candidate', label: 'Proposée' },
  { tone: 'confidential', label: 'Confidentiel' },
  { tone: 'neutral', label: 'Brouillon' },
];

/**
 * Position matters: the first label is long on purpose of width, and the merged rows below take
 * `slice(1, 3)` to leave it out and keep the two that follow.
 */
const CATEGORIES = chips_of(ORIGINS.categories, [
  'Droit des entreprises en difficulté et procédures collectives',
  'Droit des sociétés',
  'Baux commerciaux',
  'Droit social',
]);
/**
 * The caption in CELL_ROWS says seven values, so the count there follows this list.
 */
const TAGS = chips_of(ORIGINS.tags, ['bail', 'caution', 'référé', 'appel', 'dol', 'préavis', 'saisie']);
/**
 * An origin made on the spot, without an `origineLabel`, for a plain field that belongs to none of
 * the ORIGINS.
 */
const GIVEN_NAMES = chips_of({ origine: 'prenoms', iconOrigine: Icon.Tag }, ['Odile', 'Marie', 'Jeanne', 'Léonie']);
/**
 * Five chips from three origins, kept grouped by origin and in the order the caption of their row
 * announces.
 */
const RELATION_VALUES = [
  ...chips_of(ORIGINS.matters, ['Vasselin c/ Tilleuls']),
  ...chips_of(ORIGINS.persons, ['Odile Marceau', 'Basile Thouvenot']),
  ...chips_of(ORIGINS.documents, ['Assignation', 'Bail du 3 mars']),
];
/**
 * These chips carry a tone but no origin and no icon, unlike those made by `chips_of`.
 */
const TONED_VALUES: readonly ValueChip[] = [
  { label: 'Traité', tone: 'success' },
  { label: 'Confidentiel', tone: 'confidential' },
  { label: 'Proposée', tone: 'candidate' },
];

/**
 * Captions serve as React keys and must differ. `merged` tells the chip list that its column joins
 * several fields. The fourth and fifth rows go together: the fourth mixes two categories with
 * seven tags, nine chips in all, while the fifth holds the same two categories alone in a merged
 * column, to show that the icon stays even with one origin.
 */
const CELL_ROWS = [
  { caption: 'Catégories seules (colonne simple, libellés longs)', chips: CATEGORIES, merged: false },
  { caption: 'Étiquettes seules (sept valeurs courtes)', chips: TAGS, merged: false },
  { caption: 'Champ simple (prénoms)', chips: GIVEN_NAMES, merged: false },
  {
    caption: 'Colonne FUSIONNÉE Classification (Catégories puis Étiquettes)',
    chips: [...CATEGORIES.slice(1, 3), ...TAGS],
    merged: true,
  },
  {
    caption: "Même colonne fusionnée, ligne mono-origine (Catégories seules) : l'icône reste",
    chips: CATEGORIES.slice(1, 3),
    merged: true,
  },
  { caption: 'Colonne FUSIONNÉE Relations (Dossiers, Personnes, Documents)', chips: RELATION_VALUES, merged: true },
  {
    caption: 'États mélangés (Badge et Tag dans la même rangée)',
    chips: [...TONED_VALUES, ...TAGS.slice(0, 2)],
    merged: false,
  },
];

/** Pale tints, greys, saturated colours (one outside sRGB) and dark ones. */
const DERIVATION_SAMPLES = (
  [
    [0.962, 0.002, 96],
    [0.93, 0.03, 145],
    [0.94, 0.04, 85],
    [0.92, 0.035, 28],
    [0.93, 0.025, 225],
    [0.92, 0.03, 310],
    [0.8, 0.003, 96],
    [0.7, 0.003, 96],
    [0.6, 0.003, 96],
    [0.65, 0.12, 55],
    [0.62, 0.12, 145],
    [0.55, 0.17, 262],
    [0.63, 0.25, 29],
    [0.95, 0.19, 105],
    [0.28, 0.04, 145],
    [0.22, 0.003, 96],
  ] as const
).map(([l, c, h]) => format_oklch({ l, c, h }));

/**
 * The classification counterpart of RELATION_DESCRIPTORS; the sheet sample picks one or the other
 * by family.
 */
const CLASSIFICATION_DESCRIPTORS = [CATEGORY_FIELD, TAG_FIELD];

/** Badges and tags in cells, sheets and pickers. */
export function ChipsShowcase() {
  // The zero delay makes tooltips open at once on the whole page. CellWidthRow receives a function
  // that builds the chip list, not a finished element, so it decides itself when and how often to
  // build it. The six sheets cover both families, grouped and not, in consultation, then relations
  // alone in creation.
  return (
    <Tooltip.Provider delayDuration={0}>
      <main id="chips-showcase" data-density="compact" className={PAGE_CLASSES}>
        <h1 className={PAGE_TITLE_CLASSES}>Cellules à badges — vitrine</h1>
        <ShowcaseSection id="chips-etats" title="États (Badge compact, une cellule par ton)">
          <div className="flex flex-wrap gap-1">
            {TONE_SAMPLES.map(({ tone, label }) => (
              <BadgeCellFrame key={tone} width={140}>
                <Badge size="compact" tone={tone}>
                  {label}
                </Badge>
              </BadgeCellFrame>
            ))}
          </div>
        </ShowcaseSection>
        <ShowcaseSection id="chips-cellules" title="Cellules de tableau (ChipOverflow), colonnes de 140, 220 et 340 px">
          {CELL_ROWS.map(({ caption, chips, merged }) => (
            <CellWidthRow key={caption} caption={caption}>
              {() => <ChipList items={chips} colonneFusionnee={merged} />}
            </CellWidthRow>
          ))}
        </ShowcaseSection>
        <ShowcaseSection
          id="chips-derivation"
          title="Dérivation : on ne choisit que le fond, bordure et texte en sortent"
        >
          <div className="grid grid-cols-4 gap-4">
            {DERIVATION_SAMPLES.map((color) => (
              <DerivationSample key={color} color={color} />
            ))}
          </div>
        </ShowcaseSection>
        <ShowcaseSection id="chips-fiche" title="Fiche verticale (320 px) : le titre du groupe est la ligne regroupée">
          <div className={SHEET_ROW_CLASSES}>
            <VerticalSheetSample family="classification" grouped />
            <VerticalSheetSample family="classification" />
            <VerticalSheetSample family="relations" grouped />
            <VerticalSheetSample family="relations" />
            <VerticalSheetSample family="relations" grouped creation />
            <VerticalSheetSample family="relations" creation />
          </div>
        </ShowcaseSection>
        <ValueProposalsSection />
        <RelationProposalsSection />
        <ShowcaseSection
          id="chips-panneau"
          title="Panneau Métadonnées (enveloppé, 280 px) : un champ par rangée, pas d'icône par valeur"
        >
          <div className={SHEET_ROW_CLASSES}>
            <MetadataPanelBox values={CATEGORIES.slice(0, 3)} merged={false} />
            <MetadataPanelBox values={TAGS.slice(0, 5)} merged={false} />
          </div>
        </ShowcaseSection>
        <ChipPickerStates />
      </main>
    </Tooltip.Provider>
  );
}

/**
 * Starts from a background colour alone; the border, the text colour and the contrast all come
 * from the derivation.
 */
function DerivationSample({ color }: { color: string }) {
  const colors = derive_badge_colors(color);
  // A colour that cannot be derived shows nothing, so its place in the grid closes up and the
  // samples after it move forward.
  if (!colors) return null;
  const { fond, bordure, texte, contraste } = colors;
  // Colours go through an inline style because they are computed at run time, when no Tailwind
  // class exists for them. The contrast keeps two decimals, so a ratio of 7 reads 7.00:1.
  return (
    <div className="flex flex-col items-start gap-1">
      <Tag style={{ backgroundColor: fond, borderColor: bordure, color: texte }}>Exemple de badge</Tag>
      <p className="font-mono text-meta text-text-secondary">
        {`fond ${fond} · bord ${bordure} · texte ${texte} · ${contraste.toFixed(2)}:1`}
      </p>
    </div>
  );
}

type VerticalSheetSampleProps = { family: 'classification' | 'relations'; grouped?: boolean; creation?: boolean };

/**
 * Both flags default to false, which gives an ungrouped sheet in consultation. `creation` changes
 * two things at once: the regime, and whether a handler for removing relations is passed.
 */
function VerticalSheetSample({ family, grouped = false, creation = false }: VerticalSheetSampleProps) {
  // Classification and relations read the same SHEET_ROW; the descriptors alone decide which of
  // its properties appear.
  return (
    <div data-showcase="fiche-verticale" className={SHEET_BOX_CLASSES}>
      <LignesDeFamille
        famille={family}
        descriptors={family === 'relations' ? RELATION_DESCRIPTORS : CLASSIFICATION_DESCRIPTORS}
        row={SHEET_ROW}
        regime={creation ? 'creation' : 'consultation'}
        groupedByDefault={grouped}
        onRetirerRelation={creation ? do_nothing : undefined}
      />
    </div>
  );
}

/**
 * Draws the tags directly and lets them wrap, where the table cells go through ChipList. The label
 * is the React key, so the values passed in must have distinct labels.
 */
function MetadataPanelBox({ values, merged }: { values: readonly ValueChip[]; merged: boolean }) {
  // The icon is chosen by `chip_icon` from the chip and the `merged` flag, so a panel with one
  // field per row passes false.
  return (
    <div className="flex w-[280px] flex-wrap gap-1 rounded-sm border border-border-subtle p-2">
      {values.map((chip) => (
        <Tag key={chip.label} size="compact" icon={chip_icon(chip, merged)} className={SHRINKING_CHIP_CLASSES}>
          <span className={CHIP_TEXT_CLASSES}>{chip.label}</span>
        </Tag>
      ))}
    </div>
  );
}

/**
 * One entry of the picker block: an id, the text of its button, and the props that put the picker
 * in that state.
 */
type PickerState = {
  id: string;
  label: string;
  /**
   * Limited to the props that vary between states. Value, label, anchor and callbacks are set once
   * where the picker is rendered.
   */
  props: Pick<ChipPickerProps, 'options' | 'recherche' | 'onCreateOption'>;
};

/**
 * Serves both as the initial options and as the search result of the first state.
 */
const MATTER_OPTIONS = [
  { value: 'vasselin', label: 'Dossier Vasselin' },
  { value: 'marceau', label: 'Dossier Marceau' },
];
/**
 * The executor calls neither resolve nor reject, so the promise stays pending for good and the
 * picker remains in its waiting state. `Promise<never>` fits wherever a promise of some result is
 * expected, which lets one function serve both the search and the creation.
 */
const never_answer = () => new Promise<never>(do_nothing);

/**
 * The tuple type promises at least one entry, so `PICKER_STATES[0]` is a PickerState even when
 * unchecked index access is on. The searches ignore what is typed: the first one returns the same
 * two matters for any text. The failing one creates its rejected promise when called, not at load,
 * so no rejection is left unhandled before a search starts. The last state has no search at all,
 * just a creation that never ends.
 */
const PICKER_STATES: readonly [PickerState, ...PickerState[]] = [
  {
    id: 'liste',
    label: 'Liste',
    props: {
      options: MATTER_OPTIONS,
      recherche: { rechercher: async () => ({ options: MATTER_OPTIONS, tronque: false }) },
    },
  },
  { id: 'attente', label: 'Recherche en cours', props: { options: [], recherche: { rechercher: never_answer } } },
  {
    id: 'vide',
    label: 'Aucun résultat',
    props: { options: [], recherche: { rechercher: async () => ({ options: [], tronque: false }) } },
  },
  {
    id: 'erreur',
    label: 'Erreur',
    props: { options: [], recherche: { rechercher: () => Promise.reject(new Error('Source indisponible (fixture)')) } },
  },
  { id: 'creation', label: 'Création en cours', props: { options: [], onCreateOption: never_answer } },
];

function ChipPickerStates() {
  // Holds the entry itself, not its id, so the buttons find the pressed one by comparing objects.
  // That works because the entries are built once at module level.
  const [current, set_current] = useState(PICKER_STATES[0]);
  // The picker's key changes with the state, so React mounts a new one on each switch. Without it,
  // typed text or a search still pending from the previous state could carry over. The value stays
  // null and committing does nothing, so picking an option leaves no trace here.
  return (
    <ShowcaseSection id="chips-recherche" title="Recherche et création de badges">
      <Caption>
        Choisir un état, puis saisir au moins deux caractères dans le sélecteur. Pour la création, cliquer sur « Créer
        ».
      </Caption>
      <div className={ROW_CLASSES}>
        {PICKER_STATES.map((state) => (
          <Button
            key={state.id}
            size="sm"
            variant={state === current ? 'primary' : 'secondary'}
            aria-pressed={state === current}
            onClick={() => set_current(state)}
          >
            {state.label}
          </Button>
        ))}
      </div>
      {/* The picker stays open under its anchor, and needs the room. */}
      <div className="h-[200px]">
        <ChipPicker
          key={current.id}
          {...current.props}
          value={null}
          label="Dossiers (fixture)"
          freeInput={false}
          anchor={<Button>Sélecteur de dossiers</Button>}
          onCommit={do_nothing}
          onCancel={do_nothing}
        />
      </div>
    </ShowcaseSection>
  );
}
