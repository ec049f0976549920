/*
 * Asks for confirmation before a category is deleted, and lets the user choose whether its
 * documents move to another category or simply lose this one. A non-null target opens the dialog;
 * the counts then decide which sentences appear and whether the choice is offered. The choice
 * lives in one state object tied to the target's id, and is reset during rendering when the target
 * changes. Nothing is deleted here: the parent receives a label or null through onConfirm and
 * reports progress back through pending.
 */
import { type ReactNode, useId, useState } from 'react';
import { Message } from '#renderer/i18n/message.tsx';
import { describe_message } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Dialog } from '#renderer/ui/dialog.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { RadioGroup } from '#renderer/ui/radio-group.tsx';
import { Select } from '#renderer/ui/select.tsx';
import type { NamedCategory } from './category-rows.ts';

type Outcome = 'merge' | 'strip';

export type CategoryDeleteDialogProps = {
  /** Null while the dialog is closed. */
  target: NamedCategory | null;
  /**
   * Candidates to take over the documents. The first one is preselected, so their order matters;
   * when the list is empty, the merge option is disabled.
   */
  others: readonly NamedCategory[];
  /** The documents that carry the target; null when that is unknown. */
  usageCount: number | null;
  /** The entities, table rows and trashed documents that carry it; null when that is unknown. */
  otherRecordCount?: number | null;
  relationCount: { parents: number; children: number };
  /** The usage is being read again: the deletion waits for the answer. */
  counting?: boolean;
  pending: boolean;
  /**
   * Passed to the dialog unchanged. The dialog stays open until the parent answers by setting
   * target to null.
   */
  onOpenChange: (open: boolean) => void;
  /** Receives the label of the category that takes the documents over, if any. */
  onConfirm: (reattach_to: string | null) => void;
};

/** Confirms the deletion of a category, and asks what becomes of its documents. */
export function CategoryDeleteDialog(props: CategoryDeleteDialogProps) {
  // An omitted otherRecordCount becomes 0, meaning there are none, whereas an explicit null is
  // kept and means unknown: destructuring defaults replace undefined only.
  const { target, others, otherRecordCount = 0, relationCount, counting = false, pending } = props;
  const t = useTranslate();
  const [choice, set_choice] = useState({ category_id: '', outcome: 'strip' as Outcome, label: '' });
  // This return must stay below the hooks, since React needs the same hooks in the same order on
  // every render.
  if (!target) return null;
  // Setting state while rendering makes React rerun this component at once, so the choice made for
  // the previous category is not shown for the new one. The rerun finds equal ids and skips this
  // block, which ends the loop.
  if (target.id !== choice.category_id) {
    const [first] = others;
    // With Fret and Port as the others, the dialog starts on merge with Fret; with no others it
    // starts on strip.
    set_choice({ category_id: target.id, outcome: first ? 'merge' : 'strip', label: first?.label ?? '' });
  }

  // No document is no proof that the category is unused while the other records could not be counted.
  const usage_count = otherRecordCount === null && props.usageCount === 0 ? null : props.usageCount;
  // An unknown count is at stake as well, because null differs from 0. Counts of 0 and 0 give
  // false and hide the choice; 0 and 4, or null and 0, give true.
  const at_stake = usage_count !== 0 || otherRecordCount !== 0;
  const merges = choice.outcome === 'merge';
  // Merging needs a label that is not blank; stripping needs none.
  const confirmable = !pending && !counting && (!merges || choice.label.trim() !== '');
  const { parents, children } = relationCount;

  // The open flag is constant because the null check above already handles the closed state.
  return (
    <Dialog.Root open onOpenChange={props.onOpenChange}>
      <Dialog.Content data-slot="category-delete" className="flex flex-col gap-3">
        <Dialog.Title className="mb-0">{t('settings.categories_settings.delete_title')}</Dialog.Title>
        <Dialog.Description className="wrap-anywhere">
          {/* While they are counted, neither "none" nor "unknown" is known to be true. */}
          {(usage_count || !counting) && (
            <UsageSentence category={target.label} count={usage_count} isUsed={at_stake} />
          )}
        </Dialog.Description>
        {otherRecordCount !== null && otherRecordCount > 0 && (
          <p role="note" className="text-small text-text-secondary">
            {t('settings.categories_settings.delete_other_records', { count: otherRecordCount })}
          </p>
        )}
        {parents + children > 0 && (
          <p role="note" className="text-small text-text-secondary">
            <Message
              value={describe_message('settings.categories_settings.delete_relations')}
              parametres={{
                parents: <Bold>{t('settings.categories_settings.parent_count', { count: parents })}</Bold>,
                children: <Bold>{t('settings.categories_settings.child_count', { count: children })}</Bold>,
              }}
            />
          </p>
        )}
        {at_stake && (
          <RadioGroup.Root
            aria-label={t('settings.categories_settings.documents_outcome')}
            value={choice.outcome}
            onValueChange={(value) => set_choice({ ...choice, outcome: value === 'merge' ? 'merge' : 'strip' })}
            className="flex flex-col gap-3"
          >
            <OutcomeOption
              value="merge"
              label={t('settings.categories_settings.reattach')}
              help={t('settings.categories_settings.reattach_help')}
              disabled={others.length === 0}
            >
              {merges && (
                <TargetSelect
                  categories={others}
                  value={choice.label}
                  onChange={(label) => set_choice({ ...choice, label })}
                />
              )}
            </OutcomeOption>
            <OutcomeOption
              value="strip"
              label={t('settings.categories_settings.remove_without_replacement')}
              help={t('settings.categories_settings.remove_help')}
            />
          </RadioGroup.Root>
        )}
        <div className="mt-1 flex justify-end gap-2">
          <Dialog.Close asChild>
            <Button variant="secondary" size="sm" disabled={pending}>
              {t('core.common.cancel')}
            </Button>
          </Dialog.Close>
          <Button
            variant="destructive"
            size="sm"
            disabled={!confirmable}
            onClick={() => props.onConfirm(merges && at_stake ? choice.label : null)}
          >
            <Icon.Trash className="size-4" />
            {t(pending ? 'settings.categories_settings.deleting' : 'settings.categories_settings.delete')}
          </Button>
        </div>
      </Dialog.Content>
    </Dialog.Root>
  );
}

