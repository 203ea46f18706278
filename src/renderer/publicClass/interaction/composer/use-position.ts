/*
 * Finds the teacher's city and sends it into the chat as a position message. A press goes through
 * `handlePosition`, which asks for leave if none is stored, looks the city up and sends only if
 * both succeed. The city comes from local storage while the entry there is fresh, else from the
 * server, and `positionTxt` holds the finished text for page and message alike. Where leave was
 * given earlier, a lookup already runs at setup.
 */
import { ref } from 'vue';
import { ChatKind } from '@common/live-messages';
import { parsedJson } from '@common/parsed-json';
import { leaveTrace } from '@foundation/http';
import { t, translator } from '@foundation/language';
import { isConfirmed, toast } from '@foundation/ui';
import { immediateDebounce } from '@foundation/utilities/rate-limits';
import { usePublicClass } from '../../page';
import { liveCommands } from '../../services/api';
import { useRoomModule } from '../../store';

const ALLOWED_KEY = 'user_location';
const POSITION_KEY = 'session_user_location';
const VALID_MS = 3_600_000;
const PAUSE_MS = 1000;

interface Position {
  city: string;
  city_en: string;
}

/** Undefined once it is out of date, or when something else stands there. */
function storedPosition(): Position | undefined {
  const stored = parsedJson<{ data: Position; time: number; expire: number }>(
    localStorage.getItem(POSITION_KEY),
  );
  // A missing or unreadable `time` or `expire` becomes NaN, which fails the comparison, so such an
  // entry is removed like one out of date. Stored with 3,600,000 ms, an entry still counts at
  // exactly one hour.
  if (stored?.data?.city && Date.now() - Number(stored.time) <= Number(stored.expire)) return stored.data;
  localStorage.removeItem(POSITION_KEY);
  return undefined;
}

/** The teacher's city, which he can tell the viewers. It is looked up only with his leave. */
export function usePosition() {
  const { quorvoTim, sensorsLogService } = usePublicClass().services;
  const room = useRoomModule();
  const positionTxt = ref('');
  let isBusy = false;
  // Only the presence of the key counts. A refusal is not stored, so the next press asks again.
  const isAllowed = () => localStorage.getItem(ALLOWED_KEY) !== null;

  function log(button: string): void {
    const cmm1 = room.streamPushing ? '直播中' : '直播前';
    sensorsLogService.click(button, { type: room.AliveTypeRepoint, cmm1, comm2: -1 });
  }

  function show({ city, city_en }: Position): void {
    positionTxt.value = `${t('at')} ${(translator.locale !== 'zh' && city_en) || city}`;
  }

  async function find(): Promise<boolean> {
    const known = storedPosition();
    try {
      const position = known ?? (await liveCommands.getPosition());
      if (!position?.city) throw new Error('The server knows no city');
      show(position);
      // A cached city is not written back, so its hour runs from the lookup and not from the last
      // use.
      if (known) return true;
      const entry = { data: position, time: Date.now(), expire: VALID_MS };
      localStorage.setItem(POSITION_KEY, JSON.stringify(entry));
      return true;
    } catch (error) {
      leaveTrace(error);
      positionTxt.value = '';
      return false;
    }
  }

  async function mayFind(): Promise<boolean> {
    if (isAllowed()) return true;
    const isGranted = await isConfirmed({
      title: t('need_access_location'),
      message: t('share_location'),
      confirmText: t('allowed'),
      cancelText: t('notAllowed'),
    });
    log(isGranted ? '授权提示弹窗_允许' : '授权提示弹窗_不允许');
    if (isGranted) localStorage.setItem(ALLOWED_KEY, 'true');
    return isGranted;
  }

  /** As often as the teacher wants it. True: it was found at the first try. */
  async function findOrAsk(): Promise<boolean> {
    if (await find()) return true;
    const question = {
      title: t('positionFailed'),
      message: t('failed_get_location'),
      confirmText: t('reacquire'),
    };
    while (await isConfirmed(question)) {
      log('定位失败弹窗_重新获取');
      // Found on a retry, the city is only shown: false keeps `handlePosition` from sending it,
      // and the next press does.
      if (await find()) return false;
    }
    log('定位失败弹窗_取消');
    return false;
  }

  const send = immediateDebounce(() => {
    const message = { content: positionTxt.value, content_type: ChatKind.position, send_area: 0 };
    quorvoTim.sendNormalIm(message).catch(() => toast.error(t('l_err_img_send_tip')));
  }, PAUSE_MS);

  async function handlePosition(): Promise<void> {
    // The dialogs and the lookup can take long; presses during that time are dropped.
    if (isBusy) return;
    isBusy = true;
    log('讨论区_观众定位');
    if ((await mayFind()) && (await findOrAsk())) send();
    isBusy = false;
  }

  if (isAllowed()) void find();
  return { positionTxt, handlePosition };
}
