import { closeSync, fsyncSync, openSync } from 'node:fs';

/** Flushes a folder, so that the files created or removed in it survive a power cut. Windows does this by itself. */
export function sync_folder(path: string): void {
  if (process.platform === 'win32') return;
  const folder = openSync(path, 'r');
  try {
    fsyncSync(folder);
  } finally {
    closeSync(folder);
  }
}
