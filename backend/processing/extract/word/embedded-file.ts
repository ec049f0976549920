import { type ReadText, Unreadable } from '../outcomes.ts';
import { read_html } from '../read-html.ts';
import { read_plain_text } from '../read-plain-text.ts';

const BEGINNING = 2048;
const OTHER_FORMAT = /^(?:PK\p{Cc}|\{\\rtf)|<pkg:package/u;
const WEB_ARCHIVE = /^(?:mime-version|content-type):/im;

/**
 * Some programs write a Word file as a web page inside an empty document. Word converts such a file when it next saves
 * the document. One in another format, whose text would be missing, makes the document unreadable.
 */
export function read_embedded_file(bytes: Buffer): ReadText {
  const beginning = bytes.toString('latin1', 0, BEGINNING).replaceAll('\0', '');
  if (OTHER_FORMAT.test(beginning)) throw new Unreadable('embedded');
  if (/^\s*[^\s<]/.test(beginning) && WEB_ARCHIVE.test(beginning)) return read_html(page_of_archive(bytes, beginning));
  return /<[a-z!?]/i.test(beginning) ? read_html(bytes) : read_plain_text(bytes);
}

/** The first page of a web archive (.mht), whose other parts are its pictures. */
function page_of_archive(bytes: Buffer, beginning: string): Buffer {
  const boundary = /boundary="?([^"\r\n;]+)/i.exec(beginning)?.[1];
  const archive = bytes.toString('latin1');
  const parts = boundary ? archive.split(`--${boundary}`).slice(1) : [archive];
  for (const part of parts) {
    const [blank_line] = /\r?\n\r?\n/.exec(part) ?? [];
    if (!blank_line) continue;
    const body_at = part.indexOf(blank_line);
    const header = part.slice(0, body_at);
    if (!/^content-type:\s*text\/html/im.test(header)) continue;
    const body = part.slice(body_at + blank_line.length);
    const encoding = /^content-transfer-encoding:\s*([\w-]+)/im.exec(header)?.[1]?.toLowerCase();
    if (encoding === 'base64') return Buffer.from(body, 'base64');
    return Buffer.from(encoding === 'quoted-printable' ? unquoted(body) : body, 'latin1');
  }
  throw new Unreadable('embedded');
}

const unquoted = (text: string) =>
  text
    .replace(/=\r?\n/g, '')
    .replace(/=([0-9a-f]{2})/gi, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)));
