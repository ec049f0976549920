import { useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { DestructiveConfirmDialog } from '#renderer/ui/destructive-confirm-dialog.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Widget } from '#renderer/ui/widget.tsx';
import type { ViewConfig } from '../model/types.ts';
import type { SavedViewDescriptor } from '../saved/saved-views.ts';
import type { ConsultationColumn } from '../table/types.ts';
import { DataView as ViewsTable } from '../templates/data-view.tsx';
import { useWriteDate } from '../templates/use-date-pattern.ts';
import { type LabelledGlyph, TEMPLATE_META, VIEW_SOURCE_META } from './view-meta.ts';

export type ViewLibraryProps = {
  /** Shown in this order. */
  views: readonly SavedViewDescriptor[];
  onApply: (config: ViewConfig, view: SavedViewDescriptor) => void;
  /** Called once the user has confirmed. */
  onDelete: (id: string) => void;
  onTogglePin?: (id: string) => void;
  isLoading?: boolean;
  isError?: boolean;
  errorMessage?: string;
  deleteError?: string;
  pinError?: string;
};

const NO_FIELDS: readonly never[] = [];
const view_id = ({ id }: SavedViewDescriptor) => id;

/** A full-page table of the views of one resource kind. It reads and writes nothing itself. */
export function ViewLibrary(props: ViewLibraryProps) {
  const { deleteError, pinError } = props;
  const t = useTranslate();
  const write_date = useWriteDate();
  const [to_delete, set_to_delete] = useState<SavedViewDescriptor>();

  const columns: ConsultationColumn<SavedViewDescriptor>[] = [
    {
      key: 'name',
      label: t('core.view_library.name'),
      rowHeader: true,
      render: ({ name, config }) => <GlyphCell icon={TEMPLATE_META[config.template].icon} label={name} />,
    },
    {
      key: 'layout',
      label: t('core.view_library.layout'),
      render: ({ config }) => TEMPLATE_META[config.template].label,
    },
    {
      key: 'scope',
      label: t('core.view_library.scope'),
      render: ({ source }) => <GlyphCell {...VIEW_SOURCE_META[source]} />,
    },
    {
      key: 'date',
      label: t('core.view_library.date'),
      cellClassName: 'whitespace-nowrap text-text-secondary tabular-nums',
      render: ({ savedAt }) => (savedAt ? write_date(savedAt) : '—'),
    },
    {
      key: 'actions',
      label: t('core.view_library.actions'),
      alignRight: true,
      render: (view) => <ViewActions {...props} view={view} onAskDelete={() => set_to_delete(view)} />,
    },
  ];

  return (
    <div data-slot="view-library" className="h-full overflow-auto p-3">
      <Widget title={t('core.view_library.saved_views')} headingLevel="h2">
        {deleteError && (
          <InlineAlert tone="error" slot="view-library-delete-error">
            {t('core.view_library.deletion_failed', { error: deleteError })}
          </InlineAlert>
        )}
        {pinError && (
          <InlineAlert tone="error" slot="view-library-pin-error">
            {t('core.view_library.pin_failed', { error: pinError })}
          </InlineAlert>
        )}
        <ViewsTable
          descriptors={NO_FIELDS}
          data={props.views}
          getRowId={view_id}
          consultation={{
            caption: t('core.view_library.table_caption'),
            columns,
            rowAttributes: ({ id }) => ({ 'data-view-id': id }),
          }}
          isLoading={props.isLoading}
          loadingSlot="view-library-loading"
          loadingLabel={t('core.view_library.loading')}
          isError={props.isError}
          errorTitle={t('core.view_library.load_error')}
          errorMessage={props.errorMessage}
          emptyTitle={t('core.view_library.no_views')}
          emptyDescription={t('core.view_library.empty_description')}
        />
      </Widget>
      <DestructiveConfirmDialog
        open={to_delete !== undefined}
        onOpenChange={() => set_to_delete(undefined)}
        title={t('core.view_library.delete_question')}
        description={t(
          to_delete?.source === 'tenant'
            ? 'core.view_library.delete_firm_description'
            : 'core.view_library.delete_private_description',
          { name: to_delete?.name || t('core.view_library.view') },
        )}
        confirmLabel={t('core.template_library.delete')}
        onConfirm={() => {
          if (to_delete) props.onDelete(to_delete.id);
          set_to_delete(undefined);
        }}
      />
    </div>
  );
}

function GlyphCell({ icon: Glyph, label }: LabelledGlyph) {
  return (
    <span className="flex min-w-0 max-w-[24rem] items-center gap-2">
      <Glyph className="size-4 shrink-0 text-text-secondary" />
      <span className="truncate">{label}</span>
    </span>
  );
}

type ViewActionsProps = ViewLibraryProps & { view: SavedViewDescriptor; onAskDelete: () => void };

function ViewActions({ view, onApply, onTogglePin, onAskDelete }: ViewActionsProps) {
  const t = useTranslate();
  const { name, pinned = false } = view;
  return (
    <span className="flex items-center justify-end gap-1">
      <Button size="sm" variant="tertiary" onClick={() => onApply(view.config, view)}>
        {t('core.view_library.apply')}
      </Button>
      {onTogglePin && (
        <Button
          size="sm"
          variant="tertiary"
          aria-pressed={pinned}
          // The name must contain the visible text, by which voice control finds the button.
          aria-label={
            pinned
              ? `${t('core.view_library.pinned')} — ${t('core.view_library.unpin_named', { name })}`
              : t('core.view_library.pin_named', { name })
          }
          onClick={() => onTogglePin(view.id)}
          className="aria-pressed:text-accent"
        >
          <Icon.Pin className="size-4" />
          {t(pinned ? 'core.view_library.pinned' : 'core.view_library.pin')}
        </Button>
      )}
      {view.canDelete && (
        <Button
          size="sm"
          variant="tertiary"
          aria-label={t('core.view_library.delete_named', { name })}
          onClick={onAskDelete}
          className="hover:bg-error-subtle hover:text-error"
        >
          <Icon.Trash className="size-4" />
          {t('core.template_library.delete')}
        </Button>
      )}
    </span>
  );
}
