import { lazy_component } from '#renderer/ui/lazy-component.tsx';

/** The generic table, fetched when the first table is opened. */
export const LazyGeneratedTable = lazy_component(
  async () => (await import('#renderer/modules/tables/generated/generated-table.tsx')).GeneratedTable,
);
