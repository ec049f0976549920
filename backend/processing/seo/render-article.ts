import MarkdownIt from 'markdown-it';
import { without_accents } from '#contract/kit/letter-forms.ts';
import type { WpPayload } from '#contract/seo/briefs-and-publication.ts';

const SLUG_MAX = 80;
const DESCRIPTION_MAX = 160;

/** HTML written in the article is escaped, and links that would run a script are dropped. */
const markdown = new MarkdownIt({ html: false });

/** `marker` is written into a comment of the post. */
export type ArticleToSend = { marker: string; title: string; keyword: string };
/** `content` is empty for an article without a text. */
export type RenderedArticle = Pick<WpPayload, 'title' | 'content' | 'slug' | 'meta'>;

/** The heading that opens the article is the title of the post. Everything sent comes from the article and its keyword. */
export function render_article(text: string, article: ArticleToSend): RenderedArticle {
  const tokens = markdown.parse(text, {});
  const heading = tokens[0]?.tag === 'h1' ? plain_text(tokens.splice(0, 3)[1]) : '';
  const title = heading || article.title.replace(/^Article\s*:\s*/, '');
  const html = markdown.renderer.render(tokens, markdown.options, {}).trim();

  // On a line of its own, WordPress would wrap the comment in an empty paragraph.
  const comment = html && `<!-- ${article.marker} -->`;
  const content = html.includes('</p>') ? html.replace('</p>', `${comment}</p>`) : html + comment;
  const first_paragraph = tokens.find((_, index) => tokens[index - 1]?.type === 'paragraph_open');
  const meta = {
    rank_math_title: title,
    rank_math_description: shortened(plain_text(first_paragraph), DESCRIPTION_MAX),
    rank_math_focus_keyword: article.keyword,
  };
  return { title, content, slug: slug_of(title), meta };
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
