import { StartError } from './database/start-error.ts';
import { start_demonstration } from './demo/demonstration.ts';
import { open_backend } from './open-backend.ts';
import { read_settings } from './settings.ts';

try {
  const { wants_demonstration, ...options } = read_settings(process.env);
  const backend = await open_backend(options);
  const { origin } = backend;
  const demonstration = await start_demonstration(backend, { wants_firm: wants_demonstration });
  // A parent process with an IPC channel announces the start itself.
  if (process.send) process.send({ origin });
  else console.log(`zelu est prêt : ${backend.network?.public_origin ?? origin}`);

  let is_closing = false;
  const end = async () => {
    if (is_closing) return;
    is_closing = true;
    await demonstration.stop();
    await backend.close();
    process.exit(0);
  };
  process.on('SIGINT', end);
  process.on('SIGTERM', end);
  process.on('disconnect', end);
} catch (error) {
  if (error instanceof StartError) console.error(error.message);
  else
    console.error('zelu n’a pas pu démarrer ; ce qui était enregistré est gardé. Voici ce qui l’en empêche :', error);
  process.exit(1);
}
