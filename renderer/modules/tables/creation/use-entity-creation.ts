import { useRef, useState } from 'react';
import type { EntityCreateResponse } from '#contract/directory/entity-creation.ts';
import { entites_creer } from '#renderer/app/clients/directory.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import { type FailedRelation, type PendingRelation, write_pending_relations } from './pending-relations.ts';

export type CreationOutcomes = {
  /** Called once for a created entity, before the form closes. */
  onCree: (created: EntityCreateResponse) => void;
  onFermer: () => void;
};

/** Creates an entity, then its relations. Once the entity exists, only failed relations are ever written again. */
export function useEntityCreation({ onCree, onFermer }: CreationOutcomes) {
  const [submitting, set_submitting] = useState(false);
  const [created, set_created] = useState<EntityCreateResponse | null>(null);
  const [failed, set_failed] = useState<readonly FailedRelation[]>([]);
  const [creation_key] = useState(() => crypto.randomUUID());
  // State comes one render late for two submissions in the same tick.
  const progress = useRef({ running: false, created: false, reported: false }).current;

  async function exclusively(work: () => Promise<void>): Promise<void> {
    if (progress.running) return;
    progress.running = true;
    set_submitting(true);
    try {
      await work();
    } finally {
      progress.running = false;
      set_submitting(false);
    }
  }

  function finish(entity: EntityCreateResponse | null): void {
    if (entity && !progress.reported) {
      progress.reported = true;
      onCree(entity);
    }
    onFermer();
  }

  async function relate(entity: EntityCreateResponse, relations: readonly PendingRelation[]): Promise<void> {
    const failures = await write_pending_relations(entity.noeud_id, relations);
    set_failed(failures);
    if (failures.length === 0) finish(entity);
  }

  return {
    submitting,
    created,
    failed,
    /** Rejects when the entity itself is refused. */
    create: (nature: string, payload: Record<string, unknown>, relations: readonly PendingRelation[]) =>
      exclusively(async () => {
        if (progress.created) return;
        const entity = await entites_creer({ nature, chemin: 'creation', payload }, creation_key);
        progress.created = true;
        set_created(entity);
        await relate(entity, relations);
      }),
    retry: () =>
      exclusively(async () => {
        const relations = failed.map(({ relation }) => relation);
        if (created) await relate(created, relations);
      }),
    close: () => {
      if (!progress.running) finish(created);
    },
  };
}

export function creation_note({ statut, doublons }: EntityCreateResponse, t: Translate): string {
  return t('generated.creation.created', {
    status: t(statut === 'candidate' ? 'core.entity_status.candidate' : 'core.entity_status.approved'),
    duplicates: t(
      doublons.moteur === 'applique'
        ? 'generated.creation.duplicate_applied'
        : 'generated.creation.duplicate_out_of_scope',
    ),
  });
}
