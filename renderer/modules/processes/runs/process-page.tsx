/*
 * Shows one process, given its id, and keeps the title of its tab in step. The registry and the
 * module flags decide together between the full page, the run history alone and an unavailable
 * notice. On the full page, the activity section passes the current version up to the component
 * that renders the field sheet, so the sheet is drawn first without a version and again once it is
 * known.
 */
import { type ReactNode, useContext, useLayoutEffect, useState } from 'react';
import { useCompanyId } from '#renderer/app/backend/company-id.tsx';
import { process_declaration, process_label } from '#renderer/core/processes/process-labels.ts';
import { MetaFieldGroups } from '#renderer/core/records/sheet/field-groups.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import type { ProcessRegistryEntry } from '#renderer/manifest/registries/processes.ts';
import { useModules } from '#renderer/manifest/runtime/module-flags.ts';
import { PROCESS_ID_PATTERN } from '#renderer/manifest/types/module-constants.ts';
import { ShellActionsContext } from '#renderer/shell/state/shell-contexts.ts';
import { useRecordPanelTabId } from '#renderer/shell/state/tab-context.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { ProcessActivity, ProcessHeading } from './process-activity.tsx';
import { process_page_fields, process_record_row } from './process-page-rows.ts';

const RECORD_FIELDS = process_page_fields();

/** What a process is and what it did. The runs of one that the registry no longer declares stay readable. */
export function ProcessPage({ process_id }: { process_id?: string }) {
  const t = useTranslate();
  // Used as a React key below: a change of company or process mounts the content afresh, so a
  // version or a page position from the previous one cannot carry over.
  const key = `${useCompanyId()}:${process_id}`;
  const modules = useModules();
  const process = process_id === undefined ? undefined : process_declaration(process_id);
  // Stays false until the module flags have loaded without error, so the process name does not
  // appear in the title or page before its module is known to be active.
  const is_available = process && !modules.isLoading && !modules.error && modules.isActive(process.module);

  const shell = useContext(ShellActionsContext);
  const tab_id = useRecordPanelTabId();
  const title = is_available ? process_label(process.id) : t('settings.process_page.title');
  // A layout effect runs before the browser paints, which avoids a flash of the old title. Outside
  // a record panel tab there is no id and nothing to rename.
  useLayoutEffect(() => {
    if (tab_id) shell?.renameTab(tab_id, title);
  }, [shell, tab_id, title]);

  function content(): ReactNode {
    // The flags come first: while they load or after they fail, a declared process would otherwise
    // look unavailable.
    if (modules.isLoading) return <PendingState label={t('settings.process_page.loading')} />;
    if (modules.error) return <ErrorState message={t('settings.process_page.error')} retry={modules.retry} />;
    if (is_available) return <DeclaredProcess key={key} process={process} />;
    // Only an undeclared id with a valid form reaches the history read. A declared process whose
    // module is inactive does not count as retired and ends at the notice below.
    if (!process && process_id && PROCESS_ID_PATTERN.test(process_id)) {
      return <ProcessActivity key={key} process_id={process_id} retired />;
    }
    return <EmptyState title={t('settings.process_page.unavailable')} headingLevel="h2" />;
  }
  return <div className="h-full min-h-0 overflow-y-auto p-4">{content()}</div>;
}

function DeclaredProcess({ process }: { process: ProcessRegistryEntry }) {
  const t = useTranslate();
  // Null until ProcessActivity calls on_current_version; process_record_row then words it as an
  // unknown version.
  const [version, set_version] = useState<string | null>(null);
  return (
    <section data-slot="process-page" className="flex min-w-0 flex-col gap-4">
      <ProcessHeading>{process_label(process.id)}</ProcessHeading>
      <MetaFieldGroups
        regime="consultation"
        ficheId={process.id}
        descriptors={RECORD_FIELDS}
        row={process_record_row(process, version, t)}
      />
      <ProcessActivity process_id={process.id} on_current_version={set_version} />
    </section>
  );
}
