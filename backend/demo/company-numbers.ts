/**
 * The numbers of an invented company. Their check digits are right, but no register gives a SIREN that begins with 000,
 * so they never lead to somebody's real company.
 */
export function company_numbers(serial: number) {
  const siren = with_check_digit(`000${String(serial).padStart(5, '0')}`);
  const siret = with_check_digit(`${siren}0001`);
  const vat_key = String((12 + 3 * (Number(siren) % 97)) % 97).padStart(2, '0');
  const spaced = siren.replace(/(...)(...)(...)/, '$1 $2 $3');
  return {
    siren: spaced,
    siret: `${spaced} ${siret.slice(9)}`,
    rcs: `Lyon ${spaced}`,
    tva_intra: `FR${vat_key} ${spaced}`,
  };
}

/** Every second digit counts double, and the sum of all digits must be a multiple of ten. */
function with_check_digit(digits: string): string {
  const sum = [...digits].reverse().reduce((total, digit, index) => {
    const value = Number(digit) * (index % 2 === 0 ? 2 : 1);
    return total + (value > 9 ? value - 9 : value);
  }, 0);
  return `${digits}${(10 - (sum % 10)) % 10}`;
}
