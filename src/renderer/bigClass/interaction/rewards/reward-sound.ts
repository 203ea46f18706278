import { bigClassIpc } from '@classroom/bridge';

/** Notes in hertz: up for a reward that is given, down for one that is taken. */
const MELODIES = { add: [660, 880, 1320], reduce: [520, 390] };
const NOTE_SECONDS = 0.12;
const VOLUME = 0.12;

let context: AudioContext | undefined;

/** Short tones made on the spot: nothing to load, and quiet enough for a class. */
export function playReward(action: keyof typeof MELODIES): void {
  try {
    play(action);
  } catch (error) {
    // Without a device for sound there is none, and everything else goes on.
    bigClassIpc.consoleLog(error, 'warn');
  }
}

function play(action: keyof typeof MELODIES): void {
  context ??= new AudioContext();
  MELODIES[action].forEach((frequency, index) => {
    const { destination, currentTime } = context!;
    const start = currentTime + index * NOTE_SECONDS;
    const end = start + 2 * NOTE_SECONDS;
    const tone = new OscillatorNode(context!, { type: 'triangle', frequency });
    const volume = new GainNode(context!, { gain: 0 });
    volume.gain.setValueAtTime(VOLUME, start);
    volume.gain.exponentialRampToValueAtTime(0.001, end);
    tone.connect(volume).connect(destination);
    tone.start(start);
    tone.stop(end);
  });
}
