import { randomUUID } from 'node:crypto';
import type { Page } from 'playwright-core';
import { build_page } from '../../scripts/build-page.mjs';
import type { Bench } from './bench.ts';
import { open_firm_of, show_first_rows } from './library.bench.ts';
import { type Subject, time_of } from './measure.ts';

const FILES = 200;
const FEW_DOCUMENTS = 100;
const MANY_DOCUMENTS = 10_000;

export async function subjects(bench: Bench): Promise<Subject[]> {
  await build_page();
  const side = async (documents: number) => {
    const firm = await open_firm_of(bench, documents);
    async function measure() {
      await show_first_rows(firm);
      const time = await import_batch(firm.page);
      // Stops the polling, which would slow the other side down.
      await firm.page.goto('about:blank');
      return time;
    }
    return { name: `into ${documents} documents`, measure };
  };
  return [
    {
      name: `a batch of ${FILES} texts, from the click to its notice`,
      unit: 'ms',
      runs: 1,
      sides: [await side(MANY_DOCUMENTS), await side(FEW_DOCUMENTS)],
    },
  ];
}

async function import_batch(page: Page): Promise<number> {
  const files = Array.from({ length: FILES }, (_, index) => ({
    name: `piece-${index}.txt`,
    mimeType: 'text/plain',
    buffer: Buffer.from(Array.from({ length: 50 }, () => randomUUID()).join(' ')),
  }));
  await page.getByRole('button', { name: 'Ajouter des documents' }).first().click();
  await page.locator('#ingest-dialog-file').setInputFiles(files);
  await page.getByRole('button', { name: `Ajouter (${FILES})` }).click({ timeout: 120_000 });
  return time_of(() => page.getByText(`${FILES} documents ajoutés`, { exact: true }).waitFor({ timeout: 600_000 }));
}
