/*
 * Draws the rows of the new-tab page: a capped list of destinations and the button row that it
 * shares with the actions. A click on a destination passes the whole row to the caller, which
 * decides how to open it, whereas an action carries its own callback.
 */
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { icon_from_name } from '#renderer/shell/state/icon-names.ts';
import type { GlyphComponent } from '#renderer/ui/icons/icon.tsx';
import { ListView } from '#renderer/ui/list-view.tsx';

/** `cible` is the tab id to reopen, `meta` the label of its module. */
export type NewTabDestination = { cible: string; titre: string; icone?: string; meta?: string };
export type NewTabAction = { cle: string; titre: string; icone: string; run: () => void };

type NewTabListProps = {
  lignes: readonly NewTabDestination[];
  label: string;
  max: number;
  /** Says where the rows that are left out can be found. */
  renvoi?: string;
  onOuvrir: (destination: NewTabDestination) => void;
};

/**
 * The item key combines index and `cible`, so a destination that occurs twice still gets two
 * distinct keys.
 */
export function NewTabList({ lignes, label, max, renvoi, onOuvrir }: NewTabListProps) {
  const t = useTranslate();
  // How many rows are left out: 12 rows with a `max` of 8 give 4. When everything fits this is
  // zero or negative, and no trailing text appears.
  const count = lignes.length - max;
  return (
    <ListView
      virtualized={false}
      data-slot="nouvel-onglet-liste"
      ariaLabel={label}
      items={lignes.slice(0, max)}
      getItemKey={({ cible }, index) => `${index}:${cible}`}
      renderItem={(row) => (
        <NewTabRow glyphe={icon_from_name(row.icone)} titre={row.titre} meta={row.meta} onClick={() => onOuvrir(row)} />
      )}
      trailingItem={
        count > 0 &&
        (renvoi ? t('core.new_tab.more_with_link', { count, link: renvoi }) : t('core.new_tab.more', { count }))
      }
      trailingItemProps={{ 'data-slot': 'nouvel-onglet-reste', className: 'px-2 pt-1 text-meta text-text-secondary' }}
    />
  );
}

type NewTabRowProps = { glyphe: GlyphComponent; titre: string; meta?: string; onClick: () => void };

/**
 * `onClick` is called without the mouse event, so a handler with optional parameters cannot
 * mistake the event for one of them. `meta` may take half the width at most, and a long title is
 * truncated with its full text in the tooltip.
 */
export function NewTabRow({ glyphe: Glyph, titre, meta, onClick }: NewTabRowProps) {
  return (
    <button
      type="button"
      data-slot="nouvel-onglet-ligne"
      onClick={() => onClick()}
      className="group flex min-h-[calc(var(--row-h)+8px)] w-full items-center gap-2 rounded-sm px-2 text-start -outline-offset-2 transition-colors duration-fast hover:bg-surface-raised"
    >
      <Glyph className="size-4 text-text-secondary group-hover:text-accent" />
      <span title={titre} className="min-w-0 grow truncate">
        {titre}
      </span>
      {meta && <span className="max-w-1/2 shrink-0 truncate text-meta text-text-secondary">{meta}</span>}
    </button>
  );
}

export function NewTabActionItem({ action }: { action: NewTabAction }) {
  return <NewTabRow glyphe={icon_from_name(action.icone)} titre={action.titre} onClick={action.run} />;
}
