/*
 * Makes a private copy of a downloaded Linux package and verifies it before handing out its path.
 * The expected digest is decoded first, then a fresh folder is created, the source is checked and
 * copied into it, and the copy is read back from disk and hashed. Open handles are compared with
 * their paths by device and inode, so the file examined is the one that gets read. Refusals are
 * thrown as PaquetInvalide with a reason code, while other I/O errors pass through unchanged.
 */
import { createHash, timingSafeEqual } from 'node:crypto';
import { constants, type Stats } from 'node:fs';
import { type FileHandle, lstat, mkdtemp, open, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { WRITABLE_BY_OTHERS } from './linux-command.ts';

const CHUNK_BYTES = 64 * 1024;
const SHA512_BYTES = 64;
const { O_CREAT, O_EXCL, O_NOFOLLOW, O_NONBLOCK, O_RDONLY, O_WRONLY } = constants;

export type InvalidPackageReason = 'empreinte_absente' | 'proprietaire' | 'droits' | 'type' | 'empreinte';

export class PaquetInvalide extends Error {
  readonly raison: InvalidPackageReason;

  constructor(raison: InvalidPackageReason) {
    super(`paquet Linux invalide : ${raison}`);
    this.name = 'PaquetInvalide';
    this.raison = raison;
  }
}

/**
 * After a success the folder belongs to the caller, who must call nettoyer once the package is no
 * longer needed. After a failure it has already been removed.
 */
export type PrivatePackage = { chemin: string; nettoyer: () => Promise<void> };

/** Copies a downloaded package to where only this user can reach it, and checks that copy against its digest. */
export async function preparer_paquet_linux(
  chemin_source: string,
  empreinte_attendue: string | null,
  dossier_temporaire: string,
): Promise<PrivatePackage> {
  // Decoding comes before any disk work, so a missing digest leaves no folder behind.
  const expected = decode_digest(empreinte_attendue);
  // Node has no getuid on Windows; without an owner to compare with, the package is refused.
  const uid = process.getuid?.();
  if (uid === undefined) throw new PaquetInvalide('proprietaire');

  const folder = await mkdtemp(join(dossier_temporaire, 'zelu-update-'));
  const nettoyer = () => rm(folder, { recursive: true, force: true });
  try {
    const { uid: owner, mode } = await lstat(folder);
    if (owner !== uid || (mode & 0o777) !== 0o700) throw new PaquetInvalide('droits');

    const chemin = join(folder, basename(chemin_source));
    await copy_package(chemin_source, chemin, uid);
    await check_copy(chemin, expected, uid);
    return { chemin, nettoyer };
  } catch (error) {
    await nettoyer();
    throw error;
  }
}

function decode_digest(base64: string | null): Buffer {
  const digest = Buffer.from(base64 ?? '', 'base64');
  // Buffer.from skips characters that aren't base64 instead of failing, so the bytes are encoded
  // again and must give the same text. Null never equals that text and is refused too.
  if (digest.length !== SHA512_BYTES || digest.toString('base64') !== base64) {
    throw new PaquetInvalide('empreinte_absente');
  }
  return digest;
}

async function copy_package(source_path: string, copy_path: string, uid: number): Promise<void> {
  const source = await open_file(source_path);
  try {
    const status = await source.stat();
    if (!status.isFile()) throw new PaquetInvalide('type');
    if (status.uid !== uid) throw new PaquetInvalide('proprietaire');
    if (!is_same_file(await lstat(source_path), status)) throw new PaquetInvalide('type');
    // Goes through the handle, so it changes the file that was checked even if the path now names
    // another. The earlier status is out of date after this, hence the new stat.
    await source.chmod(0o600);
    verifier_type_et_droits(await source.stat(), uid);

    // O_EXCL makes this fail if the name already exists, rather than write into that file.
    const copy = await open(copy_path, O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW, 0o600);
    try {
      let position = 0;
      for await (const chunk of chunks_of(source)) {
        // Must be awaited before the next chunk is read, because chunks_of overwrites the same
        // buffer.
        await write_whole(copy, chunk, position);
        position += chunk.length;
      }
    } finally {
      await copy.close();
    }
  } finally {
    await source.close();
  }
}

async function check_copy(path: string, expected: Buffer, uid: number): Promise<void> {
  const status = await lstat(path);
  verifier_type_et_droits(status, uid);
  const copy = await open_file(path);
  try {
    const opened = await copy.stat();
    verifier_type_et_droits(opened, uid);
    if (!is_same_file(opened, status)) throw new PaquetInvalide('type');
    const hash = createHash('sha512');
    for await (const chunk of chunks_of(copy)) hash.update(chunk);
    // timingSafeEqual throws on unequal lengths; decode_digest guarantees 64 bytes, the size of a
    // SHA-512 digest.
    if (!timingSafeEqual(hash.digest(), expected)) throw new PaquetInvalide('empreinte');
  } finally {
    await copy.close();
  }
}

/** Opens for reading without following links or blocking on a pipe. */
async function open_file(path: string): Promise<FileHandle> {
  try {
    return await open(path, O_RDONLY | O_NOFOLLOW | O_NONBLOCK);
  } catch (error) {
    // ELOOP is how O_NOFOLLOW reports that the path is a symbolic link.
    throw error instanceof Error && 'code' in error && error.code === 'ELOOP' ? new PaquetInvalide('type') : error;
  }
}

/** The buffer is reused: each chunk is valid only until the next one is read. */
async function* chunks_of(file: FileHandle): AsyncGenerator<Buffer> {
  const buffer = Buffer.alloc(CHUNK_BYTES);
  for (let position = 0; ; ) {
    const { bytesRead } = await file.read(buffer, 0, CHUNK_BYTES, position);
    if (bytesRead === 0) return;
    position += bytesRead;
    yield buffer.subarray(0, bytesRead);
  }
}

async function write_whole(file: FileHandle, chunk: Buffer, position: number): Promise<void> {
  for (let written = 0; written < chunk.length; ) {
    // A write may take only part of the chunk: if 40,000 of 65,536 bytes go through, the next turn
    // writes the remaining 25,536 from there. Zero bytes would repeat forever, so that is an
    // error.
    const { bytesWritten } = await file.write(chunk, written, chunk.length - written, position + written);
    if (bytesWritten === 0) throw new Error('copie du paquet interrompue');
    written += bytesWritten;
  }
}

function is_same_file(one: Stats, other: Stats): boolean {
  return one.isFile() && one.dev === other.dev && one.ino === other.ino;
}

export function verifier_type_et_droits(stats: Pick<Stats, 'uid' | 'mode' | 'isFile'>, uid: number): void {
  if (!stats.isFile()) throw new PaquetInvalide('type');
  if (stats.uid !== uid) throw new PaquetInvalide('proprietaire');
  if ((stats.mode & WRITABLE_BY_OTHERS) !== 0) throw new PaquetInvalide('droits');
}
