/** Chromium's conversion between tracks and frames, not yet in the standard types. */

declare class MediaStreamTrackProcessor<Data = VideoFrame> {
  constructor(options: { track: MediaStreamTrack; maxBufferSize?: number });
  readonly readable: ReadableStream<Data>;
}

declare class MediaStreamTrackGenerator<Data = VideoFrame> extends MediaStreamTrack {
  constructor(options: { kind: 'audio' | 'video' });
  readonly writable: WritableStream<Data>;
}
