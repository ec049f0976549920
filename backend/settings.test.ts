import { expect, test } from 'vitest';
import { read_settings } from './settings.ts';

const LOCAL = { ZELU_DATA: '/donnees' };
const NETWORK = {
  ...LOCAL,
  ZELU_PUBLIC_URL: 'https://Zelu.cabinet.fr/',
  ZELU_SMTP_URL: 'smtps://zelu%40cabinet.fr:se%2Fcret@smtp.cabinet.fr',
  ZELU_MAIL_FROM: 'Cabinet <zelu@cabinet.fr>',
};

test('the settings of a network are read from their URLs', () => {
  const ZELU_PRIVATE_HOSTS = 'Reranker.cabinet.lan:8080, 10.0.0.5:443 [fd00::1]:80,';
  expect(read_settings({ ...NETWORK, ZELU_PRIVATE_HOSTS }).network).toEqual({
    public_origin: 'https://zelu.cabinet.fr',
    smtp: {
      host: 'smtp.cabinet.fr',
      port: 465,
      secure: true,
      auth: { user: 'zelu@cabinet.fr', pass: 'se/cret' },
      from: 'Cabinet <zelu@cabinet.fr>',
    },
  });
});

test.each([
  [LOCAL, true],
  [{ ...LOCAL, ZELU_DATABASE_URL: 'postgres://base' }, false],
  [{ ...NETWORK, ZELU_SANS_DEMONSTRATION: '0' }, false],
])('the demonstration is for one machine (case %#)', (environment, is_wanted) => {
  expect(read_settings(environment).wants_demonstration).toBe(is_wanted);
});

test.each([
  [{ ZELU_SMTP_URL: '' }, /indiquez aussi ZELU_SMTP_URL/],
  [{ ZELU_MAIL_FROM: '' }, /ZELU_MAIL_FROM/],
  [{ ZELU_MAIL_FROM: 'Cabinet' }, /ZELU_MAIL_FROM doit/],
  [{ ZELU_PUBLIC_URL: '' }, /demande ZELU_PUBLIC_URL/],
  [{ ZELU_PUBLIC_URL: 'http://zelu.cabinet.fr' }, /adresse https/],
  [{ ZELU_PUBLIC_URL: 'https://cabinet.fr/zelu' }, /sans chemin/],
  [{ ZELU_SMTP_URL: 'smtp://zelu:x@smtp.cabinet.fr?requireTLS=false' }, /ZELU_SMTP_URL doit/],
  [{ ZELU_SMTP_URL: 'smtp://zelu:12/34@smtp.cabinet.fr' }, /ZELU_SMTP_URL doit/],
  [{ ZELU_SMTP_URL: 'smtp://zelu:100%@smtp.cabinet.fr' }, /ZELU_SMTP_URL doit/],
  [{ ZELU_PRIVATE_HOSTS: 'http://reranker:8080' }, /ZELU_PRIVATE_HOSTS doit/],
  [{ ZELU_PRIVATE_HOSTS: 'a.lan, reranker:8080/rerank' }, /ZELU_PRIVATE_HOSTS doit/],
])('%j is refused', (change, sentence) => {
  expect(() => read_settings({ ...NETWORK, ...change })).toThrow(sentence);
});
