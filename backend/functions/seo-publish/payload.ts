import MarkdownIt from 'markdown-it';
import { z } from 'zod';
import { without_accents } from '#contract/kit/letter-forms.ts';
import type { SeoPublishRequest, WpPayload } from '#contract/seo/briefs-and-publication.ts';
import { refuse } from '../../http/refusals.ts';

/** WordPress publishes at once what is scheduled less than a minute ahead, by a clock that may differ from ours. */
const SCHEDULE_AHEAD_MINUTES = 10;
const SLUG_MAX = 80;
/** Some 15,000 words. The back end answers nobody while it turns an article into HTML. */
const ARTICLE_CHARACTERS_MAX = 100_000;
const DESCRIPTION_MAX = 160;

/** HTML written in the article is escaped, and links that would run a script are dropped. */
const markdown = new MarkdownIt({ html: false });

export type ArticleToSend = { intention_id: string; title: string; markdown: string; keyword: string };
export type Schedule = Pick<SeoPublishRequest, 'status' | 'schedule_date'>;

/** Stands in a comment of the post, which can thus be found again when the answer that gave its id was lost. */
export const post_marker = (intention_id: string) => `zelu-${intention_id}`;

/** The heading that opens the article is the title of the post. Everything sent comes from the article and its keyword. */
export function build_payload(article: ArticleToSend, schedule: Schedule, now = Date.now()): WpPayload {
  const date = scheduled_date(schedule, now);
  if (article.markdown.length > ARTICLE_CHARACTERS_MAX) {
    const limit = ARTICLE_CHARACTERS_MAX.toLocaleString('fr-FR');
    throw refuse(
      'refus_metier',
      `Cet article est trop long pour le site : publiez-le en parties de ${limit} caractères au plus.`,
    );
  }
  const tokens = markdown.parse(article.markdown, {});
  const heading = tokens[0]?.tag === 'h1' ? plain_text(tokens.splice(0, 3)[1]) : '';
  const title = heading || article.title.replace(/^Article\s*:\s*/, '');
  const html = markdown.renderer.render(tokens, markdown.options, {}).trim();
  if (!html) throw refuse('refus_metier', 'Cet article n’a pas de texte : rédigez-le avant de le publier.');

  // On a line of its own, WordPress would wrap the comment in an empty paragraph.
  const comment = `<!-- ${post_marker(article.intention_id)} -->`;
  const content = html.includes('</p>') ? html.replace('</p>', `${comment}</p>`) : html + comment;
  const first_paragraph = tokens.find((_, index) => tokens[index - 1]?.type === 'paragraph_open');
  const meta = {
    rank_math_title: title,
    rank_math_description: shortened(plain_text(first_paragraph), DESCRIPTION_MAX),
    rank_math_focus_keyword: article.keyword,
  };
  return { title, content, slug: slug_of(title), status: schedule.status, date, meta };
}

function scheduled_date({ status, schedule_date }: Schedule, now: number): string | null {
  if (status !== 'future') {
    if (schedule_date === undefined) return null;
    throw refuse('refus_metier', 'Une date de publication ne vaut que pour un article programmé.');
  }
  const given = z.iso.datetime({ offset: true }).safeParse(schedule_date);
  if (!given.success) {
    throw refuse(
      'refus_metier',
      'Pour programmer un article, indiquez sa date avec l’heure et le fuseau, comme 2030-01-15T09:00:00+01:00 : sans date, WordPress le publierait aussitôt.',
    );
  }
  const date = new Date(given.data);
  if (date.getTime() < now + SCHEDULE_AHEAD_MINUTES * 60_000) {
    throw refuse(
      'refus_metier',
      `Programmez l’article au moins ${SCHEDULE_AHEAD_MINUTES} minutes à l’avance : sinon, WordPress le publierait aussitôt.`,
    );
  }
  return date.toISOString().replace(/\.\d+Z$/, 'Z');
}

type Inline = { children: { type: string; content: string }[] | null };

const plain_text = (inline: Inline | undefined) =>
  (inline?.children ?? [])
    .map(({ type, content }) => (type.endsWith('break') ? ' ' : content))
    .join('')
    .trim();

/** Cuts between two words. */
function shortened(text: string, max: number): string {
  const characters = [...text];
  if (characters.length <= max) return text;
  return characters
    .slice(0, max + 1)
    .join('')
    .replace(/(?<!\s)\s+\S*$|.$/u, '');
}

function slug_of(title: string): string {
  const letters = without_accents(title.toLowerCase().replaceAll('œ', 'oe').replaceAll('æ', 'ae'));
  return shortened(letters.replace(/[^a-z0-9]+/g, ' ').trim(), SLUG_MAX).replaceAll(' ', '-');
}
