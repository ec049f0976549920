// The command line of `npm run bench`. Files of subjects read their options here.
import { statSync } from 'node:fs';
import { resolve } from 'node:path';
import { parseArgs } from 'node:util';

const USAGE = `npm run bench -- [word…] [option…]
  word                  only the file of e2e/bench with that name, or else those whose name contains the word
  --files=<folder>      PDF, Word and HTML files to read
  --questions=<folder>  documents.jsonl.gz (id, title, markdown) and questions.jsonl (question, relevant)
  --engine=<name>       "embedded" or "server", where both would be measured
  --minutes=<number>    how long endurance goes on
  --small               less data, to try a file that takes long; its figures then say little`;

/**
 * Read on import, so a wrong command line ends the process before an importing module's own code
 * runs.
 */
export const options = read_options();

function read_options() {
  try {
    const text = { type: 'string' } as const;
    const { values, positionals } = parseArgs({
      allowPositionals: true,
      options: { files: text, questions: text, engine: text, minutes: text, small: { type: 'boolean' } },
    });
    const { engine, small = false } = values;
    // Undefined is allowed and means that no engine was singled out.
    if (engine !== undefined && engine !== 'embedded' && engine !== 'server') throw new Error(`No engine "${engine}".`);
    const minutes = values.minutes === undefined ? undefined : Number(values.minutes);
    // Written as a negation to refuse NaN too: "ten" becomes NaN, for which `minutes <= 0` would
    // be false.
    if (minutes !== undefined && !(minutes > 0)) throw new Error(`"${values.minutes}" is not a number of minutes.`);
    // Within the try, so that a missing folder is answered with the usage text as well.
    const [files, questions] = [folder_of(values.files), folder_of(values.questions)];
    return { words: positionals, files, questions, engine, minutes, small };
  } catch (error) {
    console.error(`${Object(error).message}\n\n${USAGE}`);
    // Never returns, so `options` has no undefined in its type.
    process.exit(1);
  }
}

/**
 * An option that wasn't given stays undefined; a given one must name an existing folder and comes
 * back as an absolute path.
 */
function folder_of(path: string | undefined): string | undefined {
  if (path === undefined) return undefined;
  // npm runs the script in the project's root, and keeps in INIT_CWD where the command was typed.
  const folder = resolve(process.env['INIT_CWD'] ?? '.', path);
  // A missing path gives undefined instead of an exception, and so the same message as a path to a
  // file.
  if (!statSync(folder, { throwIfNoEntry: false })?.isDirectory()) throw new Error(`${folder} is not a folder.`);
  return folder;
}
