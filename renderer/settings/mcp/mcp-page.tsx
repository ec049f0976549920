import { useCallback, useState } from 'react';
import { createPortal } from 'react-dom';
import { copy_text } from '#renderer/ui/copy-text.ts';
import { useFullscreenStage } from '#renderer/ui/settings-dataset.tsx';
import { ConnectionGuide } from './connection-guide.tsx';
import { address_marks, type CopyKey, type CopyMarks, marks_after_copy } from './copy-marks.ts';
import { McpCredentialsSection } from './credentials-section.tsx';
import { type McpSecretDisplay, McpSecretPanel } from './secret-panel.tsx';
import { McpToolSwitches } from './tool-switches.tsx';

/** How to connect an external assistant, the firm's credentials, and the tools that assistants may use. */
export function McpSettings() {
  const [secret, set_secret] = useState<McpSecretDisplay | null>(null);
  const [marks, set_marks] = useState<CopyMarks>({ copied: null, failed: null });

  const show_secret = useCallback((next: McpSecretDisplay | null) => {
    set_secret(next);
    set_marks(address_marks);
  }, []);
  async function copy(key: CopyKey, value: string) {
    const is_copied = await copy_text(value);
    set_marks((current) => marks_after_copy(current, key, is_copied));
  }

  // A tab that shows the credentials table alone hides the rest of the page: the secret must follow the table there.
  const stage = useFullscreenStage();
  const panel = <McpSecretPanel {...marks} secret={secret} onCopy={copy} onHide={() => show_secret(null)} />;

  return (
    <section data-slot="mcp-settings" className="flex flex-col gap-4">
      <ConnectionGuide {...marks} onCopy={copy} />
      {stage && secret ? createPortal(<div className="order-first shrink-0 p-3">{panel}</div>, stage) : panel}
      <McpCredentialsSection onSecret={show_secret} />
      <McpToolSwitches />
    </section>
  );
}
