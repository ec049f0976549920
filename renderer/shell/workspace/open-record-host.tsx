import { useCallback, useEffect } from 'react';
import { find_record_opener } from '#renderer/core/views/cells/record-openers.ts';
import { useOpenRecordRequest, useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import type { OpenRecordRequest } from '#renderer/shell/state/types.ts';

/** Serves the pending request to open a row, with the opener that is registered for its table. */
export function OpenRecordRequestHost() {
  const request = useOpenRecordRequest();
  return request && <RequestOpener key={request.nonce} request={request} />;
}

function RequestOpener({ request }: { request: OpenRecordRequest }) {
  const { ackOpenRecord, closeSettings } = useShellActions();
  const { table, nonce } = request;
  const Opener = find_record_opener(table);

  useEffect(() => {
    if (!Opener) ackOpenRecord(nonce);
  }, [Opener, nonce, ackOpenRecord]);

  const done = useCallback(() => {
    ackOpenRecord(nonce);
    // A record opened from a table of the settings would otherwise stay hidden behind them.
    closeSettings();
  }, [nonce, ackOpenRecord, closeSettings]);

  return Opener && <Opener request={request} done={done} />;
}
