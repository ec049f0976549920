import type { Operation } from '../../http/operation.ts';
import { cell_provenance } from './cell-provenance.ts';
import { data_locations } from './data-locations.ts';
import { mcp_consumption, mcp_credentials } from './mcp-access.ts';
import { metrics } from './metrics.ts';
import { platform_providers } from './platform-providers.ts';
import { saved_view_pins, saved_views } from './saved-views.ts';
import { team } from './team.ts';

export const SETTINGS_READ: Operation[] = [
  team,
  saved_views,
  saved_view_pins,
  cell_provenance,
  metrics,
  data_locations,
  platform_providers,
  mcp_credentials,
  mcp_consumption,
];
