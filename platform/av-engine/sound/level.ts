const QUIETEST_DECIBEL = -60;
const LOUDEST_DECIBEL = -10;

/** Volume from 0 to 100 of a level between 0 and 1, as people hear it: speech lies around 60. */
export function volumeOf(level: number): number {
  const decibel = 20 * Math.log10(Math.max(level, 1e-6));
  const share = (decibel - QUIETEST_DECIBEL) / (LOUDEST_DECIBEL - QUIETEST_DECIBEL);
  return Math.round(100 * Math.min(1, Math.max(0, share)));
}

/** Measures what passes through an audio node. */
export class LevelMeter {
  private readonly samples: Float32Array<ArrayBuffer>;

  constructor(private readonly analyser: AnalyserNode) {
    analyser.fftSize = 2048;
    this.samples = new Float32Array(analyser.fftSize);
  }

  volume(): number {
    this.analyser.getFloatTimeDomainData(this.samples);
    let squares = 0;
    for (const sample of this.samples) squares += sample * sample;
    return volumeOf(Math.sqrt(squares / this.samples.length));
  }
}
