import { useMutation, useQueryClient } from '@tanstack/react-query';
import { useCallback, useMemo, useState } from 'react';
import { ProcessModelChoice, type RevectorisationProgress } from '#contract/ai/process-models.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import {
  type ProcessModelInput,
  type ProcessUsage,
  reset_process_model,
  revectoriser_fonds,
  set_process_model,
} from '#renderer/app/clients/process-models.ts';
import { replace_values } from '#renderer/app/clients/value-edits.ts';
import { ValueConflict, type Values } from '#renderer/app/errors/value-conflict.ts';
import { process_label } from '#renderer/core/processes/process-labels.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import type { ProjectionInputCheck } from '#renderer/core/records/sheet/projection-checks.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import { failure, type Outcome, success } from '#renderer/ui/outcome-toast.tsx';
import { model_choice_decision } from './model-choice.ts';
import { provider_label } from './provider-rows.ts';
import { type RevectorisationTarget, revectorisation_confirmation } from './revectorisation-details.tsx';
import { line_id, type PendingChoice, type UsedModelRow } from './used-model-rows.ts';

/** The row as the person has seen it, and which of its two values they have edited. */
type CellChoice = ProcessModelInput & { seen: UsedModelRow; edited: 'provider' | 'model' };

/** Writes a choice in place of the firm's own one that the row has shown. */
function replace_choice({ seen, edited, ...choice }: CellChoice) {
  const { provider, model } = choice;
  const edit = {
    seen: { provider: seen.demande_fournisseur, model: seen.demande_modele },
    changes: { provider, model },
    shown: (stored: Values) => stored[edited],
  };
  return replace_values(`process model ${line_id(choice)}`, edit, async (_values, marks) =>
    value_or_throw(await set_process_model(choice, marks)),
  );
}

const REFUSED_SILENTLY = { ok: false, motif: null } as const;

export type ModelChoices = ReturnType<typeof useModelChoices>;

