import type {
  MainMessageChannel,
  MainMessages,
  PageMessageChannel,
  PageRequestChannel,
  PageRequests,
} from '#bridge/protocol/channels.ts';

/** What the main process needs from its host (Electron or Chromium). */
export type DesktopHost = {
  app: HostApp;
  windows: HostWindows;
  messages: HostMessages;
  secrets: HostSecrets;
  dialogs: HostDialogs;
  notifications: HostNotifications;
  updates: HostUpdates;
  /** Opens an address in the system's browser; fails when that can't be started. */
  open_external(address: string): Promise<void>;
};

export type HostApp = {
  readonly is_packaged: boolean;
  /** True where an application without windows keeps running and its icon opens one again (macOS). */
  readonly outlives_windows: boolean;
  /** Address of the page that was built with the application. */
  readonly built_page: string;
  readonly folders: { logs: string; resources: string; temporary: string };
  ready(): Promise<void>;
  set_user_model_id(id: string): void;
  on_activate(listener: () => void): void;
  on_last_window_closed(listener: () => void): void;
  quit(exit_code?: number): void;
  /** Starts the application again once this process has ended. */
  relaunch_after_quit(): void;
};

export type WindowOptions = { width: number; height: number; min_width: number; icon?: string };

export type HostWindow = {
  /** Unique id of the window's page; unchanged by a reload. */
  readonly page_id: number;
  is_open(): boolean;
  /** Loads a page. The window appears with it, or when it can't be loaded. */
  load(address: string): Promise<void>;
  /** Brings the window to the front, restoring it if it is minimised. */
  focus(): void;
  minimize(): void;
  toggle_maximize(): void;
  close(): void;
  is_maximized(): Promise<boolean>;
  /** The language that the page declares. */
  page_language(): Promise<string>;
  /** Does nothing once the window is closed. */
  send<C extends MainMessageChannel>(channel: C, ...values: MainMessages[C]): void;
  on_maximize_changed(listener: (maximized: boolean) => void): void;
  /** Called each time the page has loaded, reloads included. */
  on_loaded(listener: () => void): void;
  /** The page may not open windows or navigate away; the listener receives the blocked URL. */
  on_leaving(listener: (address: string) => void): void;
};

export type HostWindows = {
  /** Frameless where the platform can, its page sandboxed and given the bridge. */
  create(options: WindowOptions): Promise<HostWindow>;
  all(): HostWindow[];
  on_created(listener: (window: HostWindow) => void): void;
};

/** The sender of a message. Any frame of any page can send one, so it must be checked. */
export type MessageSender = { window: HostWindow | undefined; is_main_frame: boolean; address: string };

export type HostMessages = {
  on_message(channel: PageMessageChannel, listener: (sender: MessageSender, ...values: unknown[]) => void): void;
  /** A thrown error reaches the page as its message. */
  on_request<C extends PageRequestChannel>(
    channel: C,
    answer: (sender: MessageSender, ...values: unknown[]) => Promise<PageRequests[C]['reply']>,
  ): void;
};

export type HostSecrets = {
  /** Also false when the system would encrypt with a publicly known key. */
  is_available(): Promise<boolean>;
  encrypt(text: string): Promise<Buffer>;
  decrypt(bytes: Buffer): Promise<string>;
};

export type HostDialogs = {
  /** Paths of the chosen folders; empty if the user cancelled. */
  choose_folders(title: string, window: HostWindow): Promise<string[]>;
  show_error(title: string, text: string): void;
};

export type HostNotifications = {
  is_supported(): boolean;
  /** Shows a notification on behalf of a window. */
  show(notification: { title: string; body: string }, window: HostWindow, on_click: () => void): void;
};

export type UpdateLogLevel = 'info' | 'warn' | 'error';

/** Metadata of a downloaded update. Not validated. */
export type DownloadedUpdate = {
  version: unknown;
  release_notes: unknown;
  downloaded_file: unknown;
  files: unknown;
};

/**
 * Inactive until `start`. Updates are downloaded as soon as they are found; downgrades, pre-releases and web installers
 * are refused.
 */
export type HostUpdates = {
  start(options: {
    installs_on_quit: boolean;
    log: (level: UpdateLogLevel, message: unknown) => void;
    on_error: (error: Error) => void;
    on_downloaded: (update: DownloadedUpdate) => void;
  }): Promise<void>;
  check(): Promise<void>;
  /** Ends the application, installs without a window and starts the new version. */
  quit_and_install(): void;
};
