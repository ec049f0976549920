/*
 * Draws an entity as a tag whose form depends on the nature labels: a placeholder while they load,
 * a button to retry if they failed, and otherwise the full chip. The hook may also return nothing,
 * and the chip is then drawn without loaded labels. Opening and removing are separate actions,
 * each offered only if the caller handles it.
 */
import type { MouseEvent, Ref } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { nature_icon, nature_label } from '#renderer/manifest/runtime/natures.ts';
import { ENTITY_STATUS_PRESENTATION, is_entity_status } from '#renderer/manifest/types/entity-statuses.ts';
import { useAnnounceOnChange } from '#renderer/ui/announcer.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import type { BadgeSize } from '#renderer/ui/badge-tones.ts';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { Tag } from '#renderer/ui/tag.tsx';
import { useEntityNatureLabels } from './nature-labels.tsx';

export type EntityChipProps = {
  nature: string | null;
  designation: string | null;
  statut?: string | null;
  /** Makes the chip a button. `newTab`: Ctrl or Cmd was held, or the middle button used. */
  onOpen?: (newTab: boolean) => void;
  onRemove?: () => void;
  size?: BadgeSize;
  className?: string;
  ref?: Ref<HTMLSpanElement>;
};

const MIDDLE_BUTTON = 1;

/** A reference to an entity: the glyph of its nature, its designation and its status. */
export function EntityChip({ nature, designation, statut, onOpen, onRemove, size, className, ref }: EntityChipProps) {
  const t = useTranslate();
  const natures = useEntityNatureLabels();
  // The placeholder is hidden from screen readers, so loading is announced here instead. The hook
  // stands before the early returns because it has to run in every render.
  useAnnounceOnChange(natures?.loading ? t('core.entity_natures.loading') : '', 'polite', true);
  // All three forms share this, so the caller's ref, size and classes hold whichever is shown.
  const frame = { ref, size, className: merge_classes('min-w-0 max-w-full shrink', className) };

  if (natures?.loading) {
    return (
      <Tag {...frame} aria-hidden="true">
        <span data-slot="skeleton" className="h-3 w-(--row-h) animate-pulse rounded-sm bg-surface-sunken" />
      </Tag>
    );
  }
  if (natures?.error) {
    const retry = (event: MouseEvent) => {
      // Whatever surrounds the chip must not take a retry for a press of its own.
      event.stopPropagation();
      natures.retry();
    };
    return (
      <Tag {...frame} onActivate={retry}>
        <span className="truncate leading-chrome">{t('core.entity_natures.load_failed')}</span>
      </Tag>
    );
  }

  function open(event: MouseEvent) {
    event.preventDefault();
    event.stopPropagation();
    // A plain click passes false; one with Ctrl or Cmd, or with the middle button, passes true.
    onOpen?.(event.ctrlKey || event.metaKey || event.button === MIDDLE_BUTTON);
  }

  // A name of blanks only counts as missing. Any other is shown as it came, without trimming.
  const name = designation?.trim() ? designation : t('core.entity_chip.no_name');
  // An unknown status becomes undefined and gets no badge, since the table below is read by status
  // and would have no entry for it.
  const status = is_entity_status(statut) ? statut : undefined;
  return (
    <Tag
      {...frame}
      data-slot="entity-chip"
      data-nature={nature ?? undefined}
      data-nature-id={nature === null ? undefined : natures?.source_ids.get(nature)}
      data-statut={status}
      data-interactive={onOpen ? 'true' : undefined}
      title={name}
      icon={nature_icon(nature)}
      onActivate={onOpen && open}
      onRemove={onRemove}
      removeLabel={onRemove && t('core.entity_chip.remove', { name })}
    >
      <span className="sr-only">{`${nature_label(nature, natures?.labels)} :`}</span>
      <span className="truncate leading-chrome">{name}</span>
      {status && (
        <Badge size="compact" tone={ENTITY_STATUS_PRESENTATION[status].tone} className="h-[14px] px-1 text-kbd">
          {t(ENTITY_STATUS_PRESENTATION[status].label_key)}
        </Badge>
      )}
    </Tag>
  );
}
