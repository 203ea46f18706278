import type { IconName } from '../../icons';
import type { TextKey } from '../../language';

export interface GuideStep {
  /** Selector of the area that the step explains. */
  area: string;
  msg: TextKey;
  tipsDirection: 'bottom' | 'top' | 'left' | 'right';
  icons: readonly IconName[];
}
