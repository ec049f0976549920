import type { CorpusVectorState, ModelRef } from '#contract/ai/process-models.ts';
import type { FirmTransaction } from '../database/transaction.ts';
import { LEXICAL_SPACE, VECTOR_PLACES, vector_space } from './vector-space.ts';

type SpaceRow = { version: string; documents: number; passages: number; caracteres: number };

/** In which space the library's passages lie, and how much of it has still to reach that of the effective model. */
export async function read_corpus_vectors(tx: FirmTransaction, model: ModelRef | null): Promise<CorpusVectorState> {
  const version_cible = model ? vector_space(model.model) : LEXICAL_SPACE;
  const spaces = await tx.rows<SpaceRow>(
    `select coalesce(embedding_version, '') as version, count(distinct document_id)::integer as documents,
       count(*)::integer as passages,
       coalesce(sum(length(content)) filter (where embedding_version is distinct from $1), 0)::integer as caracteres
     from documents_chunks group by embedding_version order by passages desc`,
    [version_cible],
  );
  const others = spaces.filter(({ version }) => version !== version_cible);
  const sum = (count: (space: SpaceRow) => number) => others.reduce((total, space) => total + count(space), 0);
  const version_courante = spaces[0]?.version || null;
  return {
    version_courante,
    version_cible,
    dimension_courante: version_courante === null ? null : VECTOR_PLACES,
    dimension_cible: VECTOR_PLACES,
    documents_restants: sum(({ documents }) => documents),
    passages_restants: sum(({ passages }) => passages),
    caracteres_restants: sum(({ caracteres }) => caracteres),
  };
}
