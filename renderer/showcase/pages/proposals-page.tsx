/*
 * Gathers samples of proposed values and proposed relations as they appear in table cells and
 * record sheets. Fixed rows, provenances and chips are built at import and passed to the real
 * display components. Two samples keep live state: the refusal sample holds its remaining labels,
 * and each relation sample gets a host and a row from the simulation hook. That host travels
 * through a context, so the sheets and cells under one sample share the same decisions.
 */
import { useState } from 'react';
import { group_relation_badges } from '#renderer/core/records/relations/relation-badges.ts';
import { RelationsTableau } from '#renderer/core/records/relations/relation-chips.tsx';
import { relation_table_descriptors } from '#renderer/core/records/relations/relation-descriptors.ts';
import { LignesDeFamille } from '#renderer/core/records/sheet/family-rows.tsx';
import { ApprobationRelationsContext } from '#renderer/core/views/cells/approval-context.ts';
import { ChipList } from '#renderer/core/views/cells/chip-list.tsx';
import { resolve_descriptor_for_row } from '#renderer/core/views/model/field-descriptor.ts';
import type { FieldDescriptor, ValueChip, ValueProvenances } from '#renderer/core/views/model/types.ts';
import { value_chips } from '#renderer/core/views/model/value-chips.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Caption, ShowcaseSection } from '../showcase-section.tsx';
import { BadgeCellFrame, CellWidthRow, SHEET_BOX_CLASSES, SHEET_ROW_CLASSES } from './badge-cells.tsx';
import {
  CATEGORY_FIELD,
  chips_of,
  ORIGINS,
  proposal_provenance,
  RELATION_DESCRIPTORS,
  relation_target,
  TAG_FIELD,
} from './chip-fixtures.ts';
import { useSimulatedRelationApprovals } from './simulated-approvals.ts';

const INFERRED = 'Inférée par l’analyse';
const EXTRACTED = 'Extraite du document';

const PROPOSAL_ROW = {
  categories: ['Droit des sociétés', 'Baux commerciaux', 'Droit social'],
  etiquettes: ['bail', 'caution', 'saisie', 'appel'],
};
/**
 * Keyed by the value's text, which must match PROPOSAL_ROW exactly. 'Droit social' has no entry,
 * so an ordinary value stands beside the two proposals; 'appel' plays the same part among the
 * tags.
 */
const CATEGORY_PROVENANCES: ValueProvenances = {
  'Droit des sociétés': proposal_provenance('c-1', INFERRED),
  'Baux commerciaux': proposal_provenance('c-2', INFERRED),
};
/**
 * 'saisie' is written out by hand because it is not a proposal: it shows a protected value among
 * proposed ones.
 */
const TAG_PROVENANCES: ValueProvenances = {
  bail: proposal_provenance('e-1', EXTRACTED),
  caution: proposal_provenance('e-2', EXTRACTED),
  saisie: { assignation_id: 'e-3', protegee: true, proposee: false, detail: 'Saisie manuelle · Protégée' },
};
/**
 * The spread comes first so that the later key replaces the working provenance of 'Baux
 * commerciaux' with one whose callback rejects. The other category keeps its own.
 */
const FAILING_CATEGORY_PROVENANCES: ValueProvenances = {
  ...CATEGORY_PROVENANCES,
  'Baux commerciaux': proposal_provenance('c-2', INFERRED, () =>
    Promise.reject(new Error('Refus simulé par la vitrine')),
  ),
};

/**
 * Once merged, a chip is matched to its provenance by label alone, categories first. This works
 * because no label occurs in both sets; a shared one would take the category's provenance. A label
 * found in neither gets undefined.
 */
const MERGED_CHIPS: readonly ValueChip[] = [
  ...chips_of(ORIGINS.categories, PROPOSAL_ROW.categories),
  ...chips_of(ORIGINS.tags, PROPOSAL_ROW.etiquettes),
].map((chip) => ({ ...chip, provenance: CATEGORY_PROVENANCES[chip.label] ?? TAG_PROVENANCES[chip.label] }));

