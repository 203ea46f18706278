import { bigClassIpc } from '@classroom/bridge';
import type { LessonDataService } from '@classroom/lesson';
import { usePersonalInfoModule, useRootStore } from '@classroom/store';
import { LessonStates } from '@foundation/constants';
import { encodeForm } from '@foundation/utilities/form';

const HEARTBEAT_MS = 5000;
const MOST_TRIES = 3;
const CHANNEL_ID_LENGTH = 32;
const LETTERS = '0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ';
const DESKTOP_CLIENT = 3;
const BIG_CLASS_LESSON = 35;
/** How the record's readers write "nothing". */
const NOTHING = '""';

type LessonEvent = 'autoDot' | 'lessonStart' | 'lessonEnd';

const randomChannelId = () =>
  Array.from(
    crypto.getRandomValues(new Uint32Array(CHANNEL_ID_LENGTH)),
    (number) => LETTERS[number % LETTERS.length],
  ).join('');

/** `learnReport`: tells the platform's learning record that this user attends the lesson. */
export class LearnReport {
  private channelId = '';
  private isFirst = true;
  private timer: ReturnType<typeof setInterval> | undefined;
  private isStarted = false;
  private isLogged = false;

  constructor(private readonly lesson: LessonDataService) {}

  async init(): Promise<void> {
    if (this.isStarted) return;
    this.isStarted = true;
    this.isLogged = bigClassIpc.isOpenStudyLog();
    const { lessonId, appId } = this.lesson.getLessonData('lessonId', 'appId');
    this.log(`启动学习上报本地日志-${lessonId}-${appId}-${this.realUserId}`);
    const channelId = await this.askChannelId();
    if (!channelId) return;
    this.channelId = channelId;
    this.startSendDot();
  }

  private get realUserId(): string {
    return usePersonalInfoModule().getUserInfo.real_user_id ?? '';
  }

  /** "" when the platform answers that it wants no record. */
  private async askChannelId(): Promise<string> {
    for (let attempt = 1; attempt <= MOST_TRIES; attempt += 1) {
      try {
        const answer = await this.post('getChannelId', {});
        return answer.code === 200 ? String(answer.data.channelId) : '';
      } catch (error) {
        this.log(`${error}`);
      }
    }
    return randomChannelId();
  }

  startSendDot(): void {
    if (!this.channelId) return;
    this.stopSendDot();
    this.timer = setInterval(() => void this.sendDot('autoDot'), HEARTBEAT_MS);
  }

  stopSendDot(): void {
    clearInterval(this.timer);
  }

  /** When the lesson has begun or ended. */
  sendCustomDot(): void {
    const { lessonState } = useRootStore();
    if (!this.isStarted) return;
    if (lessonState === LessonStates.IN_CLASS) void this.sendDot('lessonStart');
    else if (lessonState === LessonStates.AFTER_CLASS) void this.sendDot('lessonEnd');
  }

  private async sendDot(eventName: LessonEvent): Promise<void> {
    const { lessonId, appId } = this.lesson.getLessonData('lessonId', 'appId');
    const lesson_state = useRootStore().lessonState || 0;
    const fields = {
      channel_id: this.channelId,
      app_id: appId,
      user_id: this.realUserId,
      resource_id: lessonId,
      agent_type: DESKTOP_CLIENT,
      product_id: NOTHING,
      content_app_id: NOTHING,
      resource_type: BIG_CLASS_LESSON,
      display_state: 0,
      is_first: this.isFirst ? 1 : 0,
      // The page itself believes that it is seen while it is recorded.
      visit: bigClassIpc.getWindowInfo('bigClass', 'isVisible') ? 1 : 0,
      progress: '100',
      lesson_state,
      role: usePersonalInfoModule().role,
      org_learn_progress: NOTHING,
      eventName,
    };
    this.isFirst = false;
    this.log(`发送固定打点请求-${lesson_state}`);
    try {
      await this.post('pushData', fields);
      this.log(`固定打点请求回调-${lesson_state}`);
    } catch (error) {
      this.log(`${error}`);
    }
  }

  private async post(
    command: string,
    fields: object,
  ): Promise<{ code: number; data: { channelId: unknown } }> {
    const { learnReport } = bigClassIpc.getConfig('bigClass', 'learnReport');
    const response = await fetch(`${learnReport}/v1/learnRecord/${command}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
      body: encodeForm(fields),
    });
    if (!response.ok) throw new Error(`The learning record answered ${response.status}`);
    return response.json();
  }

  private log(line: string): void {
    if (this.isLogged) bigClassIpc.consoleLog(line, 'info');
  }
}
