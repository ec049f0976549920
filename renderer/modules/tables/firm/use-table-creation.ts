/*
 * Runs the creation of a drafted table and holds its progress, matches, errors and open question.
 * A submission is validated, kept in session storage and then sent; each reported step is kept
 * too, so another attempt or a reload goes on from there. Creating, trashing and leaving all end
 * by refreshing the lists, clearing the storage and closing.
 */
import { useMutation, useQueryClient } from '@tanstack/react-query';
import { useRef, useState } from 'react';
import { useOptionalCompanyId } from '#renderer/app/backend/company-id.tsx';
import { notebook_trash_table } from '#renderer/app/clients/notebook.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useUnsavedInput } from '#renderer/ui/unsaved-input.ts';
import { notebook_failure_text } from '../creation/creation-checks.ts';
import { assistant_validation_messages, type TableDraft } from './assistant-draft.ts';
import {
  assistant_error_message,
  type CreationProgress,
  type DuplicateMatch,
  submit_assistant,
} from './assistant-submit.ts';
import { firm_tables_key } from './firm-tables.ts';
import { keep_unfinished_table, type UnfinishedTable } from './unfinished-table.ts';

type Options = {
  onClose: () => void;
  onCreated: (table_id: string) => unknown;
  /** A reload interrupted it. */
  unfinished: UnfinishedTable | undefined;
};

export type TableCreation = ReturnType<typeof useTableCreation>;

/** The creation of the drafted table, and the three ways on when it stops half-way: resume, trash, or leave as it is. */
export function useTableCreation(draft: TableDraft, { onClose, onCreated, unfinished }: Options) {
  const t = useTranslate();
  const company_id = useOptionalCompanyId();
  const query_client = useQueryClient();
  // Every attempt sends the same key, also after a reload.
  const [creation_key] = useState(() => unfinished?.creation_key ?? crypto.randomUUID());
  const [progress, set_progress] = useState<CreationProgress | undefined>(unfinished?.progress);
  // No other screen could add the columns that are still missing.
  useUnsavedInput(progress !== undefined);
  const [matches, set_matches] = useState<readonly DuplicateMatch[]>([]);
  const [error, set_error] = useState<string | null>(null);
  const [shows_validation, set_shows_validation] = useState(false);
  const [question, set_question] = useState<'trash' | 'leave' | null>(null);
  // A mutation reports that it runs a moment late, and a second Enter would create a second table.
  const is_submitted = useRef(false);

  // Runs as the creation's progress callback with the draft of the render that submitted; the
  // dialog locks the draft meanwhile, so the two agree.
  function keep(reached: CreationProgress | undefined) {
    set_progress(reached);
    keep_unfinished_table({ creation_key, draft, progress: reached });
  }

  // Clearing the storage keeps the next dialog from resuming this creation.
  function end() {
    keep_unfinished_table(null);
    onClose();
  }

  function refresh_tables() {
    void query_client.invalidateQueries({ queryKey: firm_tables_key(company_id) });
    void query_client.invalidateQueries({ queryKey: [company_id, 'firm-classification-declarations'] });
  }

  function finish() {
    refresh_tables();
    end();
  }

  const creation = useMutation({
    mutationFn: submit_assistant,
    onSuccess(outcome) {
      if (outcome.status === 'duplicates') {
        // Nothing is under way any more, so the user may confirm or rename and submit again. A
        // success leaves the ref set, which blocks another submission before the dialog is gone.
        is_submitted.current = false;
        return set_matches(outcome.matches);
      }
      refresh_tables();
      onCreated(outcome.table_id);
      end();
    },
    // The progress stays as it was last reported, and the next submission resumes from it.
    onError(failure) {
      is_submitted.current = false;
      set_error(assistant_error_message(failure, t));
    },
  });

  const trashing = useMutation({
    mutationFn: (table_id: string) => notebook_trash_table({ table_id, confirmed: true }),
    onSuccess: finish,
    onError(failure) {
      // Closes the confirmation, since the error is shown in the dialog behind it.
      set_question(null);
      set_error(notebook_failure_text(failure, t, 'notebook.assistant.trash_error'));
    },
  });

  // `acknowledged` holds the matches that the user accepted; an ordinary submission has none.
  function submit(acknowledged?: readonly DuplicateMatch[]) {
    if (is_submitted.current || trashing.isPending) return;
    const is_valid = assistant_validation_messages(draft, t).length === 0;
    // From here the messages are worked out at each render, so they go away as the fields are
    // corrected.
    set_shows_validation(!is_valid);
    if (!is_valid) return;
    is_submitted.current = true;
    set_error(null);
    // Kept before sending, so that a reload during the first request still finds the key and the
    // draft.
    keep(progress);
    creation.mutate({ draft, creation_key, acknowledged, progress, on_progress: keep });
  }

  return {
    progress,
    is_busy: creation.isPending || trashing.isPending,
    /** Once the table exists, its likeness to others has been settled. */
    matches: progress ? [] : matches,
    forget_matches: () => set_matches([]),
    error,
    validation_messages: shows_validation ? assistant_validation_messages(draft, t) : [],
    submit,
    question,
    set_question,
    // Without progress there is no table to decide about, so the dialog closes at once and the
    // draft is forgotten.
    cancel: () => (progress ? set_question('trash') : end()),
    trash: () => progress && trashing.mutate(progress.table_id),
    leave: finish,
  };
}
