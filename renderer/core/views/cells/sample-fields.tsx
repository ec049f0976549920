import { useState } from 'react';
import type { FieldDescriptor } from '../model/types.ts';
import { FieldCell, type FieldCellProps } from './field-cell.tsx';

const STATES = [
  { value: 'ouvert', label: 'Ouvert', tone: 'success', description: 'Le dossier est en cours.' },
  { value: 'clos', label: 'Clos', tone: 'neutral' },
] as const;

type Sample = { value: unknown; shown: string; descriptor?: Partial<FieldDescriptor> };

/** One value of each field type, with a text that its cell shows in every place. For tests. */
export const SAMPLES: Record<FieldDescriptor['type'], Sample> = {
  text: { value: 'Bail du 14 rue des Carmes', shown: 'Bail du 14 rue des Carmes' },
  text_multiline: { value: 'Cession de 240 parts,\nprix payable en deux échéances.', shown: 'Cession de 240 parts' },
  long_text: { value: { contenu: 'Attendu que…', source: 'Judilibre', fiable: false, tronque: true }, shown: 'Champ' },
  link: { value: 'https://exemple.fr/arret', shown: 'Champ' },
  record_ref: { value: { table: 'documents', row_id: '1', label: 'Avenant n° 2' }, shown: 'Avenant n° 2' },
  text_array: { value: ['Droit des sociétés', 'cession', 'garantie de passif'], shown: 'Droit des sociétés' },
  enum: { value: 'ouvert', shown: 'Ouvert', descriptor: { enumValues: STATES } },
  number: { value: 12.5, shown: '12,5 km', descriptor: { numberUnit: 'km' } },
  boolean: { value: true, shown: 'Oui' },
  date: { value: '2026-03-14', shown: '2026-03-14' },
  timestamp: { value: '2026-03-14T09:30:00Z', shown: '2026-03-14' },
  uuid: { value: '0b9c6a52-7d1e-4c57-9a53-2f0f6f3f8a11', shown: '0b9c6a52' },
  relation: { value: ['Atelier Morvan'], shown: 'Atelier Morvan' },
  jsonb: { value: { pages: 12 }, shown: '{"pages":12}' },
  adresse: { value: { label_litteral: '14 rue des Carmes\n35000 Rennes', pays: 'FR' }, shown: '35000 RennesFR' },
  identifiant: {
    value: { numero: '552100554', type_code: 'SIREN', valide_du: '2020' },
    shown: 'SIREN 552100554 2020 → …',
  },
  role: { value: { role: 'Gérante', niveau: 'direction' }, shown: 'Gérante direction' },
  provenance: { value: 'Import', shown: 'Import' },
  statut: { value: 'clos', shown: 'Clos', descriptor: { enumValues: STATES } },
  date_precision: { value: { date: '2024-03-01', precision: 'mois' }, shown: 'mars 2024' },
};

export const SAMPLE_TYPES = Object.keys(SAMPLES).filter((name): name is FieldDescriptor['type'] => name in SAMPLES);

export function sample_descriptor(type: FieldDescriptor['type'], more?: Partial<FieldDescriptor>): FieldDescriptor {
  return { key: type, label: 'Champ', type, ...SAMPLES[type].descriptor, ...more };
}

/** A cell that shows what it commits, unless `onCommit` returns something. */
export function StoredCell({ value: initial, onCommit, ...cell }: FieldCellProps) {
  const [value, set_value] = useState(initial);
  return <FieldCell {...cell} value={value} onCommit={(next) => onCommit?.(next) ?? set_value(next)} />;
}
