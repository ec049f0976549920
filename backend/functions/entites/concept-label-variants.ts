/*
 * Manages the wordings that a firm gives to vocabulary concepts, by language and legal system. A
 * variant is either proposed or approved when it is set, and a separate decision by an
 * administrator approves or rejects a proposal. Writers must send the revision they last saw, and
 * a mismatch is refused, so that nobody overwrites a change unseen. The universal legal system is
 * stored as null, and codes are converted before they reach a query on the variants.
 */
import {
  CONCEPT_LABEL_APPROVE_CALL,
  CONCEPT_LABEL_REJECT_CALL,
  CONCEPT_LABEL_SET_CALL,
  CONCEPT_LABEL_VARIANTS_CALL,
  type ConceptLabelVariant,
  type ConceptLabelVariantRecord,
  VocabularyLanguage,
} from '#contract/directory/natures-and-labels.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { UNIVERSAL_SYSTEM } from '../../database/vocabulary/legal-systems.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { decide_label_variant } from '../../processing/decide-label-variant.ts';

/** Per firm and concept; with the platform's variants a list holds at most 256. */
const VARIANTS_MAX = 200;

/**
 * Shared by the reads and the upsert so that their rows have one shape. The revision is cast to
 * text because it is compared with `expected_revision` by strict equality.
 */
const COLUMNS = `id as variant_id, concept_kind, source_id, company_id, language, legal_system, label, gloss,
  review_status, origin, machine_translated, revision::text as revision, proposed_by, proposed_credential, approved_by,
  approved_at`;

/** Identifies a variant: a concept has one for each language and legal system. */
type Slot = { kind: string; source_id: string; language: string; legal_system: string | null };

/**
 * Merges the platform's translations, unpacked from the concept's JSON labels, with the stored
 * variants. A translation has no row of its own, so its id is a hash of kind, source and language,
 * which stays the same from one call to the next. The union pairs columns by position: the first
 * select must follow the order of `COLUMNS`.
 */
export const list_variants = define_operation({
  ...CONCEPT_LABEL_VARIANTS_CALL,
  rights: 'member',
  action: 'concept_labels.variants_read',
}).run(async ({ request: { kind, source_id }, tx }) => ({
  concept_kind: kind,
  source_id,
  variants: await tx.rows<ConceptLabelVariantRecord>(
    `select md5(kind || source_id || language)::uuid as variant_id, kind as concept_kind, source_id, null as company_id,
       language, null as legal_system, name as label, null as gloss, 'approved' as review_status, 'pack' as origin,
       false as machine_translated, '1' as revision, null as proposed_by, null as proposed_credential,
       null as approved_by, null as approved_at
     from concepts, jsonb_each_text(labels) as translation (language, name)
     where kind = $1 and source_id = $2
     union all
     select ${COLUMNS} from concept_labels where concept_kind = $1 and source_id = $2
     order by language desc, legal_system nulls first, company_id nulls first limit 256`,
    [kind, source_id],
  ),
}));

/** An administrator's variant applies at once; a member's waits for an administrator's approval. */
export const set_label = define_operation({
  ...CONCEPT_LABEL_SET_CALL,
  rights: 'member',
  action: 'concept_labels.set_firm_label',
}).run(async ({ request, identity, tx }) => {
  // Everything below uses `slot`, not `request`, for the legal system: the request may still hold
  // the universal code, which no stored row carries.
  const slot = { ...request, legal_system: await known_system(tx, request.legal_system) };
  await check_concept(tx, slot);
  const is_agent = identity.channel === 'mcp';
  // An agent's change is a proposal even when it acts for an administrator.
  const is_final = identity.role === 'admin' && !is_agent;

  const stored = await find_variant(tx, slot);
  // A new variant is expected with a null revision. If another user has created it meanwhile, the
  // stored "1" differs from null and the write is refused, as is an edit based on "2" when "3" is
  // stored.
  if ((stored?.revision ?? null) !== request.expected_revision) throw revision_conflict();
  // Otherwise an agent could keep bringing back a wording that was turned down. A person may still
  // propose again.
  if (stored && is_agent && stored.review_status === 'rejected') {
    throw refuse('concept_label_slot_rejected', 'Une proposition rejetée ne peut pas être remplacée par un agent.');
  }
  // The upsert overwrites the status, so a member's edit would turn an approved variant back into
  // a proposal.
  if (stored && !is_final && stored.review_status === 'approved') {
    throw refuse('concept_label_refused', 'Seul un administrateur peut modifier une variante approuvée.');
  }
  // Replacing a variant does not add a row, so a firm at its limit can still edit.
  if (!stored) await check_variant_limit(tx, slot);

  const { kind, source_id, language, legal_system } = slot;
  // An update replaces the proposer and the approver together with the text. When a new proposal
  // follows a rejection, `$13` is null and both approval columns are emptied; an administrator's
  // own change fills them at once.
  const variant = await tx.one<ConceptLabelVariant>(
    `insert into concept_labels (company_id, concept_kind, source_id, language, legal_system, label, gloss,
       machine_translated, origin, review_status, proposed_by, proposed_credential, approved_by, approved_at)
     values ($1, $2, $3, $4, $5, $6, $7, $8, $9, $10, $11, $12, $13, case when $13::uuid is not null then now() end)
     on conflict (company_id, concept_kind, source_id, language, legal_system) do update set
       label = excluded.label, gloss = excluded.gloss, machine_translated = excluded.machine_translated,
       origin = excluded.origin, review_status = excluded.review_status, proposed_by = excluded.proposed_by,
       proposed_credential = excluded.proposed_credential, approved_by = excluded.approved_by,
       approved_at = excluded.approved_at, revision = concept_labels.revision + 1
     returning ${COLUMNS}`,
    [
      identity.company_id,
      kind,
      source_id,
      language,
      legal_system,
      request.label,
      request.gloss?.trim() || null,
      request.machine_translated,
      is_agent ? 'agent' : 'human',
      is_final ? 'approved' : 'proposed',
      identity.user_id,
      identity.credential,
      is_final ? identity.user_id : null,
    ],
  );
  return answered(variant);
});

