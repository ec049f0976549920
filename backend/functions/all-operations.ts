import type { Operation } from '../http/operation.ts';
import { ALERTS } from './alerts/operations.ts';
import { APPROVALS } from './approvals/operations.ts';
import { CLASSEMENT } from './classement/operations.ts';
import { CONFIGURE_PROVIDER } from './configure-provider/operations.ts';
import { CONFIGURE_STORAGE_BACKEND } from './configure-storage-backend/operations.ts';
import { CONVERSE } from './converse/operations.ts';
import { DOCUMENT_LIFECYCLE } from './document-lifecycle/operations.ts';
import { DOCUMENT_MODULES_SET } from './document-modules-set/operations.ts';
import { DOCUMENTATION } from './documentation/operations.ts';
import { DOCUMENTS_READ } from './documents-read/operations.ts';
import { ENTITES } from './entites/operations.ts';
import { ENTITES_OPENDATA } from './entites-opendata/operations.ts';
import { GRAPH_CONTRACT } from './graph-contract/operations.ts';
import { INGEST_DOCUMENT } from './ingest-document/operations.ts';
import { INVITE_USER } from './invite-user/operations.ts';
import { NOTEBOOK } from './notebook/operations.ts';
import { OBJECT_MENU } from './object-menu/operations.ts';
import { PIPELINE_PLAN } from './pipeline-plan/operations.ts';
import { PROCESS_MODELS } from './process-models/operations.ts';
import { RELATIONS } from './relations/operations.ts';
import { SEARCH_RAG } from './search-rag/operations.ts';
import { SEO_BRIEFS } from './seo-briefs/operations.ts';
import { SEO_GATE } from './seo-gate-check/operations.ts';
import { SEO_GSC_OAUTH } from './seo-gsc-oauth/operations.ts';
import { SEO_H1 } from './seo-h1/operations.ts';
import { SEO_IDEAS } from './seo-ideas/operations.ts';
import { SEO_INTENTIONS } from './seo-intentions/operations.ts';
import { SEO_ONTOLOGY } from './seo-ontology/operations.ts';
import { SEO_PROVIDER_CREDIT } from './seo-provider-credit/operations.ts';
import { SEO_PUBLISH } from './seo-publish/operations.ts';
import { SEO_READ } from './seo-read/operations.ts';
import { SEO_SITE_CONNECT } from './seo-site-connect/operations.ts';
import { SEO_SITE_REFRESH } from './seo-site-refresh/operations.ts';
import { SETTINGS_COLUMNS } from './settings-columns/operations.ts';
import { SETTINGS_READ } from './settings-read/operations.ts';
import { SETTINGS_WRITE } from './settings-write/operations.ts';
import { SHELL_CONSULTATION } from './shell-consultation/operations.ts';
import { TEST_STORAGE_BACKEND } from './test-storage-backend/operations.ts';

/** Every function that is served, family by family. */
export const FUNCTIONS: Operation[] = [
  ...ALERTS,
  ...APPROVALS,
  ...CLASSEMENT,
  ...CONVERSE,
  ...DOCUMENTATION,
  ...DOCUMENTS_READ,
  ...DOCUMENT_LIFECYCLE,
  ...DOCUMENT_MODULES_SET,
  ...ENTITES,
  ...ENTITES_OPENDATA,
  ...GRAPH_CONTRACT,
  ...INGEST_DOCUMENT,
  ...INVITE_USER,
  ...NOTEBOOK,
  ...OBJECT_MENU,
  ...RELATIONS,
  ...SEARCH_RAG,
  ...SEO_GSC_OAUTH,
  ...SEO_PROVIDER_CREDIT,
  ...SEO_PUBLISH,
  ...SEO_READ,
  ...SEO_SITE_CONNECT,
  ...SEO_SITE_REFRESH,
  ...SEO_BRIEFS,
  ...SEO_GATE,
  ...SEO_H1,
  ...SEO_IDEAS,
  ...SEO_INTENTIONS,
  ...SEO_ONTOLOGY,
  ...SETTINGS_COLUMNS,
  ...SETTINGS_READ,
  ...SETTINGS_WRITE,
  ...SHELL_CONSULTATION,
  ...CONFIGURE_PROVIDER,
  ...CONFIGURE_STORAGE_BACKEND,
  ...PIPELINE_PLAN,
  ...PROCESS_MODELS,
  ...TEST_STORAGE_BACKEND,
];
