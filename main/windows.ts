import { join } from 'node:path';
import type { DesktopHost, HostWindow } from './host/types.ts';
import { page_address } from './page-address.ts';

/** Opens a window without waiting for its page to load. */
// biome-ignore lint/style/useNamingConvention: named like the platforms' own operation
export async function createWindow(host: DesktopHost): Promise<void> {
  const window = await host.windows.create({
    width: 900,
    height: 670,
    min_width: 768,
    icon: process.platform === 'linux' ? join(host.app.folders.resources, 'icon.png') : undefined,
  });
  window.on_maximize_changed((maximized) => window.send('window:maximize-changed', maximized));
  window.on_leaving((address) => open_in_browser(host, address));

  void load_page(host, window);
}

async function load_page(host: DesktopHost, window: HostWindow): Promise<void> {
  const { address, is_built } = page_address(host.app, process.env);
  try {
    await window.load(address);
  } catch (error) {
    console.error(`Échec du chargement ${is_built ? 'du renderer (fichier)' : "de l'URL du renderer"} :`, error);
    host.dialogs.show_error('zelu', 'La page de zelu n’a pas pu être chargée. Fermez la fenêtre et relancez zelu.');
  }
}

/** The page on which a back end on this machine shows the e-mails that it keeps. */
const LOCAL_MAILBOX = /^http:\/\/127\.0\.0\.1:\d+\/courrier$/;

/** Only secure addresses and the mail box leave the application; everything else a page asks for is dropped. */
function open_in_browser(host: DesktopHost, address: string): void {
  if (!address.startsWith('https://') && !LOCAL_MAILBOX.test(address)) return;
  host.open_external(address).catch((error) => console.error('Échec de l’ouverture du navigateur :', error));
}
