import type { ProblemKind } from '@foundation/devices/texts';
import { ownTexts } from '@foundation/language';
import { useStatusBarModule } from '../store';

/** Short: they stand in the own picture, and below a button of a share's bar. */
export const microphoneText = ownTexts({
  missing: { zh: '未检测到麦克风', en: 'No microphone found' },
  refused: { zh: '麦克风无权限', en: 'Mic blocked' },
  inUse: { zh: '麦克风被占用', en: 'Mic in use' },
  failed: { zh: '麦克风故障', en: 'Mic failed' },
});

/** Why the own user isn't heard though he may speak. Muted, he still has to know that there is no microphone. */
export function microphoneProblem(isMuted: boolean): ProblemKind | '' {
  const { microphoneProblem: problem } = useStatusBarModule();
  return problem === 'missing' || !isMuted ? problem : '';
}
