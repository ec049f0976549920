import { compare_french } from '#renderer/core/views/model/french-order.ts';

/** A dropped folder is read this far, so that the user hears how many files are left out, yet a whole disk doesn't take minutes. */
export const DROPPED_FILES_MAX = 5000;

/** What a drop holds. It must be read during the event: the browser empties the transfer afterwards. */
export type DroppedItems = { entries: FileSystemEntry[]; loose_files: File[] };

export function read_dropped_items({ items }: DataTransfer): DroppedItems {
  const dropped: DroppedItems = { entries: [], loose_files: [] };
  for (const item of Array.from(items)) {
    if (item.kind !== 'file') continue;
    const entry = item.webkitGetAsEntry();
    const file = entry ? null : item.getAsFile();
    if (entry) dropped.entries.push(entry);
    if (file) dropped.loose_files.push(file);
  }
  return dropped;
}

const is_folder = (entry: FileSystemEntry): entry is FileSystemDirectoryEntry => entry.isDirectory;
const is_file = (entry: FileSystemEntry): entry is FileSystemFileEntry => entry.isFile;

/** The browser gives the path of a file only where a folder was chosen, not dropped. There it has no slash in front. */
const read_file = (entry: FileSystemFileEntry) =>
  new Promise<File>((resolve, reject) => entry.file(resolve, reject)).then((file) =>
    Object.defineProperty(file, 'webkitRelativePath', { value: entry.fullPath.slice(1), configurable: true }),
  );

/** The browser gives a hundred at a time, and none at the end. */
async function entries_of(reader: FileSystemDirectoryReader): Promise<FileSystemEntry[]> {
  const batch = await new Promise<FileSystemEntry[]>((resolve, reject) => reader.readEntries(resolve, reject));
  return batch.length === 0 ? [] : [...batch, ...(await entries_of(reader))];
}

/** The files of a drop, folders walked recursively. Stops one file past the limit, so that the caller sees the excess. */
export async function walk_dropped_items(
  { entries, loose_files }: DroppedItems,
  file_limit = Infinity,
): Promise<File[]> {
  const files: File[] = [];
  const is_full = () => files.length > file_limit;

  async function walk(batch: readonly FileSystemEntry[]): Promise<void> {
    for (const entry of batch) {
      if (is_full()) return;
      if (is_file(entry)) files.push(await read_file(entry));
      else if (is_folder(entry)) {
        // The disk may give them in any order, and those past the limit must be the last ones.
        await walk((await entries_of(entry.createReader())).sort((a, b) => compare_french(a.name, b.name)));
      }
    }
  }

  await walk(entries);
  return [...files, ...loose_files].slice(0, file_limit + 1);
}
