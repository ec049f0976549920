import { expect, test } from 'vitest';
import { parse_collection_state, parse_document_passage, parse_passage_page } from './library-answers.ts';

const PASSAGE = { chunk_id: 'a', texte: 'Article 1' };
const PAGE = { passages: [PASSAGE], suite: false, limite: 100, curseur_suivant: 'unreadable' };

test.each([
  ['a state that is a list', () => parse_collection_state([]), 'pas un fonds vide'],
  ['more pages without a cursor', () => parse_passage_page({ ...PAGE, suite: true }), 'sans curseur'],
  ['a fractional limit', () => parse_passage_page({ ...PAGE, limite: 2.5 }), 'limite appliquée'],
  ['a passage without id', () => parse_passage_page({ ...PAGE, passages: [{ texte: '' }] }), 'sans identifiant'],
  ['a passage without text', () => parse_document_passage({ date_validite: null }), 'pas un passage vide'],
  ['a passage without its date', () => parse_document_passage(PASSAGE), 'pas un passage non daté'],
])('%s is refused', (_name, parse, message) => {
  expect(parse).toThrow(message);
});

test('an unknown count is not zero, a last page needs no cursor, and a passage may be undated', () => {
  expect(parse_collection_state({ documents: '3', passages: null })).toMatchObject({ documents: 3, passages: null });
  expect(parse_passage_page(PAGE)).toMatchObject({ passages: [PASSAGE], curseur_suivant: null });
  expect(parse_document_passage({ ...PASSAGE, date_validite: null }).date_validite).toBe('');
});
