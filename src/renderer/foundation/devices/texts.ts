/*
 * Names the devices and words their problems in Chinese and English, with advice for each problem.
 */
import type { DeviceKind } from '@platform/av-engine';
import { ownTexts } from '../language';

export type { DeviceKind };
/**
 * Each kind has two entries below: `refused` says what is wrong, `refusedHelp` what to do about
 * it.
 */
export type ProblemKind = 'missing' | 'refused' | 'inUse' | 'failed';

/**
 * A device's name goes in place of `{device}`, so the English names are in lower case: "No camera
 * found". Advice may do without it, as `failedHelp` does.
 */
export const deviceText = ownTexts({
  speaker: { zh: '扬声器', en: 'speaker' },
  camera: { zh: '摄像头', en: 'camera' },
  microphone: { zh: '麦克风', en: 'microphone' },

  missing: { zh: '未检测到{device}', en: 'No {device} found' },
  refused: { zh: '没有{device}的使用权限', en: 'No access to the {device}' },
  inUse: { zh: '{device}正被其他软件占用', en: 'Another program is using the {device}' },
  failed: { zh: '{device}无法启动', en: 'The {device} doesn’t start' },
  missingHelp: {
    zh: '请连接{device}，连接后会自动启用。',
    en: 'Connect one. It is used as soon as it is there.',
  },
  refusedHelp: {
    zh: '请在系统的隐私设置中允许使用{device}，然后重试。',
    en: 'Allow the {device} in the system’s privacy settings, then try again.',
  },
  inUseHelp: { zh: '请关闭占用它的软件，然后重试。', en: 'Close that program, then try again.' },
  failedHelp: {
    zh: '请重新插拔，或选择其他设备。',
    en: 'Unplug it and plug it in again, or choose another one.',
  },

  canHear: { zh: '你能听到声音吗？', en: 'Can you hear the sound?' },
  volume: { zh: '音量', en: 'Volume' },
  needsRepair: { zh: '有设备需要处理', en: 'Something needs your attention' },
});
