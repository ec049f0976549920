export type CopyKey = 'url' | 'ligne' | 'identifiant' | 'secret';

/** The value that was copied last, and the one whose last copy failed. */
export type CopyMarks = { copied: CopyKey | null; failed: CopyKey | null };

export function marks_after_copy({ failed }: CopyMarks, key: CopyKey, is_copied: boolean): CopyMarks {
  return is_copied ? { copied: key, failed: failed === key ? null : failed } : { copied: null, failed: key };
}

/** When a secret comes or goes, only the marks of the server's address stay. */
export function address_marks({ copied, failed }: CopyMarks): CopyMarks {
  return { copied: copied === 'url' ? copied : null, failed: failed === 'url' ? failed : null };
}
