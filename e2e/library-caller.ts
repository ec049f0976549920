import { randomUUID } from 'node:crypto';
import type { SupabaseClient } from '@supabase/supabase-js';
import { make_pdf } from './sample-files.ts';
import { identity_of } from './sample-library.ts';
import type { TestBackend } from './test-backend.ts';

export type LibraryCaller = Awaited<ReturnType<typeof library_caller>>;

/** Calls functions as a signed-in member, and looks into the firm's tables. A refusal is returned as `{ error }`. */
export async function library_caller(backend: TestBackend, client: SupabaseClient) {
  const { company_id } = await identity_of(client);
  const headers = { authorization: `Bearer ${(await client.auth.getSession()).data.session?.access_token}` };
  async function post(address: string, body: object) {
    const answer = await fetch(`${backend.origin}/${address}`, { method: 'POST', headers, body: JSON.stringify(body) });
    return JSON.parse(await answer.text());
  }
  const call = (path: string, body: object) => post(`functions/v1/${path}`, body);
  const ingest = (body: object) => call('ingest-document', body);
  const sql = (text: string, ...values: unknown[]) =>
    backend.database.as_system({ company_id }, (tx) => tx.rows(text, values));
  return {
    company_id,
    call,
    ingest,
    sql,
    procedure: (name: string, body: object) => post(`rest/v1/rpc/${name}`, body),
    /** Returns the whole stream as text. */
    converse: async (body: object) =>
      (
        await fetch(`${backend.origin}/functions/v1/converse`, { method: 'POST', headers, body: JSON.stringify(body) })
      ).text(),
    lifecycle: (action: string, body: object) => call('document-lifecycle', { action, ...body }),
    /** Deposits a text that resembles no other, and returns the document's id. */
    async add_text(fields: object = {}): Promise<string> {
      const answer = await ingest({ title: 'Bail', content_markdown: unique_text(), ...fields });
      if (answer.error) throw new Error(JSON.stringify(answer.error));
      return answer.document_id;
    },
    document: async (id: string) => (await sql('select * from documents where id = $1', id))[0],
    /** The address of a document's original, signed as for the page. */
    async file_address(document_id: string): Promise<string> {
      const { id } = await call('documents-read/native-file', { document_id });
      const { signed_path } = await call('documents-read/native-file-url', {
        document_id,
        expected_file_id: id,
        ttl: 900,
      });
      return `${backend.origin}/storage/v1${signed_path}`;
    },
  };
}

export const unique_text = () => `# Bail\n\n${Array.from({ length: 30 }, () => randomUUID()).join(' ')}`;

export const unique_pdf = () => make_pdf([{ texts: [{ text: `Bail ${randomUUID()}`, top: 100 }] }]);

/** The fields of a deposit that carry a file. */
export const as_file = (bytes: Buffer, file_mime = 'application/pdf') => ({
  file_base64: bytes.toString('base64'),
  file_mime,
});
