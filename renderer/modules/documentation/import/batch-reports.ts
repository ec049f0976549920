import type { UploadFailureCode, UploadReport, UploadReportRequest } from '#contract/documents/uploads.ts';
import { type CallResult, is_retryable } from '#renderer/app/errors/capability-error.ts';

export const UPLOAD_ALIVE_INTERVAL_MS = 30_000;
export const REPORT_RETRY_MS = 5000;
const REPORT_SLICE = 200;

export type SendReport = (request: UploadReportRequest) => Promise<CallResult<unknown>>;

export function* report_slices(items: readonly UploadReport[]): Generator<UploadReportRequest> {
  for (let start = 0; start < items.length; start += REPORT_SLICE) {
    yield { report_uploads: true, items: items.slice(start, start + REPORT_SLICE) };
  }
}

/** Tells the back end which reserved uploads are still coming, and which never will. */
export class UploadReports {
  /** The reserved documents whose upload has neither succeeded nor been reported failed. */
  readonly live = new Set<string>();
  /** Failures that the back end has not acknowledged yet. */
  private readonly unreported = new Map<string, UploadFailureCode>();
  private alive_timer?: ReturnType<typeof setTimeout>;
  private retry_timer?: ReturnType<typeof setTimeout>;
  private readonly sender: () => SendReport | undefined;

  constructor(sender: () => SendReport | undefined) {
    this.sender = sender;
  }

  /** What the back end has to know when the page goes away: it still expects these files. */
  get last_reports(): UploadReport[] {
    const given_up = [...this.live].map((id) => [id, 'ENVOI_NON_ABOUTI'] as const);
    return [...given_up, ...this.unreported].map(([document_id, code]) => ({ document_id, etat: 'echec', code }));
  }

  keep_alive(ids: readonly string[]): void {
    for (const id of ids) {
      this.unreported.delete(id);
      this.live.add(id);
    }
    if (this.alive_timer === undefined) this.schedule_alive();
  }

  /** The next one is timed from the answer: a browser holds back the repeated timers of a hidden window. */
  private schedule_alive(): void {
    if (this.live.size === 0) return;
    const own = setTimeout(async () => {
      await this.report_alive();
      if (this.alive_timer === own) this.schedule_alive();
    }, UPLOAD_ALIVE_INTERVAL_MS);
    this.alive_timer = own;
  }

  async report_alive(): Promise<void> {
    await this.send([...this.live].map((document_id) => ({ document_id, etat: 'vivant' })));
  }

  /** Nothing more is reported about this document. */
  release(id: string): void {
    this.unreported.delete(id);
    this.live.delete(id);
    if (this.live.size > 0) return;
    clearTimeout(this.alive_timer);
    this.alive_timer = undefined;
  }

  /** Reports those of the uploads that are still live, so that none is reported twice. */
  fail_live(ids: Iterable<string | undefined>, code: UploadFailureCode): void {
    const live = [...ids].filter((id): id is string => id !== undefined && this.live.has(id));
    this.fail(live, code);
  }

  fail(ids: readonly string[], code: UploadFailureCode): void {
    for (const id of ids) {
      this.release(id);
      this.unreported.set(id, code);
    }
    void this.deliver(ids);
  }

  /** Has the document that was reserved for a file removed. */
  async discard(id: string): Promise<void> {
    this.release(id);
    this.unreported.set(id, 'ENVOI_ECARTE');
    await this.deliver([id]);
  }

  /** Stops retrying: once the user has signed out, no report can get through. */
  give_up(): void {
    this.unreported.clear();
    clearTimeout(this.retry_timer);
    this.retry_timer = undefined;
  }

  /**
   * The outage that fails an upload usually fails its report too. Without another try, its row would look pending
   * until the back end gives up on it, many minutes later.
   */
  private async deliver(ids: readonly string[]): Promise<void> {
    const items = ids.flatMap((document_id): UploadReport[] => {
      const code = this.unreported.get(document_id);
      return code ? [{ document_id, etat: 'echec', code }] : [];
    });
    if (await this.send(items)) {
      for (const id of ids) this.unreported.delete(id);
    } else if (this.unreported.size > 0) {
      this.retry_timer ??= setTimeout(() => {
        this.retry_timer = undefined;
        void this.deliver([...this.unreported.keys()]);
      }, REPORT_RETRY_MS);
    }
  }

  /** False when sending the same report later could succeed. */
  private async send(items: readonly UploadReport[]): Promise<boolean> {
    for (const request of report_slices(items)) {
      const result = await this.sender()?.(request).catch(() => undefined);
      if (result?.ok === false && (is_retryable(result.error) || result.error.code === 'disk_full')) return false;
    }
    return true;
  }
}
