/*
 * Builds blank tabs and the page they show. Recent consultations and pinned views are reduced to
 * the same destination shape, and a click rebuilds a tab from the destination's id, then puts it
 * in place of the active one. Creation forms take the same way out, except for inline ones, which
 * unfold under their module's actions. Tab ids are resolved to modules throughout, and that
 * decides which rows are offered, how they are labelled and where the explorer goes.
 */
import { useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { useCompanyId } from '#renderer/app/backend/company-id.tsx';
import { translate } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { MODULE_ENTRIES, module_by_path, module_label } from '#renderer/manifest/runtime/module-entries.ts';
import { useModules } from '#renderer/manifest/runtime/module-flags.ts';
import { icon_name } from '#renderer/shell/state/icon-names.ts';
import { useModuleExplorers } from '#renderer/shell/state/module-explorers.ts';
import { useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { useRecordPanelActive } from '#renderer/shell/state/tab-context.ts';
import { NEW_TAB_ID_PREFIX, unique_id_part } from '#renderer/shell/state/tab-ids.ts';
import { useTabModuleResolver, useTabSnapshotResolver } from '#renderer/shell/state/tab-resolution.ts';
import type { WorkspaceTab } from '#renderer/shell/state/types.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { Widget } from '#renderer/ui/widget.tsx';
import { ExplorerInlineCreate } from './explorer-inline-create.tsx';
import { useLastingFailure } from './lasting-failure.ts';
import { type OfferedCreation, offered_creations } from './new-tab-creations.ts';
import { NewTabActionItem, type NewTabDestination, NewTabList, NewTabRow } from './new-tab-list.tsx';
import { useRecentConsultations } from './recent-consultations.ts';

const NEW_TAB_RECENT_MAX = 8;
const NEW_TAB_PINNED_MAX = 10;
const NEW_TAB_ICON = 'origin';

/**
 * Lives outside the components and only grows, so a number is not used again while the module
 * stays loaded, even after its tab has closed.
 */
let blank_tab_count = 0;

/**
 * The first call yields the prefix followed by 1, the next one 2. The title is translated once, at
 * creation, because no hook can run here.
 */
export function new_blank_tab(): WorkspaceTab {
  blank_tab_count += 1;
  return {
    id: `${NEW_TAB_ID_PREFIX}${blank_tab_count}`,
    title: translate('core.new_tab.title'),
    icon: NEW_TAB_ICON,
    content: <NewTabPage />,
  };
}

/** What a blank tab shows: recent destinations, pinned views, the search, and the creation forms of the modules. */
export function NewTabPage() {
  const t = useTranslate();
  const { openSearch } = useShellActions();
  const rebuild = useTabSnapshotResolver();
  const module_of = useTabModuleResolver();
  const open_in_place = useOpenInPlace();

  function open({ cible, titre, icone }: NewTabDestination) {
    // The stored title and icon go along as the snapshot to rebuild from. When the resolver
    // returns no tab, the click does nothing.
    const tab = rebuild(cible, { title: titre, icon: icone });
    // Id and key are both set to `cible`, so the tab carries the identity of the destination and
    // not that of the blank tab it replaces.
    if (tab) open_in_place({ ...tab, id: cible, key: cible, moduleId: module_of(cible) });
  }

  return (
    <div data-slot="nouvel-onglet" className="h-full overflow-y-auto">
      <div className="mx-auto flex max-w-(--reading-width) flex-col gap-3 p-4">
        <Widget headingLevel="h2" title={t('core.new_tab.recently_viewed')}>
          <RecentDestinations onOpen={open} />
        </Widget>
        <PinnedViews onOpen={open} />
        <Widget headingLevel="h2" title={t('core.new_tab.quick_actions')}>
          <NewTabRow
            glyphe={Icon.Search}
            titre={t('core.new_tab.search')}
            meta={t('core.new_tab.global_search')}
            onClick={openSearch}
          />
        </Widget>
        <CreationSections />
      </div>
    </div>
  );
}

/** Replaces the active tab, and takes the explorer to the new tab's module. */
function useOpenInPlace(): (tab: WorkspaceTab) => void {
  const { openTabInPlace } = useShellActions();
  const navigate = useNavigate();
  const current_module = module_by_path(useLocation().pathname);
  return (tab) => {
    openTabInPlace(tab);
    const module = MODULE_ENTRIES.find(({ id }) => id === tab.moduleId);
    // Without a known module the tab still opens, but the route stays as it is. The route also
    // stays when the tab belongs to the module already shown.
    if (module && module !== current_module) void navigate(module.path);
  };
}

type DestinationsProps = { onOpen: (destination: NewTabDestination) => void };

function RecentDestinations({ onOpen }: DestinationsProps) {
  const t = useTranslate();
  const { isActive } = useModules();
  const has_firm = useCompanyId() !== null;
  const module_of = useTabModuleResolver();
  const { data: rows = [], isPending, error, refetch } = useRecentConsultations();
  // A pending query counts as loading only when there is a firm. Without this condition, a user
  // with no firm would see the loading state for as long as the query stays pending, and not the
  // `no_firm` message.
  const isLoading = has_firm && isPending;
  const retry = () => void refetch();
  // The second argument limits the background retries to the time when the panel is active; the
  // failure itself is shown either way.
  const failure = useLastingFailure({ error: error?.message ?? null, isLoading, retry }, useRecordPanelActive());

  // Tested before the loading state, because the hook holds on to the last error while a retry is
  // loading. It also comes before the rows, so a failed read shows the error even if older rows
  // are still at hand.
  if (failure !== null) return <ErrorState message={t('core.new_tab.load_error')} detail={failure} retry={retry} />;
  if (isLoading)
    return <PendingState slot="nouvel-onglet-chargement" label={t('core.new_tab.loading_recent')} className="p-2" />;

  // Rows whose target has no module, or whose module is switched off, are dropped before the cap
  // applies. The count of left-out rows therefore covers only destinations that can be offered.
  const destinations = rows.flatMap(({ cible, titre, icone }) => {
    const module_id = module_of(cible);
    if (module_id === undefined || !isActive(module_id)) return [];
    return { cible, titre, icone: icone ?? undefined, meta: module_label(module_id) };
  });
  if (destinations.length > 0) {
    return (
      <NewTabList
        lignes={destinations}
        label={t('core.new_tab.recent_destinations')}
        max={NEW_TAB_RECENT_MAX}
        onOuvrir={onOpen}
      />
    );
  }

  // Reached only with no destination left. With a firm, two rows that were both filtered out give
  // `none_reopenable`, and zero rows give `none`.
  const reason = has_firm ? (rows.length > 0 ? 'none_reopenable' : 'none') : 'no_firm';
  const { icon, title, description } = NO_RECENT_DESTINATIONS[reason];
  return <EmptyState icon={icon} title={t(title)} description={t(description)} className="px-2 py-5" />;
}

/**
 * `as const` keeps the translation keys as literal types; they would otherwise widen to `string`.
 */
const NO_RECENT_DESTINATIONS = {
  no_firm: {
    icon: Icon.AlertTriangle,
    title: 'core.new_tab.firm_unknown',
    description: 'core.new_tab.firm_unknown_description',
  },
  none_reopenable: {
    icon: Icon.Clock,
    title: 'core.new_tab.no_reopenable_recent',
    description: 'core.new_tab.no_reopenable_recent_description',
  },
  none: { icon: Icon.Clock, title: 'core.new_tab.no_recent', description: 'core.new_tab.no_recent_description' },
} as const;

function PinnedViews({ onOpen }: DestinationsProps) {
  const t = useTranslate();
  const module_of = useTabModuleResolver();
  // Views whose tab id resolves to no module are left out. The label on the right names the module
  // whose explorer holds the favorite.
  const pinned = [...useModuleExplorers()].flatMap(([module_id, { favorites = [] }]) =>
    favorites
      .filter(({ tabId }) => module_of(tabId) !== undefined)
      .map(({ tabId, label, icon }) => ({
        cible: tabId,
        titre: label,
        icone: icon_name(icon),
        meta: module_label(module_id),
      })),
  );
  // The section vanishes with its heading when nothing is pinned, unlike the recent destinations,
  // which keep theirs and explain why they are empty.
  if (pinned.length === 0) return null;
  const label = t('core.new_tab.pinned_views');
  return (
    <Widget headingLevel="h2" title={label}>
      <NewTabList
        lignes={pinned}
        label={label}
        max={NEW_TAB_PINNED_MAX}
        renvoi={t('core.new_tab.see_explorer')}
        onOuvrir={onOpen}
      />
    </Widget>
  );
}

function CreationSections() {
  const t = useTranslate();
  const { isActive } = useModules();
  const explorers = useModuleExplorers();
  const rebuild = useTabSnapshotResolver();
  const module_of = useTabModuleResolver();
  const open_in_place = useOpenInPlace();
  // One value serves the sections of all modules, so opening an inline form closes the one that
  // was open elsewhere.
  const [inline_target, set_inline_target] = useState<string | null>(null);

  // An inline creation only records its target, and the form then appears on the next render. Any
  // other kind takes title and icon from the rebuilt tab but replaces its content with the form.
  // The id gets a unique part while the key stays the table's: `table:baux` becomes
  // `table:baux:create:` plus a fresh suffix, with the key `table:baux`. Two forms for one table
  // thus have different ids.
  function run(moduleId: string, { target, label, creation }: OfferedCreation) {
    if (creation.kind === 'inline') return set_inline_target(target);
    const tab = rebuild(target, { title: label });
    if (!tab) return;
    open_in_place({
      ...tab,
      id: `${target}:create:${unique_id_part()}`,
      key: target,
      content: creation.content,
      moduleId,
    });
  }

  return MODULE_MANIFEST.filter(({ id }) => isActive(id)).map((module) => {
    // The callback matters for tab creations only: one whose target has no module is not offered,
    // while inline creations pass without this test.
    const offers = offered_creations(module, explorers.get(module.id), (tab_id) => module_of(tab_id) !== undefined);
    if (offers.length === 0) return null;
    // Searched among this module's offers only, so the form appears under the module that owns the
    // target. If that offer disappears, its form goes with it.
    const inline = offers.find(({ target }) => target === inline_target)?.creation;
    const actions = offers.map((offer) => ({
      cle: `create:${offer.target}`,
      titre: t('core.new_tab.create_table', { table: offer.label }),
      icone: 'plus',
      run: () => run(module.id, offer),
    }));
    return (
      <Widget key={module.id} headingLevel="h2" title={module_label(module.id)}>
        <div>
          {actions.map((action) => (
            <NewTabActionItem key={action.cle} action={action} />
          ))}
          {inline?.kind === 'inline' && (
            <ExplorerInlineCreate
              key={inline_target}
              label={inline.label}
              onCreate={inline.onCreate}
              onClose={() => set_inline_target(null)}
            />
          )}
        </div>
      </Widget>
    );
  });
}
