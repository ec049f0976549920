import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react';
import { confirmed_process_by_id } from '#renderer/manifest/projection-lookups.ts';
import { assert_secret_process_inputs } from '#renderer/manifest/runtime/confirmed-process-inputs.ts';
import type { ProcessusConfirmeDeclareProps } from './dialog-props.ts';
import { DialogSession } from './dialog-session.ts';
import { draft_summary } from './dialog-state.ts';
import { enrich_rows } from './process-sources.ts';

/** Ties a session to a component's life. Throws when the process is unknown or would expose a secret. */
export function useDialogSession(props: ProcessusConfirmeDeclareProps): DialogSession {
  const { process_id, open, close_request = 0 } = props;
  const process = confirmed_process_by_id(process_id);
  assert_secret_process_inputs(process, props.process_adapters);
  if (process.rows_input?.fields.some(({ write_only_secret }) => write_only_secret)) {
    throw new Error('Un secret en écriture seule est interdit dans les lignes du processus');
  }

  const [session] = useState(() => new DialogSession(process, props));
  session.process = process;
  session.props = props;
  const state = useSyncExternalStore(session.subscribe, () => session.state);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another process starts from a clean state.
  useLayoutEffect(() => {
    if (open) session.reset();
    return () => session.abandon();
  }, [session, open, process_id]);

  // A request made before this dialog was mounted is not meant for it.
  const handled_request = useRef(close_request);
  useEffect(() => {
    let is_cancelled = false;
    queueMicrotask(() => {
      if (is_cancelled || handled_request.current === close_request) return;
      handled_request.current = close_request;
      if (close_request !== 0) session.close();
    });
    return () => {
      is_cancelled = true;
    };
  }, [session, close_request]);

  const enriches = open && props.client_enrich !== undefined;
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs again after each change of the sources.
  useEffect(() => {
    if (!enriches) return;
    const controller = new AbortController();
    const tick = setTimeout(() => void enrich_rows(session, controller.signal));
    return () => {
      clearTimeout(tick);
      controller.abort();
    };
  }, [session, enriches, state.sources_revision]);

  const report_draft = useEffectEvent(() => props.onDraftChange?.(draft_summary(session.state)));
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are the parts of the state that the summary reads.
  useEffect(() => {
    report_draft();
  }, [state.rows, state.batch, state.results, state.text, state.previewed_key, state.running]);

  return session;
}
