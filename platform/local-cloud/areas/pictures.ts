import { toString as drawQrCode } from 'qrcode';
import type { AreaFactory } from '../contract';
import { drawAvatar, drawLogo } from '../drawing/badges';
import { drawCover } from '../drawing/covers';
import { sendBody } from '../http/page';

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
      response.setHeader('Cache-Control', 'max-age=3600');
      sendBody(response, 'image/svg+xml', await paint(decodeURIComponent(name)));
      return true;
    },
  ],
});
