export const NOTE_CLASSES = 'text-small leading-reading text-text-secondary';
