import { Message } from '#renderer/i18n/message.tsx';
import type { MessageDescriptor } from '#renderer/i18n/translate.ts';
import { UNRESOLVED_BLOCK_MODULE_INACTIVE } from '#renderer/modules/documentation/library/dashboard-contributions.ts';

type UnresolvedProps = { label: string; explanation?: string | MessageDescriptor };

/** Stands in for a block that cannot be drawn, so that it can be moved or removed. */
export function UnresolvedDashboardBlock({ label, explanation = UNRESOLVED_BLOCK_MODULE_INACTIVE }: UnresolvedProps) {
  return (
    <div
      data-slot="dashboard-block-unresolved"
      className="flex h-full flex-col items-center justify-center-safe gap-1 overflow-y-auto rounded-md border border-border-strong border-dashed bg-surface-sunken p-3 text-center"
    >
      <p className="font-semibold text-small text-text-primary">{label}</p>
      <p className="text-meta text-text-secondary">
        <Message value={explanation} />
      </p>
    </div>
  );
}
