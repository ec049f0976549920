/*
 * Renders the part of the views popover that lists the views and acts on the active one.
 * SavedViewsBlock finds the active view, hands its props on to the list, the delete row and the
 * name form, and opens that form for saving, duplicating and renaming alike. The form tells the
 * popover what it holds through onFormChange and calls onNamed once the write has succeeded. Error
 * messages come in as props and may date from an earlier attempt, so the form and the delete row
 * each remember whether they have tried since they were mounted.
 */
import { type FormEvent, useEffect, useState } from 'react';
import { cut_text } from '#contract/kit/text-limits.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Input } from '#renderer/ui/input.tsx';
import { Popover } from '#renderer/ui/popover.tsx';
import { find_view, type SavedViewDescriptor, type SavedViewScope, VIEW_NAME_MAX } from '../saved/saved-views.ts';
import type { TemplateLibraryProps } from './library-props.ts';
import { LIBRARY_NOTE_CLASSES, LibraryError, LibraryRow, LibrarySeparator } from './library-rows.tsx';
import { RadioField } from './toolbar-controls.tsx';
import { sort_views_by_name, TEMPLATE_META, VIEW_SOURCE_META } from './view-meta.ts';

/**
 * What the name form reports when it goes away, so that the popover doesn't go on guarding a name
 * that is no longer being typed.
 */
export const NO_FORM = { has_input: false, busy: false };

type BlockProps = TemplateLibraryProps & {
  onClose: () => void;
  /** A view was saved or renamed. */
  onNamed: () => void;
  /** Whether a name was typed that isn't saved yet, and whether it is being saved. */
  onFormChange: (form: { has_input: boolean; busy: boolean }) => void;
  /** Moves the focus to the popover, before the focused row goes away. */
  keepFocus: () => void;
};

/**
 * The name fills the field at first; for a rename it is also handed to onRenameView as the name
 * the user started from.
 */
type FormRequest = { mode: 'save' | 'rename'; name: string };

/** The list of views and what can be done with the active one. Its state lasts as long as the popover is open. */
export function SavedViewsBlock(props: BlockProps) {
  const { isDirty, onSaveChanges, onRevertChanges, keepFocus } = props;
  const t = useTranslate();
  const [form, set_form] = useState<FormRequest & { opening: number }>();
  // The counter is the form's key, so each request mounts a new form. Duplicate gives 1 and Rename
  // after it gives 2; with an unchanged key the field would keep the text typed for the first
  // request, as its state reads the name only on mount.
  const open_form = (request: FormRequest) => set_form({ ...request, opening: (form?.opening ?? 0) + 1 });
  const active = find_view(props.views, props.activeViewId);
  const name = active?.name ?? '';
  // Saving or restoring makes the view unchanged, which removes the very row that was clicked; the
  // focus therefore has to move before the action runs.
  const run = (action: () => void) => () => {
    keepFocus();
    action();
  };

  // Duplicating is the save form with a name filled in: it stores what is on screen, unsaved
  // changes included, not the active view's stored definition. The name is cut beforehand because
  // maxLength limits typing, not a value set from code. Renaming is allowed by the same canDelete
  // flag as deleting.
  return (
    <>
      <Popover.Header pad="menu">{t('core.template_library.views')}</Popover.Header>
      {props.note && <p className={LIBRARY_NOTE_CLASSES}>{props.note}</p>}
      <ViewList {...props} />
      <LibrarySeparator />
      <LibraryRow glyph={Icon.Plus} onClick={() => open_form({ mode: 'save', name: '' })}>
        {t('core.template_library.save_current_view_ellipsis')}
      </LibraryRow>
      <LibraryRow
        glyph={Icon.Copy}
        disabled={!active}
        title={t(
          active ? 'core.template_library.duplicate_named' : 'core.template_library.apply_a_view_before_duplicating_it',
          { name },
        )}
        onClick={() =>
          open_form({ mode: 'save', name: cut_text(t('core.template_library.copy_named', { name }), VIEW_NAME_MAX) })
        }
      >
        {t('core.template_library.duplicate_view')}
      </LibraryRow>
      {props.onRenameView && (
        <LibraryRow
          glyph={Icon.Pencil}
          disabled={!active?.canDelete}
          title={t(rename_title(active), { name })}
          onClick={() => open_form({ mode: 'rename', name })}
        >
          {t('core.template_library.rename_view')}
        </LibraryRow>
      )}
      {isDirty && active && onSaveChanges && (
        <LibraryRow
          glyph={Icon.Save}
          title={t('core.template_library.save_named_display', { name })}
          onClick={run(onSaveChanges)}
        >
          {t('core.template_library.save_changes')}
        </LibraryRow>
      )}
      {isDirty && active && onRevertChanges && (
        <LibraryRow
          glyph={Icon.Refresh}
          title={t('core.template_library.return_to_saved_named', { name })}
          onClick={run(onRevertChanges)}
        >
          {t('core.template_library.restore_named', { name })}
        </LibraryRow>
      )}
      {props.updateError && <LibraryError slot="view-update-error">{props.updateError}</LibraryError>}
      {props.onDeleteView && <DeleteView {...props} active={active} />}
      {form && <ViewNameForm key={form.opening} {...props} request={form} active={active} />}
    </>
  );
}

