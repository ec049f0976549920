/*
 * Builds the controls page: colour swatches, type samples, buttons, badges, tags and icons, with
 * the interactive and feedback sections brought in from their own modules. The page component sets
 * up the tooltip and toast providers once, then lists the sections in reading order. The sections
 * take no props and share no state, so one can be moved or removed without touching the others,
 * provided it stays inside the providers. Swatches and icons are drawn from the constant tables at
 * the top.
 */
import { Badge } from '#renderer/ui/badge.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { Card } from '#renderer/ui/card.tsx';
import { Icon, type IconKey } from '#renderer/ui/icons/icon.tsx';
import { Kbd } from '#renderer/ui/key-label.tsx';
import { Tag } from '#renderer/ui/tag.tsx';
import { Toast } from '#renderer/ui/toast.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { Caption, do_nothing, PAGE_CLASSES, ROW_CLASSES, ShowcaseSection } from '../showcase-section.tsx';
import { AlertTonesSection, StatesSection, ToastSection } from './controls-feedback.tsx';
import { FormSection, OverlaysSection, PaletteSection, TabsSection, TextFieldsSection } from './controls-inputs.tsx';

/** The captions give the values of the default ramp; the swatches follow the active one. */
const SURFACE_RAMP_SWATCHES = [
  { token: '--color-surface-frame', caption: '#EEECE6', label: 'frame (cadre)' },
  { token: '--color-surface-sidebar', caption: '#F2F1EC', label: 'sidebar' },
  { token: '--color-surface-structure', caption: '#F6F5F2', label: 'structure' },
  { token: '--color-surface-core', caption: '#FAFAF9', label: 'core (cœur)' },
  { token: '--color-surface-elevated', caption: '#FFFFFF', label: 'elevated (overlays)' },
];

/**
 * As with the surfaces, `token` paints the swatch through `var(...)`, while `caption` is plain
 * text. A change to the token's value in the stylesheet shows in the disc at once, but the
 * hexadecimal code has to be edited by hand. The `glyph` is drawn inside the disc, so that a state
 * isn't told by its colour alone.
 */
const STATE_COLOUR_SWATCHES = [
  { token: '--color-success', caption: '#2E7D32', label: 'success', glyph: '✓' },
  { token: '--color-warning', caption: '#9A6B14', label: 'warning', glyph: '!' },
  { token: '--color-error', caption: '#B23A2E', label: 'error', glyph: '✗' },
  { token: '--color-info', caption: '#1B7595', label: 'info', glyph: 'i' },
  { token: '--color-confidential', caption: '#5B3A52', label: 'confidential', glyph: '🔒' },
];

/**
 * Written by hand, so an icon added to `Icon` doesn't appear until its name is added here;
 * `Building` and `MapPin`, for instance, are shown in DirectorySection and not in this list. The
 * `IconKey` type makes a misspelt or deleted name a compile error. Names must be unique, as they
 * serve as React keys.
 */
const SHOWCASE_ICON_NAMES: readonly IconKey[] = [
  'Text',
  'TextLines',
  'Hash',
  'CheckSquare',
  'Braces',
  'IdCard',
  'Book',
  'Folder',
  'Users',
  'User',
  'CalendarClock',
  'Template',
  'Sliders',
  'PanelLeft',
  'PanelRight',
  'SplitMain',
  'Search',
  'Bell',
  'ChevronDown',
  'ChevronRight',
  'ChevronLeft',
  'Minus',
  'Square',
  'Restore',
  'X',
  'Tag',
  'Link',
  'Network',
  'List',
  'ListTree',
  'Eye',
  'Lock',
  'Help',
  'Info',
  'Calc',
  'ArrowUpDown',
  'Filter',
  'FileText',
  'Plus',
  'Pin',
  'Pencil',
  'Dot',
  'GripVertical',
  'Trash',
  'CollapseTree',
  'Check',
  'AlertTriangle',
  'Clock',
  'Refresh',
];

/**
 * Shared by the two removable tags of DirectorySection. It names what will be removed, which the ✕
 * alone wouldn't tell.
 */
