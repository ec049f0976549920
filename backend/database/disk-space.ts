import { statfsSync } from 'node:fs';

/** The database allocates its log 16 MB at a time, and stops permanently when that fails. */
export const SPACE_NEEDED_MB = 64;
const LOOK_EVERY_MS = 1000;

/** Returns a function that says whether the folder's disk is too full to go on writing. */
export function watch_disk_space(folder: string): () => boolean {
  let looked_at = Number.NEGATIVE_INFINITY;
  let is_short = false;
  return () => {
    if (performance.now() - looked_at < LOOK_EVERY_MS) return is_short;
    looked_at = performance.now();
    const { bavail, bsize } = statfsSync(folder);
    is_short = bavail * bsize < SPACE_NEEDED_MB * 1_000_000;
    return is_short;
  };
}

/** Errors of the system and of the database that come from a full disk. */
export const is_full_disk = (text: string) => /ENOSPC|EDQUOT|No space left|quota exceeded/i.test(text);
