import type { SavedViewDescriptor } from '#renderer/core/views/saved/saved-views.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { EditableTitle } from '#renderer/ui/editable-title.tsx';

export type ViewNameTitleProps = {
  vue: SavedViewDescriptor;
  onRename?: (view_id: string, name: string, seen: string) => void;
};

/** The active view's name, which its owner can change in place. */
export function ViewNameTitle({ vue, onRename }: ViewNameTitleProps) {
  const t = useTranslate();
  const is_system = vue.source === 'system';
  const rename = !is_system && vue.canDelete ? onRename : undefined;
  return (
    <EditableTitle
      key={vue.id}
      slot="view-name-title"
      value={vue.name}
      truncate
      label={t('core.view_name.rename_view')}
      hint={t('core.view_name.view_name_hint')}
      readOnly={!rename}
      readOnlyReason={t(is_system ? 'core.view_name.system_view_read_only' : 'core.view_name.rename_view_forbidden')}
      onCommit={rename && ((name, seen) => rename(vue.id, name, seen))}
    />
  );
}
