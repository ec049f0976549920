/*
 * Displays the entity chip and the entity picker on invented data held in the module. Chips are
 * drawn from two tables, one of individual cases and one of densities, while the natures and
 * statuses in the density rows come from the manifest. The picker gets a source that answers from
 * constants, and its select and remove callbacks do nothing, so its selection stays as given. The
 * one piece of state is whether the picker is open.
 */
import { type ReactNode, useState } from 'react';
import { EntityChip } from '#renderer/core/entities/entity-chip.tsx';
import { EntityPicker } from '#renderer/core/entities/entity-picker.tsx';
import type { EntityPickerItem, EntityPickerSource } from '#renderer/core/views/model/entity-source.ts';
import { MANIFEST_TABLES, table_has_natures } from '#renderer/manifest/module-lookups.ts';
import { NATURE_ICONS } from '#renderer/manifest/nature-icons.ts';
import { ENTITY_STATUS_PRESENTATION } from '#renderer/manifest/types/entity-statuses.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import {
  Caption,
  do_nothing,
  PAGE_CLASSES,
  PAGE_TITLE_CLASSES,
  ROW_CLASSES,
  ShowcaseSection,
} from '../showcase-section.tsx';

/**
 * Shared by the archived chip, the density rows and the picker's selection, so that the same name
 * can be compared across them.
 */
const COMPANY = 'Minoterie Vasselin';

/**
 * `statut` may be left out, in which case the chip receives undefined. A null `designation` is
 * different: it is a case to display, that of an entity without a name.
 */
type ChipCase = { key: string; nature: string; designation: string | null; statut?: string; caption: string };

/**
 * `key` serves both as the React key and as the `data-case` attribute, so it must be unique in the
 * list.
 */
const CHIP_CASES: readonly ChipCase[] = [
  {
    key: 'pp',
    nature: 'personne_physique',
    designation: 'Odile Marceau',
    caption: 'personne physique · validée (aucun badge : le cas nominal)',
  },
  {
    key: 'pm-candidate',
    nature: 'personne_morale',
    designation: 'Transports Brunoy SARL',
    statut: 'candidate',
    caption: 'personne morale · CANDIDATE — le ton `candidate` (18.12)',
  },
  {
    key: 'pm-archivee',
    nature: 'personne_morale',
    designation: COMPANY,
    statut: 'archivee',
    caption: 'personne morale · archivée (ton `neutral`)',
  },
  {
    key: 'adresse',
    nature: 'adresse',
    designation: '14 quai des Tanneurs, 44000 Nantes',
    caption: 'adresse · glyphe `MapPin`',
  },
  {
    key: 'degrade-nature',
    nature: 'parcelle',
    designation: 'Section AK n° 212',
    caption:
      "⛔ DÉGRADATION — nature INCONNUE : aucun glyphe (« un glyphe faux est pire qu'un glyphe absent »), le code reste lisible",
  },
  {
    key: 'degrade-designation',
    nature: 'personne_physique',
    designation: null,
    caption: '⛔ DÉGRADATION — dénomination absente : « Sans dénomination », jamais un « — » muet',
  },
  {
    key: 'degrade-long',
    nature: 'personne_morale',
    designation: 'Société coopérative des maraîchers, horticulteurs et pépiniéristes réunis de la basse vallée',
    statut: 'candidate',
    caption: 'TEXTE ROI + troncature — la dénomination tronque, le glyphe et le badge ne rétrécissent jamais',
  },
];

/**
 * `density` is written as it stands into the row's `data-density` attribute, and `label` is the
 * visible text. A value here has to be one the styles know, as the type is a plain string.
 */
const DENSITY_TIERS = [
  { density: 'xcompact', label: 'Compact 40' },
  { density: 'compact', label: 'Normal 44 — DÉFAUT' },
  { density: 'regular', label: 'Large 48' },
  { density: 'comfy', label: 'Aéré 52' },
];

