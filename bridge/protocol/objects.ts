import type {
  BridgeInvokeChannel,
  BridgeListenChannel,
  BridgeSendChannel,
  MainMessages,
  PageMessages,
  PageRequests,
} from './channels.ts';
import type { ImportFileContent, ImportFolderChoice, UpdateInstallState } from './payloads.ts';

export type Unsubscribe = () => void;

export type MessageBridge = {
  send<C extends BridgeSendChannel>(channel: C, ...values: PageMessages[C]): void;
  on<C extends BridgeListenChannel>(
    channel: C,
    listener: (event: unknown, ...values: MainMessages[C]) => void,
  ): Unsubscribe;
  invoke<C extends BridgeInvokeChannel>(
    channel: C,
    ...values: PageRequests[C]['arguments']
  ): Promise<PageRequests[C]['reply']>;
};

export type SecureCache = {
  isAvailable(): Promise<boolean>;
  encrypt(text: string): Promise<string>;
  decrypt(base64: string): Promise<string>;
};

export type ImportFichiers = {
  choisir(mode: string): Promise<ImportFolderChoice>;
  /** Reads a file of a folder chosen in this window, by the path of its `ImportEntry`. */
  lire(chemin: string): Promise<ImportFileContent>;
  /** The long name of a dropped file that Windows gave under its short one; null in every other case. */
  nomLong(fichier: File): Promise<string | null>;
};

export type MisesAJour = {
  surPrete(callback: (version: string | null, notes: string[]) => void): Unsubscribe;
  surEtat(callback: (state: UpdateInstallState) => void): Unsubscribe;
  redemarrerEtInstaller(): void;
};

export type BridgeObjects = {
  messageBridge: MessageBridge;
  secureCache: SecureCache;
  importFichiers: ImportFichiers;
  misesAJour: MisesAJour;
};

declare global {
  /** Present in the desktop application, absent in an ordinary browser. */
  interface Window extends Partial<BridgeObjects> {}
}
