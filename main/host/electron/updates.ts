/*
 * Adapts the `electron-updater` library to the host's update interface. `start` loads and
 * configures the library, then forwards its events to the caller's callbacks. The updater it keeps
 * in the closure is the one `check` and `quit_and_install` act on, so both do nothing before that.
 */
import type { AppUpdater } from 'electron-updater';
import type { HostUpdates } from '../types.ts';

export function create_updates(): HostUpdates {
  let updater: AppUpdater | undefined;
  return {
    start: async ({ installs_on_quit, log, on_error, on_downloaded }) => {
      // Imported late: it reads its configuration on load, which only an installed application has.
      const { default: updates } = await import('electron-updater');
      // Nothing is awaited from here on, so a `check` can't find the updater before its settings
      // and listeners are in place.
      updater = updates.autoUpdater;
      updater.logger = {
        info: (message) => log('info', message),
        warn: (message) => log('warn', message),
        error: (message) => log('error', message),
      };
      updater.disableWebInstaller = true;
      updater.autoDownload = true;
      updater.autoInstallOnAppQuit = installs_on_quit;
      updater.allowDowngrade = false;
      updater.allowPrerelease = false;
      updater.on('error', on_error);
      updater.on('update-downloaded', ({ version, releaseNotes, downloadedFile, files }) =>
        on_downloaded({ version, release_notes: releaseNotes, downloaded_file: downloadedFile, files }),
      );
    },
    check: async () => {
      const result = await updater?.checkForUpdates();
      // A failed download is reported as an error of the service.
      result?.downloadPromise?.catch(() => {});
    },
    quit_and_install: () => updater?.quitAndInstall(true, true),
  };
}
