import type { Process, Run } from './process.ts';
import type { Survey, SurveyQuestion } from './survey.ts';

/** What the run knows of the text. Whichever process needs it first asks for all of it. */
export async function survey_of(run: Run): Promise<Survey> {
  run.memory.survey ??= await survey_again(run, { outline: run.document.outline });
  return run.memory.survey;
}

export async function survey_again(run: Run, question: Pick<SurveyQuestion, 'outline' | 'struck_out'>) {
  const { title, page_starts } = run.document;
  const labels = run.labels.map(({ wording }) => wording);
  const survey = await run.read('survey', { title, page_starts, labels, ...question });
  run.memory.survey = survey;
  return survey;
}

/** The passages live in memory until the last step. */
export const chunking: Process = async (run) => ({
  metrics: { chunks_count: (await survey_of(run)).passages.length },
});
