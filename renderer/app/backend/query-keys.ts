/*
 * Builds the query keys under which the renderer caches its reads, with the firm as the first
 * element in all but one family. A factory closes over the firm's id and returns fixed keys, key
 * functions and shorter root keys that act as prefixes for invalidation. The hook takes the firm
 * from the context and builds the whole set again only when the firm changes. Arguments that stand
 * for a set are sorted and stripped of duplicates first; other arguments enter the key as they are
 * given, so their order counts.
 */
import { useMemo } from 'react';
import { classification_kind_of } from '#renderer/manifest/classification-lookups.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import type { ClassifyingModule } from '#renderer/manifest/types/classification-kinds.ts';
import { useCompanyId } from './company-id.tsx';

/** An id, a code or a text; null or undefined while it is not known. */
type KeyText = string | null | undefined;

/** The query keys of one firm; two firms never share a key. */
export type QueryKeys = ReturnType<typeof make_query_keys>;

/** The second element names a family of reads; the first elements of a key invalidate all keys that extend them. */
export function make_query_keys(company_id: string | null) {
  // Puts the firm in front of the parts. The `const` type parameter keeps the literal types of the
  // parts, so `QueryKeys` knows the exact tuple of each key.
  const key = <const P extends readonly unknown[]>(...parts: P) => [company_id, ...parts] as const;
  const by_id =
    <const F extends string>(family: F) =>
    (id: KeyText) =>
      key(family, id);

  return {
    role: key('role'),
    processSelection: {
      root: key('selection-processes'),
      // The ids keep the caller's order here: `a, b` and `b, a` are two cache entries.
      read: (table: KeyText, ids: readonly string[]) => key('selection-processes', table, ids),
    },
    cellProvenance: { root: key('cell_provenance') },
    processStates: {
      root: key('process-states'),
      read: (table_id: KeyText, row_ids: readonly string[]) => key('process-states', table_id, row_ids),
    },
    // An id that is not known yet stays in the key as null or undefined instead of being dropped,
    // so the key keeps its length and can't be mistaken for a root.
    documentTitle: (document_id: KeyText) => key('document-title', document_id),
    recordPanelView: (table_id: KeyText) => key('record-panel-view', table_id),
    processPageRoot: key('process_page'),
    // User and role are part of the key, so a page read under one role is not served from the
    // cache to another. The cursor comes last, which lets the preceding elements address all
    // positions of one part.
    processPage: (process_id: KeyText, user_id: KeyText, role: KeyText, part: KeyText, cursor: unknown) =>
      key('process_page', process_id, user_id, role, part, cursor),
    concept_label_variants: (kind: KeyText, source_id: KeyText) => key('concept_label_variants', kind, source_id),
    relations: {
      root: key('relations_lignes'),
      colonne_root: key('relations_colonne'),
      // Shares the family of `lignes`, so invalidating `relations.root` refreshes it too. The word
      // `meta_generee` stands where `lignes` has its resource.
      metaGeneree: (resource: KeyText, node_id: KeyText, tables: readonly string[]) =>
        key('relations_lignes', 'meta_generee', resource, node_id, as_set(tables)),
      // A call without a value and a call with an empty text share one key.
      colonne: (resource: KeyText, table: KeyText, operation: KeyText, value: unknown = '') =>
        key('relations_colonne', resource, table, operation, value),
      // Rows and tables are compared as sets. The direction always takes the last place, even when
      // undefined.
      lignes: (resource: KeyText, row_ids: readonly string[], tables: readonly string[] = [], direction?: KeyText) =>
        key('relations_lignes', resource, as_set(row_ids), as_set(tables), direction),
      // Has a family of its own, so invalidating `relations.root` does not reach it.
      applicabilite: (natures: readonly string[], direction?: KeyText) =>
        key('relations_applicabilite', as_set(natures), direction),
    },
    recordClassification: { node: key('node-classification'), row: key('row-classification') },
    /** The queue's pages and its count. The firm comes second here, so these are never persisted. */
    approvals: ['approvals', company_id] as const,
    generatedRowsRoot: key('table-generee'),
    taxonomie: key('taxonomie'),
    tagMergeQueue: {
      root: key('tag_merge_queue'),
      // The page number stands where the next key has the word `detail`, so page 2, `firm,
      // tag_merge_queue, 2`, can't collide with a detail, and the root covers both.
      page: (page: number) => key('tag_merge_queue', page),
      detail: (id: KeyText) => key('tag_merge_queue', 'detail', id),
    },
    taxonomieRelations: key('taxonomie-relations'),
    firmClassificationDeclarations: key('firm-classification-declarations'),
    // Shares its family with the last entry of `valueListRoots`, so invalidating those roots
    // refreshes these lists as well.
    firmVocabulary: (list_code: KeyText, language: KeyText) => key('vocabulaire-genere', list_code, language),
    searchFacets: key('search-facets'),
    taxonomieUsage: (dimension: KeyText) => key('taxonomie-usage', dimension),
    documentsParEtiquetteRoot: key('documents-par-etiquette'),
    documentsParEtiquette: (tag: KeyText) => key('documents-par-etiquette', tag),
    plafondVocabulaire: (table: KeyText, vocabulary: KeyText) => key('plafond-vocabulaire', table, vocabulary),
    // Also the prefix of the keys that `classementEnExces` gives for the same table; invalidating
    // it reaches both.
    categoriesEnExces: (table: KeyText) => key('categories-en-exces', table),
    // A hierarchical classification gets the very key of `categoriesEnExces`, so both readers
    // share one entry. Any other code is appended: `etiquettes` on `documents` gives `firm,
    // categories-en-exces, documents, etiquettes`. The kind is looked up in `modules`, which a
    // caller can replace.
    classementEnExces: (
      table: KeyText,
      classification_code: string,
      modules: readonly ClassifyingModule[] = MODULE_MANIFEST,
    ) =>
      classification_kind_of(classification_code, modules) === 'hierarchique'
        ? key('categories-en-exces', table)
        : key('categories-en-exces', table, classification_code),
    valeursClassification: {
      root: key('valeurs-classification'),
      // The table comes before the kind of read, here and in the keys below. The first three
      // elements therefore cover the purgeable values, equivalences and fusions of one table
      // without touching another.
      purgeables: (table: KeyText) => key('valeurs-classification', table, 'purgeables'),
      equivalences: {
        root: (table: KeyText) => key('valeurs-classification', table, 'equivalences'),
        page: (table: KeyText, page: number) => key('valeurs-classification', table, 'equivalences', page),
      },
      fusion: {
        root: (table: KeyText) => key('valeurs-classification', table, 'fusion'),
        collisions: (table: KeyText) => key('valeurs-classification', table, 'fusion', 'collisions'),
        journal: (table: KeyText) => key('valeurs-classification', table, 'fusion', 'journal'),
        recherche: (table: KeyText, text: KeyText) => key('valeurs-classification', table, 'fusion', 'recherche', text),
        // Source and target are ordered: swapping them gives another preview key.
        apercu: (table: KeyText, source: KeyText, target: KeyText) =>
          key('valeurs-classification', table, 'fusion', 'apercu', source, target),
        // The token separates requests for the same label, so a new token starts a new entry
        // instead of reusing the former answer.
        demande: (table: KeyText, token: number | null, label: KeyText) =>
          key('valeurs-classification', table, 'fusion', 'demande', token, label),
      },
    },
    moduleFlags: key('module-flags'),
    projectionSettings: (name: KeyText, language: KeyText) => key('projection-settings', name, language),
    readJournalInformation: key('read-journal-information'),
    opendataEnrichissement: key('opendata-enrichissement'),
    clePlateformeIa: key('cle-plateforme-ia'),
    platformProviders: key('platform-providers'),
    seuilQuasiDoublon: key('seuil-quasi-doublon'),
    chatModeleModifiable: key('chat-modele-modifiable'),
    profilEmetteur: key('profil-emetteur'),
    profilsRelationnels: key('profils-relationnels'),
    profilCabinet: key('profil-cabinet'),
    // A changed fingerprint gives a new key, so an answer cached under the former one is no longer
    // read. Leaving it out is the same as passing an empty text.
    firmLegalSystems: (language: KeyText, fingerprint = '') => key('firm-legal-systems', language, fingerprint),
    firmAddressSystem: (country: KeyText, subdivision: KeyText) => key('firm-address-system', country, subdivision),
    legalSystemChain: (system: KeyText) => key('legal-system-chain', system),
    // `natures` is one text here, not a list, so it is not normalised: callers must join the
    // natures in a stable order to hit the same entry.
    generatedTableProfile: (table: KeyText, natures: KeyText, system: KeyText, language: KeyText, fingerprint = '') =>
      key('profil-table-generee', table, natures, system, language, fingerprint),
    generatedTableNatures: (natures: KeyText, language: KeyText, fingerprint = '') =>
      key('natures-table-generee', natures, language, fingerprint),
    generatedCreationProfile: (
      nature: KeyText,
      country: KeyText,
      subdivision: KeyText,
      language: KeyText,
      fingerprint = '',
    ) => key('generated-creation-profile', nature, country, subdivision, language, fingerprint),
    valueListRoots: [key('referentiels-valeurs'), key('vocabulaires-table-generee'), key('vocabulaire-genere')],
    // Extends the first entry of `valueListRoots`. The codes are a single text, so their order
    // within it matters.
    referentielsValeurs: (codes: KeyText) => key('referentiels-valeurs', codes),
    attributsAdresse: (system: KeyText, language: KeyText, fingerprint = '') =>
      key('attributs-adresse', system, language, fingerprint),
    tenantName: key('tenant-name'),
    authIdentity: key('auth-identity'),
    utilisateurCourantId: key('utilisateur-courant-id'),
    providerCredentials: key('provider-credentials'),
    storageBackend: key('storage-backend'),
    structureRegexCaptures: key('structure-regex-captures'),
    dossiers: key('dossiers'),
    aiUsageLog: key('ai-usage-log'),
    journalTraitementsIa: key('journal-traitements-ia'),
    benchmarkRuns: key('benchmark-runs'),
    aiUsageByStage: key('ai-usage-by-stage'),
    pipelinePlan: key('pipeline-plan'),
    fondsVectorise: key('fonds-vectorise'),
    conversations: key('conversations'),
    relationsApplicables: (nature: KeyText) => key('relations-applicables', nature),
    seoSites: key('seo-sites'),
    seoArticles: by_id('seo-articles'),
    seoGscPerf: by_id('seo-gsc-perf'),
    seoProviderData: by_id('seo-provider-data'),
    seoVerdicts: by_id('seo-verdicts'),
    seoCoveragePlan: by_id('seo-coverage-plan'),
    seoRinFindings: by_id('seo-rin-findings'),
    seoH1Counters: by_id('seo-h1-counters'),
    seoH1Confrontation: by_id('seo-h1-confrontation'),
    seoH1Phantom: by_id('seo-h1-phantom'),
    seoArticleRoi: by_id('seo-article-roi'),
    seoOntology: by_id('seo-ontology'),
    seoIdeas: by_id('seo-ideas'),
    seoPublications: by_id('seo-publications'),
    seoPublication: by_id('seo-publication'),
    seoIntentions: (site_id: KeyText, status: KeyText) => key('seo-intentions', site_id, status),
    seoBriefs: (site_id: KeyText, intention_id: KeyText) => key('seo-briefs', site_id, intention_id),
    seoOntologyCluster: (site_id: KeyText, cluster_id: KeyText) => key('seo-ontology-cluster', site_id, cluster_id),
    // A function although it takes nothing; each call returns a new array, unlike the fixed keys,
    // which are built once per firm.
    seoRelationTypes: () => key('seo-relation-types'),
    uiViewsRoot: key('ui_views'),
    uiViews: (resource_kind: KeyText) => key('ui_views', resource_kind),
    // The dashboard has its own family, so `uiViewsRoot` does not cover it; the same goes for the
    // pins below.
    uiDashboard: (resource_kind: KeyText) => key('ui_dashboard', resource_kind),
    uiViewPins: key('ui_view_pins', 'documents'),
    consultationsRecentes: key('consultations_recentes', 'shell'),
    ragParDocument: key('rag', 'par-document'),
    ragPassages: (document_id: KeyText) => key('rag', 'passages', document_id),
    // The cursor is flattened to its two fields. Document `d` at rank 3 with index 1 gives `firm,
    // rag, fonds-passages, d, 3, 1`; without a cursor both fields are null and only the index
    // tells the keys apart.
    ragFondsPassages: (cursor: { document_id: string; rang: number } | null | undefined, index: number) =>
      key('rag', 'fonds-passages', cursor?.document_id ?? null, cursor?.rang ?? null, index),
    // The criteria are spread, so each takes a fixed position and callers must keep their order
    // and number stable.
    searchRag: (criteria: readonly unknown[]) => key('search-rag', ...criteria),
    documents: {
      root: key('documents'),
      homeRoot: key('documents', 'home'),
      // Covered by `homeRoot` and also by the wider `documents.root`.
      home: (view: KeyText) => key('documents', 'home', view),
    },
    entites: {
      root: key('entites'),
      natures: (language: KeyText, fingerprint = '') => key('entites', 'natures', language, fingerprint),
    },
    documentViewRoot: key('document-view'),
    documentView: by_id('document-view'),
    documentMetaRoot: key('document-meta'),
    documentMeta: by_id('document-meta'),
    documentChunksCount: by_id('document-chunks-count'),
    documentPipelineLogs: by_id('document-pipeline-logs'),
    documentAiUsage: by_id('document-ai-usage'),
    documentFichier: by_id('document-fichier'),
    documentFiche: by_id('document-fiche'),
    documentRaw: by_id('document'),
    documentNoeudId: by_id('document-noeud-id'),
    documentDate: by_id('document-date'),
    documentStructure: by_id('document-structure'),
    documentStructureHn: by_id('document-structure-hn'),
    graphRoot: key('graph'),
    // Depth and node limit are part of the key, so a small graph is never shown in place of a
    // larger one from the same root.
    graph: (root: KeyText, depth: number, node_limit: number) => key('graph', root, depth, node_limit),
    // Null, undefined and an empty run id all leave out the fourth element. Appending them would
    // create a separate entry next to the document's own key.
    documentStatus: (document_id: KeyText, run_id?: string | null) =>
      run_id ? key('document-status', document_id, run_id) : key('document-status', document_id),
    operationsRecent: key('operations', 'recent'),
    operationsJournal: key('operations', 'journal'),
    team: key('team'),
    lotsImport: key('lots-import'),
    annuaireCabinet: key('annuaire-cabinet'),
    mcpIdentifiants: key('mcp', 'identifiants'),
    mcpToolsDesactives: key('mcp', 'tools-desactives'),
    mcpConsommation: key('mcp', 'consommation-30j'),
  };
}

/** The keys of the current firm; the same object as long as the firm stays the same. */
export function useQueryKeys(): QueryKeys {
  // Throws when no provider supplies a firm, so keys from this hook don't begin with null.
  const company_id = useCompanyId();
  return useMemo(() => make_query_keys(company_id), [company_id]);
}

/** The same set gives the same key, whatever its order. */
function as_set(texts: readonly string[]): string[] {
  // Spreading the set makes a new array, so the sort doesn't reorder the caller's list.
  return [...new Set(texts)].sort();
}
