/*
 * Tests the approval queue through its client: what it shows, who may decide, and what a decision
 * does. The proposals are written as the system, once before all tests, and then listed and
 * decided as signed-in users. The tests share this queue and must run in order: one uses up the
 * alias, another adds and settles a long title, and a later one empties the queue, which the last
 * relies on when it expects a total of 0. sign_in changes the user for the calls that follow it.
 */
import { beforeAll, expect, test } from 'vitest';
import type { FirmTransaction } from '#backend/database/transaction.ts';
import { add_values } from '#backend/processing/classification/assignments.ts';
import { find_or_create_tags } from '#backend/processing/classification/find-values.ts';
import { propose_merge } from '#backend/processing/classification/merge-proposals.ts';
import { require_resource } from '#backend/processing/classification/resources.ts';
import { pose_relation } from '#backend/processing/relations/pose-relation.ts';
import type { ApprovalListItem } from '#contract/workspace/approvals.ts';
import { backend, firm, set_up_page_firm, sign_in } from '#e2e/page-firm.ts';
import { add_document, add_run, insert } from '#e2e/sample-library.ts';
import * as approvals from './approvals.ts';

set_up_page_firm({ member: true, neighbour: true });
beforeAll(async () => {
  await propose_everything();
});

/** One proposal of each kind, as analyses and assistants leave them. */
async function propose_everything() {
  const { company_id } = firm;
  const id = await backend.database.as_system(firm, (tx) => add_document(tx, { title: 'Bail Dupont' }));
  // The run comes first because its id is part of the context in which the proposals are written.
  // Its process code is what the queue later shows as process_id.
  const run_id = await backend.database.as_system(firm, (tx) =>
    add_run(tx, id, { process_code: 'classement_categories_etiquettes' }),
  );
  await backend.database.as_system({ ...firm, run_id }, async (tx) => {
    const document = await require_resource(tx, { document_id: id });
    // The order of the names counts: tags[0] is Loyer and tags[1] is Redevance, so the merge below
    // reads "Redevance → Loyer".
    const tags = await find_or_create_tags(tx, ['Loyer', 'Redevance'], 'automate');
    // Only the first tag is assigned, which gives one tag assignment next to the one for the
    // category.
    await add_values(tx, document, 'etiquettes', tags.slice(0, 1));
    // Sorting before taking one row makes the choice repeatable, as its label is expected by name
    // below.
    const category = await tx.rows<{ id: string; label: string }>(
      `select id, label from taxonomie_categories order by label limit 1`,
    );
    await add_values(tx, document, 'categories', category);
    await propose_merge(tx, tags[1]?.id ?? '', tags[0]?.id ?? '', 'Même notion');
    await insert(tx, 'etiquettes_equivalences', {
      ...{ company_id, etiquette_id: tags[0]?.id, alias: 'Terme', alias_norm: 'terme', justification: 'Usage' },
      origine: 'ia',
    });
    const nature = await tx.row<{ id: string }>(`select id from types_entites where code = 'personne_physique'`);
    const person = { type_id: nature?.id, label: 'Marie DURAND', label_norm: 'marie durand', statut: 'candidate' };
    // The person is a proposal itself and also the target of the relation, so it has to exist
    // before pose_relation is called.
    const target_noeud_id = await insert(tx, 'noeuds', { company_id, ...person });
    await pose_relation(tx, { type_code: 'mentions', source_noeud_id: id, target_noeud_id });
    await insert(tx, 'concept_labels', {
      ...{ company_id, concept_kind: 'classification_tag', source_id: tags[0]?.id, language: 'en', label: 'Rent' },
      ...{ review_status: 'proposed', origin: 'agent' },
    });
  });
}

/**
 * Sends back the labels as they were listed, which lets the back end notice that the content has
 * changed since. A missing label is sent as an empty text.
 */
const decision = (item: ApprovalListItem, decided: 'approve' | 'reject') => ({
  ...{ approvable_code: item.approvable_code, object_id: item.object_id, decision: decided, confirmed: true as const },
  ...{ expected_proposed_label: item.proposed_label ?? '', expected_target_label: item.target_label ?? '' },
});
/**
 * Gives 'decided' on success, or the error code from the body of the refused answer, so that both
 * outcomes can be compared as plain words.
 */
const refusal = (call: Promise<unknown>) =>
  call.then(
    () => 'decided',
    async (error) => (await error.context.json()).error.code,
  );

test('the queue shows every kind of proposal in words, and who may decide', async () => {
  const { items, total, has_next } = await approvals.approvals_list({ limit: 100 });
  const shown = items.map(({ kind, proposed_label, target_label }) => `${kind}: ${proposed_label} → ${target_label}`);
  // Sorted on both sides, so the order of the queue is not part of this test.
  expect(shown.sort()).toEqual([
    'agent_proposal: Redevance → Loyer',
    'classification_assignment: Droit bancaire et boursier → Bail Dupont',
    'classification_assignment: Loyer → Bail Dupont',
    'entity: Marie DURAND → Personne physique',
    'relationship: Bail Dupont · mentionne → Marie DURAND',
    'tag_equivalence: Terme → Loyer',
    'translation: Rent → Loyer',
  ]);
  expect([total, has_next]).toEqual([7, false]);
  expect(items.find(({ proposed_label }) => proposed_label === 'Loyer')).toMatchObject({
    ...{ module: 'documentation', process_id: 'classement_categories_etiquettes', provenance: 'inferee' },
  });
  // With count_only the total stays 7, although no item is sent and has_next is false.
  expect(await approvals.approvals_list({ limit: 10, count_only: true })).toEqual({
    items: [],
    total: 7,
    has_next: false,
  });
  const kind = items[0]?.kind ?? '';
  expect([approvals.approval_kind_label_key(kind), approvals.approval_kind_label_key('x')]).toEqual([
    `approvals.kinds.${kind}`,
    null,
  ]);

  await sign_in('marc@centre.fr');
  // The member sees proposals that are not theirs to decide. Those come without available
  // decisions and are filtered out here.
  const open = (await approvals.approvals_list()).items.filter((item) => item.available_decisions.length > 0);
  expect(new Set(open.map((item) => item.kind))).toEqual(
    new Set(['classification_assignment', 'entity', 'relationship']),
  );
  await sign_in('zoe@voisins.fr');
  // A user of the neighbouring firm sees none of these proposals.
  expect((await approvals.approvals_list()).total).toBe(0);
});

