/*
 * Lets a firm choose the model for each process and usage, start the recomputation of its vectors,
 * allow members to change the chat model, and record that members were informed. Choosing a model
 * has two stages: `prepare` rejects an embedding model whose vectors have the wrong length, and
 * `run` then stores the choice. Setting and resetting both answer with the plan line as it stands
 * after the write. Reading the notice is open to members; the other operations need admin rights.
 */
import {
  CHAT_MODEL_PERMISSION_CALL,
  MEMBER_NOTICE_CONFIRM_CALL,
  MEMBER_NOTICE_READ_CALL,
  type MemberNoticeState,
  PROCESS_MODEL_RESET_CALL,
  PROCESS_MODEL_SET_CALL,
  REVECTORISATION_CALL,
  REVECTORISATION_PAGE_DEFAULT,
} from '#contract/ai/process-models.ts';
import { embedding_dimension } from '#renderer/manifest/registries/ai-models.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';
import { start_revectorisation } from '../../processing/revectorisation.ts';
import { embed_texts, wrong_vector_length } from '../../providers/embeddings.ts';
import { open_provider } from '../../providers/model-access.ts';
import { plan_line, read_line_context } from '../../providers/plan-lines.ts';
import { VECTOR_PLACES } from '../../providers/vector-space.ts';

/** Shorter than the page's own timeout. */
const TRIAL_MS = 10_000;

/**
 * The length check stays in `prepare`, so that a model which fails it is refused before `run`
 * writes anything.
 */
const set = define_operation({
  ...PROCESS_MODEL_SET_CALL,
  rights: 'admin',
  action: 'set_process_model',
})
  .prepare(async ({ request: { usage, provider, model }, backend, transact }) => {
    if (usage !== 'embeddings') return null;
    // Three outcomes: the registered length equals VECTOR_PLACES and the model is accepted without
    // a call, it differs and the model is refused, or it is null and a trial has to decide.
    const known = embedding_dimension(model, provider);
    if (known === VECTOR_PLACES) return null;
    if (known !== null) throw wrong_vector_length(model, known);
    // The registry doesn't know the length of this model's vectors: a trial call fails when it is the wrong one.
    const access = await transact((tx) => open_provider(tx, backend.secrets, provider, 'propre'));
    if (!access)
      throw refuse('refus_metier', 'Ajoutez d’abord une clé pour ce fournisseur : le modèle doit être essayé.');
    // The vectors themselves are thrown away; what counts is whether the call throws.
    await embed_texts({ ...access, model }, ['essai'], { transact, source: 'ingest_embeddings', silence_ms: TRIAL_MS });
    return null;
  })
  .run(async ({ request, identity, headers, tx }) => {
    const { process_id, usage, provider, model, revectoriser } = request;
    // There is no row until a choice has been made. Spreading undefined then gives an empty
    // object, so the check below still gets one.
    const stored = await tx.row<object>(
      'select provider, model from company_process_models where process_id = $1 and usage = $2',
      [process_id, usage],
    );
    await check_replaced_members(headers, { ...stored }, { provider, model });
    // One row per firm, process and usage: a second choice overwrites the first, together with the
    // user who made it.
    await tx.run(
      `insert into company_process_models (company_id, process_id, usage, provider, model, choisi_par)
       values ($1, $2, $3, $4, $5, $6)
       on conflict (company_id, process_id, usage) do update
         set provider = excluded.provider, model = excluded.model, choisi_par = excluded.choisi_par`,
      [identity.company_id, process_id, usage, provider, model, identity.user_id],
    );
    // Comes after the upsert, so that whatever it reads in this transaction already has the new
    // model.
    if (revectoriser) await start_revectorisation(tx, REVECTORISATION_PAGE_DEFAULT);
    return plan_line(await read_line_context(tx), { process_id, usage });
  });

const reset = define_operation({
  ...PROCESS_MODEL_RESET_CALL,
  rights: 'admin',
  action: 'reset_process_model',
}).run(async ({ request, tx }) => {
  // Deleting a choice that was never made changes nothing and is no error; the caller gets the
  // current plan line either way.
  const { process_id, usage } = request;
  await tx.run('delete from company_process_models where process_id = $1 and usage = $2', [process_id, usage]);
  return plan_line(await read_line_context(tx), { process_id, usage });
});

const revectorise = define_operation({
  ...REVECTORISATION_CALL,
  rights: 'admin',
  action: 'settings.embeddings.revectorize',
}).run(({ request, tx }) => start_revectorisation(tx, request.page_size));

const set_chat_model = define_operation({
  ...CHAT_MODEL_PERMISSION_CALL,
  rights: 'admin',
  action: 'set_chat_modele_modifiable',
}).run(async ({ request, tx }) => {
  await tx.run('update company_settings set chat_modele_modifiable_par_membre = $1', [request.actif]);
  return { actif: request.actif };
});

const read_notice = define_operation({
  ...MEMBER_NOTICE_READ_CALL,
  rights: 'member',
  action: 'settings.member_notice.read',
}).run(({ tx }) => member_notice(tx));

/** Only the first declaration is recorded; its date never changes. */
const confirm_notice = define_operation({
  ...MEMBER_NOTICE_CONFIRM_CALL,
  rights: 'admin',
  action: 'settings.member_notice.confirm',
}).run(async ({ tx }) => {
  // The condition makes a second confirmation a no-op: it matches no row, and the answer below
  // carries the first date.
  await tx.run(
    'update company_settings set read_journal_information_at = now() where read_journal_information_at is null',
  );
  return member_notice(tx);
});

/**
 * Shared by reading and confirming, so that both answer in the same shape. A missing settings row
 * reads as not yet declared.
 */
async function member_notice(tx: FirmTransaction): Promise<MemberNoticeState> {
  const state = await tx.row<MemberNoticeState>('select read_journal_information_at from company_settings');
  return state ?? { read_journal_information_at: null };
}

export const PROCESS_MODELS: Operation[] = [set, reset, revectorise, set_chat_model, read_notice, confirm_notice];
