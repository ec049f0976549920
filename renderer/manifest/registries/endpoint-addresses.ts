import { trim_spaces } from '#contract/kit/text-limits.ts';
import { has_invalid_punycode_label } from './punycode.ts';

const SCHEME_AND_AUTHORITY = /^[a-z][a-z0-9+.-]*:\/*([^/]*)/i;
const USER_BEFORE_HOST = /^https?:\/\/[^/]+@/i;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it looks for
const BACKSLASH_OR_CONTROL = /[\\\u0000-\u001f\u007f]/;

export function parse_address(address: string): URL | null {
  return URL.canParse(address) ? new URL(address) : null;
}

export function normalize_host(host: string): string {
  return host
    .toLowerCase()
    .replace(/^\[/, '')
    .replace(/\]$/, '')
    .replace(/(?<!\.)\.+$/, '');
}

/** What is written between the scheme and the path; null without a scheme. */
export function url_authority(text: string): string | null {
  return SCHEME_AND_AUTHORITY.exec(trim_spaces(text))?.[1] ?? null;
}

/** Whether URL parsers could disagree on this address's host. */
export function has_ambiguous_authority(text: string): boolean {
  return BACKSLASH_OR_CONTROL.test(text) || /@|%40/.test(url_authority(text) ?? '');
}

export function has_non_ascii_host(text: string): boolean {
  return /[\u0080-\uffff]|%[89a-f][0-9a-f]/i.test(url_authority(text) ?? '');
}

export function has_malformed_percent_escape(text: string): boolean {
  return /%(?![0-9a-f]{2})/i.test(url_authority(text) ?? '');
}

/** Parses the address; refuses one that contains a user name. */
export function parse_without_user(address: string): URL | null {
  return USER_BEFORE_HOST.test(address) ? null : parse_address(address);
}

export function url_origin(address: string | null | undefined): string | null {
  return parse_without_user(address ?? '')?.origin.toLowerCase() ?? null;
}

/** A normalised origin: two addresses lead to the same server exactly when these are equal. */
export function canonical_origin(address: string | null | undefined): string | null {
  const url = parse_address(address ?? '');
  if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password) return null;

  const host = normalize_host(url.hostname);
  if (host === '' || has_invalid_punycode_label(host)) return null;
  const bracketed = host.includes(':') ? `[${host}]` : host;
  return `${url.protocol}//${bracketed}${url.port && `:${url.port}`}`;
}
