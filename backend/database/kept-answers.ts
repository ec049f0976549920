import type { Statement } from './engine.ts';

/** The whole lists of some 30,000 documents. */
const KEPT_BYTES = 64 * 2 ** 20;

export type Json = string | Buffer<ArrayBuffer>;

type Library = { revision: string; answers: Map<string, Promise<Buffer<ArrayBuffer>>>; bytes: number };

/**
 * Keeps the answers to reads that all members of a firm get alike, until the firm's library has another revision
 * (`list-revisions.sql`). Members who ask at the same moment share one read.
 */
export function keep_answers() {
  const libraries = new Map<string, Library>();

  function library_at(company_id: string, revision: string): Library {
    const known = libraries.get(company_id);
    if (known?.revision === revision) return known;
    const library = { revision, answers: new Map(), bytes: 0 };
    libraries.set(company_id, library);
    return library;
  }

  return async function recall(
    company_id: string,
    revision: string,
    statement: Statement,
    read: () => Promise<string>,
  ) {
    const library = library_at(company_id, revision);
    const key = JSON.stringify(statement);
    const kept = library.answers.get(key);
    // It may have failed for a reason of that member's: their session has just ended.
    if (kept) return kept.catch(read);

    const answer = read().then((json) => Buffer.from(json));
    library.answers.set(key, answer);
    try {
      library.bytes += (await answer).byteLength;
    } catch (error) {
      library.answers.delete(key);
      throw error;
    }
    const bytes = [...libraries.values()].reduce((sum, one) => sum + one.bytes, 0);
    if (bytes > KEPT_BYTES) libraries.clear();
    return answer;
  };
}
