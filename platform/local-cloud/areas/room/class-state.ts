import { Refusal, type CloudServices, type Routes } from '../../contract';
import { MINUTE, SECOND, timeText } from '../../world/clock';
import type { Lesson } from '../../world/model';
import type { Seats } from './seats';
import { badFields } from '../support/refusals';

const WARNING_BEFORE_END = 5 * MINUTE;
const REPLAY_TAKES = 8 * SECOND;

/** Begin, longer, over; and the recording. The clock ends a class that nobody wants to prolong. */
export function classStateRoutes({ world, origin }: CloudServices, seats: Seats): Routes {
  const planned = new Map<string, (() => void)[]>();

  function finish(lesson: Lesson): void {
    lesson.state = 2;
    if (lesson.room)
      Object.assign(lesson.room, {
        tools: [],
        question: undefined,
        timer: undefined,
        sharer: '',
        multiShare: {},
      });
    planned.get(lesson.id)?.forEach((callOff) => callOff());
  }

  function atTheEnd(lesson: Lesson): void {
    const { state, room, begun_by } = lesson;
    const canGoOn = begun_by !== '' && room && room.delays_left > 0 && !room.ends_on_time;
    if (state !== 1 || canGoOn) return;
    finish(lesson);
    seats.notice({ lesson }, { stateType: 'class_over' });
  }

  /** Plans the warning and the end anew, whenever one of them has moved. */
  function planEnd(lesson: Lesson): void {
    planned.get(lesson.id)?.forEach((callOff) => callOff());
    const left = lesson.stop_at - world.now();
    if (lesson.state !== 1 || left < 0) return;
    const warn = () => {
      const left = lesson.room?.delays_left ?? 0;
      if (left > 0) seats.notice({ lesson }, { stateType: 'delay_tips', delayTimes: left });
    };
    const plans = [world.later(left, () => atTheEnd(lesson))];
    if (left >= WARNING_BEFORE_END) plans.push(world.later(left - WARNING_BEFORE_END, warn));
    planned.set(lesson.id, plans);
  }

  const planAll = () => Object.values(world.data.lessons).forEach(planEnd);
  planAll();
  world.onReset(planAll);

  function stopRecording(lesson: Lesson): void {
    if (!lesson.room || ['none', 'stopped'].includes(lesson.room.recording)) return;
    lesson.room.recording = 'stopped';
    world.later(REPLAY_TAKES, () => (lesson.play_url = `${origin()}/local/sample/lesson.mp4`));
  }

  function checkTime({ state, stop_at }: Lesson): void {
    if (state === 1 || (state === 0 && world.now() <= stop_at)) return;
    throw new Refusal(1002, { zh: '已过上课时间，无法开始上课', en: 'The time of this class has passed' });
  }

  return {
    'manage/qv.big_class.lesson.before_test': (request) => {
      checkTime(seats.teach(request).lesson);
      return {};
    },

    'manage/qv.big_class.lesson.state': (request) => {
      const { lesson, me } = seats.teach(request);
      const wanted = request.number('lesson_state');
      if (wanted !== 1 && wanted !== 2) throw badFields('课程状态无效', 'There is no such state');
      if (wanted === 2) {
        finish(lesson);
      } else {
        checkTime(lesson);
        lesson.begun_by ||= me.user_id;
        if (lesson.state === 0) {
          Object.assign(lesson, { state: 1, actual_start_at: world.now() });
          planEnd(lesson);
        }
      }
      return {
        actual_start_time: lesson.actual_start_at ? timeText(lesson.actual_start_at) : '',
        stop_time: timeText(lesson.stop_at),
      };
    },

    'manage/qv.big_class.lesson.set_delay': (request) => {
      const { lesson, room } = seats.teach(request);
      const seconds = request.number('delay_time');
      if (seconds <= 0) {
        room.ends_on_time = true;
        if (world.now() >= lesson.stop_at) atTheEnd(lesson);
        return {};
      }
      if (lesson.state !== 1 || room.delays_left <= 0) {
        throw badFields('课程不能再延长了', 'This class cannot be prolonged any more');
      }
      room.delays_left -= 1;
      lesson.stop_at += seconds * SECOND;
      planEnd(lesson);
      return {};
    },

    'manage/qv.big_class.recording.begin': (request) => {
      seats.teach(request).room.recording = 'running';
      return {};
    },
    'manage/qv.big_class.recording.pause': (request) => {
      const { room } = seats.teach(request);
      if (room.recording === 'running') room.recording = 'paused';
      return {};
    },
    'manage/qv.big_class.recording.resume': (request) => {
      const { room } = seats.teach(request);
      if (room.recording === 'paused') room.recording = 'running';
      return {};
    },
    'manage/qv.big_class.recording.stop': (request) => {
      stopRecording(seats.teach(request).lesson);
      return {};
    },
    'manage/qv.big_class.lesson.set_video_place': (request) => {
      seats.teach(request).room.is_hidden_video = request.number('type') === 1 ? 1 : 0;
      return {};
    },
  };
}
