/*
 * Turns an upload into the words beside it: its state, or a percentage while it is uploading, and
 * a speed in that state alone.
 */
import { t } from '@foundation/language';
import type { ShownUpload } from '../../services/uploads/material-uploads';
import { materialText } from './texts';

const TEXTS: Record<ShownUpload['state'], (upload: ShownUpload) => string> = {
  waiting: () => materialText('waiting'),
  reading: () => t('l_parsering'),
  // Rounded down, so 99.9 reads 99% and not yet 100%.
  uploading: ({ progress }) => `${Math.floor(progress)}%`,
  saving: () => materialText('saving'),
  failed: () => t('uploadFail'),
};

export const stateText = (upload: ShownUpload) => TEXTS[upload.state](upload);

export const speedText = ({ state, speed }: ShownUpload) =>
  state === 'uploading' ? `${t('l_uploadSpeed')}${Math.round(speed / 1024)}KB/s` : '';