/**
 * Counts from 1: numbered('Proposition', 2) gives 'Proposition 1' and 'Proposition 2'. The numbers
 * also keep labels distinct where they serve as ids.
 */
const numbered = (text: string, count: number) => Array.from({ length: count }, (_, index) => `${text} ${index + 1}`);

/**
 * Eight proposals come before twelve plain values, twenty chips in all, more than a fixed-height
 * cell is meant to show.
 */
const MANY_CHIPS: readonly ValueChip[] = [
  ...numbered('Proposition', 8).map((label) => ({ label, provenance: proposal_provenance(label, INFERRED) })),
  ...numbered('Valeur approuvée', 12).map((label) => ({ label })),
];

/**
 * Two proposed and eighteen approved targets share the 'Client' type, which gives the collapsed
 * table enough entries to need its +N.
 */
const DENSE_RELATIONS = group_relation_badges(RELATION_DESCRIPTORS, {
  relations_cellules: {
    legal_entities: [
      ...numbered('Entité proposée', 2).map((label) => relation_target(label, label, [['Client', 'proposed']])),
      ...numbered('Entité approuvée', 18).map((label) => relation_target(label, label, [['Client', 'approved']])),
    ],
  },
});

const PROPOSAL_FIELDS = [
  { ...CATEGORY_FIELD, provenance_valeurs: CATEGORY_PROVENANCES },
  { ...TAG_FIELD, provenance_valeurs: TAG_PROVENANCES },
];
/**
 * The first two sheets hold the same fields and differ only in grouping. In 'echec' only the
 * category field is given provenances, so the simulated refusal error concerns that field alone.
 */
const CLASSIFICATION_SHEETS = [
  { id: 'depliee', grouped: false, fields: PROPOSAL_FIELDS },
  { id: 'regroupee', grouped: true, fields: PROPOSAL_FIELDS },
  {
    id: 'echec',
    grouped: true,
    fields: [{ ...CATEGORY_FIELD, provenance_valeurs: FAILING_CATEGORY_PROVENANCES }, TAG_FIELD],
  },
];

export function ValueProposalsSection() {
  const title = (
    <>
      Propositions : badges creux à tirets, ✓ / ✕ en surplomb au survol, « Tout approuver{' '}
      <Icon.ChevronDown className="inline size-4" /> » (gestes simulés, aucune écriture)
    </>
  );
  return (
    <ShowcaseSection id="chips-propositions" title={title}>
      <CellWidthRow caption="Colonne fusionnée : propositions en tête, jamais dans le +N">
        {() => <ChipList items={MERGED_CHIPS} colonneFusionnee />}
      </CellWidthRow>
      <div data-showcase="tableau-propositions-hauteur-fixe">
        <CellWidthRow caption="Tableau : cellule à hauteur fixe, propositions nombreuses, +N tireté">
          {() => <ChipList items={MANY_CHIPS} />}
        </CellWidthRow>
      </div>
      <div data-showcase="fiche-trois-lignes-avant-plus" className={SHEET_BOX_CLASSES}>
        <RelationsTableau mode="replie" label="Relations : trois lignes avant +N" regroupement={DENSE_RELATIONS} />
      </div>
      <RefusalFocusSample />
      <div className={SHEET_ROW_CLASSES}>
        {CLASSIFICATION_SHEETS.map(({ id, grouped, fields }) => (
          <div key={id} data-showcase={`fiche-propositions-${id}`} className={SHEET_BOX_CLASSES}>
            <LignesDeFamille
              famille="classification"
              regime="consultation"
              descriptors={fields}
              row={PROPOSAL_ROW}
              groupedByDefault={grouped}
            />
          </div>
        ))}
      </div>
    </ShowcaseSection>
  );
}

