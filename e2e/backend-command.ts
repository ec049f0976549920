import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { fileURLToPath } from 'node:url';
import { at_the_end } from './at-the-end.ts';

const START = fileURLToPath(new URL('../backend/start.ts', import.meta.url));

export type Environment = Record<string, string | undefined>;
export type BackendCommand = ReturnType<typeof run_backend_command>;

/** The real command in a process of its own, killed when the test file ends. `ended` gives its exit code and signal. */
export function run_backend_command(environment: Environment, program = [START]) {
  const child = spawn(process.execPath, ['--import', 'tsx', ...program], {
    env: { ...process.env, ZELU_PORT: '0', ZELU_SANS_DEMONSTRATION: '1', ...environment },
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  });
  const command = { child, output: '', errors: '', origin: '', ended: once(child, 'exit') };
  at_the_end(() => child.kill('SIGKILL') && command.ended);
  child.stdout?.on('data', (text) => {
    command.output += text;
  });
  child.stderr?.on('data', (text) => {
    command.errors += text;
  });
  return command;
}

/** Resolves once it answers at `origin`. */
export async function start_backend_command(environment: Environment): Promise<BackendCommand> {
  const command = run_backend_command(environment);
  const [message] = await Promise.race([once(command.child, 'message'), command.ended.then(() => [undefined])]);
  if (!message) throw new Error(command.errors);
  command.origin = String(message.origin);
  return command;
}
