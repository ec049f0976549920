import { passages_of } from './chunking.ts';
import { propose_links, read_clues } from './mentions.ts';
import type { Process } from './process.ts';
import { store_passages } from './store-passages.ts';

/** The last step: saves the passages with their vectors, and proposes the links that the text supports. */
export const graph: Process = async (run) => {
  const { id, markdown, has_passages } = run.document;
  const passages = passages_of(run);
  const clues = read_clues(markdown);
  const complete_passages = await store_passages(run, passages);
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
      return { metrics: { chunks_count: passages.length, relations: await propose_links(tx, id, clues) } };
    },
  };
};
