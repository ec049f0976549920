import { survey_of } from './chunking.ts';
import type { Process, Run } from './process.ts';
import { propose_links, read_named } from './propose-links.ts';
import { store_passages } from './store-passages.ts';
import type { Survey } from './survey.ts';

/** The last step: saves the passages with their vectors, and proposes the links that the text supports. */
export const graph: Process = async (run) => {
  const { id, has_passages } = run.document;
  const survey = await survey_of(run);
  const named = await find_named(run, survey);
  const complete_passages = await store_passages(run, survey);
  return {
    async save(tx) {
      await complete_passages(tx);
      if (has_passages) {
        await tx.run(
          `update documents_chunks as passage set themes = documents.themes from documents
           where documents.id = $1 and document_id = $1 and passage.themes <> documents.themes`,
          [id],
        );
      }
      return {
        metrics: { chunks_count: survey.passages.length, relations: await propose_links(tx, id, survey.clues, named) },
      };
    },
  };
};

/** The records that the text names in full. A name that several of them share designates none. */
async function find_named({ look, read }: Run, { clues }: Survey): Promise<string[]> {
  const bearers = await look((tx) => read_named(tx, clues));
  const names = bearers.size > 0 ? await read('find_names', [...bearers.keys()]) : [];
  return names.flatMap((name) => {
    const ids = [...(bearers.get(name) ?? [])];
    return ids.length === 1 ? ids : [];
  });
}
