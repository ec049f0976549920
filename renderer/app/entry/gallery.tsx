/*
 * Builds the design gallery as one component that stacks showcase pages. Each page is listed with
 * a function that imports it on demand; `load_gallery` picks the list from the page address, waits
 * for all its imports, and returns a component that draws them in list order. The name of a page
 * serves as its export name, its React key and its `data-gallery-page` attribute, so it must be
 * unique within its list.
 */
import type { ComponentType } from 'react';
import { read_address_state } from '#renderer/showcase/address-states.ts';
import { is_showcase_mode } from './showcase-mode.ts';

/** Returns the function that loads the page that a module exports under `name`. */
function page<Name extends string>(name: Name, load: () => Promise<Record<NoInfer<Name>, ComponentType>>) {
  // Listing a page imports nothing: `load` runs when the returned function is called.
  return async () => {
    const Page: ComponentType = (await load())[name];
    return { name, Page };
  };
}

/** From top to bottom. */
const GALLERY_PAGES = [
  page('Showcase', () => import('#renderer/showcase/pages/controls-page.tsx')),
  page('DatavizShowcase', () => import('#renderer/showcase/pages/charts-page.tsx')),
  page('EntitesShowcase', () => import('#renderer/showcase/pages/entities-page.tsx')),
  page('ChipsShowcase', () => import('#renderer/showcase/pages/chips-page.tsx')),
  page('AnnulationShowcase', () => import('#renderer/showcase/pages/refusal-undo-page.tsx')),
  page('PlafondShowcase', () => import('#renderer/showcase/pages/classification-caps-page.tsx')),
  page('ViewLibraryShowcase', () => import('#renderer/showcase/pages/view-library-page.tsx')),
  page('PublicNoticesShowcase', () => import('#renderer/showcase/pages/public-notices-page.tsx')),
  page('FinitionsShowcase', () => import('#renderer/showcase/pages/finishing-states-page.tsx')),
  page('FichesSettingsShowcase', () => import('#renderer/showcase/pages/settings-sheets-page.tsx')),
  page('IngestShowcase', () => import('#renderer/showcase/pages/ingest-page.tsx')),
  page('TagMergeShowcase', () => import('#renderer/showcase/pages/tag-merge-page.tsx')),
  page('ModuleColumnsSettingsShowcase', () => import('#renderer/showcase/pages/module-columns-page.tsx')),
  page('ComparaisonShowcase', () => import('#renderer/showcase/pages/comparison-page.tsx')),
  page('NomDeVueShowcase', () => import('#renderer/showcase/pages/view-name-page.tsx')),
  page('SectionsParametresShowcase', () => import('#renderer/showcase/pages/settings-sections-page.tsx')),
  page('FicheDocumentShowcase', () => import('#renderer/showcase/pages/document-sheet-page.tsx')),
  page('ProcessusShowcase', () => import('#renderer/showcase/pages/process-panel-page.tsx')),
  page('InspecteurShowcase', () => import('#renderer/showcase/pages/inspector-page.tsx')),
  page('DocumentsHoteShowcase', () => import('#renderer/showcase/pages/documents-host-page.tsx')),
];

/**
 * Drawn alone, in place of the gallery pages and not after them.
 */
const SEO_PAGES = [page('SeoShowcase', () => import('#renderer/showcase/pages/seo-states-page.tsx'))];

function is_seo_showcase_state(): boolean {
  // The state only has to be present in the address, whatever its value, and counts only in
  // showcase mode.
  return is_showcase_mode() && read_address_state('seo_state') !== undefined;
}

/**
 * The controls and the main screens on fixtures, in one scroll. It needs no back end and no signed-in user. All pages
 * are fetched before the first is drawn: React would otherwise draw them all again each time one arrives.
 */
export async function load_gallery(): Promise<ComponentType> {
  // `Promise.all` keeps the order of the list whichever import ends first. One failed import
  // rejects the whole gallery.
  const pages = await Promise.all((is_seo_showcase_state() ? SEO_PAGES : GALLERY_PAGES).map((load) => load()));
  const scroll = pages.map(({ name, Page }) => (
    <div key={name} data-gallery-page={name}>
      <Page />
    </div>
  ));
  // The elements are built once, outside the component. A new render returns the same ones, so
  // React can skip the pages whose own state has not changed.
  return () => scroll;
}
