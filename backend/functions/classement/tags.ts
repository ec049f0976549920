/*
 * Lets administrators merge duplicate tags and purge unused ones. One operation serves the whole
 * merge through its `mode`: finding candidates, previewing, merging and reading the journal. A
 * preview yields an `empreinte` that the merge must send back, which ties the confirmation to what
 * was shown. The purge and its count share the `UNUSED` condition, so both select by the same
 * rule.
 */
import {
  TAG_FUSION_CALL,
  TAG_PURGE_CALL,
  TAG_PURGE_COUNT_CALL,
  type TagFusionResponse,
  type TagMergeJournalEntry,
  type TagPurgeCount,
} from '#contract/classification/tag-merges.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { journaliser } from '../../database/write.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { merge_tags, preview_of, require_plan } from '../../processing/classification/tag-merge.ts';

const FOUND_MAX = 50;
const JOURNAL_MAX = 100;
const GROUP_MAX = 10;

/** Only `fusionner` is written to the audit log; the other modes are read-only. */
const merge = define_operation({
  ...TAG_FUSION_CALL,
  rights: 'admin',
}).run(async ({ request, tx }): Promise<TagFusionResponse> => {
  const { mode } = request;
  switch (mode) {
    case 'collisions':
      return { mode, ...(await read_collisions(tx, request.limite)) };
    case 'rechercher':
      return { mode, etiquettes: await search_tags(tx, request.texte) };
    case 'apercu':
      return { mode, apercu: preview_of(await require_plan(tx, request.source_id, request.cible_id)) };
    case 'fusionner': {
      const { source_id, cible_id, empreinte } = request;
      // The plan is worked out again inside the merging transaction. If its `empreinte` differs
      // from the one sent, the data has moved since the preview and the call stops before the log
      // entry or the merge.
      const plan = await require_plan(tx, source_id, cible_id);
      if (plan.empreinte !== empreinte) {
        throw refuse('ETIQUETTE_FUSION_APERCU_PERIME', 'L’aperçu n’est plus à jour : relisez-le avant de confirmer.');
      }
      // Logged by hand under the request's audit id, since this operation declares no `action` of
      // its own: its other modes would be logged too.
      await journaliser(tx, 'etiquettes.fusionner', { source_id, cible_id }, { id: tx.audit_id });
      return { mode, resultat: await merge_tags(tx, plan, request) };
    }
    case 'journal':
      return { mode, fusions: await read_journal(tx) };
  }
});

const read_journal = (tx: FirmTransaction) =>
  tx.rows<TagMergeJournalEntry>(
    `select id, source_label, cible_label, motif, acteur_id, assignations_transferees, assignations_absorbees,
       equivalence_resultat, created_at
     from etiquettes_fusions order by created_at desc, id limit $1`,
    [JOURNAL_MAX],
  );

/**
 * The answer without its `mode`, which the caller adds back.
 */
type Collisions = Omit<Extract<TagFusionResponse, { mode: 'collisions' }>, 'mode'>;

/**
 * Groups of tags that are forms of the same word, the most used groups first. In a group, the most used tag comes first, and
 * among equals the one with its accents.
 */
async function read_collisions(tx: FirmTransaction, limit: number): Promise<Collisions> {
  // `shared` keeps forms that at least two tags have, and the left join gives unused tags a count
  // of 0 instead of dropping them. False sorts before true, so `label = unaccent(label)` puts the
  // accented form first. The group's total is taken before the cut: of 12 tags, 10 are shown but
  // all 12 weigh in the order of groups.
  const groups = await tx.rows<Collisions['groupes'][number]>(
    `with shared as materialized (
       select id, label, forme from etiquettes
       where forme in (select forme from etiquettes group by forme having count(*) > 1)
     ),
     used as (
       select shared.*, count(classement.id)::integer as usages
       from shared left join classement_etiquettes as classement on etiquette_id = shared.id and recu_id is null
       group by shared.id, label, forme
     ),
     ranked as (
       select *, row_number() over (partition by forme order by usages desc, label = unaccent(label), label) as place,
         sum(usages) over (partition by forme) as group_usages
       from used
     )
     select forme as cle,
       jsonb_agg(jsonb_build_object('id', id, 'label', label, 'usages', usages) order by place) as etiquettes
     from ranked where place <= $1 group by forme, group_usages order by group_usages desc, forme limit $2`,
    [GROUP_MAX, limit + 1],
  );
  // With a limit of 20, a 21st group is fetched only to set `suite_disponible` and isn't returned.
  return { groupes: groups.slice(0, limit), suite_disponible: groups.length > limit };
}

/** Ignores accents and case; an exact match comes first. */
function search_tags(tx: FirmTransaction, text: string) {
  // `position` searches for the text literally, so a percent sign is no wildcard. After exact
  // matches come those that differ only in case, then shorter labels before longer ones.
  return tx.rows<{ id: string; label: string }>(
    `select id, label from etiquettes
     where position(unaccent(lower($1)) in unaccent(label_norm)) > 0
     order by label <> $1, label_norm <> lower($1), length(label), label limit $2`,
    [text, FOUND_MAX],
  );
}

/** A tag that was refused somewhere stays, so that no later analysis proposes it there again. */
const UNUSED = `
  created_at < now() - interval '24 hours'
  and not exists (select from classement_etiquettes where etiquette_id = etiquettes.id)`;

const count_purgeable = define_operation({
  ...TAG_PURGE_COUNT_CALL,
  rights: 'admin',
  action: 'etiquettes.compter_purgeables',
}).run(async ({ tx }) => {
  const counted = await tx.row<TagPurgeCount>(`select count(*)::integer as nombre from etiquettes where ${UNUSED}`);
  return counted ?? { nombre: 0 };
});

const purge = define_operation({
  ...TAG_PURGE_CALL,
  rights: 'admin',
  action: 'etiquettes.purger',
}).run(async ({ identity, tx }) => {
  // Stops calls from the `mcp` channel before anything is deleted, even when an administrator
  // makes them.
  if (identity.channel === 'mcp') throw refuse('forbidden', 'La purge se fait dans l’application.');
  // The condition is evaluated afresh here, so the number can differ from an earlier count if tags
  // were used or came of age in between.
  return { nombre: await tx.run(`delete from etiquettes where ${UNUSED}`) };
});

export const TAGS: Operation[] = [merge, count_purgeable, purge];
