/*
 * Turns attribute values into a cadastral reference, a shown name and a comparison form, and
 * checks each by example. Most parcel cases change one part of a shared valid parcel.
 */
import { expect, test } from 'vitest';
import { cadastral_reference, entity_designation, normalized_designation } from './designations.ts';

const parcel = { cadastral_municipality_code: '2a056', section_cadastrale: 'ab', numero_parcelle: '12' };

// Short parts are padded with zeros: prefix '7' gives '007' and section 'A' gives '0A'. A
// five-digit number fits no reference.
test.each([
  [parcel, '2A056000AB0012'],
  [{ ...parcel, prefixe_cadastral: '7', section_cadastrale: 'A' }, '2A0560070A0012'],
  [{ ...parcel, pays: ' FR ' }, '2A056000AB0012'],
  [{ ...parcel, pays: 'be' }, null],
  [{ ...parcel, numero_parcelle: '12345' }, null],
  [{ section_cadastrale: 'ab' }, null],
])('%j has the cadastral reference %j', (values, reference) => expect(cadastral_reference(values)).toBe(reference));

// Length counts code points: '𝒜' takes two UTF-16 units, yet 256 of them remain.
test.each([
  [{ denomination: '  ', label: ' Lenoir ' }, 'Lenoir'],
  [{ denomination: 'é'.repeat(300) }, 'é'.repeat(256)],
  [{ denomination: '𝒜'.repeat(300) }, '𝒜'.repeat(256)],
  [parcel, '2A056 000 AB 0012'],
  [{ reference_cadastrale: 'Luxembourg 12/3' }, 'Luxembourg 12/3'],
  [{ prenoms: ['Anne', ' ', 'Marie'], nom: 'Weiß' }, 'Anne Marie WEIß'],
  [{ prenoms: 'Zoé' }, 'Zoé'],
  [{ nom: 'Durand' }, 'DURAND'],
  [{ prenoms: { valeurs: ['Anne'] }, nom: ' ' }, null],
])('%j is called %j', (values, name) => expect(entity_designation(values)).toBe(name));

test('designations are compared by the compact reference, else as they are shown', () => {
  expect([normalized_designation(parcel), normalized_designation({ nom: 'Durand' })]).toEqual([
    '2A056000AB0012',
    'DURAND',
  ]);
});
