// For whoever runs the back end: prints a link through which a member who forgot the password chooses another. Only
// the data folder's key is read, so this works while the back end runs, on both engines.
import { EMAIL_ADDRESS } from '#contract/firm/team.ts';
import { LIFETIMES } from './auth/lifetimes.ts';
import { make_password_link } from './auth/password-links.ts';
import { has_master_key, read_secrets } from './database/master-key.ts';
import { DEFAULT_PORT } from './settings.ts';

const { ZELU_DATA: folder, ZELU_PORT: port, ZELU_PUBLIC_URL: public_url } = process.env;
const email = EMAIL_ADDRESS.safeParse(process.argv[2]);

if (!email.success) fail('Indiquez l’adresse e-mail du membre.');
else if (!folder || !has_master_key(folder)) fail('Indiquez dans ZELU_DATA le dossier des données de zelu.');
else if (public_url && !URL.canParse(public_url)) fail('ZELU_PUBLIC_URL doit être une adresse https.');
else {
  const origin = public_url ? new URL(public_url).origin : `http://127.0.0.1:${port || DEFAULT_PORT}`;
  console.log(`Ce lien permet à ${email.data} de choisir un nouveau mot de passe. Il sert une fois, dans les`);
  console.log(`${LIFETIMES.password_link_hours} heures, et seulement tant que zelu fonctionne :`);
  console.log(make_password_link(read_secrets(folder), origin, email.data));
}

function fail(sentence: string): void {
  console.error(sentence);
  process.exitCode = 1;
}
