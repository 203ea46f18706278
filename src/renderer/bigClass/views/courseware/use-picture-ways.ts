import { PLAIN_TYPES } from '@common/plain-pictures';
import { usePersonalInfoModule } from '@classroom/store';
import type { TextKey } from '@foundation/language';
import type { IconName } from '@foundation/icons';
import { answerOf } from '@foundation/ui';
import { vanished } from '@foundation/utilities/painted';
import { useScreenCaptureShortcut } from '../top-bar/use-screen-capture-shortcut';
import { useBoardPictures } from './board-pictures';
import { choosePicture } from './choose-picture';
import ScanUploader from './ScanUploader.vue';

interface PictureWay {
  label: TextKey;
  icon: IconName;
  /** At once: the browser asks for a file only right after a press. */
  run(): void;
}

/** The ways to put a picture on the board, for an element of the menu that offers them. */
export function usePictureWays(element: () => Element | null) {
  const pictures = useBoardPictures();
  const self = usePersonalInfoModule();
  const { startCapture, showWaiting } = useScreenCaptureShortcut();

  /** The closing menu must not be in the screenshot. */
  async function capture(mode: '' | 'minimum'): Promise<void> {
    showWaiting();
    await vanished(element()?.closest<HTMLElement>('.ui-popover') ?? null);
    startCapture(mode, 'board');
  }

  const ways: PictureWay[] = [
    {
      label: 'c_uploadByQR',
      icon: 'scan-upload',
      run: () => void answerOf(ScanUploader, () => ({ pictures })),
    },
    {
      label: 'c_localUpload',
      icon: 'upload',
      run: () =>
        choosePicture(self.selfIsStaff ? 'image/*' : PLAIN_TYPES, (file) =>
          pictures.addFile(file, 'picture'),
        ),
    },
    { label: 'c_screenshot', icon: 'capture', run: () => void capture('') },
    { label: 'c_cscreenshotHideClass', icon: 'hide-capture', run: () => void capture('minimum') },
  ];
  return { pictures, ways };
}
