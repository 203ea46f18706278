import { reactive } from 'vue';
import { measureFile, MaterialTypes, refusalOfFilm, uploadFailureText } from '@foundation/courseware';
import { insist } from '@foundation/http';
import { listed, t } from '@foundation/language';
import { atMost } from '@common/at-most';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { publicClassIpc } from '../../bridge';
import type { LibraryRecord } from '../chat/records';
import type { ImService, MaterialEvents } from '../contract';
import type { LiveErrorReports } from '../reports/error-reports';
import {
  KeptUploads,
  uploadOf,
  type KeptUpload,
  type StoredMaterial,
  type UploadKeeper,
} from './kept-uploads';
import type { LiveUploads } from './live-uploads';
import { lookIntoFilm } from './look-into-film';
import { MATERIAL_KINDS, refusalOf, type MaterialKind } from './material-kinds';
import { noticeOf } from './materials';
import { listedBefore, register } from './registration';

/** Browsers limit the connections to one server; the live needs some too. */
const MOST_AT_ONCE = 3;
const METER_MS = 1000;
/** Seconds over which the speed is levelled: progress comes in leaps. */
const METER_SPAN = 3;
const MODULE = 'pcAliveRoomMaterial';

/** An upload as the library shows it. */
export interface ShownUpload {
  readonly key: string;
  readonly kind: MaterialKind;
  readonly name: string;
  readonly bytes: number;
  /** `saving`: the storage has it, the library not yet. */
  state: 'waiting' | 'reading' | 'uploading' | 'saving' | 'failed';
  /** Percent. */
  progress: number;
  /** Bytes, and how many of them a second. */
  sent: number;
  speed: number;
  /** Local address of a picture of it. */
  preview: string;
}

/** Another try would end the same way. */
class UnplayableFilm extends Error {}

interface Neighbours {
  uploads: Pick<LiveUploads, 'store' | 'storeFilm'>;
  quorvoTim: Pick<ImService, 'sendSysIm'>;
  quorvoErrorReport: Pick<LiveErrorReports, 'report'>;
}

/** Uploads into the live's library. They go on without the dialog, and after the window was closed. */
export class MaterialUploads extends TinyEventEmitter<MaterialEvents> {
  /** Newest first. */
  readonly shown = reactive<ShownUpload[]>([]);
  /** Pictures on their way together: all, those that have ended, those that arrived. */
  readonly pictures = reactive({ total: 0, ended: 0, added: 0 });
  private readonly begun = new Map<string, { upload: KeptUpload; cancelling: AbortController }>();
  private readonly inTurn = atMost(MOST_AT_ONCE);
  private readonly telling = atMost(1);
  private metering: ReturnType<typeof setInterval> | undefined;
  private readonly kept: KeptUploads<MaterialKind>;

  constructor(
    private readonly services: Neighbours,
    keeper: UploadKeeper,
  ) {
    super();
    this.kept = new KeptUploads(keeper, MATERIAL_KINDS);
  }

  start(kind: MaterialKind, files: readonly File[]): void {
    const refused = new Map<string, string[]>();
    for (const file of files) {
      const refusal = refusalOf(kind, file);
      if (!refusal) this.begin(kind, file);
      else refused.set(refusal, [...(refused.get(refusal) ?? []), file.name]);
    }
    if (refused.size === 0) return;
    // In one text: a top bar has no room for several notices, and cuts their ends.
    const reasons = [...refused].map(([reason, names]) =>
      files.length > 1 ? `${listed(names)}${t('common.colon')}${reason}` : reason,
    );
    this.emit('refused', reasons.join('; '));
  }

  private begin(kind: MaterialKind, file: File): void {
    const upload = uploadOf(kind, file);
    void this.kept.put(upload);
    this.show(upload);
  }

  /** Goes on with what an earlier window of this live has left. */
  async resume(): Promise<void> {
    for (const upload of await this.kept.left()) if (!this.begun.has(upload.key)) this.show(upload);
  }

  retry(key: string): void {
    if (this.find(key)?.state === 'failed') void this.run(key);
  }

  /** Cancels an upload, also a running one, unless the library is just taking it. */
  cancel(key: string): void {
    if (this.find(key)?.state === 'saving') return;
    this.begun.get(key)?.cancelling.abort();
    this.drop(key);
  }

  /** Open libraries of other teachers have to hear it, in this order, also when the line is down at first. */
  tell(notice: LibraryRecord): void {
    const { quorvoTim } = this.services;
    this.telling(() => insist(() => quorvoTim.sendSysIm(notice))).catch(publicClassIpc.logFailure);
  }

  private find(key: string): ShownUpload | undefined {
    return this.shown.find((upload) => upload.key === key);
  }

  private show(upload: KeptUpload): void {
    const { key, kind, name, bytes, file } = upload;
    this.begun.set(key, { upload, cancelling: new AbortController() });
    const preview = kind === 'image' && file ? URL.createObjectURL(file) : '';
    this.shown.unshift({ key, kind, name, bytes, state: 'waiting', progress: 0, sent: 0, speed: 0, preview });
    void this.run(key);
  }

