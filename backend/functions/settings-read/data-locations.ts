import { DATA_LOCATIONS_CALL, type DataLocationDestination } from '#contract/ai/data-residency.ts';
import { PROCESS_USAGE_LINES } from '#contract/ai/process-models.ts';
import type { LocationRecord } from '#contract/kit/text-patterns.ts';
import { find_provider, NO_LOCATION } from '#renderer/manifest/registries/ai-providers.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { type ModelSettings, read_model_settings } from '../../providers/model-settings.ts';
import { resolve_model } from '../../providers/resolve-model.ts';
import { store_name } from '../../storage/firm-store.ts';

const LOCAL_STORE = 'local_dev';

/** Where the firm's files are stored and who receives its texts. Undocumented locations are returned as unknown. */
export const data_locations = define_operation({
  ...DATA_LOCATIONS_CALL,
  rights: 'member',
  action: 'data_locations_read',
}).run(async ({ tx }) => {
  const storage = await storage_destinations(tx);
  const inference = inference_destinations(await read_model_settings(tx));
  const stored_in = locations_of(storage);
  const inference_in = locations_of(inference);
  return {
    destinations: [...storage, ...inference],
    stored_in,
    inference_in,
    eu_eea: all_within_union([...stored_in, ...inference_in]),
  };
});

const unknown_place = (scope: string): LocationRecord => ({ ...NO_LOCATION, scope });

const NOT_ABOUT_A_MODEL = { process_id: null, usage: null, provider: null, model: null };

type StoreRow = { id: string; endpoint_url: string; is_active: boolean };

async function storage_destinations(tx: FirmTransaction): Promise<DataLocationDestination[]> {
  const store = await tx.row<StoreRow>('select id, endpoint_url, is_active from storage_backends');
  const counts = await tx.rows<{ backend_id: string; files: number }>(
    'select backend_id, count(*)::integer as files from fichiers group by backend_id',
  );
  const files_in = (name: string) => counts.find(({ backend_id }) => backend_id === name)?.files ?? 0;
  const own_machine: DataLocationDestination = {
    ...NOT_ABOUT_A_MODEL,
    category: 'storage',
    destination: 'Ordinateur qui fait tourner zelu',
    origin: null,
    state: store?.is_active ? 'inactive' : 'active',
    reason: null,
    file_count: files_in(LOCAL_STORE),
    locations: [unknown_place('own_machine')],
  };
  if (!store) return [own_machine];
  return [
    own_machine,
    {
      ...NOT_ABOUT_A_MODEL,
      category: 'storage',
      destination: 'Entrepôt S3 du cabinet',
      origin: new URL(store.endpoint_url).origin,
      state: store.is_active ? 'active' : 'inactive',
      reason: null,
      file_count: files_in(store_name(store.id)),
      locations: [unknown_place('firm_storage')],
    },
  ];
}

/**
 * One destination for each process that calls a model. With a custom endpoint, the provider's documented location does
 * not apply.
 */
function inference_destinations(settings: ModelSettings): DataLocationDestination[] {
  return PROCESS_USAGE_LINES.flatMap(({ process_id, usage }) => {
    const { effective, cle, verdict, reason } = resolve_model(settings, process_id, usage);
    const provider = find_provider(effective?.provider);
    if (!effective || !provider) return [];
    const key = cle === 'propre' ? settings.keys.find((candidate) => candidate.provider === provider.id) : undefined;
    const address = key?.endpoint_url ?? provider.api_base;
    return [
      {
        category: 'inference' as const,
        destination: provider.label,
        process_id,
        usage,
        ...effective,
        origin: address && new URL(address).origin,
        state: verdict,
        reason,
        file_count: 0,
        locations: key?.endpoint_url ? [unknown_place('provider_inference')] : [...provider.inference_locations],
      },
    ];
  });
}

function locations_of(destinations: DataLocationDestination[]): LocationRecord[] {
  const all = destinations.flatMap(({ locations }) => locations).map((location) => JSON.stringify(location));
  return [...new Set(all)].map((text) => JSON.parse(text));
}

function all_within_union(locations: LocationRecord[]): 'yes' | 'no' | 'unknown' {
  if (locations.some(({ zone }) => zone === 'outside_eu_eea')) return 'no';
  return locations.every(({ zone }) => zone === 'eu_eea') ? 'yes' : 'unknown';
}