/**
 * The order of the tests matters: a count of 0 with 4 other records must reach the "elsewhere"
 * text before the plain test for 0, which would match it too.
 */
function UsageSentence({ category, count, isUsed }: { category: string; count: number | null; isUsed: boolean }) {
  const t = useTranslate();
  if (count === null) return t('settings.categories_settings.delete_usage_unknown', { category });
  if (count === 0 && isUsed) return t('settings.categories_settings.delete_usage_elsewhere', { category });
  if (count === 0) return t('settings.categories_settings.delete_usage_empty', { category });
  return (
    <Message
      value={describe_message('settings.categories_settings.delete_usage_known', { category })}
      parametres={{ count: <Bold>{t('settings.categories_settings.document_count', { count })}</Bold> }}
    />
  );
}

function Bold({ children }: { children: ReactNode }) {
  return <strong className="font-semibold text-text-primary">{children}</strong>;
}

type OutcomeOptionProps = { value: Outcome; label: string; help: string; disabled?: boolean; children?: ReactNode };

function OutcomeOption({ value, label, help, disabled, children }: OutcomeOptionProps) {
  // Both options are on the page together, so each needs its own id to tie its label and help text
  // to its radio button.
  const id = useId();
  return (
    <div className="flex items-start gap-2">
      <RadioGroup.Item id={id} value={value} disabled={disabled} aria-describedby={`${id}-help`} className="mt-0.5" />
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        <label htmlFor={id} className="text-body text-text-primary">
          {label}
        </label>
        <p id={`${id}-help`} className="text-small text-text-secondary">
          {help}
        </p>
        {children}
      </div>
    </div>
  );
}

type TargetSelectProps = { categories: readonly NamedCategory[]; value: string; onChange: (label: string) => void };

/**
 * Works with labels rather than ids, because the label is what onConfirm hands over; the id serves
 * as the React key. The selection is held by the dialog, so switching to strip, which unmounts
 * this list, and back to merge keeps the chosen label.
 */
function TargetSelect({ categories, value, onChange }: TargetSelectProps) {
  const t = useTranslate();
  return (
    <Select.Root value={value} onValueChange={onChange}>
      <Select.Trigger aria-label={t('settings.categories_settings.reattach_target')} className="w-full">
        <Select.Value placeholder={t('settings.categories_settings.choose_category')} />
        <Select.Icon>
          <Icon.ChevronDown className="size-4" />
        </Select.Icon>
      </Select.Trigger>
      <Select.Content>
        {categories.map(({ id, label }) => (
          <Select.Item key={id} value={label}>
            {label}
          </Select.Item>
        ))}
      </Select.Content>
    </Select.Root>
  );
}
