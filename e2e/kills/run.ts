// Kills a back end at work many times: `node --import tsx e2e/kills/run.ts [kills]`. The tests do it a few times only.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { kill_while_depositing } from './kill-while-depositing.ts';

const kills = Number(process.argv[2] ?? 100);
const data_folder = mkdtempSync(join(tmpdir(), 'zelu-kills-'));
const { answered, stored, faults } = await kill_while_depositing({ data_folder }, kills);
console.log(`${kills} kills, ${answered} deposits answered, ${stored} documents stored, ${faults.length} faults`);
if (faults.length > 0) console.log([...faults, `The data stay in ${data_folder}.`].join('\n'));
else rmSync(data_folder, { recursive: true });
process.exit(faults.length > 0 ? 1 : 0);
