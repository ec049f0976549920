import type {
  GscAuthorizeRequest,
  GscAuthorizeResult,
  ImportFileContent,
  ImportFolderChoice,
  NotifyActivatePayload,
  NotifyShowPayload,
  UpdateAnnouncement,
  UpdateInstallState,
} from './payloads.ts';

/** One-way messages from the page, each with its arguments. */
export type PageMessages = {
  'window:minimize': [];
  'window:toggle-maximize': [];
  'window:close': [];
  'window:new': [];
  'window:request-state': [];
  'notify:show': [NotifyShowPayload];
  'updates:install': [];
};

/** Requests of the page that the main process answers. */
export type PageRequests = {
  'secure-cache:available': { arguments: []; reply: boolean };
  'secure-cache:encrypt': { arguments: [string]; reply: string };
  'secure-cache:decrypt': { arguments: [string]; reply: string };
  'import:choose': { arguments: [string]; reply: ImportFolderChoice };
  'import:read': { arguments: [string]; reply: ImportFileContent };
  'import:long-name': { arguments: [string]; reply: string | null };
  'gsc-oauth:authorize': { arguments: [GscAuthorizeRequest]; reply: GscAuthorizeResult };
};

/** One-way messages from the main process to one page. */
export type MainMessages = {
  'window:maximize-changed': [boolean];
  'notify:activate': [NotifyActivatePayload];
  'updates:ready': [UpdateAnnouncement];
  'updates:state': [UpdateInstallState];
};

export type PageMessageChannel = keyof PageMessages;
export type PageRequestChannel = keyof PageRequests;
export type MainMessageChannel = keyof MainMessages;

/** The channels that the page may use through `messageBridge`; every other one has its own bridge function. */
export const MESSAGE_BRIDGE_CHANNELS = {
  send: [
    'window:minimize',
    'window:toggle-maximize',
    'window:close',
    'window:new',
    'window:request-state',
    'notify:show',
  ],
  invoke: ['gsc-oauth:authorize'],
  on: ['window:maximize-changed', 'notify:activate'],
} as const satisfies {
  send: readonly PageMessageChannel[];
  invoke: readonly PageRequestChannel[];
  on: readonly MainMessageChannel[];
};

export type BridgeSendChannel = (typeof MESSAGE_BRIDGE_CHANNELS.send)[number];
export type BridgeInvokeChannel = (typeof MESSAGE_BRIDGE_CHANNELS.invoke)[number];
export type BridgeListenChannel = (typeof MESSAGE_BRIDGE_CHANNELS.on)[number];
