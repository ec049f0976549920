import { type MouseEvent, useContext } from 'react';
import { process_href } from '#renderer/core/processes/process-tabs.ts';
import { useWriteDate } from '#renderer/core/views/templates/use-date-pattern.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { ShellActionsContext } from '#renderer/shell/state/shell-contexts.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { open_process_page } from './process-tab-resolver.tsx';
import { process_display_name } from './run-texts.ts';

export function ProcessNameLink({ code }: { code: string }) {
  const shell = useContext(ShellActionsContext);
  const href = process_href(code);
  if (!href) return process_display_name(code);

  // Following the address would do nothing when it is already the current one, as after closing the page's tab.
  function open(event: MouseEvent) {
    if (!shell) return;
    event.preventDefault();
    open_process_page(shell, code);
  }
  return (
    <a href={href} onClick={open} className="rounded-sm font-medium text-accent hover:underline">
      {process_display_name(code)}
    </a>
  );
}

export function RunTime({ value }: { value: string }) {
  return <time dateTime={value}>{useWriteDate()(value, true)}</time>;
}

/** Says that the countries shown beside models are today's, not those at the time of the run. */
export function CurrentRegistryNote({ slot }: { slot: string }) {
  const t = useTranslate();
  return (
    <InlineAlert tone="info" density="inline" slot={slot} className="px-2 py-1 text-meta text-text-secondary">
      {t('core.record_processes.current_registry')}
    </InlineAlert>
  );
}
