import { bigClassIpc, type EchoCancellation } from '@classroom/bridge';
import { LocalStore } from '@foundation/settings';

/** One request of the engine's experimental interface. */
export interface AudioRequest {
  api: string;
  params: unknown;
}
export type AudioRequests = Record<string, AudioRequest>;

export const FULL_PROCESSING = 100;

/** Noise suppression, gain control and echo cancellation go on and off together. */
export function processingRequests(enable: 0 | 1, level: number): AudioRequests {
  return {
    ANS: { api: 'enableAudioANS', params: { enable } },
    AGC: { api: 'enableAudioAGC', params: { enable } },
    AEC: { api: 'enableAudioAEC', params: enable ? { enable, level } : { enable } },
  };
}

/** What this user chose in the microphone test. */
export function storedProcessing(): EchoCancellation | null {
  const stored = bigClassIpc.getAECConfig();
  return stored && typeof stored.enable === 'number' ? stored : null;
}

export function storeProcessing({ enable, level }: EchoCancellation): void {
  LocalStore.setData({ AECConfig: JSON.stringify({ enable, level }) });
}
