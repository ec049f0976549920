import { spawn } from 'node:child_process';
import { existsSync, lstatSync, type Stats } from 'node:fs';

/** The end of an error output is what explains a failure. */
export const STDERR_MAX_OCTETS = 4096;
const STDERR_TIMEOUT_MS = 1000;

export type PathStatus = Pick<Stats, 'uid' | 'mode' | 'isFile' | 'isDirectory'>;
export type LaunchOutcome = { code: number | null; fin_stderr: string; erreur_lancement: unknown };

/** The system operations that an update needs, apart from the desktop host. */
export type UpdateSystem = {
  plateforme: string;
  existe: (chemin: string) => boolean;
  /** Doesn't follow a link; fails for a path that can't be read. */
  inspecter: (chemin: string) => PathStatus;
  lancer: (programme: string, args: string[]) => Promise<LaunchOutcome>;
};

export const THIS_SYSTEM: UpdateSystem = {
  plateforme: process.platform,
  existe: existsSync,
  inspecter: lstatSync,
  lancer: lancer_installation,
};

/** Runs a command without a shell and keeps the end of its stderr. Never rejects. */
export function lancer_installation(programme: string, args: string[]): Promise<LaunchOutcome> {
  return new Promise((resolve) => {
    let fin_stderr = '';
    const fail = (erreur_lancement: unknown) => resolve({ code: null, fin_stderr, erreur_lancement });
    const end = (code: number | null) => resolve({ code, fin_stderr, erreur_lancement: null });
    try {
      const child = spawn(programme, args, { stdio: ['ignore', 'ignore', 'pipe'] });
      child.stderr.setEncoding('utf8').on('data', (morceau: string) => {
        fin_stderr = borner_fin(fin_stderr, morceau);
      });
      child.once('error', fail);
      child.once('close', end);
      // A service started by the installation may keep stderr open indefinitely.
      child.once('exit', (code) => setTimeout(end, STDERR_TIMEOUT_MS, code));
    } catch (error) {
      fail(error);
    }
  });
}

export function borner_fin(courant: string, morceau: string): string {
  return (courant + morceau).slice(-STDERR_MAX_OCTETS);
}