/**
 * An error doesn't replace the list: views that are known all the same, such as system views, stay
 * usable below the message. The "no saved views" note waits until loading has ended without an
 * error, so that it doesn't claim something not yet known.
 */
function ViewList({ views = [], activeViewId, isLoading, isError, errorMessage, onApply, onClose }: BlockProps) {
  const t = useTranslate();
  return (
    <>
      {isError && (
        <LibraryError slot="saved-views-error">
          {errorMessage
            ? t('core.template_library.saved_views_error', { error: errorMessage })
            : t('core.template_library.saved_views_unavailable_period')}
        </LibraryError>
      )}
      {isLoading && <p className={LIBRARY_NOTE_CLASSES}>{t('core.template_library.loading_views')}</p>}
      {views.length === 0 && !isLoading && !isError && (
        <p className={LIBRARY_NOTE_CLASSES}>{t('core.template_library.no_saved_views')}</p>
      )}
      <ul
        data-slot="saved-views-list"
        className="max-h-[max(14rem,40vh)] overflow-y-auto overscroll-contain empty:hidden"
      >
        {sort_views_by_name(views).map((view) => (
          <li key={view.id}>
            <LibraryRow
              glyph={TEMPLATE_META[view.config.template].icon}
              title={view.name}
              trailing={<ViewMarks view={view} active={view.id === activeViewId} />}
              onClick={() => {
                // The popover closes without waiting for anything the application of the view may
                // start.
                onApply?.(view);
                onClose();
              }}
            >
              {view.name}
            </LibraryRow>
          </li>
        ))}
      </ul>
    </>
  );
}

/**
 * Both marks carry hidden text, which becomes part of the row's accessible name, as in "Baux Vue
 * du cabinet". The check mark's column keeps its width when empty, so the source icons stay
 * aligned from row to row.
 */
function ViewMarks({ view, active }: { view: SavedViewDescriptor; active: boolean }) {
  const t = useTranslate();
  const source = VIEW_SOURCE_META[view.source];
  return (
    <>
      <span title={source.label} className="text-text-secondary">
        <source.icon className="size-[14px]" />
        <span className="sr-only">{source.label}</span>
      </span>
      <span className="w-4 shrink-0 text-accent">
        {active && <Icon.Check className="size-4" />}
        {active && <span className="sr-only">{t('core.template_library.active_view')}</span>}
      </span>
    </>
  );
}

/**
 * Swaps the delete row for a question in the same place, and back again after either answer. The
 * question needs an active view; when there is none, the disabled row shows instead.
 */
function DeleteView({ active, onDeleteView, deleteError, keepFocus }: BlockProps & { active?: SavedViewDescriptor }) {
  const t = useTranslate();
  const [is_confirming, set_confirming] = useState(false);
  // Hides a deleteError left from an earlier opening of the popover. It is not reset after a
  // success or a cancel, so from the first attempt on, the message depends on deleteError alone.
  const [was_attempted, set_attempted] = useState(false);
  const name = active?.name;
  // The clicked button disappears with the question, so the focus is moved first.
  const leave = () => {
    keepFocus();
    set_confirming(false);
  };
  // The question closes at once, without waiting for the answer; a refusal shows up later as
  // deleteError under the row.
  const confirm = (id: string) => {
    set_attempted(true);
    onDeleteView?.(id);
    leave();
  };

  // Cancel takes the focus when the question appears, so pressing Enter a second time by reflex
  // deletes nothing.
  return (
    <>
      {is_confirming && active ? (
        <fieldset
          aria-label={t('core.template_library.confirm_delete_named', { name })}
          className="flex min-w-0 items-center gap-1 py-1 ps-2"
        >
          <span className="min-w-0 flex-1 text-small wrap-anywhere">
            {t('core.template_library.delete_named_question', { name })}
          </span>
          <Button size="sm" variant="destructive" onClick={() => confirm(active.id)}>
            {t('core.template_library.delete')}
          </Button>
          <Button size="sm" variant="tertiary" autoFocus onClick={leave}>
            {t('core.template_library.cancel')}
          </Button>
        </fieldset>
      ) : (
        <LibraryRow
          glyph={Icon.Trash}
          destructive
          disabled={!active?.canDelete}
          title={t(delete_title(active), { name })}
          onClick={() => set_confirming(true)}
        >
          {t('core.template_library.delete_view')}
        </LibraryRow>
      )}
      {deleteError && was_attempted && (
        <LibraryError slot="view-delete-error">
          {t('core.template_library.deletion_failed_named', { error: deleteError })}
        </LibraryError>
      )}
    </>
  );
}

/**
 * The texts and icon for each mode: name labels the form, confirm labels the button for screen
 * readers, title is its tooltip and failure wraps the error. "as const" keeps the keys as literal
 * types, which a plain string type would lose.
 */
