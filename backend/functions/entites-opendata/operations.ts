/*
 * Gathers the open-data lookups for companies, addresses, parcels and public notices into one
 * typed array of operations.
 */
import type { Operation } from '../../http/operation.ts';
import { match_address } from './addresses.ts';
import { draft_company, search_companies } from './companies.ts';
import { match_parcel } from './parcels.ts';
import { public_notices } from './public-notices.ts';

export const ENTITES_OPENDATA: Operation[] = [
  search_companies,
  draft_company,
  match_address,
  match_parcel,
  public_notices,
];
