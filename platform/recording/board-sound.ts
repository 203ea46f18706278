/**
 * Sound of the players on the whiteboard, for the recording: only the class window plays it. It goes from page to
 * page as plain samples; a media connection would need a network, and the main process would copy every piece.
 */

const CHANNEL = 'board-sound';

interface Sound {
  /** One for each player and each time that it starts. */
  id: string;
  sampleRate: number;
  channels: number;
  frames: number;
  /** Microseconds. */
  timestamp: number;
  /** All samples of the first channel, then those of the next. */
  samples: Float32Array<ArrayBuffer>;
}
/** Without a value the class window asks. */
type Message = { isWanted?: boolean } | Sound | { over: string };

type Player = HTMLMediaElement & { captureStream(): MediaStream };

/** Sends what plays within `host` while a recording wants it. Returns a function that ends it. */
export function lendBoardSound(host: HTMLElement): () => void {
  const channel = new BroadcastChannel(CHANNEL);
  const readers = new Map<Player, ReadableStreamDefaultReader<AudioData>>();
  const send = (message: Message) => channel.postMessage(message);
  let isWanted = false;

  async function follow(player: Player): Promise<void> {
    if (!isWanted || readers.has(player)) return;
    const [track] = player.captureStream().getAudioTracks();
    if (!track) return;
    const id = crypto.randomUUID();
    const reader = new MediaStreamTrackProcessor<AudioData>({ track }).readable.getReader();
    readers.set(player, reader);
    for (;;) {
      const { value, done } = await reader.read();
      if (done) break;
      send(soundOf(id, value));
      value.close();
    }
    track.stop();
    readers.delete(player);
    send({ over: id });
  }

  /** Files of servers that don't allow it can't be captured. */
  const tryToFollow = (player: Player) =>
    follow(player).catch((error) => console.warn('A sound is missing in the recording', error));

  channel.onmessage = ({ data }: MessageEvent<Message>) => {
    if (!('isWanted' in data)) return;
    isWanted = data.isWanted === true;
    if (!isWanted) readers.forEach((reader) => void reader.cancel());
    else host.querySelectorAll<Player>('video, audio').forEach((player) => void tryToFollow(player));
  };
  const onPlaying = ({ target }: Event) => void tryToFollow(target as Player);
  // Media events don't bubble.
  host.addEventListener('playing', onPlaying, { capture: true });
  send({});
  return () => {
    host.removeEventListener('playing', onPlaying, { capture: true });
    readers.forEach((reader) => void reader.cancel());
    channel.close();
  };
}

function soundOf(id: string, data: AudioData): Sound {
  const { sampleRate, numberOfChannels: channels, numberOfFrames: frames, timestamp } = data;
  const samples = new Float32Array(channels * frames);
  for (let planeIndex = 0; planeIndex < channels; planeIndex += 1) {
    const plane = samples.subarray(planeIndex * frames, (planeIndex + 1) * frames);
    data.copyTo(plane, { planeIndex, format: 'f32-planar' });
  }
  return { id, sampleRate, channels, frames, timestamp, samples };
}

/** Calls back with a track for each player that starts, and with its id when it is over. */
export function borrowBoardSound(
  onTrack: (id: string, track: MediaStreamTrack) => void,
  onOver: (id: string) => void,
): () => void {
  const channel = new BroadcastChannel(CHANNEL);
  const want = (isWanted: boolean) => channel.postMessage({ isWanted } satisfies Message);
  const writers = new Map<string, WritableStreamDefaultWriter<AudioData>>();

  function writerOf(id: string): WritableStreamDefaultWriter<AudioData> {
    const track = new MediaStreamTrackGenerator<AudioData>({ kind: 'audio' });
    const writer = track.writable.getWriter();
    writers.set(id, writer);
    onTrack(id, track);
    return writer;
  }

  channel.onmessage = ({ data }: MessageEvent<Message>) => {
    if ('over' in data) {
      writers.delete(data.over);
      onOver(data.over);
    } else if ('samples' in data) {
      const { id, samples, channels, frames, ...fields } = data;
      const piece = new AudioData({
        ...fields,
        format: 'f32-planar',
        numberOfChannels: channels,
        numberOfFrames: frames,
        data: samples,
      });
      (writers.get(id) ?? writerOf(id)).write(piece).catch(() => piece.close());
    } else want(true);
  };
  want(true);
  return () => {
    want(false);
    channel.close();
  };
}
