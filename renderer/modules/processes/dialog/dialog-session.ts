import type { ConfirmedProcess } from '#renderer/core/processes/types.ts';
import type { ProcessusConfirmeDeclareProps } from './dialog-props.ts';
import { type DialogState, first_state, first_values, has_secrets, type SourceRow } from './dialog-state.ts';

/**
 * The state of one mounted dialog. Changes apply at once, so that a second click, or an operation that resumes after
 * an `await`, always sees the current state and the latest props.
 */
export class DialogSession {
  process: ConfirmedProcess;
  props: ProcessusConfirmeDeclareProps;
  state: DialogState;
  #secrets: Record<string, string> = {};
  #generation = 0;
  #last_row_key = 0;
  readonly #listeners = new Set<() => void>();
  /** What the form creates is found by it when the form is sent again. */
  creation_key = crypto.randomUUID();

  constructor(process: ConfirmedProcess, props: ProcessusConfirmeDeclareProps) {
    this.process = process;
    this.props = props;
    this.state = first_state(this);
  }

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  set(changes: Partial<DialogState>): void {
    this.state = { ...this.state, ...changes };
    for (const listener of this.#listeners) listener();
  }

  change_row(key: string, change: (row: SourceRow) => SourceRow): void {
    this.set({ rows: this.state.rows.map((row) => (row.key === key ? change(row) : row)) });
  }

  set_sources(rows: readonly SourceRow[], changes?: Partial<DialogState>): void {
    this.set({ ...changes, rows, sources_revision: this.state.sources_revision + 1 });
  }

  new_row_key(): string {
    return String(++this.#last_row_key);
  }

  /** Returns a test that stays true until the dialog closes or opens again. */
  watch_generation(): () => boolean {
    const noted = this.#generation;
    return () => noted === this.#generation;
  }

  commit_field(key: string, value: unknown): void {
    const { values, filled_secrets } = this.state;
    if (this.process.fields.some((field) => field.key === key && field.write_only_secret)) {
      const secret = String(value ?? '');
      this.#secrets[key] = secret;
      this.set({ error: undefined, filled_secrets: { ...filled_secrets, [key]: secret.trim() !== '' } });
    } else {
      this.set({ error: undefined, values: { ...values, [key]: value } });
    }
  }

  values_with_secrets(): Record<string, unknown> {
    return { ...this.state.values, ...this.#secrets };
  }

  clear_secrets({ reset_form }: { reset_form: boolean }): void {
    if (!has_secrets(this.process)) return;
    this.#secrets = {};
    const secret_reset_key = this.state.secret_reset_key + 1;
    this.set({ filled_secrets: {}, secret_reset_key, ...(reset_form && { values: first_values(this) }) });
  }

  /** Drops the secrets, and the answers of the operations that are under way. */
  abandon(): void {
    this.#secrets = {};
    this.#generation++;
  }

  reset(): void {
    this.abandon();
    this.creation_key = crypto.randomUUID();
    const { secret_reset_key, sources_revision } = this.state;
    this.state = first_state(this);
    this.set({ secret_reset_key: secret_reset_key + 1, sources_revision: sources_revision + 1 });
  }

  close(): void {
    const { onOpenChange, onCancel, creation } = this.props;
    if (this.state.running && !onCancel) return;
    if (onOpenChange(false) === false) return;
    this.clear_secrets({ reset_form: true });
    this.abandon();
    onCancel?.();
    if (!creation) return;
    this.set_sources([], {
      results: undefined,
      text: '',
      previewed_key: undefined,
      notice: undefined,
      draft_edits: {},
      selected_keys: [],
      batch: false,
      running: false,
      preparing: false,
    });
  }
}