/**
 * Builds both decisions from the same steps, which differ only in the call, the action name and
 * the outcome.
 */
const decision = (call: typeof CONCEPT_LABEL_APPROVE_CALL, action: string, status: 'approved' | 'rejected') =>
  define_operation({
    ...call,
    rights: 'admin',
    action,
  }).run(async ({ request, tx }) => {
    // The legal system is converted but not looked up: an unknown one matches no variant and ends
    // in the refusal below.
    const stored = await find_variant(tx, { ...request, legal_system: stored_system(request.legal_system) });
    if (!stored) throw refuse('not_found', 'Cette variante n’existe plus.');
    if (stored.revision !== request.expected_revision) throw revision_conflict();
    if (!(await decide_label_variant(tx, stored.variant_id, status === 'approved'))) {
      throw refuse('concept_label_not_proposed', 'Seule une variante proposée peut être approuvée ou rejetée.');
    }
    // `stored` dates from before the decision, so the row is read again to answer with its new
    // state.
    const decided = `select ${COLUMNS} from concept_labels where id = $1`;
    return answered(await tx.one<ConceptLabelVariant>(decided, [stored.variant_id]));
  });

export const approve_label = decision(CONCEPT_LABEL_APPROVE_CALL, 'concept_labels.approve', 'approved');
export const reject_label = decision(CONCEPT_LABEL_REJECT_CALL, 'concept_labels.reject', 'rejected');

/**
 * Finds the firm's own variant, never the platform's translation. `is not distinct from` is needed
 * because `=` does not match null with null, and the universal variant would never be found.
 */
const find_variant = (tx: FirmTransaction, { kind, source_id, language, legal_system }: Slot) =>
  tx.row<ConceptLabelVariantRecord>(
    `select ${COLUMNS} from concept_labels
     where company_id = auth.company() and concept_kind = $1 and source_id = $2 and language = $3
       and legal_system is not distinct from $4`,
    [kind, source_id, language, legal_system],
  );

const stored_system = (code: string | null) => (code === UNIVERSAL_SYSTEM ? null : code);

/**
 * Null needs no lookup, since it stands for the universal system. The query selects no columns
 * because only the existence of a row matters.
 */
async function known_system(tx: FirmTransaction, asked: string | null): Promise<string | null> {
  const code = stored_system(asked);
  if (code === null || (await tx.row('select from systemes_juridiques where code = $1', [code]))) return code;
  throw refuse('concept_label_invalid_input', `Le système juridique « ${code} » n’existe pas.`);
}

/** The platform's own concepts are translated by the platform: a firm may rename them in its languages only. */
async function check_concept(tx: FirmTransaction, { kind, source_id, language }: Slot) {
  // A concept with empty labels has no platform translation, and is therefore taken as the firm's
  // own.
  const concept = await tx.row<{ is_own: boolean }>(
    `select labels = '{}' as is_own from concepts where kind = $1 and source_id = $2`,
    [kind, source_id],
  );
  if (!concept) throw refuse('not_found', 'Ce libellé n’existe plus.');
  // Only the part before the hyphen counts: "fr-CA" is judged as "fr".
  if (!concept.is_own && !VocabularyLanguage.safeParse(language.split('-')[0]).success) {
    throw refuse('concept_label_pack_language', 'La traduction de ce libellé système passe par le pack de langue.');
  }
}

/**
 * Called before an insert, so a concept with 199 variants accepts one more and one with 200 is
 * refused.
 */
async function check_variant_limit(tx: FirmTransaction, { kind, source_id }: Slot) {
  const known = await tx.row<{ count: number }>(
    `select count(*) from concept_labels where company_id = auth.company() and concept_kind = $1 and source_id = $2`,
    [kind, source_id],
  );
  if (known && known.count < VARIANTS_MAX) return;
  throw refuse('concept_label_variants_limit', `Un libellé peut avoir ${VARIANTS_MAX} variantes au plus.`);
}

const revision_conflict = () =>
  refuse('concept_label_revision_conflict', 'Cette variante a changé. Rechargez-la avant d’enregistrer.');

/**
 * Picks the fields of the answer one by one, because the rows also hold the label, the gloss and
 * the people involved, which are not sent back.
 */
function answered(variant: ConceptLabelVariant & Partial<ConceptLabelVariantRecord>): ConceptLabelVariant {
  const { variant_id, concept_kind, source_id, legal_system, language } = variant;
  const { review_status, origin, machine_translated, revision } = variant;
  return {
    variant_id,
    concept_kind,
    source_id,
    legal_system,
    language,
    review_status,
    origin,
    machine_translated,
    revision,
  };
}
