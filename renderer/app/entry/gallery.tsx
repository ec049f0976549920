import type { ComponentType } from 'react';
import { read_address_state } from '#renderer/showcase/address-states.ts';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import { is_showcase_mode } from './showcase-mode.ts';

/** Loads the component that a module exports under `name`. */
function page<Name extends string>(name: Name, load: () => Promise<Record<NoInfer<Name>, ComponentType>>) {
  return { name, Page: lazy_component(async () => (await load())[name]) };
}

/** From top to bottom. */
const GALLERY_PAGES: ReturnType<typeof page<string>>[] = [];

const SEO_PAGES: typeof GALLERY_PAGES = [];

function is_seo_showcase_state(): boolean {
  return is_showcase_mode() && read_address_state('seo_state') !== undefined;
}

const shown_pages = is_seo_showcase_state() ? SEO_PAGES : GALLERY_PAGES;

/** The controls and the main screens on fixtures, in one scroll. It needs no back end and no signed-in user. */
export function Gallery() {
  return shown_pages.map(({ name, Page }) => (
    <div key={name} data-gallery-page={name}>
      <Page />
    </div>
  ));
}