/** After a refusal the focus moves to the next chip, and to the cell once none is left. */
function RefusalFocusSample() {
  const [labels, set_labels] = useState(['Droit social', 'bail', 'caution']);
  // The labels are the only state; chips and their provenances are derived again on each render.
  // The label is also the id and the filter key, so labels must stay unique.
  const chips = labels.map((label) => ({
    label,
    icon: Icon.Tag,
    provenance: {
      ...proposal_provenance(`r-${label}`, INFERRED),
      // Placed after the spread so that it replaces any refuser from the fixture. The updater form
      // filters the latest list, so two quick refusals both take effect: from three labels, one
      // remains.
      refuser: async () => set_labels((current) => current.filter((other) => other !== label)),
    },
  }));
  // A div takes focus from script only with a tabIndex; -1 allows that without adding a tab stop.
  // Without it the cell could not receive the focus after the last chip goes.
  return (
    <div
      data-showcase="refus-focus"
      data-slot="field-cell"
      tabIndex={-1}
      className="flex h-(--row-h) w-[320px] items-center border-border-subtle border-b px-2"
    >
      <ChipList items={chips} />
    </div>
  );
}

export function RelationProposalsSection() {
  return (
    <ShowcaseSection
      id="chips-relations-propositions"
      title="Relations proposées : « type · entité », badges creux, ✓ / ✕ qui portent toutes les arêtes de la rangée, « Tout approuver » en un seul appel (hôte simulé, aucune écriture)"
    >
      <RelationProposalsSample id="membre" mayDecide />
      <Caption>Lecteur : mêmes badges creux, sans ✓ ni ✕ ni « Tout approuver »</Caption>
      <RelationProposalsSample id="lecteur" mayDecide={false} />
    </ShowcaseSection>
  );
}

/**
 * The descriptors are given the group 'relations', the same name that the sheets below pass as
 * their famille.
 */
const SIMULATED_FIELDS: readonly FieldDescriptor[] = relation_table_descriptors([
  { id: 'legal_persons', label: 'Personnes morales', natures: [] },
  { id: 'natural_persons', label: 'Personnes physiques', natures: [] },
]).map((field) => ({ ...field, group: 'relations' }));

const RELATION_SHEETS = [
  { name: 'regroupee', grouped: true, mode: 'type_relation' },
  { name: 'depliee-type-relation', grouped: false, mode: 'type_relation' },
  { name: 'depliee-type-entite', grouped: false, mode: 'type_entite' },
] as const;
/**
 * A module constant, so the empty sheet receives the same row object on each render.
 */
const EMPTY_ROW = {};

export function RelationProposalsSample({ id, mayDecide }: { id: string; mayDecide: boolean }) {
  // Each sample calls the hook itself, with its own right to decide, and every filled sheet and
  // cell below reads this one row.
  const { host, row } = useSimulatedRelationApprovals(mayDecide);
  const sheet = { famille: 'relations', regime: 'consultation', descriptors: SIMULATED_FIELDS } as const;
  // Each descriptor is resolved against the row before its chips are made. flatMap joins the chips
  // of both fields into one list, which the cells show at 140 and 340 pixels wide.
  const chips = SIMULATED_FIELDS.flatMap((field) =>
    value_chips(resolve_descriptor_for_row(field, row), row[field.key], {
      fallbackIcon: Icon.Link,
      inclureOrigine: true,
    }),
  );
  return (
    <ApprobationRelationsContext value={host}>
      <div data-showcase={`relations-propositions-${id}`} className={SHEET_ROW_CLASSES}>
        {RELATION_SHEETS.map(({ name, grouped, mode }) => (
          <div key={name} data-showcase={`fiche-relations-${id}-${name}`} className={SHEET_BOX_CLASSES}>
            <LignesDeFamille {...sheet} row={row} groupedByDefault={grouped} modeRelationsInitial={mode} />
          </div>
        ))}
        <div data-showcase={`fiche-relations-${id}-vide`} className={SHEET_BOX_CLASSES}>
          <LignesDeFamille {...sheet} row={EMPTY_ROW} />
        </div>
        {[140, 340].map((width) => (
          <BadgeCellFrame key={width} width={width}>
            <ChipList items={chips} colonneFusionnee />
          </BadgeCellFrame>
        ))}
      </div>
    </ApprobationRelationsContext>
  );
}