/**
 * The number is appended without padding and must be a single digit: 3 gives an id ending in
 * `0003`, whereas 10 would make the id one character too long. As a constant, this function has to
 * be defined above `PICKER_SELECTION`, which calls it while the module loads.
 */
const entity = (
  number: number,
  nature: string,
  designation: string,
  statut: string,
  detail?: string,
): EntityPickerItem => ({
  id: `00000000-0000-4000-8000-00000000000${number}`,
  nature,
  designation,
  statut,
  detail,
});

/**
 * Numbers 1 and 2 are used here and 3 and 4 in the search results, so no result has the id of an
 * entity already selected.
 */
const PICKER_SELECTION = [
  entity(1, 'personne_morale', COMPANY, 'validee'),
  entity(2, 'personne_physique', 'Odile Marceau', 'candidate'),
];

const PICKER_SOURCE: EntityPickerSource = {
  // Ignores whatever is typed and resolves to the same two entities, one validated and one
  // candidate. `tronque` and the single entry in `degradations` are set so that the notices for a
  // cut list and for a partial search both have something to show.
  rechercherInternes: async () => ({
    items: [
      entity(3, 'personne_morale', 'SCI des Trois Tilleuls', 'validee', 'dénomination · Trois Tilleuls'),
      entity(4, 'personne_morale', 'Transports Brunoy SARL', 'candidate', 'siren · 123456789'),
    ],
    tronque: true,
    degradations: ['personne_morale : index trigramme indisponible sur cette nature'],
  }),
  creationIndisponibleMotif: 'Vitrine : la création est volontairement débranchée — le contrôle DIT pourquoi.',
};

/**
 * True when at least one table of the `annuaire` module lists the code among its natures. The test
 * of `table_has_natures` must precede the read of `table.natures`, since a table may have none;
 * `&&` stops there for such a table.
 */
function is_directory_nature(code: string): boolean {
  return MANIFEST_TABLES.some(
    (table) => table.module_id === 'annuaire' && table_has_natures(table) && table.natures.includes(code),
  );
}

/** The entity chip and the entity picker. */
export function EntitesShowcase() {
  return (
    <Tooltip.Provider>
      <div className={PAGE_CLASSES}>
        <header className="flex flex-col gap-2">
          <h1 className={PAGE_TITLE_CLASSES}>Briques d'entité — vitrine</h1>
          <Caption>
            Fixtures locales et déterministes : aucune requête, aucune donnée de cabinet. Tout est inventé.
          </Caption>
        </header>
        <EntitesSection
          title="Chip d'entité — anatomie, statuts, dégradations"
          note="Le chip est un Tag, jamais un format à part : petit rayon, bordure discrète, hauteur qui suit la densité. Aucune couleur par nature : elle se lit au glyphe et au libellé, réservé aux lecteurs d’écran quand le glyphe la montre."
        >
          {CHIP_CASES.map((chip) => (
            <ChipCaseRow key={chip.key} chip={chip} />
          ))}
        </EntitesSection>
        <EntitesSection
          title="Chip d'entité — les QUATRE paliers de densité"
          note="Le chip doit être sans défaut aux deux paliers compacts, et à l’aise en « regular ». « compact » est la densité par défaut : c’est la rangée à juger d’abord."
        >
          {DENSITY_TIERS.map((tier) => (
            <DensityTierRow key={tier.density} {...tier} />
          ))}
        </EntitesSection>
        <EntitesSection
          title="Chip d'entité — l'arbitrage m-6 : deux cibles SŒURS, jamais imbriquées"
          note="Un chip à la fois ouvrable et retirable mettait un bouton dans un bouton, et sa croix ouvrait ce qu’elle venait de retirer. Ce sont désormais deux cibles sœurs dans un conteneur passif : Tab s’arrête deux fois, et la croix n’ouvre jamais."
        >
          <div className={ROW_CLASSES}>
            <EntityChip nature="personne_morale" designation="inerte (ni ouvrir, ni retirer)" />
            <EntityChip nature="personne_morale" designation="cliquable seule" onOpen={do_nothing} />
            <EntityChip nature="personne_morale" designation="retirable seule" onRemove={do_nothing} />
            <EntityChip
              nature="personne_morale"
              designation="cliquable ET retirable"
              statut="candidate"
              onOpen={do_nothing}
              onRemove={do_nothing}
            />
          </div>
        </EntitesSection>
        <EntitesSection
          title="Sélecteur d'entité — l'ORDRE des sections est de la doctrine"
          note="D’abord les fiches du cabinet, validées et candidates distinguées, puis les propositions publiques, puis la création : l’offrir avant de montrer ce qui existe ferait naître des doublons. Ici la source n’a pas de propositions publiques, et la création est désactivée avec son motif. La troncature et la recherche partielle sont signalées."
        >
          <div>
            <PickerDemo />
          </div>
        </EntitesSection>
      </div>
    </Tooltip.Provider>
  );
}