test('a decision needs the current labels and the right to decide, and applies only once', async () => {
  const { items } = await approvals.approvals_list({ limit: 100 });
  const alias = items.find(({ kind }) => kind === 'tag_equivalence');
  if (!alias) throw new Error('no alias');
  const approve = () => approvals.approvals_decide(decision(alias, 'approve'));
  await sign_in('marc@centre.fr');
  expect(await refusal(approve())).toBe('forbidden');
  await sign_in('anne@centre.fr');
  // One letter more than the real label "Loyer" is enough for a conflict, and the proposal stays
  // open for the next step.
  const outdated = { ...decision(alias, 'approve'), expected_target_label: 'Loyers' };
  expect(await refusal(approvals.approvals_decide(outdated))).toBe('content_conflict');
  // Sent twice, as after a lost answer.
  expect(await Promise.all([refusal(approve()), refusal(approve())])).toEqual(['decided', 'decided']);
  // Repeating the same decision succeeds, but the opposite one is refused, with a message that
  // depends on who decided first.
  const refuse = () => approvals.approvals_decide(decision(alias, 'reject'));
  await expect(refuse()).rejects.toThrow('Vous avez déjà approuvé cette proposition.');
  await sign_in('marc@centre.fr');
  await expect(refuse()).rejects.toThrow('Une autre personne a déjà approuvé cette proposition.');
});

test('a label that is too long for the queue is shown cut, and decided as it was shown', async () => {
  await backend.database.as_system(firm, async (tx) => {
    // Each house takes two UTF-16 units, and the B in front shifts them to odd places. A cut after
    // 150 units would therefore split a house in two.
    const document_id = await add_document(tx, { title: `B${'🏠'.repeat(200)}` });
    const tags = await find_or_create_tags(tx, ['Maison'], 'automate');
    await add_values(tx, await require_resource(tx, { document_id }), 'etiquettes', tags);
  });
  const item = (await approvals.approvals_list()).items.find(({ proposed_label }) => proposed_label === 'Maison');
  if (!item) throw new Error('no proposal');
  // The limit counts whole characters: 1 B and 149 houses make 150.
  expect(item.target_label).toBe(`B${'🏠'.repeat(149)}`);
  // The shortened label is sent as the expected one, so the back end has to compare it with the
  // same cut and not with the full title.
  expect(await approvals.approvals_decide(decision(item, 'approve'))).toEqual({
    ...{ object_id: item.object_id, status: 'approved' },
  });
});

test('every kind can be decided, and leaves the queue', async () => {
  const { items } = await approvals.approvals_list({ limit: 100 });
  // What refers to a record is decided before the record itself.
  const last = ['entity', 'agent_proposal'];
  // Kinds that are not in the list have index -1 and come first, then entity with 0 and
  // agent_proposal with 1.
  for (const item of items.toSorted((a, b) => last.indexOf(a.kind) - last.indexOf(b.kind))) {
    // One kind is rejected so that both outcomes are covered.
    const decided = item.kind === 'relationship' ? 'reject' : 'approve';
    // The kind is compared along with the status so that a failure names the kind at fault.
    expect([item.kind, (await approvals.approvals_decide(decision(item, decided))).status]).toEqual([
      item.kind,
      decided === 'approve' ? 'approved' : 'rejected',
    ]);
  }
  expect((await approvals.approvals_list()).total).toBe(0);
  const approved = await approvals.approvals_list({ status: 'approved' });
  // Decided proposals can still be listed by status, but offer no further decision.
  expect(approved.items.every((item) => item.available_decisions.length === 0)).toBe(true);
  expect(approved.items.map(({ kind }) => kind)).toContain('agent_proposal');
});

test('a merge that no longer holds is closed by the attempt', async () => {
  const id = await backend.database.as_system(firm, async (tx: FirmTransaction) => {
    const [source, target] = await find_or_create_tags(tx, ['Caution', 'Garant'], 'automate');
    const proposal = await propose_merge(tx, source?.id ?? '', target?.id ?? '', 'Même notion');
    // Removing the source tag after the proposal leaves a merge that can no longer be carried out.
    await tx.run('delete from etiquettes where id = $1', [source?.id]);
    return proposal.id;
  });
  const item = (await approvals.approvals_list()).items.find(({ object_id }) => object_id === id);
  if (!item) throw new Error('no proposal');
  expect(await refusal(approvals.approvals_decide(decision(item, 'approve')))).toBe('content_conflict');
  // The refused call still had an effect: the proposal has left the queue, so nobody is offered it
  // again.
  expect((await approvals.approvals_list()).total).toBe(0);
});
