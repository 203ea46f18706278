import { toDataURL } from 'qrcode';
import { bigClassIpc } from '@classroom/bridge';
import { usePersonalInfoModule } from '@classroom/store';

/** The page on which a phone chooses pictures for this user's board. */
export function phoneUploadAddress(): string {
  const { hostname, protocol = 'https' } = bigClassIpc.getConfig('bigClass', 'hostname', 'protocol');
  const { app_id, id, room_id } = bigClassIpc.getLessonData();
  const { getUserInfo, role } = usePersonalInfoModule();
  const query = new URLSearchParams({
    appId: app_id,
    lessonId: id,
    groupId: String(room_id),
    userId: getUserInfo.real_user_id ?? '',
    role: String(role),
  });
  return `${protocol}://${hostname}/big_class/qrCodeUploadImage?${query}`;
}

export const phoneUploadCode = (): Promise<string> =>
  toDataURL(phoneUploadAddress(), {
    errorCorrectionLevel: 'H',
    type: 'image/jpeg',
    rendererOpts: { quality: 0.3 },
    margin: 1,
    scale: 6,
    color: { dark: '#000', light: '#fff' },
  });