/**
 * Puts the note under the section's title and ahead of the examples, so that the four sections of
 * the page share one layout.
 */
function EntitesSection({ title, note, children }: { title: string; note: string; children: ReactNode }) {
  return (
    <ShowcaseSection title={title}>
      <Caption>{note}</Caption>
      {children}
    </ShowcaseSection>
  );
}

/**
 * The chip sits in a box of fixed width that may not shrink. This is what makes the very long name
 * of `degrade-long` run out of room, whatever the width of the window or the length of the caption
 * beside it.
 */
function ChipCaseRow({ chip: { key, nature, designation, statut, caption } }: { chip: ChipCase }) {
  return (
    <div data-case={key} className="flex items-center gap-3">
      <div className="flex w-[20rem] shrink-0">
        <EntityChip nature={nature} designation={designation} statut={statut} />
      </div>
      <Caption>{caption}</Caption>
    </div>
  );
}

/**
 * The chips have the same size, name and order in the four rows, so a difference between rows
 * comes from `data-density`. The list follows the manifest: a nature added to the directory with
 * an icon appears in every row without a change here.
 */
function DensityTierRow({ density, label }: { density: string; label: string }) {
  return (
    <div
      data-density={density}
      className="flex flex-wrap items-center gap-2 rounded-md border border-border-subtle p-2"
    >
      <span className="w-full text-small text-text-secondary">{label}</span>
      {Object.keys(NATURE_ICONS)
        .filter(is_directory_nature)
        .map((nature) => (
          <EntityChip key={nature} size="compact" nature={nature} designation={COMPANY} />
        ))}
      {Object.keys(ENTITY_STATUS_PRESENTATION).map((status) => (
        <EntityChip key={status} size="compact" nature="personne_morale" designation={COMPANY} statut={status} />
      ))}
    </div>
  );
}

/**
 * Starts closed, so the picker is not mounted until the button is pressed. Closing unmounts it,
 * and whatever state it held inside is lost before the next opening.
 */
function PickerDemo() {
  const [is_open, set_open] = useState(false);
  // The same element is used twice: alone while the picker is closed, and as its anchor while
  // open. Its click toggles the state and its text follows, so it can also close the picker.
  const button = (
    <Button data-slot="showcase-entites-picker-ancre" onClick={() => set_open(!is_open)}>
      {is_open ? "Fermer le sélecteur d'entité" : "Ouvrir le sélecteur d'entité"}
    </Button>
  );
  if (!is_open) return button;
  // `onClose` sets false outright where the button toggles, so being called when the picker is
  // already closing cannot open it again.
  return (
    <EntityPicker
      anchor={button}
      source={PICKER_SOURCE}
      label="Partie (vitrine)"
      selection={PICKER_SELECTION}
      openDataActif={false}
      onSelect={do_nothing}
      onRemove={do_nothing}
      onClose={() => set_open(false)}
    />
  );
}
