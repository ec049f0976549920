/*
 * Pins down the plain functions behind relation columns and badges, and the reducer that steps
 * through adding a relation. The column and badge tests build rows with `relation`, fold them into
 * one record with `merged`, and hand that record to the descriptors or to the grouping, so a
 * change in the shape of a merged cell shows up in several places. The reducer tests replay a list
 * of events from a fresh state and compare the end state and the effects asked for. Nothing is
 * rendered or sent.
 */
import { describe, expect, test } from 'vitest';
import type { RelationRow } from '#contract/directory/relation-reads.ts';
import { resolve_descriptor_for_row } from '#renderer/core/views/model/field-descriptor.ts';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import {
  candidate_designation,
  type RelationAddCandidate,
  type RelationAddEvent,
  type RelationAddOption,
  relation_add_initial_state,
  relation_add_reducer,
} from './relation-add-state.ts';
import { group_relation_badges } from './relation-badges.ts';
import { merge_relation_rows, optimistic_relation_cells, relation_cells } from './relation-cells.ts';
import { relation_table_descriptors, relation_type_descriptors } from './relation-descriptors.ts';
import { with_further_read } from './relation-reads.ts';

/**
 * An approved, outgoing relation of row 'a' in the people table. The target and the type serve
 * both as code and as label, and `more` is spread last so that a test can override any of these
 * defaults.
 */
const relation = (relation_id: string, target: string, type: string, more?: Partial<RelationRow>): RelationRow => ({
  ...{
    relation_id,
    status: 'approved',
    ligne_id: 'a',
    table_id: 'people',
    sens: 'sortant',
    cible_nature: 'personne_physique',
  },
  ...{ type_code: type, type_libelle: type, cible_id: target, cible_libelle: target },
  ...more,
});
/**
 * Folds the relations into a single row with the id 'a', the `ligne_id` that `relation` gives by
 * default.
 */
const merged = (...relations: RelationRow[]) => merge_relation_rows([{ id: 'a' }], ({ id }) => id, relations)[0] ?? {};
/**
 * The order of the labels matters: the badge test expects 'signe' before 'cite' because they are
 * declared in that order here.
 */
const PEOPLE = {
  id: 'people',
  label: 'Personnes',
  natures: [],
  types_relations: [{ label_forward: 'signe', label_reverse: 'cite' }],
};

