import { randomBytes } from 'node:crypto';
import { Hono } from 'hono';
import { html, raw } from 'hono/html';
import type { Backend } from '../http/backend.ts';
import { type Letter, read_letters } from './mailbox.ts';

const STYLE = `
  :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif; }
  body { max-width: 42rem; margin: 3rem auto; padding: 0 1.5rem; }
  h1 { font-size: 1.5rem; }
  article { margin: 1rem 0; padding: 1rem 1.25rem; border: 1px solid color-mix(in srgb, currentColor 20%, transparent); border-radius: 0.75rem; }
  h2 { margin: 0; font-size: 1rem; }
  small { opacity: 0.7; }
  .copy { display: flex; gap: 0.75rem; align-items: center; }
  output { font: 600 1.5rem/1.5 ui-monospace, monospace; letter-spacing: 0.2em; user-select: all; }
  a { overflow-wrap: anywhere; }
  button { font: inherit; padding: 0.25rem 0.75rem; cursor: pointer; }
`;

const SCRIPT = `
  document.addEventListener('click', async ({ target }) => {
    if (!(target instanceof HTMLButtonElement)) return;
    await navigator.clipboard.writeText(target.value);
    target.textContent = 'Copié';
  });
  setInterval(() => { if (document.visibilityState === 'visible' && !getSelection().toString()) location.reload(); }, 10000);
`;

/**
 * Letters hold codes: this page alone lets no other origin read it, and no other page frame it. It shows what a mail
 * program would.
 */
export function mailbox_page(backend: Backend): Hono {
  return new Hono().get('/', (context) => {
    const nonce = randomBytes(16).toString('base64url');
    context.header(
      'Content-Security-Policy',
      `default-src 'none'; style-src 'nonce-${nonce}'; script-src 'nonce-${nonce}'; frame-ancestors 'none'; base-uri 'none'`,
    );
    context.header('Cache-Control', 'no-store');
    context.header('Referrer-Policy', 'no-referrer');
    const letters = read_letters(backend.path);
    return context.html(html`<!doctype html>
<html lang="fr">
  <head>
    <meta charset="utf-8" />
    <meta name="viewport" content="width=device-width" />
    <title>Courrier — zelu</title>
    <style nonce="${nonce}">${raw(STYLE)}</style>
  </head>
  <body>
    <h1>Courrier</h1>
    <p>Les messages que zelu enverrait par e-mail arrivent ici, sur cette machine.</p>
    ${letters.length === 0 ? html`<p>Aucun message pour l’instant.</p>` : letters.map(draw_letter)}
    <script nonce="${nonce}">${raw(SCRIPT)}</script>
  </body>
</html>`);
  });
}

const DATE_FORMAT = new Intl.DateTimeFormat('fr-FR', { dateStyle: 'long', timeStyle: 'short' });

function draw_letter({ subject, to, sent_at, text, code, link }: Letter) {
  return html`<article>
      <h2>${subject}</h2>
      <small>À ${to}, le <time datetime="${sent_at}">${DATE_FORMAT.format(new Date(sent_at))}</time></small>
      <p>${text}</p>
      ${code ? html`<p class="copy"><output>${code}</output><button value="${code}">Copier le code</button></p>` : ''}
      ${link ? html`<p><a href="${link}">${link}</a></p><button value="${link}">Copier le lien</button>` : ''}
    </article>`;
}
