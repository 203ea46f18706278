import { LevelMeter } from './level';
import { VoiceGate } from './voice-gate';

/** Long enough for the gate to open before the first syllable arrives. */
const GATE_DELAY_SECONDS = 0.06;

/** Newer than the standard types: without a sink the context opens no loudspeaker. */
type SoundOptions = AudioContextOptions & { sinkId: { type: 'none' } };

/** The audio graph: device volume → capture volume → output, with the computer's sound mixed in last. */
export class SoundPath {
  readonly context: AudioContext;
  /** Takes the microphone. */
  readonly input: GainNode;
  readonly output: MediaStreamAudioDestinationNode;
  readonly gate: VoiceGate;
  readonly meters: Record<'sent' | 'device', LevelMeter>;
  private readonly capture: GainNode;

  constructor(onGate: () => void) {
    const options: SoundOptions = { sampleRate: 48_000, sinkId: { type: 'none' } };
    const context = new AudioContext(options);
    this.context = context;
    this.input = new GainNode(context);
    this.capture = new GainNode(context);
    this.output = new MediaStreamAudioDestinationNode(context);
    const delay = new DelayNode(context, { delayTime: GATE_DELAY_SECONDS });
    this.input.connect(this.capture).connect(delay).connect(this.output);

    const [device, sent] = [new AnalyserNode(context), new AnalyserNode(context)];
    this.input.connect(device);
    this.capture.connect(sent);
    this.meters = { device: new LevelMeter(device), sent: new LevelMeter(sent) };
    this.gate = new VoiceGate(this.meters.sent, onGate);
  }

  setVolumes(device: number, capture: number): void {
    this.input.gain.value = device / 100;
    this.capture.gain.value = capture / 100;
  }

  mixIn(track: MediaStreamTrack): AudioNode {
    const node = this.context.createMediaStreamSource(new MediaStream([track]));
    node.connect(this.output);
    return node;
  }
}
