import { closeSync, fsyncSync, openSync } from 'node:fs';

/** Names that were given or taken away in a folder reach the disk with it, not with their files. Windows sees to it itself. */
export function sync_folder(path: string): void {
  if (process.platform === 'win32') return;
  const folder = openSync(path, 'r');
  try {
    fsyncSync(folder);
  } finally {
    closeSync(folder);
  }
}
