/** The page on which a kind of thing is shown. */
export type PageDestination = {
  kind: 'process';
  path: string;
  /** The screen that renders the page. */
  host: 'process_page';
  /** Who may open it: any signed-in member of the firm. */
  guard: 'member';
  module: string;
};

export const PAGE_DESTINATIONS: readonly PageDestination[] = [
  { kind: 'process', path: '/processes/:process_id', host: 'process_page', guard: 'member', module: 'settings' },
];
