import { constants } from 'node:fs';
import { lstat, open, realpath, stat } from 'node:fs/promises';
import { sep } from 'node:path';
import type { ImportFileContent } from '#bridge/protocol/payloads.ts';
import { decider_lecture, type ReadOperations } from './confinement.ts';

export const LECTURE_MAX_OCTETS = 25_000_000;

/** Windows has neither flag. Non-blocking, because opening a named pipe would otherwise hang. */
const OPEN_FLAGS = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0);

const SYSTEM_READ: ReadOperations = { resoudre, sonder };

/** The real path, or null when there is none. */
export async function resoudre(chemin: string): Promise<string | null> {
  return realpath(chemin).catch(() => null);
}

async function sonder(chemin: string): Promise<{ repertoire: boolean; taille: number } | null> {
  const status = await stat(chemin).catch(() => null);
  if (!status?.isFile() && !status?.isDirectory()) return null;
  return { repertoire: status.isDirectory(), taille: status.size };
}

/** Reads a file that lies inside the chosen folders. */
export async function read_import_file(chemin: unknown, racines: Iterable<string>): Promise<ImportFileContent> {
  const decision = await decider_lecture(chemin, racines, sep, SYSTEM_READ, LECTURE_MAX_OCTETS);
  if (!decision.ok) throw new Error(`import:lire — ${decision.motif}`);
  return read_whole(decision.chemin);
}

/** Reads a resolved path. A parent folder may have been replaced by a link since it was resolved. */
export async function read_whole(chemin: string): Promise<ImportFileContent> {
  const file = await open(chemin, OPEN_FLAGS);
  try {
    const opened = await file.stat();
    const is_unmoved = (await resoudre(chemin)) === chemin && (await lstat(chemin)).ino === opened.ino;
    if (!opened.isFile() || !is_unmoved) throw new Error('import:lire — fichier illisible');
    // One byte more than allowed is enough to know that the file has grown.
    const chunks: Buffer[] = [];
    for await (const chunk of file.createReadStream({ end: LECTURE_MAX_OCTETS, autoClose: false })) chunks.push(chunk);
    const bytes = Buffer.concat(chunks);
    if (bytes.length > LECTURE_MAX_OCTETS) {
      throw new Error(
        `import:lire — fichier hors borne à la lecture (${bytes.length} octets, maximum ${LECTURE_MAX_OCTETS})`,
      );
    }
    return { base64: bytes.toString('base64') };
  } finally {
    await file.close();
  }
}
