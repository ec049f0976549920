/*
 * Shows a compact inline alert with translated retry wording, leaving the message itself and its
 * tone to the caller.
 */
import type { ReactNode } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { InlineAlert, type InlineAlertTone } from '#renderer/ui/inline-alert.tsx';

type PanelNoticeProps = { tone: InlineAlertTone; retry?: () => void; slot?: string; children: ReactNode };

/** An alert sized for the inspector's process panels. */
export function PanelNotice({ tone, retry, slot = 'record-processes-notice', children }: PanelNoticeProps) {
  const t = useTranslate();
  // Without a `retry` handler this is undefined, so the alert is given no button rather than one
  // that does nothing.
  const action = retry && (
    <Button size="sm" onClick={retry}>
      {t('ui.error_state.retry')}
    </Button>
  );
  return (
    <InlineAlert tone={tone} icon={false} slot={slot} action={action} className="mx-2 mt-2 px-3 py-2">
      {children}
    </InlineAlert>
  );
}
