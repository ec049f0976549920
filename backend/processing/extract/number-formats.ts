const ROMAN = Object.entries({
  M: 1000,
  CM: 900,
  D: 500,
  CD: 400,
  C: 100,
  XC: 90,
  L: 50,
  XL: 40,
  X: 10,
  IX: 9,
  V: 5,
  IV: 4,
  I: 1,
});
const CARDINALS =
  'Un Deux Trois Quatre Cinq Six Sept Huit Neuf Dix Onze Douze Treize Quatorze Quinze Seize Dix-sept Dix-huit Dix-neuf Vingt'.split(
    ' ',
  );
/** Above this, letters and Roman numerals are no longer readable. */
const SPELLED_MAX = 3999;

function roman(number: number): string {
  const [sign, value] = ROMAN.find(([, worth]) => worth <= number) ?? [];
  return sign && value ? sign + roman(number - value) : '';
}

/** As Word counts: Z, AA, BB. */
const letters = (number: number) => String.fromCharCode(65 + ((number - 1) % 26)).repeat(Math.ceil(number / 26));

function ordinal_word(number: number): string {
  const cardinal = CARDINALS[number - 1];
  if (!cardinal) return `${number}e`;
  return number === 1 ? 'Premier' : `${cardinal.replace(/e$/, '').replace(/q$/, 'qu').replace(/f$/, 'v')}ième`;
}

/** By the names that Word gives them. Words are French. */
const FORMATS: Record<string, (number: number) => string> = {
  upperRoman: roman,
  lowerRoman: (number) => roman(number).toLowerCase(),
  upperLetter: letters,
  lowerLetter: (number) => letters(number).toLowerCase(),
  decimalZero: (number) => String(number).padStart(2, '0'),
  ordinal: (number) => (number === 1 ? '1er' : `${number}e`),
  cardinalText: (number) => CARDINALS[number - 1] ?? String(number),
  ordinalText: ordinal_word,
  none: () => '',
};

/** Writes the number of a list item. A format that isn't known gives digits, which are at least the right number. */
export function format_number(number: number, format: string): string {
  const write = number >= 1 && number <= SPELLED_MAX && Object.hasOwn(FORMATS, format) ? FORMATS[format] : undefined;
  return write ? write(number) : String(number);
}
