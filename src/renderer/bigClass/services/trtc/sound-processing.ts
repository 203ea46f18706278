import { bigClassIpc, type EchoCancellation } from '@classroom/bridge';
import { bigClassKpiReport } from '@foundation/reports';
import { LocalStore } from '@foundation/settings';
import type { AvEngine } from '@platform/av-engine';
import { AudioQuality } from '@platform/av-engine/constants';
import type { EncoderSettings } from './encoder-settings';

/** One request of the engine's experimental interface. */
interface AudioRequest {
  api: string;
  params: unknown;
}
type AudioRequests = Record<string, AudioRequest>;

const FULL_PROCESSING = 100;

/** Noise suppression, gain control and echo cancellation go on and off together. */
function processingRequests({ enable, level }: EchoCancellation): AudioRequests {
  return {
    ANS: { api: 'enableAudioANS', params: { enable } },
    AGC: { api: 'enableAudioAGC', params: { enable } },
    AEC: { api: 'enableAudioAEC', params: enable ? { enable, level } : { enable } },
  };
}

/** The user's choice in the microphone test. */
function storedProcessing(): EchoCancellation | null {
  const stored = bigClassIpc.getAECConfig();
  return stored && typeof stored.enable === 'number' ? stored : null;
}

/** How the own sound is treated before it is sent. */
export class SoundProcessing {
  /** The lesson's own requests, for users who have chosen nothing. */
  audio3AConf: AudioRequests | undefined;

  constructor(
    private readonly engine: AvEngine,
    private readonly encoders: Readonly<EncoderSettings>,
  ) {}

  /** After each start of the microphone. */
  handleAECConfig(): void {
    const stored = storedProcessing();
    if (!stored) {
      this.send(this.audio3AConf);
      return;
    }
    const { enable, level } = stored;
    const report_content = `enable: ${enable}, level:${level}`;
    bigClassKpiReport({ api_msg: '降噪开关', report_content }, { kpi_key: 'init' });
    this.apply(stored);
  }

  setAECConfig({ enable, level }: EchoCancellation): void {
    LocalStore.setData({ AECConfig: JSON.stringify({ enable, level }) });
    this.apply({ enable, level });
  }

  getAECConfig(): EchoCancellation | null {
    return storedProcessing() ?? (this.audio3AConf?.AEC?.params as EchoCancellation | undefined) ?? null;
  }

  /** Everything but full processing sounds best at the quality for music. */
  private apply(config: EchoCancellation): void {
    const isFull = config.enable === 1 && config.level === FULL_PROCESSING;
    this.engine.startLocalAudio(isFull ? this.encoders.audioQuality : AudioQuality.TRTCAudioQualityMusic);
    this.send(processingRequests(config));
  }

  private send(requests: AudioRequests = {}): void {
    for (const request of Object.values(requests)) this.engine.callExperimentalAPI(JSON.stringify(request));
  }
}