/** Every way of changing a process's model: the table, a sheet, the confirmation, a reset. One write at a time. */
export function useModelChoices(show: (outcome: Outcome) => void) {
  const client = useQueryClient();
  const keys = useQueryKeys();
  const [pending, set_pending] = useState<PendingChoice | null>(null);
  const [target, set_target] = useState<RevectorisationTarget | null>(null);
  const [last_error, set_last_error] = useState<Error | null>(null);
  const [is_sheet_writing, set_sheet_writing] = useState(false);

  const refresh = useCallback(() => {
    void client.invalidateQueries({ queryKey: keys.fondsVectorise });
    void client.invalidateQueries({ queryKey: keys.processPageRoot });
    return client.invalidateQueries({ queryKey: keys.pipelinePlan });
  }, [client, keys]);

  /** Resolves once the plan is read again, so that the next edit is decided on current rows. */
  const written = useCallback(
    (line: ProcessUsage, outcome: Outcome) => {
      set_pending((current) => (current?.id === line_id(line) ? null : current));
      set_last_error(null);
      show(outcome);
      return refresh();
    },
    [show, refresh],
  );
  const refused = useCallback(
    (error: Error | null) => {
      // The cell shows it.
      if (error instanceof ValueConflict) return void refresh();
      set_last_error(error);
      if (error) show(failure('settings.benchmarks_settings.choice_refused', error));
    },
    [show, refresh],
  );

  const {
    mutate: write,
    mutateAsync: write_choice,
    isPending: is_choosing,
  } = useMutation({
    mutationFn: async (choice: CellChoice | ProcessUsage) =>
      'model' in choice ? replace_choice(choice) : value_or_throw(await reset_process_model(choice)),
    onSuccess: (answer, choice) => {
      set_target(null);
      return written(choice, 'model' in choice ? saved_outcome(choice, answer) : reset_outcome(choice));
    },
    onError: refused,
  });
  const resumption = useMutation({
    mutationFn: async () => value_or_throw(await revectoriser_fonds()),
    onSuccess: (progress) => {
      set_last_error(null);
      show(resumed_outcome(progress));
      return refresh();
    },
    onError: (error) => {
      set_last_error(error);
      show(failure('settings.benchmarks_settings.revectorization_refused', error));
    },
  });
  const is_writing = is_choosing || is_sheet_writing;

  const actions = useMemo(() => {
    /** Does the part of a decision that the table and the sheets share; returns what remains to be written. */
    function decide(row: UsedModelRow, key: string, value: unknown) {
      const decision = model_choice_decision(row, key, value);
      if (is_writing || decision.kind === 'rien') return null;
      set_last_error(null);
      if (decision.kind === 'attente') {
        set_pending({ id: row.id, process_id: row.process_id, usage: row.usage, provider: decision.provider });
        return null;
      }
      if (decision.kind === 'confirmer') set_pending(null);
      return decision;
    }

    function check_input(row: UsedModelRow, key: string, value: unknown): ProjectionInputCheck {
      const decision = decide(row, key, value);
      if (!decision) return REFUSED_SILENTLY;
      const { kind, provider, model } = decision;
      return {
        ok: true,
        valeur: key === 'fournisseur' ? provider : model,
        contexte: { fournisseur: provider, modele: model },
        confirmation: kind === 'confirmer' ? revectorisation_confirmation({ provider, model, row }) : undefined,
      };
    }

    const saved = (choice: ProcessModelInput, answer: unknown) => written(choice, saved_outcome(choice, answer));
    return {
      saved,
      refused,
      set_target,
      reset: ({ process_id, usage }: ProcessUsage) => write({ process_id, usage }),
      commit_cell(row: UsedModelRow, key: string, value: unknown) {
        const decision = decide(row, key, value);
        if (!decision) return undefined;
        const { kind, provider, model } = decision;
        if (kind !== 'confirmer') {
          const edited = key === 'fournisseur' ? 'provider' : 'model';
          return write_choice({ process_id: row.process_id, usage: row.usage, provider, model, seen: row, edited });
        }
        set_target({ provider, model, row });
        return undefined;
      },
      sheet_callbacks: (row: UsedModelRow) => ({
        valider_saisie: (key: string, value: unknown) => check_input(row, key, value),
        on_refus: (reason: string | null) => set_last_error(reason === null ? null : new Error(reason)),
        on_erreur: refused,
        on_conflit: refresh,
        on_en_cours: set_sheet_writing,
        on_ecriture: (answer: unknown, { fournisseur, modele }: Row) =>
          saved({ ...row, provider: String(fournisseur), model: String(modele) }, answer),
      }),
    };
  }, [is_writing, write, write_choice, written, refused, refresh]);

  return {
    pending,
    target,
    last_error,
    is_writing,
    actions,
    resume: resumption.mutate,
    is_resuming: resumption.isPending,
  };
}

function saved_outcome({ process_id, provider, model }: ProcessModelInput, answer: unknown): Outcome {
  const description = describe_message('settings.benchmarks_settings.choice_saved_help', {
    process: process_label(process_id),
    model: ProcessModelChoice.safeParse(answer).data?.effective?.model ?? model,
    provider: provider_label(provider),
  });
  return success('settings.benchmarks_settings.choice_saved', description);
}

function reset_outcome({ process_id }: ProcessUsage): Outcome {
  const process = process_label(process_id);
  const description = describe_message('settings.benchmarks_settings.choice_reset_help', { process });
  return success('settings.benchmarks_settings.choice_reset', description);
}

function resumed_outcome({ enfiles, restants, echecs }: RevectorisationProgress): Outcome {
  // A second press, or one whose first answer was lost.
  if (enfiles + restants + echecs === 0) {
    return success(
      'settings.benchmarks_settings.revectorization_resumed',
      'settings.benchmarks_settings.revectorization_already_queued',
    );
  }
  const description = describe_message(
    echecs > 0
      ? 'settings.benchmarks_settings.revectorization_resumed_with_failures'
      : 'settings.benchmarks_settings.revectorization_resumed_help',
    { count: enfiles, failed: echecs, remaining: restants },
  );
  return {
    tone: echecs > 0 ? 'error' : 'success',
    title: describe_message('settings.benchmarks_settings.revectorization_resumed'),
    description,
  };
}
