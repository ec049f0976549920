import type { SupabaseClient } from '@supabase/supabase-js';

/** Calls a function. Returns its response, or `{ refused: code, message }`. */
export async function call_as(client: SupabaseClient, path: string, body: object = {}) {
  const { data, error } = await client.functions.invoke(path, { body });
  if (!error) return data;
  const { code, message } = (await error.context.json()).error;
  return { refused: code, message };
}
