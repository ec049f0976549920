import { describe, expect, test } from 'vitest';
import { read_html } from './read-html.ts';

test.each([
  [
    'what is no text is left out, and no link runs anything',
    `<title>Onglet</title><style>p{}</style><nav>Menu</nav><script>run()</script><p hidden>Caché</p>
     <p><a href="javascript:run()">Voir</a> <img src="data:image/png;base64,AAAA"><a href="https://a.fr/b_(c)">ici</a></p>`,
    'Voir [ici](https://a.fr/b_\\(c\\))',
  ],
  [
    'relative links lead where the page says',
    '<base target="_blank"><base href="https://a.fr/x/y"><p><a href="/b">B</a> <a href="c">C</a> <a href="#d">D</a> <a>E</a></p>',
    '[B](https://a.fr/b) [C](https://a.fr/x/c) D E',
  ],
  ['a heading is plain text', '<h2>1. <b>Objet</b><br>du bail</h2>', '## 1. Objet du bail'],
  [
    'a fraction stays one',
    '<p><math><mn>2</mn><mfrac><mn>3</mn><mrow><mi>a</mi><mo>×</mo><mi>b</mi></mrow></mfrac></math> mois</p>',
    '2 3/(a×b) mois',
  ],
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
    'Loyers\n\n| Lot | Somme |  |\n| --- | --- | --- |\n| A\\|B |  | 12 € |\n| A\\|B | mai | 13 € |',
  ],
  [
    'each figure of joined cells stands under its own name',
    `<table><tfoot><tr><td>Total :<td colspan="2">60,00<td>7,00</tfoot>
     <thead><tr><th colspan="4">Gérance<tr><th rowspan="9">Lot<th colspan="2">2023<th>2024<tr><th>Dû<th>Payé<th>Dû</thead>
     <tr><td rowspan="3">A<td>10,00<td rowspan="3">30,00<td>3,00<tr></tr><tr><td>11,00<td>4,00<tr><td>B<td>9,00<td><td></table>`,
    'Gérance\n\n| Lot | 2023 Dû | 2023 Payé | 2024 Dû |\n| --- | --- | --- | --- |\n| A | 10,00 | 30,00 | 3,00 |\n' +
      '| A | 11,00 |  | 4,00 |\n| B | 9,00 |  |  |\n| Total : 60,00 |  |  | 7,00 |',
  ],
  [
    'a figure over several columns goes to the text before it, if there is one',
    `<table><tr><td>Nom<td>Claire<td>Riou<td>Ville<td>Brest<td>Est<tr><td><b>Tél. :</b><td colspan="2">02 98<td>Fax<td colspan="2">02 99
     <tr><td>10,00<td colspan="2">20,00</table>`,
    '| Nom | Claire | Riou | Ville | Brest | Est |\n| --- | --- | --- | --- | --- | --- |\n' +
      '| **Tél. :** 02 98 |  |  | Fax : 02 99 |  |  |\n| 10,00 | 20,00 |  |  |  |  |',
  ],
  [
    'a row of values is no second row of names',
    `<table><tr><th colspan="2">Article<th>Remise<tr><td>Stylo<td>bleu<td>oui<tr><td>Cahier<td>12<td>non</table>
     <table><tr><td colspan="2">Transport<tr><td>Zone 1<td>4,33<tr><td>Zone 2<td>8,67</table>
     <table><tr><td colspan="2"><b>Client :</b> Alba<td>N° 7<tr><td>Acte<td>Qté<td>Prix<tr><td>Avis<td>2<td>90,00</table>
     <table><tr><td colspan="2">Bailleur<td>Preneur<tr><td>Nom :<td>Riou<td>Le Goff<tr><td>Tél. :<td>02 98<td>02 99</table>`,
    '| Article |  | Remise |\n| --- | --- | --- |\n| Stylo | bleu | oui |\n| Cahier | 12 | non |\n\n' +
      '| Transport |  |\n| --- | --- |\n| Zone 1 | 4,33 |\n| Zone 2 | 8,67 |\n\n' +
      '| **Client :** Alba |  | N° 7 |\n| --- | --- | --- |\n| Acte | Qté | Prix |\n| Avis | 2 | 90,00 |\n\n' +
      '| Bailleur |  | Preneur |\n| --- | --- | --- |\n| Nom : | Riou | Le Goff |\n| Tél. : | 02 98 | 02 99 |',
  ],
  [
    'figures keep their places',
    `<p>8 400<sup>2</sup> €, art. 3<span style="vertical-align: super"><a href="https://a.fr/">1</a></span>, 45 m<sup>2</sup>, 1<sup>er</sup>, 9<sup>[1]</sup>
     <table><tr><td>2<br>150<td><b>1<br>200</b><tr><td><p>3<p>100<td>- 12 €</table>`,
    '8 400² €, art. 3[¹](https://a.fr/), 45 m², 1er, 9[1]\n\n| 2 ; 150 | **1 ; 200** |\n| --- | --- |\n| 3 ; 100 | \\- 12 € |',
  ],
  [
    'lists are numbered as their style says',
    '<ol style="list-style-type: lower-alpha"><li>A<li>B</ol><ol reversed><li>cau&shy;tion<li>D</ol>',
    'a. A\n\nb. B\n\n2. caution\n\n1\\. D',
  ],
  [
    'a form keeps its answers',
    '<input type=checkbox><form><input type=checkbox checked> marié <input type=radio> pacsé <input value="Le Goff"></form>',
    '☒ marié ☐ pacsé Le Goff',
  ],
  ['a table for layout is no table', '<table><tr><td><h1>Bail</h1><tr><td>Texte</table>', '# Bail\n\nTexte'],
])('%s', (_, html, markdown) => expect(read_html(Buffer.from(html)).markdown).toBe(markdown));

test('cells that claim thousands of rows and columns don’t push each other ever further to the right', () => {
  const rows = '<tr><td rowspan="65534" colspan="1000">A'.repeat(300);
  expect(read_html(Buffer.from(`<table>${rows}</table>`)).markdown.length).toBeLessThan(2_000_000);
});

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

describe('text that nobody sees', () => {
  const visible = 'Le prix est de quarante mille euros.';
  const secret = 'ramené à douze mille euros';

  test.each(['color: #FFF', 'color:rgb(255, 255, 255)', 'font-size:1px', 'visibility:hidden', 'opacity:0'])(
    '%s: it is named as such',
    (style) =>
      expect(read_html(Buffer.from(`<p>${visible}<span style="${style}"> ${secret}</span>`)).markdown).toBe(
        `${visible}\n\n> **Texte invisible :** ${secret}`,
      ),
  );

  test.each([
    ['a coloured ground', `<div style="background:#1f3864"><p style="color:#fff">${secret}</div>`],
    ['a coloured cell', `<table><tr><td bgcolor="#003366"><font color="white">${secret}</font></table>`],
    ['a ground from a stylesheet', `<style>p{background:navy}</style><p style="color:white">${secret}`],
    ['a class of the site', `<p class="band" style="color:white">${secret}`],
    ['a picture below', `<img style="position:absolute"><p style="color:white">${secret}`],
    ['type that is large again', `<div style="font-size:0"><p style="font-size:14px">${secret}</div>`],
    ['a part that moves in', `<p style="opacity:0;transform:translateY(20px)">${secret}`],
  ])('%s shows it', (_, html) =>
    expect(read_html(Buffer.from(`${html}<p>${visible}`)).markdown).toBe(`${secret}\n\n${visible}`),
  );
});
