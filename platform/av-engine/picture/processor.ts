import loaderAddress from '@litertjs/core/wasm/litert_wasm_internal.js?url';
import runtimeAddress from '@litertjs/core/wasm/litert_wasm_internal.wasm?url';
import faceAddress from '@mediapipe/face_detection/face_detection_short_range.tflite?url';
import personAddress from '@mediapipe/selfie_segmentation/selfie_segmentation_landscape.tflite?url';
import PictureWorker from './worker?worker';
import type { DrawOrder, ModelFiles, PictureEffects, PictureOrder } from './messages';

export interface MadePicture {
  track: MediaStreamTrack;
  stop(): void;
}

export interface ChangedPicture extends MadePicture {
  setEffects(effects: PictureEffects): void;
  setBackground(picture: ImageBitmap | null): void;
}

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
  private readonly running = new Set<number>();
  private lastId = 0;

  draw(order: DrawOrder): MadePicture {
    const id = this.begin();
    const track = new MediaStreamTrackGenerator({ kind: 'video' });
    // With the default hint for cameras the encoder leaves artefacts behind moving sharp edges.
    track.contentHint = 'detail';
    this.send({ do: 'draw', id, writable: track.writable, order }, [track.writable]);
    return { track, stop: () => this.end(id, track) };
  }

  change(source: MediaStreamTrack, effects: PictureEffects): ChangedPicture {
    const id = this.begin();
    const track = new MediaStreamTrackGenerator({ kind: 'video' });
    track.contentHint = source.contentHint;
    const { readable } = new MediaStreamTrackProcessor({ track: source });
    this.send({ do: 'change', id, readable, writable: track.writable, effects, files: modelFiles() }, [
      readable,
      track.writable,
    ]);
    return {
      track,
      setEffects: (next) => this.send({ do: 'effects', id, effects: next }),
      setBackground: (picture) => this.send({ do: 'background', id, picture }, picture ? [picture] : []),
      stop: () => this.end(id, track),
    };
  }

  private begin(): number {
    const id = ++this.lastId;
    this.running.add(id);
    return id;
  }

  private end(id: number, track: MediaStreamTrack): void {
    track.stop();
    if (!this.running.delete(id)) return;
    this.send({ do: 'stop', id });
    if (this.running.size > 0) return;
    this.worker?.terminate();
    this.worker = undefined;
  }

  private send(order: PictureOrder, transfer: Transferable[] = []): void {
    this.worker ??= new PictureWorker();
    this.worker.postMessage(order, transfer);
  }
}
