import { statfsSync } from 'node:fs';

/** For its log the database takes 16 MB at once, and when it can't have them it stops for good. */
const ROOM_NEEDED_BYTES = 64_000_000;
const LOOK_EVERY_MS = 1000;

/** Says whether the disk of a folder has too little room left to go on writing. */
export function watch_room(folder: string): () => boolean {
  let looked_at = Number.NEGATIVE_INFINITY;
  let is_short = false;
  return () => {
    if (performance.now() - looked_at < LOOK_EVERY_MS) return is_short;
    looked_at = performance.now();
    const { bavail, bsize } = statfsSync(folder);
    is_short = bavail * bsize < ROOM_NEEDED_BYTES;
    return is_short;
  };
}

/** Errors of the system and of the database that come from a full disk. */
export const is_full_disk = (text: string) => /ENOSPC|EDQUOT|No space left|quota exceeded/i.test(text);
