/** While other tasks want to go on, those that can wait get one turn in so many. */
const TURNS_FOR_ONE = 10;

type Resume = () => void;

const [urgent, patient]: [Resume[], Resume[]] = [[], []];
let turns = 0;

/**
 * To be awaited before each piece of background work that keeps this process or its database busy. Tasks go on one at a
 * time, and waiting requests go between them: ten tasks hold nobody up for longer than one does.
 */
export function next_turn(can_wait = false): Promise<void> {
  return new Promise((resume) => {
    if (urgent.length + patient.length === 0) setImmediate(let_one_go_on);
    (can_wait ? patient : urgent).push(resume);
  });
}

function let_one_go_on(): void {
  turns += 1;
  const [first, second] = turns % TURNS_FOR_ONE === 0 ? [patient, urgent] : [urgent, patient];
  const resume = first.shift() ?? second.shift();
  resume?.();
  if (urgent.length + patient.length > 0) setImmediate(let_one_go_on);
}
