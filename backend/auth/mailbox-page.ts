/*
 * Serves one self-contained HTML page built from the e-mails stored in the data folder. Each
 * request reads the folder again and draws every message, with a copy button for its code or link.
 * A small inline script handles those buttons and reloads the page, which is how new messages
 * appear. Styles and script are inlined under a nonce, since the page's policy lets nothing else
 * load.
 */
import { randomBytes } from 'node:crypto';
import { Hono } from 'hono';
import { html, raw } from 'hono/html';
import { with_ordinal_first } from '#contract/kit/full-dates.ts';
import type { Backend } from '../http/backend.ts';
import { type Email, read_emails } from './mailbox.ts';

/** The application's colours, repeated here because this page loads none of its files. */
const STYLE = `
  :root {
    --surface: #fafaf9; --card: #ffffff; --rule: #dedcd5; --text: #262521; --quiet: #5b5951; --accent: #2d5986;
    color-scheme: light dark; font: 15px/1.5 "Inter Variable", system-ui, sans-serif; color: var(--text); background: var(--surface);
  }
  @media (prefers-color-scheme: dark) {
    :root { --surface: #1d1c19; --card: #262521; --rule: #45433d; --text: #f2f1ec; --quiet: #b5b2a8; --accent: #8fb8e0; }
  }
  body { max-width: 40rem; margin: 3rem auto; padding: 0 1.5rem; }
  h1 { margin: 0; font: 600 1.6rem/1.2 "Source Serif 4 Variable", Georgia, serif; }
  h2 { margin: 0; font-size: 1rem; font-weight: 600; }
  p { margin: 0.75rem 0; }
  small, .quiet { color: var(--quiet); }
  article { margin: 1rem 0; padding: 1rem 1.25rem; background: var(--card); border: 1px solid var(--rule); border-radius: 8px; }
  .actions { display: flex; flex-wrap: wrap; gap: 0.75rem; align-items: center; }
  output { font: 600 1.5rem/1.5 ui-monospace, monospace; letter-spacing: 0.2em; user-select: all; }
  .link { font: 0.8rem/1.5 ui-monospace, monospace; color: var(--quiet); overflow-wrap: anywhere; user-select: all; }
  button, .open { font: inherit; padding: 0.3rem 0.9rem; border: 1px solid var(--accent); border-radius: 6px; color: var(--accent); background: none; cursor: pointer; text-decoration: none; }
  .open { background: var(--accent); color: var(--card); }
  :focus-visible { outline: 2px solid var(--accent); outline-offset: 2px; }
`;

/**
 * One listener on the document serves all buttons, each of which carries the text to copy in its
 * value. The reload every ten seconds is skipped while the tab is hidden or text is selected, so
 * that it doesn't undo a selection somebody is about to copy.
 */
const SCRIPT = `
  document.addEventListener('click', async ({ target }) => {
    if (!(target instanceof HTMLButtonElement)) return;
    await navigator.clipboard.writeText(target.value);
    target.textContent = 'Copié';
  });
  setInterval(() => { if (document.visibilityState === 'visible' && !getSelection().toString()) location.reload(); }, 10000);
`;

/**
 * The `/courrier` page, which lists the stored e-mails. They contain codes, so other origins may neither read nor frame
 * it.
 */
export function mailbox_page(backend: Backend): Hono {
  return new Hono().get('/', (context) => {
    // Made anew for each response and repeated on the style and script tags below; without the
    // matching value the browser would ignore both.
    const nonce = randomBytes(16).toString('base64url');
    context.header(
      'Content-Security-Policy',
      `default-src 'none'; style-src 'nonce-${nonce}'; script-src 'nonce-${nonce}'; frame-ancestors 'none'; base-uri 'none'`,
    );
    // Keeps codes and links out of the browser's cache.
    context.header('Cache-Control', 'no-store');
    context.header('Referrer-Policy', 'no-referrer');
    const emails = read_emails(backend.path);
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
    <p class="quiet">Les messages que zelu enverrait par e-mail arrivent ici, sur cette machine.</p>
    ${emails.length === 0 ? html`<p>Aucun message pour l’instant.</p>` : emails.map(draw_email)}
    <script nonce="${nonce}">${raw(SCRIPT)}</script>
  </body>
</html>`);
  });
}

const DATE_FORMAT = new Intl.DateTimeFormat('fr-FR', { dateStyle: 'long', timeStyle: 'short' });

/**
 * The `html` template escapes the values put into it, so a subject or firm name can't add markup.
 * Only the two constants above go through `raw`, and e-mail content must not.
 */
function draw_email({ subject, to, sent_at, text, code, link }: Email) {
  return html`<article>
      <h2>${subject}</h2>
      <small>À ${to}, le <time datetime="${sent_at}">${with_ordinal_first(DATE_FORMAT.format(new Date(sent_at)))}</time></small>
      <p>${text}</p>
      ${code ? html`<p class="actions"><output>${code}</output><button value="${code}">Copier le code</button></p>` : ''}
      ${link ? draw_link(link) : ''}
    </article>`;
}

/**
 * The address is also written out in full, for reading or selecting by hand.
 */
const draw_link = (link: string) => html`<p class="actions">
        <a class="open" href="${link}">Ouvrir le lien</a><button value="${link}">Copier le lien</button>
      </p>
      <p class="link">${link}</p>`;
