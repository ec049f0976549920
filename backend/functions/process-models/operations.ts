import {
  ChatModelPermission,
  MemberNoticeState,
  ProcessModelChoice,
  ProcessModelResetRequest,
  ProcessModelSetRequest,
  RevectorisationProgress,
  RevectorisationRequest,
} from '#contract/ai/process-models.ts';
import { closed } from '#contract/kit/object-modes.ts';
import { embedding_dimension } from '#renderer/manifest/registries/ai-models.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { not_available_yet, refuse } from '../../http/refusals.ts';
import { read_corpus_vectors } from '../../providers/corpus-vectors.ts';
import { embed_texts } from '../../providers/embeddings.ts';
import { open_provider } from '../../providers/model-access.ts';
import { plan_line, read_line_context } from '../../providers/plan-lines.ts';
import { resoudre_modele } from '../../providers/resolve-model.ts';
import { record_model_call } from '../../providers/usage-ledger.ts';
import { VECTOR_PLACES } from '../../providers/vector-space.ts';

const path = 'process-models';

const set = define_operation({
  path,
  body_action: 'set',
  request: ProcessModelSetRequest,
  response: ProcessModelChoice,
  rights: 'admin',
  action: 'set_process_model',
})
  .prepare(async ({ request: { usage, provider, model }, backend, transact }) => {
    if (usage !== 'embeddings') return null;
    const known = embedding_dimension(model, provider);
    if (known !== null) return hold_vector_length(model, known);
    // Nobody has written down how long this model's vectors are: it tells by itself.
    const access = await transact((tx) => open_provider(tx, backend.secrets, provider, 'propre'));
    if (!access)
      throw refuse('refus_metier', 'Ajoutez d’abord une clé pour ce fournisseur : le modèle doit être essayé.');
    const { vectors, prompt_tokens } = await embed_texts(access, model, ['essai']);
    await transact((tx) =>
      record_model_call(tx, { source: 'ingest_embeddings', provider, model, prompt_tokens, completion_tokens: 0 }),
    );
    return hold_vector_length(model, vectors[0]?.length ?? 0);
  })
  .run(async ({ request, identity, tx }) => {
    const { process_id, usage, provider, model, revectoriser } = request;
    await tx.run(
      `insert into company_process_models (company_id, process_id, usage, provider, model, choisi_par)
       values ($1, $2, $3, $4, $5, $6)
       on conflict (company_id, process_id, usage) do update
         set provider = excluded.provider, model = excluded.model, choisi_par = excluded.choisi_par`,
      [identity.company_id, process_id, usage, provider, model, identity.user_id],
    );
    if (revectoriser) await start_revectorisation(tx);
    return plan_line(await read_line_context(tx), { process_id, usage });
  });

/** The library keeps vectors of one length only. */
function hold_vector_length(model: string, length: number): null {
  if (length === VECTOR_PLACES) return null;
  const sentence = `« ${model} » produit des vecteurs de ${length} valeurs ; le fonds en attend ${VECTOR_PLACES}.`;
  throw refuse('refus_metier', sentence);
}

const reset = define_operation({
  path,
  body_action: 'reset',
  request: ProcessModelResetRequest,
  response: ProcessModelChoice,
  rights: 'admin',
  action: 'reset_process_model',
}).run(async ({ request, tx }) => {
  const { process_id, usage } = request;
  await tx.run('delete from company_process_models where process_id = $1 and usage = $2', [process_id, usage]);
  return plan_line(await read_line_context(tx), { process_id, usage });
});

const revectorise = define_operation({
  path,
  body_action: 'revectoriser',
  request: RevectorisationRequest,
  response: RevectorisationProgress,
  rights: 'admin',
  action: 'settings.embeddings.revectorize',
}).run(({ tx }) => start_revectorisation(tx));

/** Documents are not processed here yet: only a library whose vectors are all up to date can be answered for. */
async function start_revectorisation(tx: FirmTransaction): Promise<RevectorisationProgress> {
  const { effective } = await resoudre_modele(tx, 'embeddings', 'embeddings');
  const { documents_restants, version_cible } = await read_corpus_vectors(tx, effective);
  if (documents_restants > 0) throw not_available_yet();
  return { enfiles: 0, restants: 0, echecs: 0, version_cible };
}

const set_chat_model = define_operation({
  path,
  body_action: 'chat_modele',
  request: ChatModelPermission,
  response: ChatModelPermission,
  rights: 'admin',
  action: 'set_chat_modele_modifiable',
}).run(async ({ request, tx }) => {
  await tx.run('update company_settings set chat_modele_modifiable_par_membre = $1', [request.actif]);
  return { actif: request.actif };
});

const NO_FIELDS = closed({});

const read_notice = define_operation({
  path,
  body_action: 'member_notice_read',
  request: NO_FIELDS,
  response: MemberNoticeState,
  rights: 'member',
  action: 'settings.member_notice.read',
}).run(({ tx }) => member_notice(tx));

/** The first declaration counts: it can't be made again for a later day. */
const confirm_notice = define_operation({
  path,
  body_action: 'member_notice_confirm',
  request: NO_FIELDS,
  response: MemberNoticeState,
  rights: 'admin',
  action: 'settings.member_notice.confirm',
}).run(async ({ tx }) => {
  await tx.run(
    'update company_settings set read_journal_information_at = now() where read_journal_information_at is null',
  );
  return member_notice(tx);
});

async function member_notice(tx: FirmTransaction): Promise<MemberNoticeState> {
  const state = await tx.row<MemberNoticeState>('select read_journal_information_at from company_settings');
  return state ?? { read_journal_information_at: null };
}

export const PROCESS_MODELS: Operation[] = [set, reset, revectorise, set_chat_model, read_notice, confirm_notice];
