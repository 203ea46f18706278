/*
 * Builds the web address on which a phone uploads pictures, and draws it as a QR code. The host
 * comes from the configuration, the ids from the lesson and the personal store, and the signature
 * goes in only as its first part plus a digest. Computing that digest is asynchronous, so both
 * exported functions return promises.
 */
import { toDataURL } from 'qrcode';
import { bigClassIpc } from '@classroom/bridge';
import { usePersonalInfoModule } from '@classroom/store';
import { translator } from '@foundation/language';

/** Proves this user's signature without showing it: whoever reads the address can't sign in by it. */
async function proofOf(signature: string): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(signature)));
  // Each byte takes two digits, so 10 gives "0a" and not "a". The digest is thus 64 characters
  // long whatever the signature.
  const text = [...digest].map((byte) => byte.toString(16).padStart(2, '0')).join('');
  return `${signature.split('.')[0]}.${text}`;
}

/** The page on which a phone chooses pictures for this user's board. */
export async function phoneUploadAddress(signature: string): Promise<string> {
  const { hostname, protocol = 'https' } = bigClassIpc.getConfig('bigClass', 'hostname', 'protocol');
  const { app_id, id, room_id } = bigClassIpc.getLessonData();
  const { getUserInfo, role } = usePersonalInfoModule();
  const query = new URLSearchParams({
    appId: app_id,
    lessonId: id,
    groupId: String(room_id),
    userId: getUserInfo.real_user_id ?? '',
    role: String(role),
    word: await proofOf(signature),
    language: translator.locale,
  });
  return `${protocol}://${hostname}/big_class/qrCodeUploadImage?${query}`;
}

export const phoneUploadCode = async (signature: string): Promise<string> =>
  toDataURL(await phoneUploadAddress(signature), {
    errorCorrectionLevel: 'H',
    type: 'image/jpeg',
    rendererOpts: { quality: 0.3 },
    margin: 1,
    scale: 6,
    color: { dark: '#000', light: '#fff' },
  });
