import type { AvPlatform } from '@platform/av-engine';
import type { ImClient, ImClientOptions } from '@platform/im';
import type {
  FileStorage,
  ObjectStorageOptions,
  SecondProviderOptions,
  SecondStorage,
  VideoStorage,
} from '@platform/storage';
import type { BoardSettings, Whiteboard } from '@platform/whiteboard';

type WithoutServer<Options> = Omit<Options, 'server'>;

/** The real-time and storage services of one provider. Each is loaded when it is first asked for. */
export interface Cloud {
  /** Loads what every class needs, so that it is there when it is asked for. */
  loadForClass(): Promise<unknown>;
  createImClient(options: WithoutServer<ImClientOptions>): Promise<ImClient>;
  createAvPlatform(): Promise<AvPlatform>;
  createBoard(settings: WithoutServer<BoardSettings>): Promise<Whiteboard>;
  createStorage(options: WithoutServer<ObjectStorageOptions>): Promise<FileStorage>;
  createSecondStorage(options: WithoutServer<SecondProviderOptions>): Promise<SecondStorage>;
  createVideoUploader(): Promise<VideoStorage>;
}
