/*
 * Looks for a browser by building a list of candidate paths and taking the first that may be
 * executed.
 */
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'chrome', 'microsoft-edge'];
const USUAL_PLACES = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
  'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe',
];

/** The Chromium named by `CHROMIUM_PATH`, else the first one found on this machine; undefined without any. */
export function find_chromium() {
  // Folders come in the order of `PATH`, and the names are tried within each. Empty entries are
  // skipped, as they would give relative paths.
  const on_path = (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap((folder) => (folder ? NAMES.map((name) => join(folder, name)) : []));
  // A path set by the user is the only candidate: if it can't be executed, the result is
  // undefined, not another browser.
  const candidates = process.env.CHROMIUM_PATH ? [process.env.CHROMIUM_PATH] : [...on_path, ...USUAL_PLACES];
  return candidates.find(is_executable);
}

function is_executable(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
