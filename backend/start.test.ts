import { once } from 'node:events';
import { constants, cpSync, mkdtempSync, readdirSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { at_the_end } from '#e2e/at-the-end.ts';
import { run_backend_command, start_backend_command } from '#e2e/backend-command.ts';
import { make_data_template } from '#e2e/database-template.ts';
import { open_firm } from '#e2e/firms.ts';
import { open_data_folder } from './database/data-folder.ts';

async function copy_of_data(): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), 'zelu-depart-'));
  at_the_end(() => rmSync(folder, { recursive: true, force: true }));
  cpSync(await make_data_template(), folder, { recursive: true, mode: constants.COPYFILE_FICLONE });
  return folder;
}

const start = (data_folder: string, port = '0', program?: string[]) =>
  run_backend_command({ ZELU_DATA: data_folder, ZELU_PORT: port }, program);
const start_until_ready = (data_folder: string) => start_backend_command({ ZELU_DATA: data_folder });

test('kill -9 in the middle of writes loses nothing that was answered, and the next start goes on', async () => {
  const data_folder = await copy_of_data();
  const first = await start_until_ready(data_folder);
  expect(first.output).toBe('');
  const client = await open_firm({ ...first, data_folder }, 'Cabinet', 'anne@cabinet.fr');

  const answered: string[] = [];
  let is_alive = true;
  const write_on = async () => {
    while (is_alive) {
      const installation_id = crypto.randomUUID();
      const body = { installation_id, app_version: '1.0.0', platform: 'web' };
      const { error } = await client.functions.invoke('settings-write/installation-declare', { body });
      if (!error) answered.push(installation_id);
    }
  };
  const writers = [write_on(), write_on(), write_on()];
  while (answered.length < 200) await new Promise((resolve) => setTimeout(resolve, 5));
  first.child.kill('SIGKILL');
  await first.ended;
  is_alive = false;
  await Promise.all(writers);

  const data = await open(data_folder);
  const kept = await data.database.as_owner((tx) =>
    tx.rows<{ id: string }>('select installation_id as id from app_installations'),
  );
  await data.close();
  const ids = new Set(kept.map(({ id }) => id));
  expect(answered.filter((id) => !ids.has(id))).toEqual([]);
});

test('a second start on the same data or port exits with a one-line message; the first exits with its parent', async () => {
  const data_folder = await copy_of_data();
  const running = await start_until_ready(data_folder);
  const port = new URL(running.origin).port;
  for (const [run, sentence] of [
    [start(data_folder), /déjà ouvert/],
    [start(await copy_of_data(), port), /port \d+ est déjà pris/],
  ] as const) {
    expect(await run.ended).toEqual([1, null]);
    expect(run.errors).toMatch(sentence);
    expect(run.errors.trim().split('\n')).toHaveLength(1);
  }
  expect((await fetch(`${running.origin}/auth/v1/health`)).status).toBe(200);

  running.child.disconnect();
  expect(await running.ended).toEqual([0, null]);
  expect(readdirSync(data_folder).sort()).toEqual(['base', 'cle-maitresse']);
});

test('of two starts on data whose holder was killed, the one held up by the disk doesn’t open them too', async () => {
  const data_folder = await copy_of_data();
  writeFileSync(join(data_folder, 'verrou'), '{"port": 1, "token": "x"}');
  const lock = (before = '') => {
    const script = `
      import fs from 'node:fs';
      import { syncBuiltinESMExports } from 'node:module';
      import { lock_folder } from '#backend/database/folder-lock.ts';
      ${before}
      await lock_folder(process.env.ZELU_DATA);
      process.send('locked');
      setInterval(() => {}, 1000);`;
    return start(data_folder, '0', ['--input-type=module', '--eval', script]);
  };
  const held_up = lock(`
    const write = fs.writeFileSync;
    fs.writeFileSync = (path, ...others) => {
      if (/verrou[.]/.test(path)) {
        fs.writeSync(1, 'writing');
        while (!fs.existsSync(process.env.ZELU_DATA + '/disque-libre'));
      }
      write(path, ...others);
    };
    syncBuiltinESMExports();`);
  await expect.poll(() => held_up.output).toBe('writing');
  await once(lock().child, 'message');
  writeFileSync(join(data_folder, 'disque-libre'), '');
  await Promise.race([once(held_up.child, 'message'), held_up.ended]);
  expect(held_up.errors).toContain('déjà ouvert');
});

test('a fatal database error ends the process with a one-line message instead of hanging it', async () => {
  const data_folder = await copy_of_data();
  const script = `
    import { rmSync } from 'node:fs';
    import { open_data_folder } from '#backend/database/data-folder.ts';
    const data = await open_data_folder(process.env.ZELU_DATA, { declarations: { cells: new Map(), reads: new Map() } });
    rmSync(process.env.ZELU_DATA + '/base/pg_wal', { recursive: true });
    await data.database.as_owner((tx) => tx.rows('select pg_switch_wal()'));`;
  const run = start(data_folder, '0', ['--input-type=module', '--eval', script]);
  expect(await run.ended).toEqual([1, null]);
  expect(run.errors).toMatch(/^zelu s’arrête, car sa base de données s’est interrompue .*\n$/);
});

const open = (folder: string) => open_data_folder(folder, { declarations: { cells: new Map(), reads: new Map() } });

test('data that can’t be used is left as it is, with a sentence that says why', async () => {
  const [damaged, incomplete, newer] = [await copy_of_data(), await copy_of_data(), await copy_of_data()];
  const [without_key, elsewhere] = [await copy_of_data(), await copy_of_data()];
  truncateSync(join(damaged, 'base', 'global', 'pg_control'), 0);
  truncateSync(join(without_key, 'cle-maitresse'), 0);
  writeFileSync(join(elsewhere, 'verrou'), '{"port": 1, "token": "x", "machine": "serveur"}');
  rmSync(join(incomplete, 'base'), { recursive: true });
  const data = await open(newer);
  await data.database.as_owner((tx) => tx.run(`insert into schema_files values ('migrations/99-demain.sql', 'x')`));
  await data.close();

  await expect(open(damaged)).rejects.toThrow(/endommagées/);
  await expect(open(incomplete)).rejects.toThrow(/ne contient pas de base de données/);
  await expect(open(without_key)).rejects.toThrow(/incomplètes/);
  await expect(open(newer)).rejects.toThrow(/autre version de zelu/);
  await expect(open(elsewhere)).rejects.toThrow(/depuis l’ordinateur « serveur »/);
  await expect(open(join(damaged, 'cle-maitresse', 'dedans'))).rejects.toThrow(/ne peut pas écrire/);
  expect(readdirSync(incomplete)).toEqual(['cle-maitresse']);
});
