import { expect, test } from 'vitest';
import { read_html } from './read-html.ts';

test.each([
  [
    'what is no text is left out, and no link runs anything',
    `<title>Onglet</title><style>p{}</style><nav>Menu</nav><script>run()</script><p hidden>Caché</p>
     <p><a href="javascript:run()">Voir</a> <img src="data:image/png;base64,AAAA"><a href="https://a.fr/b_(c)">ici</a></p>`,
    'Voir [ici](https://a.fr/b_\\(c\\))',
  ],
  ['a heading is plain text', '<h2>1. <b>Objet</b><br>du bail</h2>', '## 1. Objet du bail'],
  ['code is fenced', '<pre># note\n```</pre>', '````\n# note\n```\n````'],
  ['text that looks like marks stays text', '<p># 1 &lt;img src=x&gt;</p>', '\\# 1 \\<img src=x>'],
  [
    'items keep their numbers',
    '<ol start="3"><li>A<li>B<li value="10">C<li>D</ol><ol type="a"><li>E<li>F</ol>',
    '3. A\n4. B\n\n10\\. C\n\n11. D\n\na. E\n\nb. F',
  ],
  [
    'cells stay in their columns',
    `<table><caption>Loyers</caption><tr><th>Lot<th colspan="2">Somme
     <tr><td rowspan="2">A|B<td><td><p>12 €</p><tr><td>mai<td>13 €</table>`,
    'Loyers\n\n| Lot | Somme |  |\n| --- | --- | --- |\n| A\\|B |  | 12 € |\n|  | mai | 13 € |',
  ],
  ['a table for layout is no table', '<table><tr><td><h1>Bail</h1><tr><td>Texte</table>', '# Bail\n\nTexte'],
])('%s', (_, html, markdown) => expect(read_html(Buffer.from(html)).markdown).toBe(markdown));

test('lines inside a hundred lists and quotes aren’t indented a hundred times', () => {
  const [lines, depth] = ['ligne<br>'.repeat(500), 90];
  for (const [begin, end] of [
    ['<ul><li>', '</li></ul>'],
    ['<blockquote>', '</blockquote>'],
  ] as const) {
    const { markdown } = read_html(Buffer.from(begin.repeat(depth) + lines + end.repeat(depth)));
    expect(markdown.match(/ligne/g)).toHaveLength(500);
    expect(markdown.length).toBeLessThan(500 * 60);
  }
});
