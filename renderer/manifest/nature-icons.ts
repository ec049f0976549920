import { MANIFEST_TABLES, type ManifestTable } from './module-lookups.ts';

/** Names of the icon set, for the natures that are known without any table. */
export const NATURE_ICONS = {
  personne_physique: 'User',
  personne_morale: 'Building',
  adresse: 'MapPin',
  dossier: 'Folder',
  document: 'FileText',
} as const;

export function has_builtin_nature_icon(code: string | null): code is keyof typeof NATURE_ICONS {
  return code !== null && Object.hasOwn(NATURE_ICONS, code);
}

/** The icon of a nature, else that of the first table that holds it. */
export function nature_icon_name(
  code: string | null,
  tables: readonly Pick<ManifestTable, 'natures' | 'icone'>[] = MANIFEST_TABLES,
): string | null {
  if (code === null) return null;
  if (has_builtin_nature_icon(code)) return NATURE_ICONS[code];
  return tables.find(({ natures }) => natures.includes(code))?.icone ?? null;
}
