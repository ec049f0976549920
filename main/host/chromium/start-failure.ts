import { thrown_message } from '../../thrown-message.ts';

/** A start that fails for a reason that the user can do something about. */
export class StartFailure extends Error {}

const KNOWN_FAILURES: [sign: RegExp, sentence: string][] = [
  [/existing browser session|profile appears to be in use|ProcessSingleton/i, 'zelu est déjà ouvert.'],
  [
    /XServer|X server|\$DISPLAY|platform failed to initialize/i,
    'zelu ne peut pas ouvrir de fenêtre : cette session n’a pas d’écran.',
  ],
  [
    /sandbox/i,
    'zelu ne peut pas ouvrir de fenêtre : ce système refuse à Chromium son bac à sable. Installez le Chromium de votre distribution.',
  ],
];

/** One sentence that says why the browser didn't start. */
export function explain_launch_failure(error: unknown): StartFailure {
  const text = thrown_message(error);
  const known = KNOWN_FAILURES.find(([sign]) => sign.test(text));
  return new StartFailure(known?.[1] ?? `zelu n’a pas pu ouvrir de fenêtre : ${text.split('\n')[0]}`, { cause: error });
}
