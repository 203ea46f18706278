import { BridgeBase } from '../../bridge/bridge-base';

const ipc = new BridgeBase();

/** A stream gives up at the first request that a broken connection loses. */
const RETRY_MS = 3000;

export const isStream = (address: string) => address.includes('m3u8');

/** For streams, which the browser itself doesn't play. The returned function ends it. */
export function playStream(video: HTMLVideoElement, address: string): () => void {
  let isGone = false;
  let stop = () => {};

  async function start(): Promise<void> {
    const { default: Hls } = await import('hls.js');
    if (isGone) return;
    const stream = new Hls();
    let retry: ReturnType<typeof setTimeout> | undefined;
    stop = () => {
      clearTimeout(retry);
      stream.destroy();
    };
    stream.on(Hls.Events.ERROR, (_event, { fatal, type, details, response }) => {
      if (!fatal) return;
      ipc.consoleLog(`A stream can't be played: ${type}, ${details}`, 'warn');
      const hasNoAnswer = type === Hls.ErrorTypes.NETWORK_ERROR && !response?.code;
      if (hasNoAnswer && video.readyState > 0) {
        retry = setTimeout(() => stream.startLoad(), RETRY_MS);
        return;
      }
      // Without a source that it can read the player says so itself.
      stream.destroy();
      video.src = address;
    });
    stream.loadSource(address);
    stream.attachMedia(video);
  }

  void start();
  return () => {
    isGone = true;
    stop();
  };
}
