/*
 * Draws the settings dialog: a navigation column beside the page of the selected section. Shell
 * state says whether it is open and which section is requested, and two queries supply the role
 * and the module flags. `SettingsColumns` folds these into one memo that gives the visible groups
 * and the selected section, and the navigation, header, lede and content all read that result. A
 * failed read shows an alert above the content and leaves the rest of the dialog in use. A shared
 * set of forms, passed down by context, decides whether a request to close is honoured.
 */
import { useQuery } from '@tanstack/react-query';
import { useMemo, useState } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_query } from '#renderer/app/clients/auth-identity.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { EMPTY_MODULE_FLAGS, module_flags_query } from '#renderer/manifest/runtime/module-flags.ts';
import { find_settings_entry } from '#renderer/manifest/settings-lookups.ts';
import { SETTINGS_PLACE } from '#renderer/shell/state/edited-tabs.ts';
import { useSettingsOverlay } from '#renderer/shell/state/shell-accessors.ts';
import { Button, icon_button_classes } from '#renderer/ui/button.tsx';
import { FormsWithInputContext } from '#renderer/ui/close-question.tsx';
import { Dialog } from '#renderer/ui/dialog.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { OverlayFrame, SETTINGS_OVERLAY_SIZE_CLASSES } from '#renderer/ui/overlay-frame.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import { UnsavedPlaceContext } from '#renderer/ui/unsaved-input.ts';
import { SectionContent } from './focus-stage.tsx';
import { type VocabularyPage, visible_section_groups } from './section-groups.tsx';
import { settings_page_table } from './section-table.tsx';
import { build_settings_catalogue } from './settings-catalogue.ts';
import { SettingsNav } from './settings-nav.tsx';
import { SectionBoundary, SettingsLede, UnavailableDestination } from './settings-section.tsx';

/**
 * Passed through both components untouched, down to `visible_section_groups`.
 */
type SettingsOverlayProps = { VocabulaireGenere?: VocabularyPage };

/** The dialog of all settings. It is opened through `openSettings`, and reads nothing while it is closed. */
export function SettingsOverlay({ VocabulaireGenere }: SettingsOverlayProps) {
  const { settingsOpen, settingsSection, closeSettings } = useSettingsOverlay();
  // One mutable set for the lifetime of the component. Changing it draws nothing again, so its
  // size has to be read at the moment of closing.
  const [forms] = useState(() => new Set<object>());
  // Comes after the hooks, because React needs the same hooks in the same order whether the dialog
  // is open or closed.
  if (!settingsOpen) return null;
  // `open` is constant here: the dialog goes away only when `closeSettings` clears `settingsOpen`.
  // While the set holds a form, the request to close is dropped and the dialog stays.
  return (
    <Dialog.Root open onOpenChange={() => forms.size === 0 && closeSettings()}>
      <Dialog.Content
        flush
        data-slot="settings-overlay"
        aria-describedby={undefined}
        className={SETTINGS_OVERLAY_SIZE_CLASSES}
        onOpenAutoFocus={focus_selected_section}
      >
        <OverlayFrame>
          <UnsavedPlaceContext value={SETTINGS_PLACE}>
            <FormsWithInputContext value={forms}>
              <SettingsColumns requested={settingsSection} VocabulaireGenere={VocabulaireGenere} />
            </FormsWithInputContext>
          </UnsavedPlaceContext>
        </OverlayFrame>
      </Dialog.Content>
    </Dialog.Root>
  );
}

/**
 * Moves the initial focus to the selected entry of the navigation. The default is prevented only
 * once that entry is found, so with nothing selected the dialog still places the focus itself.
 */
function focus_selected_section(event: Event): void {
  if (!(event.target instanceof HTMLElement)) return;
  const selected = event.target.querySelector<HTMLElement>('[data-slot="settings-section"][aria-current]');
  if (!selected) return;
  event.preventDefault();
  selected.focus();
}

