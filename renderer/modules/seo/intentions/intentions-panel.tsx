/*
 * Lists the firm's intentions, creates new ones and opens the selected one below the table. The
 * selection is only an id, set by a click on a row or by a finished creation, and the intention
 * itself is looked up in the list on every render. IntentionCreation depends on the sites: it
 * needs at least one before its dialog can be opened.
 */
import { useMemo, useState } from 'react';
import { INTENTIONS_LIST_DEFAULT, SeoIntention } from '#contract/seo/gate-and-intentions.ts';
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import { value_text } from '#renderer/core/views/model/unknown-values.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { RichText } from '#renderer/ui/rich-text.tsx';
import { site_choices } from '../data/choice-select.tsx';
import { useCreationDialog } from '../data/creation-dialog.tsx';
import { INTENTION_SOURCE_LABELS, INTENTION_STATUS_LABELS, intention_source } from '../data/intention-labels.ts';
import { useCreateSeoIntention, useSeoIntentions } from '../data/intentions-data.ts';
import { SEO_PAGE_CLASSES } from '../data/page-frame.tsx';
import { status_with_post } from '../data/publication-state.ts';
import { SEO_NOTE_CLASSES, SeoPanel } from '../data/seo-panel.tsx';
import { row_id, SeoTable } from '../data/seo-table.tsx';
import { useSeoSites } from '../data/sites-data.ts';
import { useOpenSeoSitesTab } from '../data/sites-tab.ts';
import { IntentionDetail } from './intention-detail.tsx';

/**
 * Computed once when the module loads, so the table receives the same descriptors on every render.
 */
const INTENTION_COLUMNS = projection_column_descriptors('seo', 'intentions');

/** The other sources come from a coverage plan or from the site's map. */
const TYPED_SOURCES = ['mot_cle', 'idee'] as const;

/** Every intention of the firm, and the work on the selected one, from its keyword to its publication. */
export function IntentionsPanel() {
  const t = useTranslate();
  const list = useSeoIntentions();
  const [selected_id, select] = useState<string | null>(null);
  // Looked up and not copied into state, so the detail follows each new read of the list. An id
  // that the list does not hold, such as that of an intention just created, shows the selection
  // hint until a read brings it.
  const selected = list.data?.find(({ id }) => id === selected_id);
  // Stays undefined until the list is loaded, which keeps "not read yet" apart from an empty list.
  // The memo gives the table the same array until the list or the language function changes.
  const rows = useMemo(
    () =>
      list.data?.map(({ id, cible, source_entree, statut, wp_status }) => ({
        id,
        cible,
        entree: intention_source(source_entree, t).label,
        statut_label: status_with_post(t(INTENTION_STATUS_LABELS[statut]), { statut, wp_status }, t),
      })),
    [list.data, t],
  );

  // A list exactly as long as the default limit is taken as possibly cut short, and the note above
  // the table says so.
  return (
    <div data-slot="seo-intentions-space" className={SEO_PAGE_CLASSES}>
      <SeoPanel
        slot="seo-intentions-header"
        title={t('seo.intentions_panel.title')}
        description={
          <RichText
            text="seo.intentions_panel.intro"
            bold={{
              durable: 'seo.intentions_panel.intro_durable',
              keyword: 'seo.intentions_panel.intro_keyword',
              idea: 'seo.intentions_panel.intro_idea',
            }}
          />
        }
      >
        <IntentionCreation onCreated={select} />
      </SeoPanel>
      <SeoPanel slot="seo-intentions" title={t('seo.intentions_panel.list_title')} headingLevel="h4">
        {rows?.length === INTENTIONS_LIST_DEFAULT && (
          <p className={SEO_NOTE_CLASSES}>{t('seo.intentions_panel.capped', { count: INTENTIONS_LIST_DEFAULT })}</p>
        )}
        <SeoTable
          slot="seo-intentions-table"
          read={list}
          descriptors={INTENTION_COLUMNS}
          data={rows}
          getRowId={row_id}
          activeRowId={selected_id}
          onActiveRowChange={(row) => select(row?.id ?? null)}
          emptyTitle={t('seo.intentions_panel.empty_title')}
          emptyDescription={t('seo.intentions_panel.empty_description')}
        />
      </SeoPanel>
      {selected ? (
        <IntentionDetail key={selected.id} intention={selected} />
      ) : (
        <p className={SEO_NOTE_CLASSES}>{t('seo.intentions_panel.select_hint')}</p>
      )}
    </div>
  );
}

/**
 * Shows the creation button with its dialog, and explains why the button is disabled when no site
 * can be chosen.
 */
function IntentionCreation({ onCreated }: { onCreated: (id: string) => void }) {
  const t = useTranslate();
  const open_sites = useOpenSeoSitesTab();
  const { data: sites = [], error, isSuccess, refetch } = useSeoSites();
  // The promise form, because the dialog's adapter has to return the outcome of the creation to
  // its caller.
  const create = useCreateSeoIntention().mutateAsync;
  // Also true while the sites load and after a failed read. The error and isSuccess tests below
  // separate the cases: loading shows just the disabled button, a failure offers a retry, and a
  // successful empty read proposes to connect a site.
  const has_no_site = sites.length === 0;
  // The dialog starts on the 'mot_cle' source. With exactly one site that site is filled in
  // beforehand; with two or more the choice is left to the user.
  const { open, dialog } = useCreationDialog(
    {
      intention: {
        process_id: 'seo_intention_create',
        slot: 'seo-intention-create',
        context: {},
        disabled: has_no_site,
        options: {
          sites: site_choices(sites),
          sources: TYPED_SOURCES.map((source) => ({ value: source, label: t(INTENTION_SOURCE_LABELS[source]) })),
        },
        initial_values: { source_entree: 'mot_cle', ...(sites.length === 1 && { site_id: sites[0]?.id }) },
        creation: { pending_label: t('seo.intentions_panel.creating') },
        process_adapters: {
          // The form hands over loosely typed values, so they are narrowed here: a source other
          // than 'idee' is sent as 'mot_cle'. The creation key given by the dialog is passed on
          // with the request.
          seo_intention_create: ({ site_id, source_entree, cible }, _field_key, _seen, creation_key) =>
            create({
              creation_key,
              site_id: value_text(site_id),
              source_entree: source_entree === 'idee' ? 'idee' : 'mot_cle',
              cible: value_text(cible),
            }),
        },
        // The value arrives untyped, so it is parsed before its id is used; a value that does not
        // fit the schema throws instead of selecting a wrong id.
        onSuccess: ({ value }) => onCreated(SeoIntention.parse(value).id),
      },
    },
    'seo-intention-create-error',
  );

  return (
    <>
      {has_no_site && error && <ErrorState message={error_user_message(error)} retry={refetch} />}
      {has_no_site && isSuccess && (
        <EmptyState
          headingLevel="h4"
          title={t('seo.intentions_panel.no_site_title')}
          description={t('seo.intentions_panel.no_site')}
          cta={<Button onClick={open_sites}>{t('seo.intentions_panel.connect_site')}</Button>}
        />
      )}
      <Button variant="primary" className="self-start" disabled={has_no_site} onClick={() => open('intention')}>
        {t('seo.intentions_panel.create')}
      </Button>
      {dialog}
    </>
  );
}
