import { join } from 'node:path';
import { app } from 'electron';
import { start } from '../../start.ts';
import { create_electron_host } from './host.ts';

app.setName('zelu');
if (process.env.ZELU_DATA) app.setPath('userData', join(process.env.ZELU_DATA, 'electron'));

// Two processes on one profile would lose what the page stores.
if (app.requestSingleInstanceLock()) {
  const host = create_electron_host();
  app.on('second-instance', () => host.windows.all()[0]?.focus());
  start(host);
} else {
  console.error('zelu est déjà ouvert.');
  app.exit(1);
}