const REMOVE_LABEL = 'Retirer SCI des Trois Tilleuls';

/** The design tokens and every control of `renderer/ui`. */
export function Showcase() {
  // Both providers must enclose the sections: the overlay sample uses a tooltip, and two sections
  // render toasts. The viewport is where open toasts are displayed, so it sits inside the toast
  // provider, but outside the column of sections, and one serves the whole page. The `{' '}`
  // before the code element keeps the space that JSX would otherwise drop at the line break.
  return (
    <Tooltip.Provider>
      <Toast.Provider>
        <main className="min-h-screen bg-surface-core">
          <div className={PAGE_CLASSES}>
            <header className="flex flex-col gap-2">
              <h1 className="font-semibold text-h1 leading-heading">zelu — Showcase</h1>
              <p className="text-text-secondary">
                Cette page valide la rampe par défaut « Galet » (teinte 96), les primitives sans style et les motifs
                Button, EmptyState et ErrorState. Pour voir les rampes Sable et Albâtre, ajoutez{' '}
                <code>data-ramp="sable"</code> à la page ouverte avec <code>?showcase=1</code>.
              </p>
            </header>
            <ColourSections />
            <TypeSection />
            <ButtonsSection />
            <BadgesSection />
            <DirectorySection />
            <OverlaysSection />
            <FormSection />
            <TabsSection />
            <PaletteSection />
            <StatesSection />
            <ToastSection />
            <AlertTonesSection />
            <TextFieldsSection />
            <IconsSection />
            <footer className="text-small text-text-secondary">
              L’anneau de focus (2 px de couleur d’accent, décalé de 2 px) se vérifie avec la touche Tab.
            </footer>
          </div>
          <Toast.Viewport />
        </main>
      </Toast.Provider>
    </Tooltip.Provider>
  );
}

/**
 * Both grids have five columns for five entries, so each table fills exactly one row; a sixth
 * entry would wrap onto a second. The colour is an inline style because the token name is only
 * known at run time: `--color-info` becomes `var(--color-info)`, and an unknown token would leave
 * the swatch without a background.
 */
function ColourSections() {
  return (
    <>
      <ShowcaseSection title="Rampe de luminance centripète">
        <div className="grid grid-cols-5 gap-3">
          {SURFACE_RAMP_SWATCHES.map(({ token, caption, label }) => (
            <div key={token} className="flex flex-col gap-1">
              <div className="h-8 rounded-md border border-border-subtle" style={{ background: `var(${token})` }} />
              <SwatchName label={label} caption={caption} />
            </div>
          ))}
        </div>
        <Caption>Périphérie foncée → cœur clair : AppBar, Explorer, ViewToolbar, workspace.</Caption>
      </ShowcaseSection>
      <ShowcaseSection title="Couleurs d’état (icône obligatoire à côté)">
        <div className="grid grid-cols-5 gap-3">
          {STATE_COLOUR_SWATCHES.map(({ token, caption, label, glyph }) => (
            <div key={token} className="flex flex-col items-center gap-1">
              <div
                className="grid size-7 place-items-center rounded-full font-semibold text-h4 text-text-inverse"
                style={{ background: `var(${token})` }}
              >
                {glyph}
              </div>
              <SwatchName label={label} caption={caption} />
            </div>
          ))}
        </div>
      </ShowcaseSection>
    </>
  );
}

/**
 * Returns a fragment, so the two spans become direct children of the swatch's flex column and take
 * its gap and alignment: left in the surface grid, centred in the state grid.
 */
function SwatchName({ label, caption }: { label: string; caption: string }) {
  return (
    <>
      <span className="text-small">{label}</span>
      <span className="font-mono text-meta text-text-secondary">{caption}</span>
    </>
  );
}

/**
 * The samples are paragraphs styled as headings, which keeps them out of the page's heading
 * outline. The sizes quoted in the text, such as « 32 px » for H1, are typed by hand, so they need
 * an edit when the matching text class changes.
 */
