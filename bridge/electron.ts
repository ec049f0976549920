import { publish_bridge } from './bridge.ts';
import type { RequestOutcome } from './protocol/outcome.ts';

type Listener = (event: unknown, ...values: unknown[]) => void;

/** The part of Electron that a sandboxed preload script can use. */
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
    // Must return nothing: Electron's return value would give the page full access to the main process.
    return () => {
      ipcRenderer.removeListener(channel, without_event);
    };
  },
  path_of_file: (file) => webUtils.getPathForFile(file),
  publish: (name, object) => contextBridge.exposeInMainWorld(name, object),
});
