/*
 * Plays the refusal of a proposed relation and its undo in two independent examples, one where the
 * undo succeeds and one where it fails. The real approvals provider calls stubbed operations,
 * which answer in place of the back end. Those stubs also show or hide the relation row through
 * the example's state, standing in for the data change that a real answer would bring. A refusal
 * has to come first, as the undo acts on the row it removed.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { useState } from 'react';
import { CompanyIdContext } from '#renderer/app/backend/company-id.tsx';
import { make_capability_error } from '#renderer/app/errors/capability-error.ts';
import {
  ApprobationRelationsProvider,
  type ApprovalOperations,
} from '#renderer/core/records/relations/relation-approvals.tsx';
import { type RelationEntry, RelationsTableau } from '#renderer/core/records/relations/relation-chips.tsx';
import { describe_message } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Toast } from '#renderer/ui/toast.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { Caption, PAGE_CLASSES, PAGE_TITLE_CLASSES } from '../showcase-section.tsx';

const REFUSAL_RELATION_ID = '00000000-0000-4000-8000-000000000001';
const REFUSAL_RECEIPT_ID = '00000000-0000-4000-8000-000000000099';
/**
 * Holds the undo pending for 1.2 seconds before either result, long enough for the waiting state
 * to be seen.
 */
const UNDO_DELAY_MS = 1200;

/**
 * The same id is listed as a relation and as a proposal, so the row's single relation is still
 * undecided.
 */
const PROPOSED_ROWS: readonly RelationEntry[] = [
  {
    type: 'client',
    cible_id: 'vitrine-relation',
    nature: 'personne_morale',
    table_id: 'legal_persons',
    typee: true,
    libelle: 'SCI des Trois Tilleuls',
    relation_ids: [REFUSAL_RELATION_ID],
    ids_proposees: [REFUSAL_RELATION_ID],
    status: 'proposed',
  },
];

/** The refusal of a proposed relation and its undo, with the real provider and simulated responses. */
export function AnnulationShowcase() {
  const t = useTranslate();
  return (
    <Toast.Provider>
      <Tooltip.Provider delayDuration={0}>
        <section id="relations-annulation" className={PAGE_CLASSES}>
          <h2 className={PAGE_TITLE_CLASSES}>{t('core.provenance.refusal_example_title')}</h2>
          <Caption>{t('core.provenance.refusal_example_help')}</Caption>
          <div className="flex flex-wrap gap-5">
            <div id="relations-annulation-succes">
              <h3 className="mb-1 font-semibold text-small">{t('core.provenance.refusal_example_success')}</h3>
              <RefusalUndoExample failsLate={false} />
            </div>
            <div id="relations-annulation-echec">
              <h3 className="mb-1 font-semibold text-small">{t('core.provenance.refusal_example_failed')}</h3>
              <RefusalUndoExample failsLate />
            </div>
          </div>
        </section>
      </Tooltip.Provider>
      <Toast.Viewport />
    </Toast.Provider>
  );
}

function RefusalUndoExample({ failsLate }: { failsLate: boolean }) {
  // The initialiser runs once, so each example keeps one cache of its own across renders and does
  // not affect its neighbour.
  const [client] = useState(() => new QueryClient());
  const [is_shown, set_shown] = useState(true);
  // The stubs are built once and keep the failsLate of the first render; a later change of that
  // prop would have no effect. Capturing set_shown is sound because React keeps state setters
  // stable.
  const [operations] = useState(() => stub_operations(failsLate, set_shown));
  return (
    <QueryClientProvider client={client}>
      <CompanyIdContext value="vitrine-annulation">
        <ApprobationRelationsProvider operations={operations}>
          <div
            data-showcase={failsLate ? 'annulation-refus-echec' : 'annulation-refus-succes'}
            className="w-[320px] bg-surface-core"
          >
            <RelationsTableau label="Relations" rangees={is_shown ? PROPOSED_ROWS : []} />
          </div>
        </ApprobationRelationsProvider>
      </CompanyIdContext>
    </QueryClientProvider>
  );
}

function stub_operations(fails_late: boolean, set_shown: (is_shown: boolean) => void): ApprovalOperations {
  return {
    get_role: async () => 'membre',
    // Reports one approval but leaves is_shown as it was, since this page follows only the refusal
    // path.
    approuver_relations: async () => ({ ok: true, value: { approuvees: 1, deja_approuvees: 0, introuvables: 0 } }),
    async refuser_relations() {
      // The row disappears before the answer is returned, so the table is already up to date when
      // the provider handles the success. The recu_id in that answer identifies the refusal.
      set_shown(false);
      return { ok: true, value: { refusees: 1, deja_approuvees: 0, introuvables: 0, recu_id: REFUSAL_RECEIPT_ID } };
    },
    async annuler_refus() {
      await new Promise((resolve) => setTimeout(resolve, UNDO_DELAY_MS));
      // The failure is checked after the wait and returned as a value, not thrown. set_shown is
      // not called on this path, so the row stays hidden.
      if (fails_late) {
        const message = describe_message('core.provenance.refusal_example_expired');
        return { ok: false, error: make_capability_error('not_found', message) };
      }
      // Brings the row back before success is reported, mirroring the order used in the refusal.
      set_shown(true);
      return { ok: true, value: { domain: 'relations', restaurees: 1 } };
    },
  };
}
