import type { SupabaseClient } from '@supabase/supabase-js';

/** Calls a function. Returns its response, or `{ refused: code, message }`. */
export async function call_as(
  client: SupabaseClient,
  path: string,
  body: object = {},
  headers: Record<string, string> = {},
) {
  const { data, error } = await client.functions.invoke(path, { body, headers });
  if (!error) return data;
  const { code, message } = (await error.context.json()).error;
  return { refused: code, message };
}
