import { parsedJson } from '@common/parsed-json';
import { untilAccepted, untilAnswered } from '@foundation/http';
import { publicClassReport } from '@foundation/reports';
import { LocalStore } from '@foundation/settings';
import { Turns } from '@foundation/utilities/turns';
import { publicClassIpc } from '../../bridge';
import { useBeautyModule } from '../../store';
import { liveCommands } from '../api';
import {
  ACCOUNT_KEY,
  addBackground,
  computerPictures,
  hasAccountPicture,
  readablePath,
  writeBackground,
} from './background-pictures';

type Fields = Record<string, unknown>;

export interface AccountServices {
  uploads: { store(file: File): Promise<string> };
}

const MOST_PICTURES = 10;
const DOWNLOAD_MS = 15_000;
/** Its settings that are stored apart. */
const BEAUTY = 'beauty';
const BACKGROUND = 'background';

/** A record, or its JSON text. */
function recordOf(value: unknown): Fields | undefined {
  const record = parsedJson(value);
  return typeof record === 'object' && record !== null ? (record as Fields) : undefined;
}

/** Beauty and backgrounds that follow a teacher to another computer, where the shop has that. */
export class AccountSettings {
  private readonly turns = new Turns();
  private readonly downloads = new Map<string, Promise<void>>();
  /** What the teacher has changed since the entry outweighs an answer that comes late. */
  private readonly changed = new Set<string>();
  /** The server's settings are still to come. */
  isAwaited = false;

  constructor(private readonly services: AccountServices) {}

  get isUsed(): boolean {
    return useBeautyModule().abvbUserConfig;
  }

  get isFull(): boolean {
    return this.isUsed && Object.keys(useBeautyModule().uploadBgMap).length >= MOST_PICTURES;
  }

  /** Brings the server's settings to this computer; after a failure its own ones count until `catchUp`. */
  async load(): Promise<void> {
    if (!this.isUsed) return;
    try {
      await this.read();
    } catch (error) {
      publicClassIpc.consoleLog(error, 'warn');
      this.isAwaited = true;
    }
  }

  /** Resolves once the server's settings are here, and those that were changed meanwhile are there. */
  async catchUp(): Promise<void> {
    await untilAccepted(() => this.read({ isLate: true }));
    this.isAwaited = false;
    if (this.changed.has(BEAUTY)) this.keepBeauty(LocalStore.getSingleData('isUseBeauty') === true);
    if (!this.changed.has(BACKGROUND)) return;
    const isHereAlone = computerPictures().some(({ key }) => key === this.background);
    if (isHereAlone) await this.adoptPicture();
    else this.keepBackground(this.background);
  }

  private async read({ isLate = false } = {}): Promise<void> {
    // An account without settings may have no record.
    const { beauty_conf_info, background_info } = (await liveCommands.getUserClientConf()) ?? {};
    const beautyConfig = recordOf(beauty_conf_info);
    const background = recordOf(background_info) ?? {};
    this.listPictures(Array.isArray(background.file_list) ? background.file_list : []);
    // Perhaps she is on air by now: viewers would see the room behind her, and another face.
    const isShown = isLate && this.background !== '';
    if (!isShown && !this.changed.has(BACKGROUND)) {
      LocalStore.setData({ virtualBgState: String(background.use_background ?? '') });
      if (background_info) publicClassReport({ content: '虚拟背景用户配置初始化完成' });
    }
    const isBeautified = isLate && LocalStore.getSingleData('isUseBeauty') === true;
    if (isBeautified || this.changed.has(BEAUTY)) return;
    LocalStore.setData({ isUseBeauty: Boolean(beautyConfig) });
    if (beautyConfig) LocalStore.setData({ beautyConfig });
  }

  private get background(): string {
    return LocalStore.getSingleData('virtualBgState') ?? '';
  }

  private listPictures(list: unknown[]): void {
    const files = list
      .map((entry) => recordOf(entry) ?? {})
      .map(({ upload_time, img_url }) => ({ name: String(upload_time), path: String(img_url) }))
      .filter(({ name }) => ACCOUNT_KEY.test(name) && !this.changed.has(name));
    if (files.length > 0) publicClassReport({ content: '虚拟背景图片开始转码' });
    const beauty = useBeautyModule();
    const added = Object.entries(beauty.uploadBgMap).filter(([name]) => this.changed.has(name));
    beauty.uploadBgMap = Object.fromEntries([
      ...files.map((file) => [file.name, { ...file, localPath: null }]),
      ...added,
    ]);
    for (const { name } of files) if (!hasAccountPicture(name)) void this.download(name);
  }

  /** Brings a picture to this computer, if it can be had; simultaneous calls share one download. */
  private download(key: string): Promise<void> {
    const running = this.downloads.get(key);
    if (running) return running;
    const download = this.fetchPicture(key)
      .catch(publicClassIpc.logFailure)
      .finally(() => this.downloads.delete(key));
    this.downloads.set(key, download);
    return download;
  }

  private async fetchPicture(key: string): Promise<void> {
    const address = useBeautyModule().uploadBgMap[key]?.path;
    if (!address) return;
    const answer = await fetch(address, { signal: AbortSignal.timeout(DOWNLOAD_MS) });
    if (!answer.ok) throw new Error(`The background could not be loaded: ${answer.status}`);
    await writeBackground(await answer.blob(), key, true);
  }

  /** The file of a background; undefined when it is lost, and can't be fetched again either. */
  async findPicture(key: string): Promise<string | undefined> {
    const path = await readablePath(key);
    if (path || !this.isUsed) return path;
    await this.download(key);
    return readablePath(key);
  }

  /** Of several changes about the same thing only the latest has to arrive. */
  private tell(about: string, send: () => Promise<unknown>): void {
    this.changed.add(about);
    if (!this.isUsed) return;
    this.turns.take(about, (isLatest) => untilAnswered(send, isLatest)).catch(publicClassIpc.logFailure);
  }

  private tellBackground(about: string, background: Fields): void {
    const background_info = JSON.stringify(background);
    this.tell(about, () => liveCommands.saveUserClientConf({ background_info }));
  }

  keepBeauty(isOn: boolean): void {
    const beauty_conf_info = JSON.stringify(LocalStore.getSingleData('beautyConfig'));
    this.tell(BEAUTY, () =>
      isOn ? liveCommands.saveUserClientConf({ beauty_conf_info }) : liveCommands.clearUserClientConf(1),
    );
  }

  keepBackground(use_background: string): void {
    this.tellBackground(BACKGROUND, { use_background });
  }

  /** The chosen picture joins those of the account. */
  private async adoptPicture(): Promise<void> {
    const path = await readablePath(this.background);
    if (!path) return;
    const file = await (await fetch(window.shell.fileUrl(path))).blob();
    const virtualBgState = await addBackground(file);
    LocalStore.setData({ virtualBgState });
    await this.addPicture(virtualBgState, new File([file], `${virtualBgState}.png`));
  }

  /** Rejects when the picture stays on this computer alone. */
  async addPicture(key: string, file: File): Promise<void> {
    if (!this.isUsed) return;
    this.changed.add(key);
    const url = await this.services.uploads.store(file);
    const entry = useBeautyModule().uploadBgMap[key];
    // Removed during its upload: it must not come back.
    if (!entry) return;
    entry.path = url;
    const file_size = file.size / 1024;
    const use_background = this.background;
    this.tellBackground(key, { url, file_size, upload_time: key, use_background, module: 0 });
  }

  removePicture(key: string): void {
    this.tellBackground(key, { upload_time: key, use_background: this.background, module: 1 });
  }
}
