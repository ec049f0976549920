import type { Operation } from '../../http/operation.ts';
import { add_relation, set_membership } from './links.ts';
import { upsert_cluster, upsert_domain, upsert_subject } from './nodes.ts';
import { read_cluster, read_map } from './reads.ts';

export const SEO_ONTOLOGY: Operation[] = [
  upsert_domain,
  upsert_cluster,
  upsert_subject,
  set_membership,
  add_relation,
  read_map,
  read_cluster,
];
