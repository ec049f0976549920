import { publish_bridge } from './bridge.ts';
import type { RequestOutcome } from './protocol/outcome.ts';

type Listener = (event: unknown, ...values: unknown[]) => void;

/** What a sandboxed window lets its first script have of Electron. */
declare const require: (name: 'electron') => {
  contextBridge: { exposeInMainWorld(name: string, object: object): void };
  ipcRenderer: {
    send(channel: string, ...values: unknown[]): void;
    invoke(channel: string, ...values: unknown[]): Promise<RequestOutcome>;
    on(channel: string, listener: Listener): void;
    removeListener(channel: string, listener: Listener): unknown;
  };
  webUtils: { getPathForFile(file: File): string };
};

const { contextBridge, ipcRenderer, webUtils } = require('electron');

publish_bridge({
  send: (channel, values) => ipcRenderer.send(channel, ...values),
  request: (channel, values) => ipcRenderer.invoke(channel, ...values),
  listen: (channel, listener) => {
    const without_event: Listener = (_event, ...values) => listener(...values);
    ipcRenderer.on(channel, without_event);
    // Without a value: the page would be handed what Electron returns, its whole way to the main process.
    return () => {
      ipcRenderer.removeListener(channel, without_event);
    };
  },
  path_of_file: (file) => webUtils.getPathForFile(file),
  publish: (name, object) => contextBridge.exposeInMainWorld(name, object),
});