function SettingsColumns({ requested, VocabulaireGenere }: SettingsOverlayProps & { requested: string | null }) {
  const t = useTranslate();
  const keys = useQueryKeys();
  const role = useQuery(role_query(keys));
  const modules = useQuery(module_flags_query(keys));
  // False while the role is loading and also after a failed refetch, even if an earlier answer is
  // still cached, so administrator rights need a current success.
  const is_admin = role.isSuccess && role.data === 'admin';
  // The fallback is a shared constant: a new object literal would change on each render and defeat
  // the memo below.
  const flags = modules.data ?? EMPTY_MODULE_FLAGS;

  const { groups, selected } = useMemo(() => {
    const catalogue = build_settings_catalogue(flags);
    const pages = settings_page_table(flags);
    const visible = visible_section_groups(catalogue, { t, pages, is_admin, requested, VocabulaireGenere });
    const sections = visible.flatMap((group) => group.sections);
    // With no request the first visible section wins: groups [a, b] and [c] give a. A request that
    // is unknown, or whose section is not visible, selects nothing instead of falling back to the
    // first.
    const id = requested === null ? sections[0]?.id : find_settings_entry(catalogue, requested)?.id;
    return { groups: visible, selected: sections.find((section) => section.id === id) };
  }, [flags, is_admin, t, requested, VocabulaireGenere]);

  // A selected section is drawn even while a query is still running. Without one, "unavailable" is
  // shown only after both reads have settled, since a late answer may still add the section. When
  // the modules failed, the alert above already explains it and the content stays empty.
  function content() {
    if (selected) return <SectionContent section={selected} />;
    if (!role.isPending && !modules.isPending) return modules.isError ? null : <UnavailableDestination />;
    return (
      <PendingState label={t('settings.settings_overlay.section_loading')}>
        <Skeleton className="h-6" />
      </PendingState>
    );
  }

  // The key remounts the right-hand column when the section changes, so the scroll position and a
  // caught page error do not carry over to the next page.
  return (
    <>
      <SettingsNav groups={groups} selectedId={selected?.id} />
      <div key={selected?.id ?? 'aucune'} className="flex min-w-0 flex-1 flex-col">
        <SectionHeader title={selected?.title ?? selected?.label ?? t('settings.settings_overlay.settings')} />
        {role.isError && (
          <ReadFailure slot="role-error" text="settings.settings_overlay.role_error" retry={role.refetch} />
        )}
        {modules.isError && (
          <ReadFailure
            slot="modules-error"
            text="settings.settings_overlay.modules_unavailable"
            retry={modules.refetch}
          />
        )}
        <div data-slot="settings-content" className="min-h-0 flex-1 overflow-y-auto px-(--dialog-body-gutter) py-4">
          <SettingsLede>{selected?.description}</SettingsLede>
          <SectionBoundary>{content()}</SectionBoundary>
        </div>
      </div>
    </>
  );
}

function SectionHeader({ title }: { title: string }) {
  const t = useTranslate();
  // `min-w-0` lets the title shrink below its text width, so a long one is truncated and does not
  // push the close button out.
  return (
    <Dialog.Header className="ps-(--dialog-body-gutter) pe-3">
      <h3 className="min-w-0 flex-1 truncate text-body font-semibold text-text-primary">{title}</h3>
      <Dialog.Close
        aria-label={t('settings.settings_overlay.close_settings')}
        title={t('settings.settings_overlay.close_escape')}
        className={icon_button_classes({ sm: true })}
      >
        <Icon.X />
      </Dialog.Close>
    </Dialog.Header>
  );
}

function ReadFailure({ slot, text, retry }: { slot: string; text: TextKey; retry: () => unknown }) {
  const t = useTranslate();
  // The arrow function keeps the click event from reaching `refetch`, which would take it as its
  // options.
  const action = (
    <Button variant="tertiary" size="sm" onClick={() => retry()}>
      {t('settings.settings_overlay.retry')}
    </Button>
  );
  return (
    <InlineAlert tone="error" slot={slot} action={action} className="mx-(--dialog-body-gutter) mt-4">
      {t(text)}
    </InlineAlert>
  );
}
