import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { SMTPServer, type SMTPServerOptions } from 'smtp-server';
import { at_the_end } from '../at-the-end.ts';

/** Contains characters that must be escaped in a URL. */
export const SMTP_PASSWORD = 'se/cret@smtp';

export type ReceivedEmail = { to: string[]; is_encrypted: boolean; source: string };

export type SmtpPeer = {
  url: string;
  /** The file to name in `NODE_EXTRA_CA_CERTS`. */
  certificate: string;
  received: ReceivedEmail[];
  /** Every password that a client has sent, right or wrong. */
  passwords: string[];
  /** Runs before each recipient is accepted; throwing refuses it. */
  before_accepting: () => unknown;
};

/** A real SMTP server in this process, with STARTTLS and a password. It stops when the test file ends. */
export async function open_smtp_server(options: SMTPServerOptions = {}): Promise<SmtpPeer> {
  const folder = mkdtempSync(join(tmpdir(), 'zelu-smtp-'));
  at_the_end(() => rmSync(folder, { recursive: true, force: true }));
  const [key, certificate] = [join(folder, 'key.pem'), join(folder, 'certificate.pem')];
  const request = 'req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes -subj /CN=smtp'.split(' ');
  const names = ['-addext', 'subjectAltName=IP:127.0.0.1'];
  execFileSync('openssl', [...request, ...names, '-keyout', key, '-out', certificate], { stdio: 'ignore' });

  const peer: SmtpPeer = { url: '', certificate, received: [], passwords: [], before_accepting: () => {} };
  const server = new SMTPServer({
    key: readFileSync(key),
    cert: readFileSync(certificate),
    disableReverseLookup: true,
    closeTimeout: 100,
    onAuth({ username, password }, _session, done) {
      peer.passwords.push(String(password));
      done(password === SMTP_PASSWORD ? null : new Error(`${password} is wrong`), { user: username });
    },
    onRcptTo(_address, _session, done) {
      Promise.resolve()
        .then(peer.before_accepting)
        .then(() => done(), done);
    },
    onData(stream, { envelope, secure }, done) {
      text(stream).then((source) => {
        const to = envelope.rcptTo.map(({ address }) => address);
        peer.received.push({ to, is_encrypted: secure, source: without_quoting(source) });
        done();
      }, done);
    },
    ...options,
  });
  server.on('error', () => {}); // A client that distrusts the certificate hangs up.
  const listening = server.listen(0, '127.0.0.1');
  await once(listening, 'listening');
  at_the_end(() => new Promise<void>((resolve) => server.close(resolve)));
  peer.url = `smtp://zelu:${encodeURIComponent(SMTP_PASSWORD)}@127.0.0.1:${Object(listening.address()).port}`;
  return peer;
}

/** Undoes quoted-printable as far as codes and links need it. */
const without_quoting = (source: string) => source.replaceAll('=\r\n', '').replaceAll('=3D', '=');
