/*
 * Serves the page that a phone opens from the classroom's QR code and takes the picture sent from
 * it. Each request first finds the lesson and the member by the address, and a GET then only shows
 * the form. A POST goes on through the right to draw, the limit on uploads, the reading of the
 * body, the limit on bytes and the storing, in this order, and each step can end it with a
 * refusal. A stored picture is announced to the room of the class by a notice with its address.
 */
import type { IncomingMessage } from 'node:http';
import { isOwnRoleStudent } from '@common/roles';
import { STORAGE_FULL } from '../../../storage/wire';
import { BIG_CLASS_APP_ID } from '../../app-ids';
import type { AreaFactory } from '../../contract';
import { readBody, readForm } from '../../http/body';
import { pageLanguage, sendPage } from '../../http/page';
import { mayDraw } from '../../hubs/rights/board-changes';
import { createPictureStore, LARGEST_PICTURE_BYTES } from '../../storage/pictures';
import { find } from '../../world/find';
import { memberId } from '../../world/open-room';

/** Empty for anything that is no form with a picture of a fair size. */
async function readPicture(request: IncomingMessage): Promise<Buffer> {
  // Whatever fails while the body is read or parsed becomes an empty buffer, so the caller has no
  // second kind of failure to handle.
  try {
    const form = await readForm(request, await readBody(request, LARGEST_PICTURE_BYTES));
    const upload = form.get('picture');
    // A missing field gives null and a plain text field a string; neither is a `Blob`.
    return upload instanceof Blob ? Buffer.from(await upload.arrayBuffer()) : Buffer.alloc(0);
  } catch {
    return Buffer.alloc(0);
  }
}

const STYLE = `main{max-width:420px;margin:12vh auto;padding:0 24px;text-align:center;text-wrap:balance}
label{display:block;position:relative;margin:24px 0;padding:28px 12px;border:1px dashed #b8c0d0;border-radius:10px;overflow-wrap:anywhere}
label:focus-within{border-color:#1f63ee}input{position:absolute;inset:0;width:100%;height:100%;opacity:0}button{width:100%;padding:10px}.bad{color:#d4380d}`;

const TEXTS = {
  zh: {
    title: '上传图片',
    about: '图片会出现在你的教室白板上。',
    choose: '选择图片',
    upload: '上传到教室',
    sent: '已发送',
    next: '可以继续上传下一张。',
    expired: '这个二维码已失效，请在教室里重新打开。',
    mayNotDraw: '老师还没有允许你在白板上书写。',
    tooOften: '操作过于频繁，请稍后再试。',
    tooMany: '你上传的图片过多，请稍后再试。',
    noPicture: '请选择不超过 10 MB 的 jpg、png、gif 或 webp 图片。',
  },
  en: {
    title: 'Upload a picture',
    about: 'It appears on the whiteboard of your class.',
    choose: 'Choose a picture',
    upload: 'Upload to the classroom',
    sent: 'Sent',
    next: 'You can upload the next one.',
    expired: 'This code is out of date. Please open it again in the classroom.',
    mayNotDraw: 'The teacher has not allowed you to write on the whiteboard yet.',
    tooOften: 'That was too often, please try again later.',
    tooMany: 'You have uploaded too many pictures, please try again later.',
    noPicture: 'Please choose a jpg, png, gif or webp picture of at most 10 MB.',
  },
};
/**
 * Lets `refuse` accept only reasons that have a sentence. As the text is then looked up in either
 * language, `en` needs the same keys as `zh`.
 */
type Text = keyof (typeof TEXTS)['zh'];

/** The phone's own file field would speak the phone's language. */
const SHOW_NAME = `<script>document.querySelector('input').onchange=({target})=>{target.previousSibling.textContent=target.files[0]?.name??target.ariaLabel}</script>`;

/** The page behind the classroom's QR code: a picture chosen here lands on the whiteboard. */
export const phoneUpload: AreaFactory = (services) => {
  const { world, signatures, messenger, rates } = services;
  const storePicture = createPictureStore(services);

  /** Others know a member's id; the word in the address comes from the dialog that shows the code. */
  function findLesson({ searchParams }: URL) {
    const text = (name: string) => searchParams.get(name) ?? '';
    const lesson = find(world.data.lessons, text('lessonId'));
    // Both conditions have to hold for the same entry. The word is checked against the member id
    // worked out with that entry's role, so somebody listed in two roles is found by the entry
    // that the word fits.
    const member = lesson?.people.find(
      ({ unionid, role }) =>
        world.data.people[unionid]?.real_user_id === text('userId') &&
        signatures.isProof(BIG_CLASS_APP_ID, memberId(lesson, unionid, role), text('word')),
    );
    // A wrong lesson, user or word gives the same result, so the answer doesn't tell which of them
    // failed.
    if (!lesson || !member) return undefined;
    const { unionid, role } = member;
    return { lesson, unionid, isStudent: isOwnRoleStudent(role), memberId: memberId(lesson, unionid, role) };
  }

  return {
    raw: [
      async (request, response, address) => {
        if (address.pathname !== '/big_class/qrCodeUploadImage') return false;
        const language = pageLanguage(request, address);
        const texts = TEXTS[language];
        const show = (body: string, status = 200) => {
          sendPage(response, texts.title, `<main>${body}</main>`, STYLE, status, language);
          return true;
        };
        // The input follows the span without a space between them: the script writes the file's
        // name into `previousSibling`, which would otherwise be the space.
        const form = `<form method="post" enctype="multipart/form-data"><label><span>${texts.choose}</span><input type="file" name="picture" accept="image/*" aria-label="${texts.choose}" required></label><button>${texts.upload}</button></form>${SHOW_NAME}`;
        // By default the form comes again below the reason, for another try; an empty `again`
        // leaves the reason alone.
        const refuse = (reason: Text, status: number, again = form) =>
          show(`<p class="bad">${texts[reason]}</p>${again}`, status);

        const shown = findLesson(address);
        if (!shown) return refuse('expired', 404, '');
        if (request.method !== 'POST') return show(`<h1>${texts.title}</h1><p>${texts.about}</p>${form}`);

        // Asked at the upload and not when the page opens, since the teacher may give the right
        // while the phone already shows the form.
        if (!mayDraw(world, shown.memberId)) return refuse('mayNotDraw', 403);
        const userId = address.searchParams.get('userId');
        // Counted before the body is read, so a student over the limit doesn't cause the reading
        // of a large picture. The teaching side isn't counted.
        if (shown.isStudent && !rates.take('picture', `phone ${userId}`)) return refuse('tooOften', 429);

        const picture = await readPicture(request);
        // The size is known only after reading, so this limit can't come earlier. An unreadable
        // body counts as 0 bytes.
        if (shown.isStudent && !rates.take('storedByte', shown.unionid, picture.length))
          return refuse('tooMany', STORAGE_FULL, '');
        const pictureUrl = await storePicture('phone', [picture]);
        if (!pictureUrl) return refuse('noPicture', 400);

        const field = {
          stateType: 'scan_to_picture',
          userId,
          pictureUrl,
        };
        // Sent after the storing has finished, because the notice carries the address that the
        // storing returns.
        messenger.notice(BIG_CLASS_APP_ID, shown.lesson.room_id, JSON.stringify(field));
        return show(`<h1>${texts.sent}</h1><p>${texts.next}</p>${form}`);
      },
    ],
  };
};