describe('relation columns', () => {
  // Relations 3, 4 and 5 share the target Émile and the label 'signe', though 4 has another type
  // code and 4 and 5 are proposals. The table column must make one chip of them.
  test('a cell has one chip per target and type label, in French order, and a proposal is decided by its own ids', () => {
    const row = merged(
      relation('1', 'Zoé', 'cite'),
      relation('2', 'Émile', 'cite', { cible_libelle: '' }),
      relation('3', 'Émile', 'signe'),
      relation('4', 'Émile', 'signe_bis', { type_libelle: 'signe', status: 'proposed' }),
      relation('5', 'Émile', 'signe', { status: 'proposed' }),
      relation('6', 'Ailleurs', 'cite', { table_id: null }),
    );
    // Relation 6 has no table, so it is missing from the people column but stays in the column of
    // its type. The type column keeps the order of input: 1, 2, 6.
    expect(row).toMatchObject({
      relation_table_people: ['Émile', 'Émile', 'Zoé'],
      relation_type_cite: ['Zoé', 'cite', 'Ailleurs'],
    });
    // French order puts Émile before Zoé, where a comparison by character code would put É after
    // Z. The chip 'signe · Émile' stands for relations 3, 4 and 5, yet its `ids_en_bloc` leaves
    // out 3, which is already approved.
    const chips = relation_table_descriptors([PEOPLE])[0]?.dynamicOptionsFor?.(row);
    expect(chips?.map(({ title, provenance }) => [title, provenance?.ids_en_bloc])).toEqual([
      ['cite · Émile', undefined],
      ['signe · Émile', ['4']],
      ['cite · Zoé', undefined],
    ]);

    // The same type declared twice must give one column. Type columns go by code and not by label:
    // relation 4, labelled 'signe' but coded 'signe_bis', has no chip here, while 3 and 5 have one
    // each.
    const type = { type_code: 'signe', label_forward: 'signe' };
    const columns = relation_type_descriptors([type, type]);
    expect(
      columns.map((column) => column.dynamicOptionsFor?.(row)?.map((chip) => chip.provenance?.assignation_id)),
    ).toEqual([[undefined, '5']]);
  });

  test('a cut cell carries its limit, a row that takes no relation is locked, and untouched rows keep their identity', () => {
    const rows = [{ id: 'a' }, { id: 'b' }];
    // The last argument names the cells whose read was cut short. Row 'a' has no relation at all,
    // yet it still gets an empty people cell, so that there is something to carry the limit.
    const [cut = {}, bare = {}] = merge_relation_rows(
      rows,
      ({ id }) => id,
      [],
      [{ ligne_id: 'a', table_id: 'people' }],
    );
    const adder = { monter: () => null };
    // PEOPLE is passed twice and must yield one column, hence two resolved descriptors below, one
    // for each row. A null from `ajout_pour` is what locks row 'b'.
    const columns = relation_table_descriptors([PEOPLE, PEOPLE], {
      ajout_pour: (_, row) => (row.id === 'a' ? adder : null),
    });
    const resolved = columns.flatMap((column) => [cut, bare].map((row) => resolve_descriptor_for_row(column, row)));
    expect(
      resolved.map(({ chipsLimite, ajoutRelation, lockedReason }) => [chipsLimite, ajoutRelation, lockedReason]),
    ).toEqual([
      [20, adder, undefined],
      [undefined, undefined, 'Relation en lecture seule.'],
    ]);
    expect(cut).toMatchObject({ relation_table_people: [] });
    // Row 'b' has no relation in either merge, so both merges must return the very same object for
    // it, and code that compares rows by reference sees no change.
    expect(merge_relation_rows(rows, ({ id }) => id, [relation('1', 'Zoé', 'cite')])[1]).toBe(bare);
    const related = (label: string) => merge_relation_rows(rows, ({ id }) => id, [relation('1', label, 'cite')])[0];
    // The two calls build separate but equal relations, so the merged row has to be reused by
    // content and not by reference. The next check keeps the relation id and changes the label,
    // which must not bring back the earlier row.
    expect(related('Zoé')).toBe(related('Zoé'));
    expect(related('Léa')).toMatchObject({ relation_table_people: ['Léa'] });
  });

  // One malformed type discards the whole cell, its valid types included, as the first case shows
  // with 'maybe' next to 'signe'. A cell without a status reads as approved even if its type is
  // proposed, while the unknown status 'other' reads as proposed.
  test.each([
    [{ types: [{ libelle: 'cite', status: 'maybe' }, { libelle: 'signe' }] }, []],
    [{ types: [{ libelle: 'cite', relation_id: 4 }] }, []],
    [{ types: [], nature: null }, []],
    [{ types: [{ libelle: 'cite', status: 'proposed' }] }, ['approved']],
    [{ types: [{ libelle: 'cite', status: 'proposed' }], status: 'other' }, ['proposed']],
  ])('the cell %j is read as %j', (cell, statuses) => {
    // The case is spread last, so it can replace a valid default such as `nature`.
    const row = { relations_cellules: { people: [{ cible_id: 'z', libelle: 'Zoé', nature: '', ...cell }] } };
    expect(relation_cells(row, 'people').map(({ status }) => status)).toEqual(statuses);
  });

  test('relations that a form holds are shown under the label of their chosen type', () => {
    // The candidate offers only 'cite', so the type 'autre' has no label to look up and is shown
    // by its code. The candidate has no name either, so the second argument is shown instead.
    const candidat = { options: [{ type_code: 'cite', libelle: 'cite le' }] };
    const written = ['cite', 'autre'].map((type_code) => ({
      table: 'people',
      target_noeud_id: 'z',
      type_code,
      candidat,
    }));
    expect(optimistic_relation_cells(written, 'Sans nom').people).toMatchObject([
      { libelle: 'Sans nom', types: [{ libelle: 'cite le' }] },
      { libelle: 'Sans nom', types: [{ libelle: 'autre' }] },
    ]);
  });

  test('further reads use up the unread rows and never repeat a row', () => {
    // Each relation takes its row id as its own id, so a repeated row would appear as a repeated
    // relation.
    const read = (rows: string[], lignes_non_lues: string[]) => ({
      ...{ lignes_non_lues, cellules_incompletes: [], tronque: false },
      relations: rows.map((ligne_id) => relation(ligne_id, 'Zoé', 'cite', { ligne_id })),
    });
    // Rows a, b and c are asked for, and the answer holds a and b and leaves c unread. Row a was
    // already there and is not added twice. The unread list drops the three rows asked for, keeps
    // d, and then takes c back at its end.
    const first = with_further_read(read(['a'], ['b', 'c', 'd']), ['a', 'b', 'c'], read(['a', 'b'], ['c']));
    expect(first).toEqual(read(['a', 'b'], ['d', 'c']));
    expect(with_further_read(first, ['d', 'c'], read(['d', 'c'], []))).toEqual(read(['a', 'b', 'd', 'c'], []));
  });
});