function TypeSection() {
  return (
    <ShowcaseSection title="Typographie (Source Serif 4 / Inter / JetBrains Mono)">
      <p className="font-semibold text-h1 leading-heading">H1 — 32 px Inter semibold</p>
      <p className="font-semibold text-h2 leading-heading">H2 — 24 px</p>
      <p className="font-semibold text-h3 leading-heading">H3 — 20 px</p>
      <p className="font-semibold text-h4 leading-heading">H4 — 16 px</p>
      <p className="max-w-(--reading-width) font-serif text-reading leading-reading">
        Le bailleur remet au preneur les locaux désignés ci-dessus, que celui-ci déclare avoir visités. Le loyer est
        payable d’avance, le premier jour de chaque trimestre, et révisé à la date anniversaire du bail.
      </p>
      <p className="text-body text-text-secondary leading-chrome">Texte d’interface : 14 px, interligne 1,5.</p>
      <p className="font-mono text-mono">RG 26/01482 · conclusions-en-reponse.md</p>
    </ShowcaseSection>
  );
}

/**
 * `as const` keeps the names as literal types; without it, the arrays would widen to `string[]`
 * and the compiler could no longer check the names against the props of Button. The `icon` variant
 * stays out of the loop because its content is a glyph: it needs an `aria-label`, whereas the
 * others are named by their text. No button here has a handler.
 */
function ButtonsSection() {
  return (
    <ShowcaseSection title="Boutons (un seul primary par écran)">
      <div className={ROW_CLASSES}>
        {(['primary', 'secondary', 'tertiary', 'destructive'] as const).map((variant) => (
          <Button key={variant} variant={variant}>
            {variant}
          </Button>
        ))}
        <Button variant="icon" aria-label="Paramètres" tooltip="Paramètres">
          ⚙
        </Button>
        <Button disabled>disabled</Button>
      </div>
      <div className={ROW_CLASSES}>
        {(['sm', 'md', 'lg'] as const).map((size) => (
          <Button key={size} variant="primary" size={size}>
            {size}
          </Button>
        ))}
      </div>
    </ShowcaseSection>
  );
}

/**
 * Badges without a `variant` show the default look, and a single `solid` one is set beside them
 * for contrast. The third tag becomes removable because it receives `onRemove`; a click on its
 * cross leaves it in place, since the tags are fixed markup with no state behind them. The two
 * cards differ only by `interactive`, so their hover behaviour can be compared side by side.
 */
function BadgesSection() {
  return (
    <ShowcaseSection title="Badges / Tags / Cartes / Kbd (primitives socle)">
      <div className={ROW_CLASSES}>
        <Badge tone="success">Traité</Badge>
        <Badge tone="warning">En attente</Badge>
        <Badge tone="error">Échec</Badge>
        <Badge tone="info">Info</Badge>
        <Badge tone="confidential">Confidentiel</Badge>
        <Badge tone="neutral">Brouillon</Badge>
        <Badge tone="success" variant="solid">
          Solide
        </Badge>
      </div>
      <div className={ROW_CLASSES}>
        <Tag>jurisprudence</Tag>
        <Tag>droit social</Tag>
        <Tag onRemove={do_nothing}>étiquette éditable</Tag>
      </div>
      <p className={ROW_CLASSES}>
        Raccourci : <Kbd>Ctrl K</Kbd> <Kbd>Ctrl Shift P</Kbd>
      </p>
      <div className="grid grid-cols-2 gap-3">
        <Card>
          <p className="font-semibold">Carte simple</p>
          <Caption>La hiérarchie vient de la bordure et de la luminance, jamais d’une ombre.</Caption>
        </Card>
        <Card interactive>
          <p className="font-semibold">Carte interactive</p>
          <Caption>Au survol, la bordure prend la couleur d’accent.</Caption>
        </Card>
      </div>
    </ShowcaseSection>
  );
}

/**
 * Sets look-alikes next to each other, so that a change of tone or glyph can be judged by eye:
 * `candidate` beside `info` and `warning`, then the three entity icons at one size. `icon` takes
 * the component itself, not an element, which leaves the Tag to render it. The last row goes
 * through the four combinations of `onActivate` and `onRemove`: neither, the first, the second,
 * both. Keep the four, as the last one is the case of two sibling targets that the caption
 * describes.
 */
