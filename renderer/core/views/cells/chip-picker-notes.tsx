import { ENTITY_SEARCH_MIN_CHARS } from '#renderer/core/entities/entity-search.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useAnnounceOnChange } from '#renderer/ui/announcer.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { LiveRegion } from '#renderer/ui/live-region.tsx';
import { cap_line, type SelectionBounds, selection_limits } from './chip-picker-rules.ts';
import type { RemoteSearch } from './chip-picker-search.ts';

export const PICKER_NOTE_CLASSES = 'px-1 text-meta text-text-secondary wrap-anywhere';
const WARNING_CLASSES = 'px-1 text-meta text-(--badge-text-warning)';

export function PickerError({ slot, children }: { slot: string; children: string }) {
  return (
    <InlineAlert
      tone="error"
      density="inline"
      icon={false}
      slot={slot}
      className="px-1 text-meta text-(--badge-text-error)"
    >
      {children}
    </InlineAlert>
  );
}

type LimitNotesProps = {
  bounds: SelectionBounds;
  count: number;
  capId: string;
  minimumText: string;
  /** How often closing was refused for too few values. */
  refusedCloses: number;
};

/** Where the selection stands against the field's maximum and minimum. */
export function LimitNotes({ bounds, count, capId, minimumText, refusedCloses }: LimitNotesProps) {
  const t = useTranslate();
  const limits = selection_limits(bounds, count);
  const line = cap_line(bounds, count, t);
  useAnnounceOnChange(line);
  const max = bounds.maxSelected;
  const too_few = refusedCloses > 0 && count < limits.minimum;
  return (
    <>
      {line && (
        <div id={capId} data-slot="chip-picker-cap-count">
          <p className={limits.over || limits.above_advice ? WARNING_CLASSES : PICKER_NOTE_CLASSES}>{line}</p>
          {limits.above_advice && (
            <p data-slot="chip-picker-cap-warning" className={WARNING_CLASSES}>
              {t('core.classification_cap.recommended_warning', { soft: limits.advised, max })}
            </p>
          )}
        </div>
      )}
      {limits.full && !line && (
        <p data-slot="chip-picker-cap" className={PICKER_NOTE_CLASSES}>
          {t(limits.replaces ? 'core.chip_picker_editor.maximum_replace' : 'core.chip_picker_editor.maximum_remove', {
            count: max,
          })}
        </p>
      )}
      {too_few && (
        // A new element for each refusal, so that screen readers announce it again.
        <PickerError key={refusedCloses} slot="chip-picker-min-alerte">
          {minimumText}
        </PickerError>
      )}
      {!too_few && limits.at_minimum && !limits.replaces && (
        <p data-slot="chip-picker-min" className={PICKER_NOTE_CLASSES}>
          {minimumText}
        </p>
      )}
    </>
  );
}

type SearchNotesProps = { search: RemoteSearch; term: string; creating: boolean; hasSuggestions: boolean };

/** What the remote search is doing, or what it found. */
export function SearchNotes({ search, term, creating, hasSuggestions }: SearchNotesProps) {
  const t = useTranslate();
  if (search.status === 'none') return null;
  const result = search.status === 'ok' ? search.result : undefined;
  const info = [result?.tronque && t('core.chip_picker_editor.limited_results'), result?.note]
    .filter(Boolean)
    .join(' ');
  return (
    <>
      <LiveRegion slot="chip-picker-recherche" className={`${PICKER_NOTE_CLASSES} empty:-mt-2`}>
        {search.status === 'searching' && (
          <p data-slot="chip-picker-recherche-en-cours">{t('core.chip_picker_editor.searching')}</p>
        )}
        {creating && <p>{t('core.chip_picker_editor.creating')}</p>}
        {search.status === 'too_short' && (
          <p data-slot="chip-picker-recherche-invite">
            {t('core.chip_picker_editor.min_chars', { count: ENTITY_SEARCH_MIN_CHARS })}
          </p>
        )}
        {info && <p data-slot="chip-picker-recherche-info">{info}</p>}
        {result && !hasSuggestions && (
          <EmptyState
            density="inline"
            title={t(
              result.options.length > 0 ? 'core.chip_picker_editor.all_selected' : 'core.chip_picker_editor.no_results',
              { term },
            )}
          />
        )}
      </LiveRegion>
      {search.status === 'erreur' && (
        <PickerError slot="chip-picker-recherche-erreur">
          {t('core.chip_picker_editor.search_failed', { error: search.message })}
        </PickerError>
      )}
    </>
  );
}
