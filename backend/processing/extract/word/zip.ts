/*
 * Reads a zip archive held in memory, unpacking entries only when they are asked for. Opening it
 * finds the end record, follows it to the central directory and maps each entry's name to its
 * place. The returned function looks a name up there, skips the local header and copies or
 * inflates the data. Its calls share one allowance of unpacked bytes, so their order and
 * repetition matter.
 */
import { inflateRawSync } from 'node:zlib';
import { Unreadable } from '../outcomes.ts';

/** For all the entries that are read. Images aren't, so this is the XML of some thousand pages. */
const UNPACKED_MAX_BYTES = 60_000_000;

const END_OF_DIRECTORY = Buffer.from('504b0506', 'hex');
const DIRECTORY_ENTRY = 0x02014b50;
const ZIP64_FIELD = 1;
const IN_ZIP64_FIELD = 0xffffffff;
const STORED = 0;

type Entry = { is_encrypted: boolean; method: number; packed_size: number; offset: number };

/** Returns a function that unpacks one entry by its name. It counts what really comes out, not what is announced. */
export function open_zip(bytes: Uint8Array): (name: string) => Buffer | undefined {
  // A view of the caller's memory, not a copy. A stored entry is returned as a slice of it too.
  const zip = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const entries = read_directory(zip);
  let room = UNPACKED_MAX_BYTES;
  return (name) => {
    const entry = entries.get(name.toLowerCase());
    if (!entry) return undefined;
    if (entry.is_encrypted) throw new Unreadable('locked');
    // The local header has 30 fixed bytes, then a name and an extra field whose lengths it states
    // itself. With offset 100, a name of 11 bytes and no extra field, the data start at 141.
    const start = entry.offset + 30 + zip.readUInt16LE(entry.offset + 26) + zip.readUInt16LE(entry.offset + 28);
    const packed = zip.subarray(start, start + entry.packed_size);
    const content = entry.method === STORED ? packed : inflate(packed, room);
    // Unpacking the same entry twice is charged twice.
    room -= content.length;
    return content;
  };
}

function inflate(packed: Buffer, room: number): Buffer {
  try {
    return inflateRawSync(packed, { maxOutputLength: room });
  } catch (error) {
    // Node throws a RangeError when the output would exceed `maxOutputLength`; corrupt data give
    // another kind of error.
    throw new Unreadable(error instanceof RangeError ? 'inflating' : 'damaged');
  }
}

function read_directory(zip: Buffer): Map<string, Entry> {
  // Searched from the back, since the end record closes the archive.
  const end = zip.lastIndexOf(END_OF_DIRECTORY);
  if (end === -1) throw new Unreadable('damaged');
  let at = zip.readUInt32LE(end + 16);
  // The ZIP64 locator fills the 20 bytes before the end record. Its pointer at `end - 12` leads to
  // the ZIP64 end record, which holds the directory's offset at 48.
  if (at === IN_ZIP64_FIELD) at = zip.readUInt32LE(zip.readUInt32LE(end - 12) + 48);
  const entries = new Map<string, Entry>();
  while (zip.readUInt32LE(at) === DIRECTORY_ENTRY) {
    const name_end = at + 46 + zip.readUInt16LE(at + 28);
    const extra = zip.subarray(name_end, name_end + zip.readUInt16LE(at + 30));
    const wide_values = zip64_values(extra);
    // The ZIP64 field holds only the values that didn't fit, in this order. The unpacked size is
    // unused, but must be read first so that it takes its own value off the list.
    const [, packed_size = 0, offset = 0] = [24, 20, 42]
      .map((field) => zip.readUInt32LE(at + field))
      .map((value) => (value === IN_ZIP64_FIELD ? wide_values.shift() : value));
    const name = zip.toString('utf8', at + 46, name_end).replaceAll('\\', '/');
    const is_encrypted = (zip.readUInt16LE(at + 8) & 1) === 1;
    // Lower case here matches the lookup in `open_zip`. Of two names that differ only by case, the
    // later entry wins.
    entries.set(name.toLowerCase(), { is_encrypted, method: zip.readUInt16LE(at + 10), packed_size, offset });
    at = name_end + extra.length + zip.readUInt16LE(at + 32);
  }
  return entries;
}

/** Some writers use the 64-bit fields even for small files. */
function zip64_values(extra: Buffer): number[] {
  for (let at = 0; at + 4 <= extra.length; at += 4 + extra.readUInt16LE(at + 2)) {
    if (extra.readUInt16LE(at) !== ZIP64_FIELD) continue;
    const length = Math.floor(extra.readUInt16LE(at + 2) / 8);
    // Takes the low half of each 64-bit value: a field of 16 bytes gives two numbers.
    return Array.from({ length }, (_, index) => extra.readUInt32LE(at + 4 + 8 * index));
  }
  return [];
}
