import { spawn } from 'node:child_process';
import { homedir } from 'node:os';

type Command = [program: string, ...options: string[]];
type Platform = 'linux' | 'darwin' | 'win32';

const PLATFORM: Platform = process.platform === 'darwin' || process.platform === 'win32' ? process.platform : 'linux';
/** An opener that is still running after this delay is assumed to have succeeded. */
const OPENER_TIMEOUT_MS = 3000;

const BROWSER_OPENERS: Record<Platform, (address: string) => Command> = {
  linux: (address) => ['xdg-open', address],
  darwin: (address) => ['open', address],
  win32: (address) => ['rundll32', 'url.dll,FileProtocolHandler', address],
};

/** Programs that let the user choose folders and print their paths, one a line; the first one installed is used. */
const FOLDER_CHOOSERS: Record<Platform, (title: string) => Command[]> = {
  linux: (title) => [
    ['zenity', '--file-selection', '--directory', '--multiple', '--separator=\n', `--title=${title}`],
    ['kdialog', '--title', title, '--getexistingdirectory', homedir()],
  ],
  darwin: (title) => [
    [
      'osascript',
      ...['-e', `set chosen to choose folder with prompt ${JSON.stringify(title)} with multiple selections allowed`],
      ...['-e', 'set listed to ""', '-e', 'repeat with folder_chosen in chosen'],
      ...['-e', 'set listed to listed & (POSIX path of folder_chosen) & linefeed', '-e', 'end repeat', '-e', 'listed'],
    ],
  ],
  win32: (title) => [
    [
      'powershell',
      '-NoProfile',
      '-STA',
      '-Command',
      `Add-Type -AssemblyName System.Windows.Forms; [Console]::OutputEncoding = [Text.Encoding]::UTF8;
       $chooser = New-Object System.Windows.Forms.FolderBrowserDialog; $chooser.Description = '${title}';
       if ($chooser.ShowDialog() -eq 'OK') { $chooser.SelectedPath }`,
    ],
  ],
};

/** Opens a URL in the system's browser, as a detached process. */
export function open_external(address: string): Promise<void> {
  const [program, ...options] = BROWSER_OPENERS[PLATFORM](address);
  return new Promise((resolve, reject) => {
    const child = spawn(program, options, { stdio: 'ignore', detached: true });
    const timeout = setTimeout(resolve, OPENER_TIMEOUT_MS);
    child.unref();
    child.once('error', reject);
    child.once('exit', (code) => {
      clearTimeout(timeout);
      if (code === 0) resolve();
      else reject(new Error(`Le navigateur du système n’a pas pu être ouvert (${program} : ${code}).`));
    });
  });
}

/** Paths chosen in the system's own chooser; none when the user closed it. */
export async function choose_folders(title: string): Promise<string[]> {
  const commands = FOLDER_CHOOSERS[PLATFORM](title);
  for (const command of commands) {
    const output = await read_output(command);
    if (output !== undefined) return output.split(/\r?\n/).filter((path) => path !== '');
  }
  const names = commands.map(([program]) => program).join(' ou ');
  throw new Error(`Choisir un dossier demande un programme absent de ce poste : installez ${names}.`);
}

/** What a program printed; undefined when it isn't installed. */
function read_output([program, ...options]: Command): Promise<string | undefined> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, options, { stdio: ['ignore', 'pipe', 'ignore'] });
    let output = '';
    child.stdout.setEncoding('utf8').on('data', (text) => {
      output += text;
    });
    child.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'ENOENT' ? resolve(undefined) : reject(error),
    );
    child.once('close', () => resolve(output));
  });
}
