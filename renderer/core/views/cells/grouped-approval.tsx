import { useRef, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useAnnouncer } from '#renderer/ui/announcer.ts';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Popover } from '#renderer/ui/popover.tsx';
import { until_written } from '#renderer/ui/unsaved-input.ts';
import type { ApprovalAction, ValueChip } from '../model/types.ts';
import { can_run_in_blocks, run_gesture_in_blocks, run_gesture_one_by_one } from './block-approval.ts';
import { approvable_by_origin, first_block_operations, values_busy, values_with_gesture } from './proposal-rules.ts';
import { SplitButton } from './split-button.tsx';

const GESTURE_TEXTS = {
  approuver: { done: 'core.approval_group.approved', failed: 'core.provenance.approval_failed' },
  refuser: { done: 'core.approval_group.refused', failed: 'core.provenance.refusal_failed' },
} as const;

/** Approves or refuses all proposals of a cell or a family at once. Shows nothing when none can be decided. */
export function ApprobationGroupee({ valeurs }: { valeurs: readonly ValueChip[] }) {
  const t = useTranslate();
  const announce = useAnnouncer();
  const main_button = useRef<HTMLButtonElement>(null);
  const started = useRef(false);
  const [running, set_running] = useState(false);
  const [error, set_error] = useState<string | null>(null);

  const approvable = values_with_gesture(valeurs, 'approuver');
  const refusable = values_with_gesture(valeurs, 'refuser');
  if (approvable.length === 0 && refusable.length === 0) return null;
  const origins = approvable_by_origin(valeurs);
  const blocked = running || values_busy(valeurs);

  async function run(gesture: ApprovalAction, values: readonly ValueChip[]) {
    if (started.current || blocked || values.length === 0) return;
    started.current = true;
    set_running(true);
    set_error(null);
    const operations = first_block_operations(values);
    try {
      operations?.debut();
      const decide = can_run_in_blocks(values, gesture) ? run_gesture_in_blocks : run_gesture_one_by_one;
      const { faits, total, echec } = await until_written(decide(values, gesture, t(GESTURE_TEXTS[gesture].failed)));
      if (echec) {
        const { libelle: label, message } = echec;
        set_error(t('core.approval_group.stopped', { done: faits, total, label, message }));
      } else {
        announce(t(GESTURE_TEXTS[gesture].done, { count: faits }), 'polite');
      }
    } finally {
      // A failed refresh changes nothing about the decisions; the read that failed shows its own error.
      await operations?.fin().catch(() => undefined);
      started.current = false;
      set_running(false);
    }
  }

  const menu = (
    <>
      {origins.length > 1 &&
        origins.map(({ origine, libelle, valeurs: values }) => (
          <DropdownMenu.Item key={origine} data-slot="approbation-colonne" onSelect={() => run('approuver', values)}>
            {t('core.approval_group.approve_column', { column: libelle })}
          </DropdownMenu.Item>
        ))}
      {origins.length > 1 && refusable.length > 0 && <DropdownMenu.Separator />}
      {refusable.length > 0 && (
        <DropdownMenu.Item data-slot="refuser-tout" onSelect={() => run('refuser', refusable)}>
          {t('core.approval_group.refuse_all')}
        </DropdownMenu.Item>
      )}
    </>
  );

  return (
    <Popover.Root open={error !== null} onOpenChange={() => set_error(null)}>
      <Popover.Anchor asChild>
        <span data-slot="approbation-groupee" className="inline-flex">
          <SplitButton
            label={t('core.approval_group.approve_all')}
            onMain={() => run('approuver', approvable)}
            menuLabel={t('core.approval_group.more')}
            menu={menu}
            disabled={blocked || approvable.length === 0}
            menuDisabled={blocked}
            mainRef={main_button}
            busy={running}
          />
        </span>
      </Popover.Anchor>
      <Popover.Content
        align="end"
        aria-label={error ?? undefined}
        className="max-w-(--cell-expand-width) p-2 text-small"
        onOpenAutoFocus={(event) => event.preventDefault()}
        // The menu returns the focus to its button just after a quick failure has opened this bubble.
        onFocusOutside={(event) => event.preventDefault()}
        onCloseAutoFocus={(event) => {
          event.preventDefault();
          main_button.current?.focus();
        }}
      >
        <InlineAlert tone="error" density="inline" slot="approbation-groupee-erreur">
          {error}
        </InlineAlert>
      </Popover.Content>
    </Popover.Root>
  );
}
