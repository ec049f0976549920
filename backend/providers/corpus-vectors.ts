import type { CorpusVectorState, ModelRef } from '#contract/ai/process-models.ts';
import type { FirmTransaction } from '../database/transaction.ts';
import { LEXICAL_SPACE, VECTOR_PLACES, vector_space } from './vector-space.ts';

type Remains = Pick<CorpusVectorState, 'documents_restants' | 'passages_restants' | 'caracteres_restants'>;

const NOTHING: Remains = { documents_restants: 0, passages_restants: 0, caracteres_restants: 0 };

/** The vector space of the library's passages, and how many still have to move to that of the effective model. */
export async function read_corpus_vectors(tx: FirmTransaction, model: ModelRef | null): Promise<CorpusVectorState> {
  const version_cible = model ? vector_space(model.model) : LEXICAL_SPACE;
  const spaces = await tx.rows<{ version: string | null }>(
    'select embedding_version as version from documents_chunks group by embedding_version order by count(*) desc',
  );
  const is_current = spaces.every(({ version }) => version === version_cible);
  const version_courante = spaces[0]?.version ?? null;
  return {
    version_courante,
    version_cible,
    dimension_courante: version_courante === null ? null : VECTOR_PLACES,
    dimension_cible: VECTOR_PLACES,
    ...(is_current ? NOTHING : await read_remains(tx, version_cible)),
  };
}

/** Measures text lengths, which is slow: only called when passages remain. The trash is not re-vectorised. */
async function read_remains(tx: FirmTransaction, version_cible: string): Promise<Remains> {
  const remains = await tx.row<Remains>(
    `select count(*)::integer as documents_restants, coalesce(sum(passages), 0)::integer as passages_restants,
       coalesce(sum(characters), 0)::float8 as caracteres_restants
     from (select count(*) as passages, sum(length(content)) as characters
       from documents_chunks where embedding_version is distinct from $1
         and document_id in (select id from documents where deleted_at is null)
       group by document_id) as by_document`,
    [version_cible],
  );
  return remains ?? NOTHING;
}
