import { QueryClientContext, useQuery, useQueryClient } from '@tanstack/react-query';
import { type ReactNode, useContext, useMemo, useState } from 'react';
import { RELATIONS_DECISION_BATCH_MAX } from '#contract/directory/relation-writes.ts';
import { get_role } from '#renderer/app/backend/auth.ts';
import { useOptionalCompanyId } from '#renderer/app/backend/company-id.tsx';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_query } from '#renderer/app/clients/auth-identity.ts';
import { annuler_refus, approuver_relations, refuser_relations } from '#renderer/app/clients/relations.ts';
import { CapabilityError, error_text, make_capability_error } from '#renderer/app/errors/capability-error.ts';
import { ApprobationRelationsContext } from '#renderer/core/views/cells/approval-context.ts';
import type { ApprovalAction, ApprovalOptions } from '#renderer/core/views/model/types.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { type NoticeToastProps, useNotice } from '#renderer/ui/notices.tsx';
import { Toast, ToastCloseButton } from '#renderer/ui/toast.tsx';
import { until_written } from '#renderer/ui/unsaved-input.ts';
import { refresh_after_decision } from './decision-refresh.ts';

export const DEFAULT_APPROVAL_OPERATIONS = { get_role, approuver_relations, refuser_relations, annuler_refus };
export type ApprovalOperations = typeof DEFAULT_APPROVAL_OPERATIONS;

export type ApprobationRelationsProviderProps = {
  children: ReactNode;
  /** For the showcase, which simulates them. Keep the object stable. */
  operations?: ApprovalOperations;
};

type RefusalNotice =
  | { kind: 'refus'; recu_ids: readonly string[] }
  | { kind: 'annulation' | 'restaure' | 'introuvable' }
  | { kind: 'erreur'; detail?: string };

/** Shorter than the life of a receipt, so that an undo that is offered still works. */
const NOTICE_DURATION_MS = 8000;

const NOTICE_TITLES = {
  refus: 'core.provenance.refusal_cancel_title',
  annulation: 'core.provenance.refusal_cancel_pending',
  restaure: 'core.provenance.refusal_restored',
  erreur: 'core.provenance.refusal_cancel_failed',
  introuvable: 'core.provenance.relation_not_found',
} as const;

/** Lets the chips below decide proposed relations. Outside the signed-in application they show no decision. */
export function ApprobationRelationsProvider({
  children,
  operations = DEFAULT_APPROVAL_OPERATIONS,
}: ApprobationRelationsProviderProps) {
  const client = useContext(QueryClientContext);
  const company_id = useOptionalCompanyId();
  if (!client || !company_id) return children;
  return <ApprobationRelationsHost operations={operations}>{children}</ApprobationRelationsHost>;
}

