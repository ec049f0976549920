import { read_marks } from '#contract/kit/request-marks.ts';
import type { Answer, Operation } from './operation.ts';

/** Longer than anybody waits before trying again. */
const KEPT_MS = 600_000;

/**
 * For an operation that sends a letter. A form that is sent again, after a double press or a lost answer, gets the answer
 * to its first request: nothing is done twice. What was refused is done anew.
 */
export function answered_once(operation: Operation): Operation {
  const answers = new Map<string, Promise<Answer>>();
  return {
    ...operation,
    async perform(backend, member, body, headers = new Headers()) {
      const { creation_key } = read_marks(headers);
      if (!creation_key) return operation.perform(backend, member, body, headers);
      const id = JSON.stringify([member.user_id, creation_key, body]);
      const first = answers.get(id);
      if (first) {
        // The session may have ended since.
        await backend.database.as_reader(member, async () => {});
        return first;
      }
      const answer = operation.perform(backend, member, body, headers);
      answers.set(id, answer);
      answer.then(
        () => setTimeout(() => answers.delete(id), KEPT_MS).unref(),
        () => answers.delete(id),
      );
      return answer;
    },
  };
}
