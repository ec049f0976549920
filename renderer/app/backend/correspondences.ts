import {
  build_vocabulary_maps,
  VOCABULARY_SPACES,
  VOCABULARY_STORIES,
  type VocabularyMaps,
} from './vocabulary-rules.ts';

/** The longest that a call waits for the correspondences to be read. */
export const VOCABULARY_READ_TIMEOUT = 2_500;
/** How long the correspondences are reused before a background refresh. */
export const VOCABULARY_REUSE_MS = 300_000;
/** The pause after a read that failed. */
export const VOCABULARY_RETRY_MS = 30_000;
/** The back end's row limit: a result of this length may be incomplete. */
export const VOCABULARY_TRUNCATION_ROWS = 1_000;

/** The headers of a signed-in call, reused to read the correspondences. */
export type CallerHeaders = { Authorization: string; apikey?: string };

type RunningRead = { bearer: string; settled: Promise<void>; controller: AbortController; waiting: number };

const NOTHING: VocabularyMaps = {};

/** The page's copy of the identifiers that changed on the back end. */
export function make_correspondences(base_url: string) {
  let known: { bearer: string; maps: VocabularyMaps } | undefined;
  let running: RunningRead | undefined;
  let last_bearer: string | undefined;
  let fresh_until = 0;
  let retry_at = 0;
  let has_warned = false;
  let has_warned_truncation = false;

  async function read(headers: CallerHeaders, signal: AbortSignal): Promise<void> {
    const bearer = headers.Authorization;
    try {
      const { rows, total } = await read_correspondences(base_url, headers, signal);
      if (!has_warned_truncation && (rows.length >= VOCABULARY_TRUNCATION_ROWS || total > rows.length)) {
        has_warned_truncation = true;
        console.error('vocabulary: correspondances potentiellement tronquées (max-rows).');
      }
      known = { bearer, maps: build_vocabulary_maps(rows, VOCABULARY_SPACES, VOCABULARY_STORIES) };
      fresh_until = performance.now() + VOCABULARY_REUSE_MS;
      retry_at = 0;
      has_warned = false;
    } catch {
      if (known?.bearer !== bearer) known = undefined;
      retry_at = performance.now() + VOCABULARY_RETRY_MS;
      if (!has_warned) console.warn('vocabulary: correspondances illisibles — nouvel essai dans 30 s.');
      has_warned = true;
    }
  }

  function start_read(headers: CallerHeaders): RunningRead {
    const controller = new AbortController();
    const settled = read(headers, controller.signal).then(() => {
      running = undefined;
    });
    last_bearer = headers.Authorization;
    running = { bearer: last_bearer, settled, controller, waiting: 0 };
    return running;
  }

  return {
    /** Returns the maps for a call, reading them first if needed. Rejects only if the call itself is aborted. */
    async ensure_vocabulary(headers: CallerHeaders, signal?: AbortSignal | null): Promise<VocabularyMaps> {
      const bearer = headers.Authorization;
      for (;;) {
        if (signal?.aborted) throw abort_error();
        const is_known = known?.bearer === bearer;
        if (running) {
          if (is_known) break;
          const is_own = running.bearer === bearer;
          if (!is_own) running.controller.abort();
          await wait_for(running, signal);
          if (is_own) break;
          continue;
        }
        if (is_known && performance.now() <= fresh_until) break;
        if (performance.now() < retry_at && bearer === last_bearer) break;
        const started = start_read(headers);
        if (!is_known) await wait_for(started, signal);
        break;
      }
      return known?.maps ?? NOTHING;
    },

    /** The next call reads again, whatever the age of the copy or the last failure. */
    expire(): void {
      fresh_until = 0;
      retry_at = 0;
    },
  };
}

export function abort_error(): DOMException {
  return new DOMException('Requête annulée', 'AbortError');
}

async function read_correspondences(base_url: string, headers: CallerHeaders, signal: AbortSignal) {
  const parameters = new URLSearchParams({
    select: 'espace,ancien,nouveau,story',
    story: `in.(${VOCABULARY_STORIES.join(',')})`,
    espace: `in.(${VOCABULARY_SPACES.join(',')})`,
    order: 'espace.asc,ancien.asc',
  });
  // bounded: the back end's address
  const answer = await fetch(`${base_url.replace(/\/+$/, '')}/rest/v1/correspondances_identifiants?${parameters}`, {
    headers: { ...headers, Accept: 'application/json' },
    signal: AbortSignal.any([signal, AbortSignal.timeout(VOCABULARY_READ_TIMEOUT)]),
  });
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const total = Number(/\/(\d+)$/.exec(answer.headers.get('content-range') ?? '')?.[1] ?? 0);
  return { rows: await answer.json(), total };
}

/**
 * Waits for a read shared by several callers. An aborted caller stops waiting; the last one to abort cancels the read.
 */
function wait_for(read: RunningRead, signal?: AbortSignal | null): Promise<void> {
  read.waiting += 1;
  return new Promise((resolve, reject) => {
    const leave = () => {
      read.waiting -= 1;
      if (read.waiting === 0) read.controller.abort();
      reject(abort_error());
    };
    signal?.addEventListener('abort', leave, { once: true });
    void read.settled.then(() => {
      signal?.removeEventListener('abort', leave);
      read.waiting -= 1;
      resolve();
    });
  });
}
