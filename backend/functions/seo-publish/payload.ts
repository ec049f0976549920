import { z } from 'zod';
import type { SeoPublishRequest, WpPayload } from '#contract/seo/briefs-and-publication.ts';
import { refuse } from '../../http/refusals.ts';
import type { RenderedArticle } from '../../processing/seo/render-article.ts';

/** WordPress publishes at once what is scheduled less than a minute ahead, by a clock that may differ from ours. */
const SCHEDULE_AHEAD_MINUTES = 10;
/** Some 15,000 words. */
const ARTICLE_CHARACTERS_MAX = 100_000;

export type Schedule = Pick<SeoPublishRequest, 'status' | 'schedule_date'>;

/** Stands in a comment of the post, which can thus be found again when the answer that gave its id was lost. */
export const post_marker = (intention_id: string) => `zelu-${intention_id}`;

export function check_article_length(markdown: string): void {
  if (markdown.length <= ARTICLE_CHARACTERS_MAX) return;
  const limit = ARTICLE_CHARACTERS_MAX.toLocaleString('fr-FR');
  throw refuse(
    'refus_metier',
    `Cet article est trop long pour le site : publiez-le en parties de ${limit} caractères au plus.`,
  );
}

/** What is sent to the site: the article with its status and date. */
export function build_payload(article: RenderedArticle, schedule: Schedule, now = Date.now()): WpPayload {
  const date = scheduled_date(schedule, now);
  if (!article.content) throw refuse('refus_metier', 'Cet article n’a pas de texte : rédigez-le avant de le publier.');
  return { ...article, status: schedule.status, date };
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
