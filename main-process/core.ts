import type { DesktopShell } from '@platform/shell/contract';
import type { ClientFolders } from './files/folders';
import type { Print } from './logs/logger';
import type { LocalConfigFile } from './settings/local-config';
import type { LocalStore } from './settings/local-store';

/** How a run of the client ends; all but `quit` are followed by the next one. */
export type Outcome = 'quit' | 'restart' | 'crashed';

/** Services that the main process has before its first window. */
export interface Core {
  shell: DesktopShell;
  store: LocalStore;
  config: LocalConfigFile;
  folders: ClientFolders;
  /** Where the program lies; static files are below it. */
  programFolder: string;
  /** Built pages. */
  pagesFolder: string;
  isHeadless: boolean;
  print: Print;
  /** Folders whose files pages may read. */
  readableFolders: string[];
  /** Runs a promise without awaiting it; a rejection is logged. */
  follow(work: Promise<unknown> | void): void;
  /** Ends this run of the client whatever its windows say. */
  end(how: Outcome): void;
}
