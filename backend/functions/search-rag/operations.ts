import { SEARCH_CALL } from '#contract/documents/search.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { search_passages } from '../../processing/search/search.ts';

const search = define_operation({
  ...SEARCH_CALL,
  rights: 'member',
  action: 'search_hybrid',
})
  .prepare(({ request, backend, look, change }) => search_passages({ look, change, secrets: backend.secrets }, request))
  .run(async ({ prepared }) => prepared);

export const SEARCH_RAG: Operation[] = [search];