  private drop(key: string): void {
    const place = this.shown.findIndex((upload) => upload.key === key);
    if (place < 0) return;
    const [{ preview }] = this.shown.splice(place, 1) as [ShownUpload];
    URL.revokeObjectURL(preview);
    this.begun.delete(key);
    this.kept.remove(key);
  }

  /* One upload */

  private async run(key: string): Promise<void> {
    const shown = this.find(key)!;
    shown.state = 'waiting';
    const { pictures } = this;
    if (shown.kind === 'image') pictures.total += 1;
    const isAdded = await this.inTurn(() => this.bring(shown));
    if (shown.kind !== 'image') return;
    pictures.ended += 1;
    pictures.added += isAdded ? 1 : 0;
    if (pictures.ended < pictures.total) return;
    const isOneMissing = this.shown.some(({ kind, state }) => kind === 'image' && state === 'failed');
    if (pictures.added > 0 && !isOneMissing) this.emit('picturesComplete');
    Object.assign(pictures, { total: 0, ended: 0, added: 0 });
  }

  /** False: it was cancelled, or has failed. */
  private async bring(shown: ShownUpload): Promise<boolean> {
    const { key, name } = shown;
    const { upload, cancelling } = this.begun.get(key) ?? {};
    if (!upload || !cancelling) return false;
    this.report('begin', name);
    try {
      const stored = upload.stored ?? (await this.store(upload, shown, cancelling.signal));
      cancelling.signal.throwIfAborted();
      shown.state = 'saving';
      const rest = { ...upload, file: undefined, stored };
      this.begun.set(key, { upload: rest, cancelling });
      // Before the library is asked: what has travelled must not be lost if it is silent.
      await this.kept.put(rest);
      rest.listedBefore ??= await listedBefore(rest);
      await this.kept.put(rest);
      const material = await register(rest, stored, upload.stored !== undefined);
      this.drop(key);
      this.emit('added', material);
      this.tell(noticeOf('upload', material));
      return true;
    } catch (error) {
      if (cancelling.signal.aborted) return false;
      publicClassIpc.consoleLog(error, 'warn');
      this.report('fail', name);
      const isRefused = error instanceof UnplayableFilm;
      if (isRefused) this.drop(key);
      else shown.state = 'failed';
      const reason = isRefused ? error.message : uploadFailureText(error);
      this.emit('failed', `${reason} (${name})`);
      return false;
    }
  }

  private async store(upload: KeptUpload, shown: ShownUpload, signal: AbortSignal): Promise<StoredMaterial> {
    const { kind } = upload;
    const { uploads } = this.services;
    const options = { module: MODULE, signal, progress: this.follow(shown) };
    shown.state = 'reading';
    const file = await this.kept.fileOf(upload);
    if (kind !== 'video') {
      const seconds = kind === 'audio' ? await lengthOf(file) : 0;
      shown.state = 'uploading';
      return { address: await uploads.store(file, options), cover: '', videoId: '', seconds };
    }
    const refusal = await refusalOfFilm(file);
    if (refusal) throw new UnplayableFilm(refusal);
    const { seconds, cover: picture } = await lookIntoFilm(file);
    if (picture) shown.preview = URL.createObjectURL(picture);
    shown.state = 'uploading';
    // A film without a picture of it is still a film.
    const cover = picture ? uploads.store(picture, { module: MODULE, signal }).catch(() => '') : '';
    const { videoUrl: address, fileId: videoId } = await uploads.storeFilm(file, options);
    return { address, cover: await cover, videoId, seconds };
  }

  /** Measures the speed, too: a line that is down shows as 0. */
  private follow(shown: ShownUpload): (fraction: number) => void {
    this.metering ??= setInterval(() => this.measure(), METER_MS);
    shown.progress = 0;
    return (fraction) => (shown.progress = 100 * fraction);
  }

  private measure(): void {
    for (const shown of this.shown) {
      const sent = (shown.progress / 100) * shown.bytes;
      shown.speed += (Math.max(0, sent - shown.sent) - shown.speed) / METER_SPAN;
      shown.sent = sent;
    }
    if (this.shown.some(({ state }) => state === 'reading' || state === 'uploading')) return;
    clearInterval(this.metering);
    this.metering = undefined;
  }

  private report(step: 'begin' | 'fail', api_msg: string): void {
    this.services.quorvoErrorReport.report({
      api_type: 'alive_log',
      api_url: 'file_upload',
      api_is_success: step === 'fail' ? 0 : 1,
      api_code: `file_upload_${step}`,
      api_msg,
    });
  }
}

async function lengthOf(file: File): Promise<number> {
  const address = URL.createObjectURL(file);
  const { length = 0 } = await measureFile(address, MaterialTypes.AUDIO);
  URL.revokeObjectURL(address);
  return length;
}
