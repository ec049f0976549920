/*
 * Translates between a process id and the places that show it: a tab key, a page path and a hash
 * link. The page's path pattern is taken from the manifest when the module loads. Reading an id
 * from a key or path gives undefined when it is malformed, while building a tab key from a bad id
 * throws. Links are given only for processes that the registry declares.
 */
import { PAGE_DESTINATIONS, type PageDestination } from '#renderer/manifest/registries/page-destinations.ts';
import { PROCESS_ID_PATTERN } from '#renderer/manifest/types/module-constants.ts';
import { process_declaration } from './process-labels.ts';

export const PROCESS_TAB_PREFIX = 'process:';
/**
 * Computed on import, so a manifest without a process page makes the import itself throw. The
 * function below can be called here because function declarations are hoisted.
 */
export const PROCESS_PAGE_DESTINATION = process_page_destination();

/**
 * '/processes/:process_id' leaves '/processes/', to which an id is appended. This relies on the
 * parameter being the last part of the path.
 */
const PROCESS_PATH_PREFIX = PROCESS_PAGE_DESTINATION.path.replace(':process_id', '');

export type ProcessDestination = {
  path: string;
  href: string;
  key: string;
  module_id: string;
  owner_module_id: string;
};

export function process_tab_key(process_id: string): string {
  if (!PROCESS_ID_PATTERN.test(process_id)) throw new Error('Identifiant de processus invalide');
  return PROCESS_TAB_PREFIX + process_id;
}

export function process_id_from_tab_key(key: string): string | undefined {
  return key.startsWith(PROCESS_TAB_PREFIX) ? valid_id(key.slice(PROCESS_TAB_PREFIX.length)) : undefined;
}

export function process_id_from_path(path: string): string | undefined {
  if (!path.startsWith(PROCESS_PATH_PREFIX)) return undefined;
  try {
    // Decoded before the pattern is tested, so 'h%61sh' is read as 'hash'. All that follows the
    // prefix must be the id, with nothing after it.
    return valid_id(decodeURIComponent(path.slice(PROCESS_PATH_PREFIX.length)));
  } catch {
    // A broken percent escape names no process.
    return undefined;
  }
}

/** Where the page of a process is. Undefined for a process that the registry does not declare. */
export function resolve_process_destination<Request extends { kind: string; process_id: string }>(
  request: Request,
): (Request & ProcessDestination) | undefined {
  // The id must have a valid form before the registry is asked, and a failure at any of the three
  // tests ends in undefined.
  const process = request.kind === 'process' && valid_id(request.process_id) && process_declaration(request.process_id);
  if (!process) return undefined;
  const path = PROCESS_PATH_PREFIX + process.id;
  // The request is spread first, so the computed members win over members of the same name in it.
  return {
    ...request,
    path,
    href: `#${path}`,
    key: process_tab_key(process.id),
    module_id: PROCESS_PAGE_DESTINATION.module,
    owner_module_id: process.module,
  };
}

export function process_href(process_id: string): string | null {
  return resolve_process_destination({ kind: 'process', process_id })?.href ?? null;
}

function valid_id(text: string): string | undefined {
  return PROCESS_ID_PATTERN.test(text) ? text : undefined;
}

function process_page_destination(): PageDestination {
  const destination = PAGE_DESTINATIONS.find(({ kind }) => kind === 'process');
  if (!destination) throw new Error('Destination de processus absente du manifeste');
  return destination;
}
