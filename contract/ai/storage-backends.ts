/*
 * Declares the contract for a firm's own S3 storage: saving its settings, testing it, switching it
 * on or off and deleting it. The input schema is the source of the field names, and the form's
 * field list is typed against it. Testing and deleting take no arguments, so neither request says
 * which storage is meant.
 */
import { z } from 'zod';
import { define_call, define_procedure } from '#contract/kit/call.ts';
import { https_address } from '#contract/kit/https-address.ts';
import { closed, open, stripping } from '#contract/kit/object-modes.ts';
import { text, trimmed_text } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';

/** What a test of the storage found. */
export const STORAGE_CHECK_VERDICTS = [
  'ok',
  'invalid_credentials',
  'unreachable',
  'not_configured',
  'blocked',
] as const;
/**
 * Derived from the list, so a new verdict is added in one place. Without `as const` above, this
 * type would widen to `string`.
 */
export type StorageCheckCode = (typeof STORAGE_CHECK_VERDICTS)[number];

/** The S3-compatible storage that holds the firm's files in place of the platform's. */
export const S3StorageInput = closed(() => ({
  endpoint_url: https_address('endpoint_url'),
  bucket: trimmed_text(1, 255),
  region: trimmed_text(0, 100).nullish(),
  access_key_id: trimmed_text(1, 500).nullish(),
  secret_access_key: text({ min: 1, max: 8000 }).nullish(),
}));
export type S3StorageInput = z.infer<typeof S3StorageInput>;

/**
 * Only `id` is declared for the returned backend.
 */
export const STORAGE_CONFIGURE_CALL = define_call({
  path: 'configure-storage-backend',
  request: S3StorageInput,
  response: closed(() => ({ backend: open({ id: UUID }) })),
  creates: true,
  replaces: true,
});

/**
 * Describes one input of the form for display; the checks on the values themselves stay in
 * `S3StorageInput`.
 */
export type S3StorageField = {
  /**
   * Tied to the schema's keys, so renaming a field there makes the list below fail to compile
   * until it follows.
   */
  key: keyof S3StorageInput;
  label: string;
  /**
   * Concerns the form only. Both access keys are marked required in the list, yet the schema also
   * accepts them as null or absent.
   */
  required: boolean;
  /** Stored encrypted and never shown again. */
  secret: boolean;
  placeholder?: string;
  help?: string;
};

/** The fields of the storage form, in display order. */
export const S3_STORAGE_FIELDS: readonly S3StorageField[] = [
  {
    key: 'endpoint_url',
    label: 'Endpoint S3',
    required: true,
    secret: false,
    placeholder: 'https://s3.exemple.fr',
    help: 'URL https:// de votre entrepôt S3. Une destination interne ou non-https est refusée (anti-SSRF).',
  },
  { key: 'bucket', label: 'Bucket', required: true, secret: false, placeholder: 'mon-cabinet-documents' },
  { key: 'region', label: 'Région (optionnelle)', required: false, secret: false, placeholder: 'gra' },
  {
    key: 'access_key_id',
    label: 'Access Key ID',
    required: true,
    secret: true,
    help: "Fournie avec la Secret Access Key. Combinée, elle donne l'accès total au bucket : elle est stockée chiffrée et jamais réaffichée.",
  },
  {
    key: 'secret_access_key',
    label: 'Secret Access Key',
    required: true,
    secret: true,
    placeholder: 'Collez votre secret S3',
  },
];

export const StorageTestRequest = closed(() => ({}));
export type StorageTestRequest = z.infer<typeof StorageTestRequest>;

/**
 * A failed test is still a valid answer: `unreachable` or `blocked` arrives as a normal value of
 * `check`, so a caller must read the verdict and not rely on the call having succeeded.
 */
export const StorageTestResponse = stripping(() => ({ check: z.enum(STORAGE_CHECK_VERDICTS) }));
export type StorageTestResponse = z.infer<typeof StorageTestResponse>;

export const STORAGE_TEST_CALL = define_call({
  path: 'test-storage-backend',
  request: StorageTestRequest,
  response: StorageTestResponse,
});

/**
 * Names the flag `active`, while the procedure below expects `p_active`; an object of one shape
 * does not fit the other.
 */
export const StorageBackendActivationRequest = closed(() => ({ active: z.boolean() }));
export type StorageBackendActivationRequest = z.infer<typeof StorageBackendActivationRequest>;

export const SET_STORAGE_ACTIVE_PROCEDURE = define_procedure({
  path: 'set_storage_backend_active',
  request: closed(() => ({ p_active: z.boolean() })),
  response: open(() => ({ is_active: z.boolean() })),
});

export const STORAGE_DELETE_PROCEDURE = define_procedure({
  path: 'delete_storage_backend',
  request: closed(() => ({})),
  response: z.boolean(),
});
