import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { LocationRecord } from '#contract/kit/text-patterns.ts';

/** Country of a provider or model in the registries. Location records use lower case instead. */
export const COUNTRY_CODE = text({ pattern: /^[A-Z]{2}$/ });

/** The countries used in the registries, plus the European Union for an unknown member state. */
export const COUNTRY_NAMES_FR: Readonly<Record<string, string>> = {
  AT: 'Autriche',
  BE: 'Belgique',
  CH: 'Suisse',
  CN: 'Chine',
  DE: 'Allemagne',
  DK: 'Danemark',
  ES: 'Espagne',
  EU: 'Union européenne (pays non précisé)',
  FI: 'Finlande',
  FR: 'France',
  GB: 'Royaume-Uni',
  IE: 'Irlande',
  IT: 'Italie',
  NL: 'Pays-Bas',
  NO: 'Norvège',
  PL: 'Pologne',
  SE: 'Suède',
  US: 'États-Unis',
};

/** The French name of a country; a code without one stays as it is. */
export function country_name_fr(code: string): string {
  return (Object.hasOwn(COUNTRY_NAMES_FR, code) && COUNTRY_NAMES_FR[code]) || code;
}

/** One place where the firm's data goes. */
export const DataLocationDestination = closed(() => ({
  category: z.enum(['storage', 'inference', 'platform']),
  destination: text({ min: 1, max: 120 }),
  process_id: z.string().nullable(),
  usage: z.string().nullable(),
  provider: z.string().nullable(),
  model: z.string().nullable(),
  origin: z.string().nullable(),
  state: text({ min: 1 }),
  reason: z.string().nullable(),
  file_count: COUNT,
  locations: z.array(LocationRecord),
}));
export type DataLocationDestination = z.infer<typeof DataLocationDestination>;

export const DataLocationsRequest = closed(() => ({}));
export type DataLocationsRequest = z.infer<typeof DataLocationsRequest>;

export const DataLocationsResponse = closed(() => ({
  destinations: z.array(DataLocationDestination),
  /** Where the firm's documents are stored. */
  stored_in: z.array(LocationRecord),
  /** Where models process its data. */
  inference_in: z.array(LocationRecord),
  /** Whether every location lies in the European Union or the European Economic Area. */
  eu_eea: z.enum(['yes', 'no', 'unknown']),
}));
export type DataLocationsResponse = z.infer<typeof DataLocationsResponse>;

export const DATA_LOCATIONS_CALL = define_call({
  path: 'settings-read/data-locations',
  request: DataLocationsRequest,
  response: DataLocationsResponse,
});
