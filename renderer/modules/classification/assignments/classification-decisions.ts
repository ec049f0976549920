import type { QueryClient } from '@tanstack/react-query';
import type { ClassificationValue } from '#contract/classification/assignments.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import {
  ClassementError,
  classement_approuver,
  classement_lister,
  classification_reject,
} from '#renderer/app/clients/classification.ts';
import { is_protected_value } from '#renderer/app/clients/value-origin.ts';
import { refresh_after_decision } from '#renderer/core/records/relations/decision-refresh.ts';
import type { ApprovalOptions, BlockOperations } from '#renderer/core/views/model/types.ts';

/** The most documents of one request, and the most values of one page. */
const LIST_PAGE = 200;
/** The most values of one refusal. */
const BLOCK_SIZE = 100;

type Assignment = Pick<ClassificationValue, 'classement'> & { assignation_id: string };

const provenance_root = (keys: QueryKeys) => [...keys.documents.root, 'classement-provenance'];

export const classification_provenance_query = (keys: QueryKeys, document_ids: readonly string[]) => ({
  queryKey: [...provenance_root(keys), document_ids],
  staleTime: QUERY_FRESHNESS.detail,
  queryFn: () => read_classification_values(document_ids),
});

async function read_classification_values(document_ids: readonly string[]): Promise<ClassificationValue[]> {
  const values: ClassificationValue[] = [];
  for (let start = 0; start < document_ids.length; start += LIST_PAGE) {
    const ressources = document_ids.slice(start, start + LIST_PAGE).map((document_id) => ({ document_id }));
    const cursors = new Set<string>();
    let curseur: string | undefined;
    do {
      const page = await classement_lister({ ressources, limite: LIST_PAGE, curseur });
      values.push(...page.valeurs);
      curseur = page.curseur_suivant ?? undefined;
      if (curseur && cursors.has(curseur)) throw new Error('Pagination du classement incohérente.');
      if (curseur) cursors.add(curseur);
    } while (curseur);
  }
  return values;
}

export type DecisionHost = {
  client: QueryClient;
  keys: QueryKeys;
  /** The documents on screen. */
  document_ids: readonly string[];
  set_busy: (busy: boolean) => void;
  set_error: (error: Error | null) => void;
  /** Offers to undo a refusal. */
  announce_refusal?: (...receipt_ids: string[]) => void;
};

/** Approves and refuses the proposed categories and tags of the documents on screen. */
export function classification_decisions(host: DecisionHost) {
  const { client, keys, set_busy, set_error, announce_refusal } = host;
  const query = classification_provenance_query(keys, host.document_ids);
  const refresh_documents = () => refresh_after_decision(client, keys, 'classification');

  async function read_again(assignation_id: string): Promise<ClassificationValue | undefined> {
    // A read that began before the decision would still show the old state, so it is replaced.
    await client.cancelQueries({ queryKey: query.queryKey });
    await client.invalidateQueries({ queryKey: provenance_root(keys), refetchType: 'none' });
    const [values] = await Promise.all([
      client.fetchQuery(query),
      client.refetchQueries({ queryKey: provenance_root(keys), type: 'active' }, { cancelRefetch: false }),
    ]);
    return values.find((value) => value.assignation_id === assignation_id);
  }

  /** Runs one decision. After a failure `is_achieved` tells whether the value is in the wanted state all the same. */
  async function decide(
    { assignation_id }: Assignment,
    gesture: () => Promise<void>,
    is_achieved: (now: ClassificationValue | undefined, has_no_answer: boolean) => boolean,
    fallback: string,
  ): Promise<void> {
    set_error(null);
    try {
      await gesture();
    } catch (failure) {
      const has_no_answer = failure instanceof ClassementError && failure.code === 'network_error';
      // If this read fails too, show the original failure.
      if (
        await read_again(assignation_id).then(
          (now) => is_achieved(now, has_no_answer),
          () => false,
        )
      )
        return;
      set_error(failure instanceof Error ? failure : new Error(fallback));
      throw failure;
    }
  }

  function approve(assignment: Assignment, { differe = false }: ApprovalOptions = {}): Promise<void> {
    const gesture = async () => {
      await classement_approuver(assignment);
      if (differe) return;
      void client.invalidateQueries({ queryKey: keys.approvals });
      // The list says of the documents on its other pages what is only proposed.
      void client.invalidateQueries({ queryKey: keys.documents.home('active') });
      const now = await read_again(assignment.assignation_id);
      if (!now) throw new Error('Cette assignation a disparu. Le classement a été actualisé.');
      if (!is_protected_value(now)) throw new Error('La protection n’a pas été confirmée par la relecture.');
    };
    return decide(
      assignment,
      gesture,
      (now, has_no_answer) => (now ? (differe || has_no_answer) && is_protected_value(now) : differe),
      'L’approbation a échoué.',
    );
  }

  /** A request takes the values of one vocabulary, so categories and tags go apart; one undo restores both. */
  async function send_refusal(assignments: readonly Assignment[]): Promise<void> {
    const receipts: string[] = [];
    try {
      for (const classement of new Set(assignments.map((assignment) => assignment.classement))) {
        const assignation_ids = assignments
          .filter((assignment) => assignment.classement === classement)
          .map(({ assignation_id }) => assignation_id);
        receipts.push((await classification_reject({ classement, assignation_ids })).recu_id);
      }
    } finally {
      if (receipts.length > 0) announce_refusal?.(...receipts);
    }
  }

  function refuse(assignment: Assignment, { differe = false }: ApprovalOptions = {}): Promise<void> {
    const gesture = async () => {
      await send_refusal([assignment]);
      if (!differe) await refresh_documents();
    };
    return decide(
      assignment,
      gesture,
      (now, has_no_answer) => (differe || has_no_answer) && !now,
      'Le refus a échoué.',
    );
  }

  const lot: BlockOperations = {
    taille_bloc: BLOCK_SIZE,
    debut() {
      set_error(null);
      set_busy(true);
    },
    fin: () => refresh_documents().finally(() => set_busy(false)),
    async en_bloc(action, ids) {
      const values = client.getQueryData<ClassificationValue[]>(query.queryKey) ?? [];
      const vocabularies = new Map(values.map(({ assignation_id, classement }) => [assignation_id, classement]));
      if (action === 'refuser') {
        const assignments = ids.map((assignation_id) => {
          const classement = vocabularies.get(assignation_id);
          if (!classement) throw new Error('CLASSEMENT_REFUS_LOT_INVALIDE');
          return { classement, assignation_id };
        });
        return send_refusal(assignments);
      }
      for (const assignation_id of ids) {
        const classement = vocabularies.get(assignation_id);
        if (!classement) throw new Error('CLASSEMENT_ASSIGNATION_INTROUVABLE');
        await classement_approuver({ classement, assignation_id });
      }
    },
  };
  return { approve, refuse, lot };
}
