import { toString as drawQrCode } from 'qrcode';
import type { AreaFactory } from '../contract';
import { drawAvatar, drawLogo } from '../drawing/badges';
import { drawCover } from '../drawing/covers';
import { sendJson } from '../http/answer';
import { sendBody } from '../http/page';

/** Addresses are shorter. The time that a QR code takes grows with its text, and all classes wait for it. */
const MOST_BYTES = 300;

const PAINTERS: Record<string, (name: string) => string | Promise<string>> = {
  avatar: drawAvatar,
  logo: drawLogo,
  cover: drawCover,
  qr: (text) => drawQrCode(text, { type: 'svg', margin: 1 }),
};

/** `/local/picture/<kind>/<name>`: pictures that are drawn when somebody looks. */
export const pictures: AreaFactory = () => ({
  raw: [
    async (_request, response, address) => {
      const [, kind = '', name = ''] = /^\/local\/picture\/(\w+)\/([^/]+)$/.exec(address.pathname) ?? [];
      const paint = Object.hasOwn(PAINTERS, kind) ? PAINTERS[kind] : undefined;
      if (!paint) return false;
      const text = decodeURIComponent(name);
      if (Buffer.byteLength(text) > MOST_BYTES) {
        sendJson(response, { message: `At most ${MOST_BYTES} bytes can be shown` }, 400);
        return true;
      }
      response.setHeader('Cache-Control', 'max-age=3600');
      sendBody(response, 'image/svg+xml', await paint(text));
      return true;
    },
  ],
});