test('badges come as plain values, proposals, then one per approved target; types keep their declared order', () => {
  const matters: FieldDescriptor = { key: 'dossiers', label: 'Dossiers', type: 'text_array', dynamicOptions: [] };
  const row = merged(
    relation('1', 'Anne', 'zeste'),
    relation('2', 'Anne', 'cite'),
    relation('3', 'Anne', 'cite', { sens: 'entrant' }),
    relation('4', 'Anne', 'écrit', { status: 'proposed' }),
    relation('5', 'Zoé', 'signe'),
  );
  // The blank and the number give no badge, but 'Bail' keeps its position in the original list,
  // which is why its key is 'dossiers:1' and not 'dossiers:0'.
  const grouping = group_relation_badges([...relation_table_descriptors([PEOPLE]), matters], {
    ...row,
    dossiers: [' ', 'Bail', 3],
  });
  // Relations 1, 2 and 3 all lead to Anne and become one badge that keeps the three ids. The two
  // 'cite', one in each direction, count as one type. Proposal 4 also leads to Anne but stays
  // apart, under its own id.
  expect(grouping.badges.map(({ cle, types, relation_ids }) => [cle, types.join(), relation_ids.join()])).toEqual([
    ['dossiers:1', '', ''],
    ['4', 'écrit', '4'],
    ['people:Anne', 'zeste,cite', '1,2,3'],
    ['people:Zoé', 'signe', '5'],
  ]);
  // The declared labels come first, then the undeclared ones in French order. Anne's badge is
  // listed under both 'cite' and 'zeste', each time with that one type alone.
  expect(
    grouping.par_type_relation.map(({ libelle, badges }) => [libelle, badges.flatMap(({ types }) => types)]),
  ).toEqual(['signe', 'cite', 'écrit', 'zeste'].map((label) => [label, [label]]));
  // The three under Personnes are the proposal, Anne and Zoé.
  expect(grouping.par_type_entite.map(({ libelle, badges }) => `${libelle} ${badges.length}`)).toEqual([
    'Dossiers 1',
    'Personnes 3',
  ]);
});

describe('adding a relation', () => {
  const OUT: RelationAddOption = { type_code: 'cite', sens: 'sortant', libelle: 'cite' };
  const OTHER: RelationAddOption = { ...OUT, type_code: 'signe' };
  // The number of options decides what follows: none leaves a message, one is written at once, and
  // several lead to the choice of a type.
  const pick = (...options: RelationAddOption[]): RelationAddEvent => {
    const candidat: RelationAddCandidate = {
      id: 'z',
      noeud_id: 'z',
      nature_code: '',
      designation: 'Zoé',
      statut: null,
      ref_id: null,
      options,
    };
    return { type: 'choisir_candidat', candidat };
  };
  const choose = (option: RelationAddOption): RelationAddEvent => ({ type: 'choisir_option', option });
  const ESCAPE = { type: 'echap' } as const;
  const FAILED = { type: 'ecriture_terminee', resultat: { ok: false, message: 'Non.' } } as const;
  const EXISTED = { type: 'ecriture_terminee', resultat: { ok: true, deja_posee: true } } as const;

  // Each case gives its name, the events, the end state and the effects in order. During a write,
  // a second pick or choice adds no second 'ecrire'. In the fourth case the first Escape returns
  // to the entity step, the second closes, and the third adds no further 'fermer'.
  test.each<[string, RelationAddEvent[], string, string[]]>([
    ['one option is written at once, and once', [pick(OUT), pick(OUT), ESCAPE], 'entite', ['ecrire']],
    ['no option writes nothing; Escape first clears the message', [pick(), ESCAPE], 'entite', []],
    [
      'an option in the other direction is not offered',
      [pick(OUT, OTHER), choose({ ...OUT, sens: 'entrant' })],
      'type',
      [],
    ],
    ['Escape goes back, then closes', [pick(OUT, OTHER), ESCAPE, ESCAPE, ESCAPE], 'annulee', ['fermer']],
    [
      'a failed write can be tried again',
      [pick(OUT), FAILED, choose(OUT), choose(OUT), EXISTED],
      'deja_posee',
      ['ecrire', 'ecrire', 'fermer'],
    ],
    ['an answer without a write is ignored', [EXISTED], 'entite', []],
  ])('%s', (_, events, end, effects) => {
    // The reducer only returns its effects and nothing runs them here, so a write stays pending
    // until the events supply an 'ecriture_terminee'.
    let state = relation_add_initial_state([PEOPLE]);
    const seen = events.flatMap((event) => {
      const { etat, effet } = relation_add_reducer(state, event);
      state = etat;
      return effet?.type ?? [];
    });
    // Once there is an issue, its status is compared. Until then it is the step.
    expect([state.issue?.statut ?? state.etape, seen]).toEqual([end, effects]);
  });

  test('a blank name or a bare identifier is not shown', () => {
    // Runs of white space, line breaks included, shrink to one space. An identifier is recognised
    // in capitals too.
    const names = [' Zoé \n Petit', ' ', '0A1B2C3D-0000-0000-0000-000000000000'];
    expect(names.map((designation) => candidate_designation({ designation }))).toEqual([
      'Zoé Petit',
      'Entité sans nom',
      'Entité sans nom',
    ]);
  });
});
