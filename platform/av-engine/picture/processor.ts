import loaderAddress from '@litertjs/core/wasm/litert_wasm_internal.js?url';
import runtimeAddress from '@litertjs/core/wasm/litert_wasm_internal.wasm?url';
import faceAddress from '@mediapipe/face_detection/face_detection_short_range.tflite?url';
import personAddress from '@mediapipe/selfie_segmentation/selfie_segmentation_landscape.tflite?url';
import PictureWorker from './worker?worker';
import type { DrawOrder, ModelFiles, PictureEffects, PictureFailure, PictureOrder } from './messages';

interface MadePicture {
  track: MediaStreamTrack;
  stop(): void;
}

export interface ChangedPicture extends MadePicture {
  /** Nothing comes any more: the camera's own picture has to take its place. */
  readonly hasFailed: boolean;
  setEffects(effects: PictureEffects): void;
  setBackground(picture: ImageBitmap | null): void;
}

/** Hears why nothing comes any more, and of which effects. */
type OnFailure = (reason: string, effects: PictureEffects) => void;

const wholeAddress = (address: string) => new URL(address, document.baseURI).href;
const modelFiles = (): ModelFiles => ({
  person: wholeAddress(personAddress),
  face: wholeAddress(faceAddress),
  runtime: wholeAddress(runtimeAddress),
  loader: wholeAddress(loaderAddress),
});

/** The page's side of the picture worker, which runs only while a picture is processed. */
export class PictureProcessor {
  private worker: Worker | undefined;
  /** Called when a picture fails, by its id. The worker may fail before it can name the effects. */
  private readonly running = new Map<number, (reason: string, effects?: PictureEffects) => void>();
  private lastId = 0;

  /** Lets the worker start while a camera is still opening. */
  prepare(): void {
    this.worker ??= this.createWorker();
  }

  endUnused(): void {
    if (this.running.size === 0) this.endWorker();
  }

  draw(order: DrawOrder): MadePicture {
    const id = this.begin();
    const track = new MediaStreamTrackGenerator({ kind: 'video' });
    // With the default hint for cameras the encoder leaves artefacts behind moving sharp edges.
    track.contentHint = 'detail';
    this.send({ do: 'draw', id, writable: track.writable, order }, [track.writable]);
    return { track, stop: () => this.end(id, track) };
  }

  change(source: MediaStreamTrack, effects: PictureEffects, onFailure: OnFailure): ChangedPicture {
    let hasFailed = false;
    let latest = effects;
    const id = this.begin((reason, drawn = latest) => {
      hasFailed = true;
      onFailure(reason, drawn);
    });
    const track = new MediaStreamTrackGenerator({ kind: 'video' });
    track.contentHint = source.contentHint;
    const { readable } = new MediaStreamTrackProcessor({ track: source });
    this.send({ do: 'change', id, readable, writable: track.writable, effects, files: modelFiles() }, [
      readable,
      track.writable,
    ]);
    return {
      track,
      get hasFailed() {
        return hasFailed;
      },
      setEffects: (next) => this.send({ do: 'effects', id, effects: (latest = next) }),
      setBackground: (picture) => this.send({ do: 'background', id, picture }, picture ? [picture] : []),
      stop: () => this.end(id, track),
    };
  }

  private begin(onFailure: (reason: string, effects?: PictureEffects) => void = () => {}): number {
    const id = ++this.lastId;
    this.running.set(id, onFailure);
    return id;
  }

  private end(id: number, track: MediaStreamTrack): void {
    track.stop();
    if (!this.running.delete(id)) return;
    this.send({ do: 'stop', id });
    this.endUnused();
  }

  private endWorker(): void {
    this.worker?.terminate();
    this.worker = undefined;
  }

  private fail(id: number, reason: string, effects?: PictureEffects): void {
    const onFailure = this.running.get(id);
    this.running.delete(id);
    this.endUnused();
    onFailure?.(reason, effects);
  }

  private createWorker(): Worker {
    const worker = new PictureWorker();
    worker.onmessage = ({ data: { failed, reason, effects } }: MessageEvent<PictureFailure>) =>
      this.fail(failed, reason, effects);
    // The worker could not be loaded, or has lost its way: the next picture gets another one.
    worker.onerror = ({ message }) => {
      this.endWorker();
      for (const id of [...this.running.keys()]) this.fail(id, message || 'The worker does not start');
    };
    return worker;
  }

  private send(order: PictureOrder, transfer: Transferable[] = []): void {
    this.prepare();
    this.worker!.postMessage(order, transfer);
  }
}
