import type { IncomingMessage } from 'node:http';
import { isOwnRoleStudent } from '@common/roles';
import { STORAGE_FULL } from '../../../storage/wire';
import { BIG_CLASS_APP_ID } from '../../app-ids';
import type { AreaFactory } from '../../contract';
import { readBody, readForm } from '../../http/body';
import { sendPage } from '../../http/page';
import { mayDraw } from '../../hubs/rights/board-changes';
import { createPictureStore, LARGEST_PICTURE_BYTES } from '../../storage/pictures';
import { find } from '../../world/find';
import { memberId } from '../../world/open-room';

/** Empty for anything that is no form with a picture of a fair size. */
async function readPicture(request: IncomingMessage): Promise<Buffer> {
  try {
    const form = await readForm(request, await readBody(request, LARGEST_PICTURE_BYTES));
    const upload = form.get('picture');
    return upload instanceof Blob ? Buffer.from(await upload.arrayBuffer()) : Buffer.alloc(0);
  } catch {
    return Buffer.alloc(0);
  }
}

const STYLE = `main{max-width:420px;margin:12vh auto;padding:0 24px;text-align:center}
input{width:100%;margin:24px 0;padding:28px 12px;border:1px dashed #b8c0d0;border-radius:10px}button{width:100%;padding:10px}.bad{color:#d4380d}`;

/** The page behind the classroom's QR code: a picture chosen here lands on the whiteboard. */
export const phoneUpload: AreaFactory = (services) => {
  const { world, signatures, messenger, rates } = services;
  const storePicture = createPictureStore(services);

  /** Others know a member's id; the word in the address comes from the dialog that shows the code. */
  function findLesson({ searchParams }: URL) {
    const text = (name: string) => searchParams.get(name) ?? '';
    const lesson = find(world.data.lessons, text('lessonId'));
    const member = lesson?.people.find(
      ({ unionid, role }) =>
        world.data.people[unionid]?.real_user_id === text('userId') &&
        signatures.isProof(BIG_CLASS_APP_ID, memberId(lesson, unionid, role), text('word')),
    );
    if (!lesson || !member) return undefined;
    const { unionid, role } = member;
    return { lesson, unionid, isStudent: isOwnRoleStudent(role), memberId: memberId(lesson, unionid, role) };
  }

  return {
    raw: [
      async (request, response, address) => {
        if (address.pathname !== '/big_class/qrCodeUploadImage') return false;
        const show = (text: string, status = 200) => {
          sendPage(response, '上传图片', `<main>${text}</main>`, STYLE, status);
          return true;
        };
        const form = `<form method="post" enctype="multipart/form-data"><input type="file" name="picture" accept="image/*" aria-label="选择图片" required><button>上传到教室</button></form>`;

        const shown = findLesson(address);
        if (!shown) return show('<p class="bad">这个二维码已失效，请在教室里重新打开。</p>', 404);
        if (request.method !== 'POST')
          return show(`<h1>上传图片</h1><p>图片会出现在你的教室白板上。</p>${form}`);

        if (!mayDraw(world, shown.memberId))
          return show(`<p class="bad">老师还没有允许你在白板上书写。</p>${form}`, 403);
        const userId = address.searchParams.get('userId');
        if (shown.isStudent && !rates.take('picture', `phone ${userId}`))
          return show(`<p class="bad">操作过于频繁，请稍后再试。</p>${form}`, 429);

        const picture = await readPicture(request);
        if (shown.isStudent && !rates.take('storedByte', shown.unionid, picture.length))
          return show('<p class="bad">你上传的图片过多，请稍后再试。</p>', STORAGE_FULL);
        const pictureUrl = await storePicture('phone', [picture]);
        if (!pictureUrl)
          return show(`<p class="bad">请选择不超过 10 MB 的 jpg、png、gif 或 webp 图片。</p>${form}`, 400);

        const field = {
          stateType: 'scan_to_picture',
          userId,
          pictureUrl,
        };
        messenger.notice(BIG_CLASS_APP_ID, shown.lesson.room_id, JSON.stringify(field));
        return show(`<h1>已发送</h1><p>可以继续上传下一张。</p>${form}`);
      },
    ],
  };
};