export function ApprobationRelationsHost({ children, operations }: Required<ApprobationRelationsProviderProps>) {
  const client = useQueryClient();
  const keys = useQueryKeys();
  const role = useQuery({ ...role_query(keys), queryFn: () => operations.get_role() });
  const { notice, show, toastProps } = useNotice<RefusalNotice>();
  const [in_block, set_in_block] = useState(false);
  const [decisions, set_decisions] = useState(0);
  const [undoing, set_undoing] = useState(false);

  const { undo, actions } = useMemo(() => {
    const refresh = () => refresh_after_decision(client, keys, 'relation');
    const annonce_refus = (...recu_ids: string[]) => show({ kind: 'refus', recu_ids });

    async function en_bloc(action: ApprovalAction, ids: readonly string[]) {
      const send = action === 'approuver' ? operations.approuver_relations : operations.refuser_relations;
      const result = await send({ relation_ids: [...ids] });
      if (!result.ok) throw new CapabilityError(result.error);
      const answer = result.value;
      const decided = 'refusees' in answer ? answer.refusees : answer.approuvees;
      if (decided === 0 && answer.deja_approuvees === 0 && answer.introuvables > 0) {
        await refresh();
        // The refresh removes the chip that would show this error.
        show({ kind: 'introuvable' });
        throw new CapabilityError(
          make_capability_error('not_found', describe_message('core.provenance.relation_not_found')),
        );
      }
      // The answer holds a receipt even when a colleague approved first and nothing was refused.
      if ('recu_id' in answer && decided > 0) annonce_refus(answer.recu_id);
    }

    const decision = (action: ApprovalAction) => async (ids: readonly string[], options?: ApprovalOptions) => {
      set_decisions((count) => count + 1);
      try {
        await en_bloc(action, ids);
        if (!options?.differe) await refresh();
      } catch (error) {
        // Only the answer may have been lost.
        if (!options?.differe) void refresh();
        throw error;
      } finally {
        set_decisions((count) => count - 1);
      }
    };

    const undo_receipt = (recu_id: string) =>
      operations.annuler_refus({ recu_id }).then(
        (result): RefusalNotice =>
          result.ok ? { kind: 'restaure' } : { kind: 'erreur', detail: result.error.message },
        (error): RefusalNotice => ({ kind: 'erreur', detail: error_text(error) || undefined }),
      );

    async function undo(recu_ids: readonly string[]) {
      set_undoing(true);
      show({ kind: 'annulation' });
      const outcomes = await until_written(Promise.all(recu_ids.map(undo_receipt)));
      // A receipt may be that of a classification refusal, in the documents or in any other table.
      await refresh_after_decision(client, keys, 'relation', 'classification');
      show(outcomes.find(({ kind }) => kind === 'erreur') ?? { kind: 'restaure' });
      set_undoing(false);
    }

    const lot = {
      debut: () => set_in_block(true),
      fin: () => refresh().finally(() => set_in_block(false)),
      en_bloc,
      taille_bloc: RELATIONS_DECISION_BATCH_MAX,
    };
    return { undo, actions: { approuver: decision('approuver'), refuser: decision('refuser'), annonce_refus, lot } };
  }, [client, keys, operations, show]);

  const peut = role.data === 'admin' || role.data === 'membre';
  const occupe = in_block || decisions > 0;
  const context = useMemo(() => ({ ...actions, peut, occupe }), [actions, peut, occupe]);

  return (
    <ApprobationRelationsContext value={context}>
      {children}
      {notice && <RefusalToast notice={notice.value} toastProps={toastProps} undoing={undoing} onUndo={undo} />}
    </ApprobationRelationsContext>
  );
}

type RefusalToastProps = {
  notice: RefusalNotice;
  toastProps: NoticeToastProps;
  undoing: boolean;
  onUndo: (recu_ids: readonly string[]) => void;
};

function RefusalToast({ notice, toastProps, undoing, onUndo }: RefusalToastProps) {
  const t = useTranslate();
  const undo_text = t('core.provenance.refusal_cancel_action');
  return (
    <Toast.Root
      {...toastProps}
      type="foreground"
      data-slot="refus-annulation"
      tone={notice.kind === 'erreur' || notice.kind === 'introuvable' ? 'error' : 'info'}
      duration={notice.kind === 'annulation' ? Number.POSITIVE_INFINITY : NOTICE_DURATION_MS}
    >
      <Toast.Title>{t(NOTICE_TITLES[notice.kind])}</Toast.Title>
      {notice.kind === 'erreur' && notice.detail && <Toast.Description>{notice.detail}</Toast.Description>}
      {notice.kind === 'refus' ? (
        <>
          <Toast.Description>{t('core.provenance.refusal_cancel_keyboard_hint')}</Toast.Description>
          <Toast.Action asChild altText={undo_text}>
            <Button size="sm" disabled={undoing} onClick={() => onUndo(notice.recu_ids)}>
              {undo_text}
            </Button>
          </Toast.Action>
        </>
      ) : (
        <ToastCloseButton />
      )}
    </Toast.Root>
  );
}