const FORMS = {
  save: {
    name: 'core.template_library.save_current_view',
    confirm: 'core.template_library.save_current_view',
    title: 'core.template_library.save',
    failure: 'core.template_library.save_failed_named',
    glyph: Icon.Save,
  },
  rename: {
    name: 'core.template_library.rename_view',
    confirm: 'core.template_library.confirm_rename',
    title: 'core.template_library.rename',
    failure: 'core.template_library.rename_failed_named',
    glyph: Icon.Check,
  },
} as const;

/**
 * Asks for a name, and for a scope when a new view may be shared, then saves or renames. It counts
 * on being mounted anew for each request, since its text, status and creation key are set only
 * once.
 */
function ViewNameForm({
  request,
  active,
  ...props
}: BlockProps & { request: FormRequest; active?: SavedViewDescriptor }) {
  const t = useTranslate();
  const [text, set_text] = useState(request.name);
  const [scope, set_scope] = useState<SavedViewScope>('perso');
  // A failure leads back to a form that can be submitted again, while "busy" blocks a second
  // submit.
  const [status, set_status] = useState<'untried' | 'busy' | 'failed'>('untried');
  // Drawn once per opening: a retry after a failure sends the same key as the first attempt, so
  // the two can be recognised as one creation.
  const [creation_key] = useState(() => crypto.randomUUID());
  const is_saving = request.mode === 'save';
  const form = FORMS[request.mode];
  const error = is_saving ? props.saveError : props.renameError;
  // Checks and writes both use the trimmed name: two spaces count as empty, and " Baux ruraux " is
  // sent as "Baux ruraux".
  const name = text.trim();
  const can_submit = name !== '' && status !== 'busy';
  const { onFormChange } = props;
  // Compared with the suggested name, so an untouched "Copie de Baux" doesn't count as typed and
  // can be abandoned without a question.
  const has_input = name !== request.name;
  const busy = status === 'busy';
  // The cleanup runs before each new report as well as on unmount, so the popover briefly gets
  // NO_FORM between two reports. As onFormChange is a dependency, a caller that sets state in it
  // should pass a stable function, or each of its renders triggers another report.
  useEffect(() => {
    onFormChange({ has_input, busy });
    return () => onFormChange(NO_FORM);
  }, [has_input, busy, onFormChange]);

  function submit(event: FormEvent) {
    // The popover is a portal, but its events would still reach a form that holds the view.
    event.stopPropagation();
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault();
    if (!can_submit) return;
    // The scope counts only where its choice is offered; otherwise the view is personal. The
    // result is empty when the handler is missing or when a rename has no active view, and the
    // form then stays as it is.
    const write = is_saving
      ? props.onSaveCurrent?.(props.canCreateTenant ? scope : 'perso', name, { creation_key })
      : active && props.onRenameView?.(active.id, name, request.name);
    if (!write) return;
    set_status('busy');
    // After a success the status stays "busy", so nothing can be sent twice before onNamed closes
    // the form. Passing both callbacks to one "then" keeps an exception in onNamed from being
    // shown as a failed write.
    write.then(props.onNamed, () => set_status('failed'));
  }

  // The error needs a failed attempt of this very form, so one left by an earlier form isn't
  // shown, and a retry hides the message while it runs.
  return (
    <form
      aria-label={t(form.name)}
      onSubmit={submit}
      className="my-1 flex flex-col gap-1 border-border-subtle border-y p-2"
    >
      <div className="flex items-center gap-1">
        <Input
          autoFocus
          aria-label={t('core.template_library.view_name')}
          placeholder={t('core.template_library.view_name_placeholder')}
          maxLength={VIEW_NAME_MAX}
          value={text}
          onChange={(event) => set_text(event.target.value)}
          className="min-h-(--row-h) px-2 py-1 text-small"
        />
        <Button type="submit" variant="icon" aria-label={t(form.confirm)} title={t(form.title)} disabled={!can_submit}>
          <form.glyph />
        </Button>
      </div>
      {is_saving && props.canCreateTenant && (
        <RadioField
          label={t('core.template_library.view_scope')}
          srOnlyLabel
          options={[
            { value: 'perso', label: t('core.template_library.private') },
            { value: 'tenant', label: t('core.template_library.firm') },
          ]}
          value={scope}
          onChange={set_scope}
        />
      )}
      {error && status === 'failed' && <LibraryError slot="view-form-error">{t(form.failure, { error })}</LibraryError>}
    </form>
  );
}

/**
 * Explains the row's state: no view applied, a view that may be renamed, or one that may not. It
 * has to test the same flag as the row's "disabled", or the tooltip would contradict it.
 */
function rename_title(active: SavedViewDescriptor | undefined): TextKey {
  if (!active) return 'core.template_library.apply_a_view_before_renaming_it';
  return active.canDelete ? 'core.template_library.rename_named' : 'core.template_library.this_view_cannot_be_renamed';
}

function delete_title(active: SavedViewDescriptor | undefined): TextKey {
  if (!active) return 'core.template_library.apply_a_view_first';
  return active.canDelete ? 'core.template_library.delete_named' : 'core.template_library.this_view_cannot_be_deleted';
}
