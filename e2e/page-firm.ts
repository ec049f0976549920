import type { SupabaseClient } from '@supabase/supabase-js';
import { beforeAll, beforeEach } from 'vitest';
import type { FirmTransaction } from '#backend/database/transaction.ts';
import { current_user_id, sign_in_with_password } from '#renderer/app/backend/auth.ts';
import { identity_of } from './sample-library.ts';
import { act_as_page, join_firm, open_firm, open_test_backend, PASSWORD, type TestBackend } from './test-backend.ts';

// Set by `set_up_page_firm` before the first test. Each test file has its own instance of this module.
export let backend: TestBackend;
/** The administrator of "Cabinet du centre". */
export let anne: SupabaseClient;
/** A member of the same firm, with `member`. */
export let marc: SupabaseClient;
/** The administrator of another firm, with `neighbour`. */
export let zoe: SupabaseClient;
export let firm: { company_id: string; user_id: string };

/** For a test file of the page's clients: opens a back end and a firm, and starts each test signed in as Anne. */
export function set_up_page_firm({ member = false, neighbour = false } = {}): void {
  beforeAll(async () => {
    backend = await open_test_backend();
    anne = await open_firm(backend, 'Cabinet du centre', 'anne@centre.fr');
    if (member) marc = await join_firm(backend, anne, 'marc@centre.fr');
    if (neighbour) zoe = await open_firm(backend, 'Cabinet voisin', 'zoe@voisins.fr');
    firm = await identity_of(anne);
    act_as_page(backend.origin);
    await sign_in('anne@centre.fr');
  });
  beforeEach(async () => {
    if ((await current_user_id()) !== firm.user_id) await sign_in('anne@centre.fr');
  });
}

/** Signs the page in. */
export const sign_in = (email: string) => sign_in_with_password(email, PASSWORD);

/** Writes or reads directly in Anne's firm. */
export const in_firm = <T>(work: (tx: FirmTransaction) => Promise<T>) => backend.database.as_system(firm, work);
