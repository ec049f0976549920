/** A count has no unit. */
type Unit = '' | '%' | 'ms' | 'MB' | 'kB' | '/s' | '/min';
type Measure = () => Promise<number> | number;

/** One figure. */
export type Measurement = { name: string; unit: Unit; measure: Measure };

/** Two things measured in turns, so that a busy machine slows both alike. The ratio is the first over the second. */
export type Comparison = {
  name: string;
  unit: Unit;
  sides: [Side, Side];
  /** How often each side is measured; the median counts. 5 by default. */
  runs?: number;
};
export type Side = { name: string; measure: Measure };

export type Subject = Measurement | Comparison;

/** Milliseconds that a piece of work takes. */
export async function time_of(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** The median of several runs, which one slow moment of the machine doesn't move. */
export async function median_time(runs: number, work: () => unknown): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < runs; run += 1) times.push(await time_of(work));
  return median(times);
}

/** Measures a subject and returns its line of the report. */
export async function report_line(subject: Subject): Promise<string> {
  const line = (value: number) => `${figure(value).padStart(8)} ${subject.unit.padEnd(3)} ${subject.name}`;
  if ('measure' in subject) return line(await subject.measure());

  const [first, second] = subject.sides;
  const firsts: number[] = [];
  const seconds: number[] = [];
  for (let run = 0; run < (subject.runs ?? 5); run += 1) {
    firsts.push(await first.measure());
    seconds.push(await second.measure());
  }
  const [a, b] = [median(firsts), median(seconds)];
  return `${line(a)}, ${first.name}; ${second.name}: ${`${figure(b)} ${subject.unit}`.trim()}; ratio ${(a / b).toFixed(2)}`;
}

const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
const figure = (value: number) => value.toFixed(value < 100 ? 1 : 0);
