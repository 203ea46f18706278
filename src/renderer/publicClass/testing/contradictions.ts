import type { UiMode } from '../constants/streams';
import type { Teacher } from './people';
import type { WholeLive } from './whole-live';

/** Two teachers of a round table who show something in this time may both be right. */
const SAME_MOMENT_MS = 20_000;

const APPENDED: Record<string, UiMode> = { 0: 'camera', 1: 'board', 2: 'screen' };

/** The viewers' presentation beside the cameras. */
function seenKind({ record: { studio } }: WholeLive): UiMode {
  const kind = APPENDED[studio.template.append_stream ?? '0'] ?? 'camera';
  return kind === 'board' && studio.slides.some(({ active_user_id }) => active_user_id) ? 'course' : kind;
}

const isOnStage = (live: WholeLive, { userId }: Teacher) => userId in live.record.studio.stage;

/** Of each teacher the client that goes on; an older one has been told so. */
const present = ({ teachers }: WholeLive) => teachers.filter(({ page }) => page && !page.services.run.isOut);

/** The live's presenters: outside a round table the one on air. */
const presenters = (live: WholeLive) => {
  const { push } = live.record.studio;
  if (!push.state) return [];
  const isTable = live.record.is_round_table;
  return present(live).filter((one) => isOnStage(live, one) && (isTable || one.userId === push.user_id));
};

/** A page that viewers see has a presenter who can turn it, and what he shows is what they see. */
function page(live: WholeLive): string[] {
  const { slides, board, template, push } = live.record.studio;
  if (!push.state) return [];
  const seen = seenKind(live);
  const holders = [...slides.map(({ active_user_id }) => active_user_id), board.user_id].filter(Boolean);
  const isPage = seen === 'board' || seen === 'course';
  const turning = presenters(live).filter(
    ({ page: own }) => own!.stores.live.useCourseIsMe || own!.stores.teachers.useBoardIsMe,
  );
  const sharing = presenters(live).filter(({ engine }) => engine!.sent.screen);
  return [
    ...(isPage && turning.length !== 1
      ? [`viewers see a page (${seen}), and ${turning.length} teachers can turn it`]
      : []),
    ...(!isPage && holders.length > 0 ? [`${holders.join(', ')} shows a page, and viewers see ${seen}`] : []),
    ...(seen === 'screen' && !sharing.some(({ userId }) => userId === template.append_stream_id)
      ? [`viewers see the screen of ${template.append_stream_id}, who shares none`]
      : []),
    ...sharing
      .filter(({ userId }) => seen !== 'screen' || userId !== template.append_stream_id)
      .map(({ name }) => `${name} shares a screen, and viewers see ${seen}`),
  ];
}

/** Viewers see the presenter's latest choice. A start ends only what somebody else has shown before. */
function press(live: WholeLive): string[] {
  const latest = live.presses.at(-1);
  if (!latest?.kind || !presenters(live).includes(latest.by)) return [];
  if (live.presses.some(({ by, at }) => by !== latest.by && Math.abs(latest.at - at) < SAME_MOMENT_MS))
    return [];
  const seen = seenKind(live);
  return latest.kind === seen ? [] : [`${latest.by.name} has chosen ${latest.kind}, and viewers see ${seen}`];
}

/** Nobody is on air whose windows all say otherwise. */
function presenter({ teachers, record }: WholeLive): string[] {
  const { push } = record.studio;
  const windows = teachers.filter(({ page: own, userId }) => own && push.state && userId === push.user_id);
  const isUnaware = windows.length > 0 && !windows.some(({ page: own }) => own!.stores.live.inClass);
  return isUnaware ? [`${windows.map(({ name }) => name).join(', ')}: on air without knowing it`] : [];
}

/** Somebody is in the picture. */
function stage({ record }: WholeLive): string[] {
  const { push, stage: places } = record.studio;
  const isEmpty = push.state && Object.keys(places).length === 0;
  return isEmpty ? ['the live is on air, and nobody is on stage'] : [];
}

/** What is heard of a teacher is what his switches say. */
function sound(live: WholeLive): string[] {
  return present(live).flatMap((one) => {
    const { bar } = one.page!.stores;
    const { screen, computerSound, microphone, volume } = one.engine!.sent;
    const isHeard = microphone && volume > 0;
    const isSpeaking = isOnStage(live, one) && bar.micOn;
    return [
      ...(computerSound !== (screen && bar.desktopAudioOn)
        ? [`${one.name}’s computer is ${computerSound ? 'heard' : 'silent'} against his switch`]
        : []),
      ...(isHeard !== isSpeaking
        ? [`${one.name} is ${isHeard ? 'heard' : 'silent'} against his microphone’s switch`]
        : []),
    ];
  });
}

/** States that are wrong although all clients agree. */
export const contradictions = { page, press, presenter, stage, sound };
