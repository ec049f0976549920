import { StartError } from './database/start-error.ts';
import { start_demonstration } from './demo/demonstration.ts';
import { open_backend } from './open-backend.ts';

const data_folder = process.env['ZELU_DATA'];
const port = Number(process.env['ZELU_PORT'] ?? 54321);
/** Data that holds no account yet gets a firm to look around in, unless this says no. */
const wants_demonstration = process.env['ZELU_SANS_DEMONSTRATION'] !== '1';

try {
  if (!data_folder) throw new StartError('Indiquez dans ZELU_DATA le dossier des données.');
  if (!Number.isInteger(port) || port < 0 || port > 65535)
    throw new StartError('ZELU_PORT n’est pas un numéro de port.');
  const backend = await open_backend({ data_folder, port });
  const { origin } = backend;
  const demonstration = wants_demonstration ? await start_demonstration(backend) : undefined;
  // Whoever started it with a channel says so in its own words.
  if (process.send) process.send({ origin });
  else console.log(`zelu est prêt : ${origin}`);

  let is_closing = false;
  const end = async () => {
    if (is_closing) return;
    is_closing = true;
    await demonstration?.stop();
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
