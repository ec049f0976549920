import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';
import { find_chromium } from '../../scripts/chromium.mjs';
import { open_firm } from '../firms.ts';
import { contract_subjects } from './contracts.ts';
import { loading_subjects } from './loading.ts';
import type { Subject } from './measure.ts';
import { session_subjects } from './session.ts';

const EMAIL = 'mesure@cabinet.fr';
const data_folder = mkdtempSync(join(tmpdir(), 'zelu-mesure-'));
const { back_end, origin } = await start_back_end();
await open_firm({ origin, data_folder }, 'Cabinet de mesure', EMAIL);
const browser = await chromium.launch({ executablePath: find_chromium() });
const page = await browser.newPage();

await report(session_subjects({ page, origin, email: EMAIL, back_end_pid: back_end.pid ?? 0 }));
await report(await loading_subjects(page, data_folder));
await report(contract_subjects());

await browser.close();
back_end.kill('SIGTERM');
await once(back_end, 'exit');
rmSync(data_folder, { recursive: true, force: true });

/** In a process of its own, as it runs for a user. */
async function start_back_end(): Promise<{ back_end: ChildProcess; origin: string }> {
  const start = fileURLToPath(new URL('../../backend/start.ts', import.meta.url));
  const back_end = spawn(process.execPath, [...process.execArgv, start], {
    env: { ...process.env, ZELU_DATA: data_folder, ZELU_PORT: '0', ZELU_SANS_DEMONSTRATION: '1' },
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  });
  const [message] = await once(back_end, 'message');
  return { back_end, origin: message.origin };
}

async function report(subjects: Subject[]): Promise<void> {
  for (const { name, unit, measure } of subjects) {
    const value = await measure();
    const digits = value < 10 ? 1 : 0;
    console.log(`${value.toFixed(digits).padStart(8)} ${unit.padEnd(3)} ${name}`);
  }
}
