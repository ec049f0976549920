/*
 * Adapts Electron's IPC to the host's message interface, giving listeners and answers a
 * description of the sender in place of the raw event.
 */
import { type IpcMainEvent, type IpcMainInvokeEvent, ipcMain } from 'electron';
import type { RequestOutcome } from '#bridge/protocol/outcome.ts';
import { thrown_message } from '../../thrown-message.ts';
import type { HostMessages, MessageSender } from '../types.ts';
import type { ElectronWindows } from './windows.ts';

export function create_messages(windows: ElectronWindows): HostMessages {
  // The frame may be gone by now: it then counts as no main frame, with an empty address.
  const sender_of = ({ sender, senderFrame: frame }: IpcMainEvent | IpcMainInvokeEvent): MessageSender => ({
    window: windows.window_of(sender),
    is_main_frame: frame?.parent === null,
    address: frame?.url ?? '',
  });

  return {
    on_message: (channel, listener) => {
      ipcMain.on(channel, (event, ...values) => listener(sender_of(event), ...values));
    },
    on_request: (channel, answer) => {
      // Errors are returned as outcomes, not thrown. Electron accepts one handler per channel, and
      // a second registration throws.
      ipcMain.handle(channel, async (event, ...values): Promise<RequestOutcome> => {
        try {
          return { ok: true, reply: await answer(sender_of(event), ...values) };
        } catch (error) {
          return { ok: false, message: thrown_message(error) };
        }
      });
    },
  };
}