function DirectorySection() {
  return (
    <ShowcaseSection title="Extensions de racine — module Annuaire (18.12 / 18.13)">
      <Caption>
        « candidate » est le premier ton ajouté à l’ensemble fermé BadgeTone depuis sa création. Ce n’est pas une
        information, mais un état qui appelle un geste : la marque disparaît à la validation. Il doit se remarquer sans
        crier, et se distinguer d’info comme de warning.
      </Caption>
      <div className={ROW_CLASSES}>
        <Badge tone="candidate">Proposée</Badge>
        <Badge tone="info">Info (à ne pas confondre)</Badge>
        <Badge tone="warning">Warning (à ne pas confondre)</Badge>
        <Badge tone="neutral">Archivée</Badge>
        <Badge tone="success">Approuvée</Badge>
      </div>
      <div className={ROW_CLASSES}>
        <Badge tone="candidate" size="compact">
          Proposée — palier compact (suit `--row-h`)
        </Badge>
        <Badge tone="candidate" variant="solid">
          Proposée — variante solide
        </Badge>
      </div>

      <Caption>
        Un chip d’entité porte le glyphe de sa nature, et non un glyphe d’étiquette fixe. À taille égale, Building et
        MapPin doivent peser autant que User.
      </Caption>
      <div className={ROW_CLASSES}>
        <Tag icon={Icon.User}>Personne physique</Tag>
        <Tag icon={Icon.Building}>Personne morale</Tag>
        <Tag icon={Icon.MapPin}>Adresse</Tag>
        <Tag>Nature inconnue (aucun glyphe)</Tag>
      </div>
      <div className={ROW_CLASSES}>
        <Icon.User className="size-4" />
        <Icon.Building className="size-4" />
        <Icon.MapPin className="size-4" />
        <Caption>Les trois glyphes à 16 px : jugez leur équilibre optique.</Caption>
      </div>

      <Caption>
        Un tag à la fois cliquable et retirable donnait un bouton dans un bouton. Il a désormais deux cibles sœurs dans
        un conteneur passif : Tab s’y arrête deux fois, et la croix ne déclenche jamais l’ouverture.
      </Caption>
      <div className={ROW_CLASSES}>
        <Tag icon={Icon.Building}>passif (le cas nominal)</Tag>
        <Tag icon={Icon.Building} onActivate={do_nothing}>
          corps actionnable
        </Tag>
        <Tag icon={Icon.Building} onRemove={do_nothing} removeLabel={REMOVE_LABEL}>
          retirable (✕ nommé)
        </Tag>
        <Tag icon={Icon.Building} onActivate={do_nothing} onRemove={do_nothing} removeLabel={REMOVE_LABEL}>
          les DEUX — deux arrêts de tabulation
        </Tag>
      </div>
    </ShowcaseSection>
  );
}

/**
 * `auto-fill` fits as many columns of at least 104 px as the width allows, then stretches them
 * equally. With gaps of 8 px, a width of 560 px holds five columns: 5 × 104 + 4 × 8 = 552, and a
 * sixth would need 664. Each column then measures 105.6 px. The name under each glyph is the key
 * to use on `Icon`.
 */
function IconsSection() {
  return (
    <ShowcaseSection title="Icônes (Icon)">
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(104px,1fr))] gap-2">
        {SHOWCASE_ICON_NAMES.map((name) => {
          // JSX can't take a computed lookup as a tag, so the component goes through a variable
          // first. The capital letter matters: a lower-case name would be read as an HTML element.
          const Glyph = Icon[name];
          return (
            <li key={name} className="flex flex-col items-center gap-2 rounded-md border border-border-subtle py-3">
              <Glyph className="size-5" />
              <span className="text-meta text-text-secondary">{name}</span>
            </li>
          );
        })}
      </ul>
    </ShowcaseSection>
  );
}
