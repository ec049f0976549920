import { expect, test } from 'vitest';
import { InstallationDeclaration } from './installation-and-switches.ts';

const DECLARATION = {
  installation_id: '11111111-1111-1111-1111-111111111111',
  app_version: '0.2.41',
  platform: 'desktop',
};

test.each([
  [{}, true],
  [{ app_version: '1.2.3-beta.1+build.7' }, true],
  [{ app_version: '1.2' }, false],
  [{ app_version: 'v1.2.3' }, false],
  [{ app_version: `1.2.3-${'a'.repeat(41)}` }, false],
  [{ vocabulary_version: '31-1.2' }, true],
  [{ vocabulary_version: null }, true],
  [{ vocabulary_version: '.31' }, false],
  [{ platform: 'mobile' }, false],
])('an installation declared with %j is accepted: %s', (changes, accepted) => {
  expect(InstallationDeclaration.safeParse({ ...DECLARATION, ...changes }).success).toBe(accepted);
});
